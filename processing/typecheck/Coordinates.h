#pragma once

#include "processing/typecheck/typecheck.h"

namespace lirka::proc::typecheck
{
/// Accepts three numbers, such as a point or a direction in space.
class Coordinates : public FaultCheck
{
public:
  explicit Coordinates(bool acceptsRow = true) : mAcceptsRow(acceptsRow) {}

private:
  std::string findFault(const ConstDataSlotPtr& slot, const aux::ConstDataPtr& data) const override;

  bool mAcceptsRow;
};
}
