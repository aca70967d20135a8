#pragma once

#include "auxiliaries/ParameterValue.h"

#include <map>

namespace lirka::aux
{
/// Values by name, in the order of the names.
template<class T> class MapParameter : public Parameter
{
public:
  using Map = std::map<std::string, T>;

  MapParameter(Configurable* owner, const std::string& name, const Map& defaultMap);

  const Map& getValue() const { return mValues.get(); }
  /// A missing entry counts as T(): adding such a value announces nothing.
  virtual void set(const std::string& key, const T& value, bool lock = false);
  /// Announces nothing.
  void erase(const std::string& key)
  {
    mValues.change([&](Map& values) { values.erase(key); });
  }

  void readFromNode(const ConfigurationNode& node) override;
  void writeToNode(ConfigurationNode& root) const override;
  void writeToNodeXML(ConfigurationNode& root) const override;
  void makeDefault() override { mValues.exchange(mDefault); }

private:
  void writeUnder(const std::string& name, ConfigurationNode& root) const;

  ParameterValue<Map> mValues;
  Map mDefault;
};

extern template class MapParameter<bool>;
}
