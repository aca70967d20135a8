/*
 * Treats parameters of unknown kind as plain numbers through asNumber() and setNumber(), with
 * casts just to tell the kinds apart. setAndCompare() reads the value back to find out whether
 * limits or conversion altered it.
 */
#include "auxiliaries/NumericParameterHelper.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/stringFunctions.h"

#include <cmath>

namespace lirka::aux
{
namespace
{
template<class T> bool holds(const ConstParameterPtr& parameter)
{
  return dynamic_cast<const NumericParameter<T>*>(parameter.get());
}
}

bool isNumeric(const ConstParameterPtr& parameter) { return parameter->asNumber().has_value(); }

std::string getNumericType(const ConstParameterPtr& parameter)
{
  if (holds<double>(parameter))
    return "double";
  if (holds<unsigned int>(parameter))
    return "unsigned int";
  if (holds<int>(parameter))
    return "int";
  LIRKA_THROW(TypeMismatchException,
              "Cannot get the type of number stored in the parameter: parameter is not numeric.");
}

double getValue(const ConstParameterPtr& parameter)
{
  const std::optional<double> value = parameter->asNumber();
  if (!value)
    LIRKA_THROW(TypeMismatchException, "Cannot get a number from " + objectTypeToString(parameter) + ".");
  return *value;
}

void setValue(const ParameterPtr& parameter, double value) { parameter->setNumber(value); }

namespace
{
/// Whole numbers drop the fraction, but 0.29 * 100 gives a little less than 29 and means just that.
double withoutRoundingError(double number)
{
  const double whole = std::round(number);
  // The product is 28.999999999999996, about 4e-15 away from 29 and within the allowed 2.9e-11, so
  // it becomes 29, while 28.5 stays.
  return std::abs(number - whole) <= 1e-12 * std::abs(whole) ? whole : number;
}
}

bool setAndCompare(const ParameterPtr& parameter, double value)
{
  // Without this the conversion to an integer would cut that product down to 28.
  if (!holds<double>(parameter))
    value = withoutRoundingError(value);
  setValue(parameter, value);
  // Compares with the rounded value: 2.5 in an int parameter is held as 2 and gives false. NaN is
  // tested first because it equals nothing.
  return std::isnan(value) || getValue(parameter) == value;
}
}
