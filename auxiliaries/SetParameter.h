/*
 * Keeps a std::set in a ParameterValue and translates it to and from a list of texts in a
 * configuration node. Changes and reads go through that value, while a second copy of the initial
 * set serves makeDefault().
 */
#pragma once

#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/warnOfTextForList.h"

#include <set>

namespace lirka::aux
{
/// A sorted set of values, stored as a list. Its changes announce nothing.
template<class T> class SetParameter : public Parameter
{
public:
  SetParameter(Configurable* owner, const std::string& name, const std::set<T>& defaultSet)
    : Parameter(owner, name, true),
      mValues(this, defaultSet),
      mDefault(defaultSet)
  {}

  // A reference, not a copy: whoever may change the set while iterating over it needs a copy
  // first.
  const std::set<T>& getValue() const { return mValues.get(); }
  /// These two return whether the set has changed.
  bool insert(const T& value)
  {
    return mValues.change([&](std::set<T>& values) { return values.insert(value).second; });
  }
  bool erase(const T& value)
  {
    return mValues.change([&](std::set<T>& values) { return values.erase(value) > 0; });
  }
  void makeDefault() override { mValues.exchange(mDefault); }

  void readFromNode(const ConfigurationNode& node) override
  {
    warnOfTextForList(*this, node);
    // Filled completely before it replaces the old set, so an exception during conversion leaves
    // the present values alone. Duplicates collapse: the texts b, a, b give the set a, b.
    std::set<T> values;
    for (const std::string& text : VectorParameterDetails::textsIn(node))
      values.insert(valueFromText<T>(text));
    mValues.exchange(std::move(values));
  }
  void writeToNode(ConfigurationNode& root) const override
  {
    VectorParameterDetails::writeList(root, getName(), texts(), "");
  }
  void writeToNodeXML(ConfigurationNode& root) const override
  {
    // With the key "load", the name passed for the elements is "loadElem".
    const std::string name = ParameterTemplateDetails::keyForXML(getName());
    VectorParameterDetails::writeList(root, name, texts(), name + "Elem");
  }

private:
  std::vector<std::string> texts() const
  {
    std::vector<std::string> result;
    for (const T& value : mValues.read())
      result.push_back(valueToText<T>(value));
    return result;
  }

  ParameterValue<std::set<T>> mValues;
  std::set<T> mDefault;
};
}
