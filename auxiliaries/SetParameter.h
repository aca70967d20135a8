#pragma once

#include "auxiliaries/VectorParameter.h"

#include <set>

namespace lirka::aux
{
/// A sorted set of values, stored as a list. Its user inserts into and erases from getValue() directly, which
/// announces nothing.
template<class T> class SetParameter : public Parameter
{
public:
  SetParameter(Configurable* owner, const std::string& name, const std::set<T>& defaultSet)
    : Parameter(owner, name, true),
      mValues(defaultSet),
      mDefault(defaultSet)
  {}

  const std::set<T>& getValue() const { return mValues; }
  std::set<T>& getValue() { return mValues; }
  void makeDefault() override { mValues = mDefault; }

  void readFromNode(const ConfigurationNode& node) override
  {
    mValues.clear();
    for (const std::string& text : VectorParameterDetails::textsIn(node))
      mValues.insert(valueFromText<T>(text));
  }
  void writeToNode(ConfigurationNode& root) const override
  {
    VectorParameterDetails::writeList(root, getName(), texts(), "");
  }
  void writeToNodeXML(ConfigurationNode& root) const override
  {
    const std::string name = ParameterTemplateDetails::keyForXML(getName());
    VectorParameterDetails::writeList(root, name, texts(), name + "Elem");
  }

private:
  std::vector<std::string> texts() const
  {
    std::vector<std::string> result;
    for (const T& value : mValues)
      result.push_back(valueToText<T>(value));
    return result;
  }

  std::set<T> mValues;
  std::set<T> mDefault;
};
}
