#pragma once

#include "auxiliaries/UnitParameterTemplate.h"
#include "auxiliaries/math/Limits.h"

namespace lirka::aux::math
{
/// A lower and an upper limit, of a number or quantity. Each has a range of its own, into which the setters force it;
/// defaults and configurations are taken as they are. Nothing keeps the lower limit below the upper one.
template<class T> class LimitsParameter : public Parameter
{
public:
  LimitsParameter(Configurable* owner, const std::string& name, const T& lowerLimit, const Limits<T>& rangeOfLower,
                  const T& upperLimit, const Limits<T>& rangeOfUpper);

  const Limits<T>& getValue() const { return mValue.get(); }
  const T& getLowerLimit() const { return getValue().lower; }
  const T& getUpperLimit() const { return getValue().upper; }
  const Limits<T>& getRangeOfLowerLimit() const { return mRangeOfLower; }
  const Limits<T>& getRangeOfUpperLimit() const { return mRangeOfUpper; }

  void setLowerLimit(const T& limit, bool lock = false);
  void setUpperLimit(const T& limit, bool lock = false);
  /// Announces a change of both limits once.
  void setValue(const Limits<T>& limits, bool lock = false);

  void readFromNode(const ConfigurationNode& node) override;
  void writeToNode(ConfigurationNode& root) const override;
  void writeToNodeXML(ConfigurationNode& root) const override;
  void makeDefault() override;

private:
  /// Changes the value, and announces it when it differs.
  template<class Change> void change(const Change& doChange);
  void writeUnder(const std::string& name, ConfigurationNode& root) const;

  ParameterValue<Limits<T>> mValue;
  Limits<T> mDefault;
  Limits<T> mRangeOfLower;
  Limits<T> mRangeOfUpper;
};

extern template class LimitsParameter<double>;
extern template class LimitsParameter<int>;
extern template class LimitsParameter<unsigned int>;
extern template class LimitsParameter<unit::Time>;
extern template class LimitsParameter<unit::Length>;
extern template class LimitsParameter<unit::Velocity>;
extern template class LimitsParameter<unit::Acceleration>;
extern template class LimitsParameter<unit::PlaneAngle>;
extern template class LimitsParameter<unit::AngularVelocity>;
extern template class LimitsParameter<unit::Frequency>;
}
