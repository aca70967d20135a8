#pragma once

#include "processing/experiment/ConnectableParameter.h"

namespace lirka::proc::experiment
{
/// Base of parameters that name something about the connectable that another parameter of the same owner names.
class PropertyParameter : public aux::Parameter
{
public:
  PropertyParameter(aux::Configurable* owner, const std::string& name,
                    const boost::intrusive_ptr<ConnectableParameter>& connectable)
    : Parameter(owner, name, false),
      mConnectable(connectable)
  {}

  void makeDefault() override {}
  virtual bool checkValidity(std::string& error) const = 0;

protected:
  ConnectablePtr getConnectable() { return mConnectable->getConnectable(); }
  ConstConnectablePtr getConnectable() const { return mConnectable->getConnectable(); }

private:
  const boost::intrusive_ptr<ConnectableParameter> mConnectable;
};
}
