#pragma once

#include "auxiliaries/Parameter.h"

namespace lirka::aux
{
/// Whether the parameter is a NumericParameter itself: kinds derived from it, such as quantities, are not.
bool isNumeric(const ConstParameterPtr& parameter);
/// "double", "unsigned int" or "int". Throws TypeMismatchException when the parameter is not numeric.
std::string getNumericType(const ConstParameterPtr& parameter);
/// Both lock the parameter, unless the thread holds locks of parameters already.
double getValue(const ConstParameterPtr& parameter);
/// Whole-number parameters drop the fraction and take the nearest number that they can hold. NaN changes nothing.
void setValue(const ParameterPtr& parameter, double value);
}
