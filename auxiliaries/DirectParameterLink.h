#pragma once

#include "auxiliaries/ParameterLink.h"

namespace lirka::aux
{
/// Gives two parameters the same value. They are of the same kind, or both numeric.
class DirectParameterLink : public ParameterLink
{
protected:
  bool sourceChanged() override { return assign(getSource(), getTarget()); }
  bool targetChanged() override { return assign(getTarget(), getSource()); }
  bool checkIfLinkable(const ConstParameterPtr& source, const ConstParameterPtr& target) const override;

private:
  bool assign(const ConstParameterPtr& from, const ParameterPtr& to) const;
};
}
