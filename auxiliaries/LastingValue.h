#pragma once

#include "auxiliaries/Parameter.h"

#include <boost/noncopyable.hpp>

namespace lirka::aux
{
/// For whoever changes a parameter only for a while: as long as one lives, files hold the given value in place of the
/// parameter's present one.
class LastingValue : boost::noncopyable
{
public:
  /// The value is a parameter of the same kind and name. It may yield to what users choose for that while.
  LastingValue(const ConstParameterPtr& parameter, const ConstParameterPtr& value, bool yieldsToUsers = false);
  ~LastingValue();

  /// What files hold for a parameter: mostly itself.
  static ConstParameterPtr of(const ConstParameterPtr& parameter);
  /// Whether the parameter loses at the end of that while what users choose.
  static bool isTakenBack(const ConstParameterPtr& parameter);

private:
  const ConstParameterPtr mParameter;
  const ConstParameterPtr mValue;
  const bool mYieldsToUsers;
};
}
