#pragma once

#include "auxiliaries/Parameter.h"

namespace lirka::aux
{
/// Whether the parameter holds one plain number. Quantities with units are none.
bool isNumeric(const ConstParameterPtr& parameter);
/// "double", "unsigned int" or "int". Throws TypeMismatchException when the parameter is not numeric.
std::string getNumericType(const ConstParameterPtr& parameter);
/// Throws TypeMismatchException when the parameter is not numeric.
double getValue(const ConstParameterPtr& parameter);
/// See Parameter::setNumber().
void setValue(const ParameterPtr& parameter, double value);
/// Returns whether the parameter holds the value afterwards. NaN, which not every kind can hold, counts as held.
bool setAndCompare(const ParameterPtr& parameter, double value);
}
