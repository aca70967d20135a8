/*
 * Stores a pair of limits as one value, so that both change and are announced together. The
 * setters force each limit into its own range and pass through change(), which emits the signal
 * only for a real difference. Reading takes both limits from a node or falls back on the default,
 * and both ways of writing share writeUnder(), differing only in the key.
 */
#include "auxiliaries/math/LimitsParameter.h"

#include "auxiliaries/Exceptions.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::aux::math
{
namespace
{
// Throws if the key is missing, which readFromNode() turns into a warning and the default. find()
// looks at direct children only and does not split the key at dots.
template<class T> T limitIn(const ConfigurationNode& node, const std::string& key)
{
  const auto entry = node.find(key);
  if (entry == node.not_found())
    LIRKA_THROW(ConversionFailedException, "There is no \"" + key + "\".");
  return valueFromText<T>(entry->second.data());
}

// Needs nothing but the operator <, so it serves quantities as well as numbers: in a range from 0
// to 10, 12 becomes 10 and -1 becomes 0.
template<class T> T clamped(const T& value, const Limits<T>& range)
{
  return value < range.lower ? range.lower : range.upper < value ? range.upper : value;
}
}

template<class T>
LimitsParameter<T>::LimitsParameter(Configurable* owner, const std::string& name, const T& lowerLimit,
                                    const Limits<T>& rangeOfLower, const T& upperLimit, const Limits<T>& rangeOfUpper)
  : Parameter(owner, name, true),
    mValue(this, Limits<T>(lowerLimit, upperLimit)),
    mDefault(lowerLimit, upperLimit),
    mRangeOfLower(rangeOfLower),
    mRangeOfUpper(rangeOfUpper)
{}

template<class T> template<class Change> void LimitsParameter<T>::change(const Change& doChange)
{
  // Compares what was stored before and after, not what was asked for: with 10 stored as the
  // highest possible limit, setting 12 is clamped to 10 and announces nothing.
  const bool isNew = mValue.change([&](Limits<T>& stored) {
    const Limits<T> old = stored;
    doChange(stored);
    return !(old == stored);
  });
  if (isNew)
    emitChangedSignal();
}

template<class T> void LimitsParameter<T>::setLowerLimit(const T& limit, bool)
{
  change([&](Limits<T>& stored) { stored.lower = clamped(limit, mRangeOfLower); });
}

template<class T> void LimitsParameter<T>::setUpperLimit(const T& limit, bool)
{
  change([&](Limits<T>& stored) { stored.upper = clamped(limit, mRangeOfUpper); });
}

template<class T> void LimitsParameter<T>::setValue(const Limits<T>& limits, bool)
{
  // Both limits change in one step, so no listener is told of a new lower limit beside an old
  // upper one.
  change([&](Limits<T>& stored) {
    stored = Limits<T>(clamped(limits.lower, mRangeOfLower), clamped(limits.upper, mRangeOfUpper));
  });
}

template<class T> void LimitsParameter<T>::makeDefault()
{
  change([&](Limits<T>& stored) { stored = mDefault; });
}

template<class T> void LimitsParameter<T>::readFromNode(const ConfigurationNode& node)
{
  const auto read = [&] {
    // Both texts are converted before the exchange, so a bad upper limit cannot leave a new lower
    // one behind. The numbers are not clamped.
    mValue.exchange(Limits<T>(limitIn<T>(node, "lower limit"), limitIn<T>(node, "upper limit")));
  };
  if (!ParameterTemplateDetails::readOrWarn(*this, read))
    makeDefault();
}

template<class T> void LimitsParameter<T>::writeUnder(const std::string& name, ConfigurationNode& root) const
{
  // One read for both limits, so that they belong together even if a setter runs meanwhile.
  const Limits<T> value = mValue.read();
  // push_back() takes the name as a single key, where put() would split it at dots.
  ConfigurationNode& node = root.push_back({name, ConfigurationNode()})->second;
  node.push_back({"lower limit", ConfigurationNode(valueToText(value.lower))});
  node.push_back({"upper limit", ConfigurationNode(valueToText(value.upper))});
}

template<class T> void LimitsParameter<T>::writeToNode(ConfigurationNode& root) const { writeUnder(getName(), root); }

template<class T> void LimitsParameter<T>::writeToNodeXML(ConfigurationNode& root) const
{
  writeUnder(ParameterTemplateDetails::keyForXML(getName()), root);
}

// The header declares these instantiations extern, and the definitions of the methods are visible
// only here: a further type needs a line in both places.
template class LimitsParameter<double>;
template class LimitsParameter<int>;
template class LimitsParameter<unsigned int>;
template class LimitsParameter<unit::Time>;
template class LimitsParameter<unit::Length>;
template class LimitsParameter<unit::Velocity>;
template class LimitsParameter<unit::Acceleration>;
template class LimitsParameter<unit::PlaneAngle>;
template class LimitsParameter<unit::AngularVelocity>;
template class LimitsParameter<unit::Frequency>;
}
