#pragma once

#include "auxiliaries/Parameter.h"

#include <vector>

namespace lirka::aux
{
/// What object and object-list parameters share: their objects are locked with them, marked changed with them, and have
/// the parameter's owner as their parent.
class ObjectHoldingParameter : public Parameter
{
public:
  using Parameter::Parameter;

  /// Does nothing while no shared pointer holds the owner; postConstructor() makes up for it.
  void setOwnerAsParent(const ConfigurablePtr& object);
  void setOwnerAsParent();
  void postConstructor() override;

  /// Appends the types that users may choose from, in ascending order.
  virtual void listTypes(std::vector<std::string>& typeIds) const;
  /// The type name under which the object's class is registered; throws UnknownTypeException when it is not.
  virtual std::string getTypeOfObject(ConstConfigurablePtr object) const = 0;

  void appendLocks(ParameterLockSet& locks) const override;
  void removeLocks(ParameterLockSet& locks) const override;

protected:
  virtual std::vector<std::string> listRegisteredTypes() const = 0;
  /// A copy, since editors exchange objects while steps use them.
  virtual std::vector<ConfigurablePtr> getHeldObjects() const = 0;
  void setChangedFlag(bool changed) override;
};
}
