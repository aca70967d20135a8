/*
 * Lists changes that push a parameter to its extremes, each as a text and a function that makes
 * the change later. listExtremesOf hands the parameter to one helper after another; a helper adds
 * nothing if the parameter is not of its kind, so an unknown kind yields an empty list. The
 * functions keep their own pointer to the parameter and copies of the values, so they outlive the
 * listing, but they meet the parameter as it is when they run.
 */
#pragma once

#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/ObjectListParameter.h"
#include "auxiliaries/ObjectParameter.h"
#include "auxiliaries/PathParameter.h"
#include "auxiliaries/UnitParameterTemplate.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/math/LimitsParameter.h"

#include <functional>

namespace lirka::test
{
/// What a user may do to a parameter, with a text that names the value.
struct ParameterChange
{
  std::string value;
  std::function<void()> make;
};
using ParameterChanges = std::vector<ParameterChange>;

namespace extremes
{
template<class P> boost::intrusive_ptr<P> as(const aux::ParameterPtr& parameter)
{
  // Null for a parameter of another kind, which the callers use as their test.
  return boost::dynamic_pointer_cast<P>(parameter);
}

// Callers spell out both types, because T cannot be deduced from a list in braces.
template<class P, class T> void add(const P& parameter, const std::vector<T>& values, ParameterChanges& changes)
{
  for (const T& value : values)
    changes.push_back({aux::valueToText(value), [=] { parameter->setValue(value, true); }});
}

template<class T> void addNumbers(const aux::ParameterPtr& parameter, ParameterChanges& changes)
{
  if (const auto number = as<aux::NumericParameter<T>>(parameter))
    add<decltype(number), T>(number, {number->getLowerLimit(), number->getUpperLimit()}, changes);
  if (const auto limits = as<aux::math::LimitsParameter<T>>(parameter))
  {
    const aux::math::Limits<T> lower = limits->getRangeOfLowerLimit(), upper = limits->getRangeOfUpperLimit();
    // The widest range, then the one between the inner ends. If the lower limit may lie in 0 to 4
    // and the upper in 6 to 20, this gives 0 to 20 and 4 to 6.
    for (const auto& [first, last] : {std::pair(lower.lower, upper.upper), std::pair(lower.upper, upper.lower)})
      changes.push_back({aux::valueToText(first) + " to " + aux::valueToText(last),
                         [limits, range = aux::math::Limits<T>(first, last)] { limits->setValue(range, true); }});
  }
}

/// Each entry by itself, since all together may be too much.
template<class T> void addLists(const aux::ParameterPtr& parameter, ParameterChanges& changes)
{
  const auto list = as<aux::NumericVectorParameter<T>>(parameter);
  // The third value is the entry's own at the time of listing, so whoever makes the changes in
  // order puts an entry back before the next one is tried. For another kind of parameter, list is
  // null and the loop ends at once.
  for (size_t i = 0; list && i < list->size(); ++i)
    for (const T value : {list->getLowerLimit(), list->getUpperLimit(), list->getValue()[i]})
      changes.push_back({aux::valueToText(value) + " at " + std::to_string(i), [=] {
                           // Another change may have shortened the list since the listing.
                           if (i < list->size())
                             list->setValue(i, value, true);
                         }});
}

/// Files may hold counts and sizes beyond the limits.
inline void addStored(const aux::ParameterPtr& parameter, ParameterChanges& changes)
{
  const auto list = as<aux::UIntVectorParameter>(parameter);
  if (!list && !as<aux::UIntParameter>(parameter))
    return;
  for (const char* const text : {"0", "4294967295"})
    changes.push_back({std::string(text) + " in a file", [=] {
                         // A single number is the text of the node itself, while a list has an
                         // empty text and one child without a key for each entry it has at that
                         // moment.
                         aux::ConfigurationNode node(list ? "" : text);
                         for (size_t i = 0; list && i < list->size(); ++i)
                           node.push_back({"", aux::ConfigurationNode(text)});
                         parameter->readFromNode(node);
                         parameter->emitChangedSignal();
                       }});
}

inline void addObjects(const aux::ParameterPtr& parameter, ParameterChanges& changes)
{
  const auto object = as<aux::ObjectParameter>(parameter);
  const auto list = as<aux::ObjectListParameter>(parameter);
  std::vector<std::string> types;
  if (object)
    object->listTypes(types);
  if (list)
    list->listTypes(types);
  for (const std::string& type : types)
    changes.push_back({type, [=] { object ? object->setType(type) : list->pushBack(type); }});
  // Comes last, so that changes made in order empty the list after an object of each type was
  // added.
  if (list)
    changes.push_back({"no objects", [=] { list->removeAll(); }});
}
}

/// To the limits of a number, to each value of an enumeration that users are offered, to each type of object, to odd
/// texts.
inline ParameterChanges listExtremesOf(const aux::ParameterPtr& parameter)
{
  ParameterChanges changes;
  extremes::addNumbers<double>(parameter, changes);
  extremes::addNumbers<unsigned int>(parameter, changes);
  extremes::addNumbers<int>(parameter, changes);
  extremes::addNumbers<unit::Time>(parameter, changes);
  extremes::addNumbers<unit::Length>(parameter, changes);
  extremes::addNumbers<unit::Velocity>(parameter, changes);
  extremes::addNumbers<unit::Acceleration>(parameter, changes);
  extremes::addNumbers<unit::PlaneAngle>(parameter, changes);
  extremes::addNumbers<unit::AngularVelocity>(parameter, changes);
  extremes::addNumbers<unit::Frequency>(parameter, changes);
  extremes::addLists<double>(parameter, changes);
  extremes::addLists<unsigned int>(parameter, changes);
  extremes::addStored(parameter, changes);
  extremes::addObjects(parameter, changes);
  // The opposite of the value at the time of listing, so a second call does not switch it back.
  if (const auto flag = extremes::as<aux::BoolParameter>(parameter))
    extremes::add<decltype(flag), bool>(flag, {!flag->getValue()}, changes);
  if (const auto text = extremes::as<aux::StringParameter>(parameter))
    extremes::add<decltype(text), std::string>(text, {"", "no \"such\" thing, 1"}, changes);
  if (const auto path = extremes::as<aux::PathParameter>(parameter))
    for (const char* const value : {"", "/no/such/place"})
      changes.push_back({value, [=] { path->setValue(std::string(value), true); }});
  // Whether a value is enabled is asked during the listing, not when the change is made.
  if (const auto choice = extremes::as<aux::EnumParameter>(parameter))
    for (const aux::Enum& value : choice->getEnumDeclaration()->list())
      if (choice->isEnabled(value.id()))
        changes.push_back({value.name(), [=, id = value.id()] { choice->setValue(id, true); }});
  return changes;
}
}
