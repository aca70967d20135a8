#include "auxiliaries/NumericParameterHelper.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/stringFunctions.h"

#include <algorithm>
#include <cmath>

namespace lirka::aux
{
namespace
{
template<class T, class P> auto& as(P& parameter)
{
  using Numeric = std::conditional_t<std::is_const_v<P>, const NumericParameter<T>, NumericParameter<T>>;
  auto* const numeric_parameter = dynamic_cast<Numeric*>(&parameter);
  LIRKA_ASSERT(numeric_parameter);
  return *numeric_parameter;
}

template<class T> void setClamped(Parameter& parameter, double value)
{
  const double lowest = std::numeric_limits<T>::lowest();
  const double highest = std::numeric_limits<T>::max();
  as<T>(parameter).setValue(static_cast<T>(std::clamp(value, lowest, highest)), !heldParameterLocks::areHeld());
}

[[noreturn]] void throwUnhandled(const Parameter& parameter)
{
  LIRKA_THROW(UnhandledTypeException, "Cannot get value from " + objectTypeToString(parameter) + ".");
}
}

bool isNumeric(const ConstParameterPtr& parameter)
{
  return objectTypeToString(*parameter).rfind("lirka::aux::NumericParameter", 0) == 0;
}

std::string getNumericType(const ConstParameterPtr& parameter)
{
  if (!isNumeric(parameter))
    LIRKA_THROW(TypeMismatchException,
                "Cannot get the type of number stored in the parameter: parameter is not numeric.");
  std::string first, last;
  splitLast(objectTypeToString(*parameter), "<", first, last);
  LIRKA_ASSERT(last.length() >= 2);
  return last.substr(0, last.length() - 1);
}

double getValue(const ConstParameterPtr& parameter)
{
  const std::string type = getNumericType(parameter);
  if (type == "double")
    return copiedValue(&as<double>(*parameter));
  if (type == "unsigned int")
    return copiedValue(&as<unsigned int>(*parameter));
  if (type == "int")
    return copiedValue(&as<int>(*parameter));
  throwUnhandled(*parameter);
}

void setValue(const ParameterPtr& parameter, double value)
{
  const std::string type = getNumericType(parameter);
  if (std::isnan(value))
    return;
  if (type == "unsigned int" && value < 0)
    Singleton<Log>::getInstance()->warning("Setting a value less than zero at unsigned int parameter \""
                                             + parameter->getName() + "\". Value restricted to zero.",
                                           "void setValue(lirka::aux::ConstParameterPtr target, double value)");
  if (type == "double")
    setClamped<double>(*parameter, value);
  else if (type == "unsigned int")
    setClamped<unsigned int>(*parameter, value);
  else if (type == "int")
    setClamped<int>(*parameter, value);
  else
    throwUnhandled(*parameter);
}
}
