#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/ParameterTemplate.h"

namespace lirka::aux
{
/// A configurable with a name, held as its first parameter "name".
class NamedConfigurable : public virtual Configurable
{
public:
  NamedConfigurable();

  const std::string& getName() const { return mName->getValue(); }
  void setName(const std::string& name) { mName->setValue(name, false); }

private:
  boost::intrusive_ptr<StringParameter> mName;
};
}
