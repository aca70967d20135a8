#pragma once

#include "auxiliaries/Data.h"

namespace lirka::aux
{
/// Data that holds a physical quantity, for those who need not know which.
class UnitData : public Data
{
public:
  /// The unit's symbol.
  virtual std::string getSuffix() const { return ""; }
  /// The quantity's number in the unit that getSuffix() names.
  virtual double doubleValueForSuffix() const { return 0.0; }
};
}
