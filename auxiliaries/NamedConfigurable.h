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

  /// For the thread that sets names; others take a copy.
  const std::string& getName() const { return mName->getValue(); }
  std::string copyOfName() const;
  void setName(const std::string& name) { mName->setValue(name, true); }

private:
  boost::intrusive_ptr<StringParameter> mName;
};
}
