#pragma once

#include "auxiliaries/Parameter.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/valueText.h"

#include <boost/function.hpp>

namespace lirka::aux
{
namespace ParameterTemplateDetails
{
/// How a value is written to and read from a configuration tree. Kinds whose values need more bring their own policy.
template<class T> class ValuePolicy
{
protected:
  std::string textOf(const T& value) const { return valueToText(value); }
  T valueOf(const std::string& text) const { return valueFromText<T>(text); }
};

void writeText(ConfigurationNode& root, const std::string& key, std::string text);
const std::string& textIn(const ConfigurationNode& node);
std::string keyForXML(const std::string& parameterName);
void warnWhileReading(const Parameter& parameter, const std::string& problem);
[[noreturn]] void throwUncopyable(const char* kind, const Parameter& self, const Parameter& other);
/// Calls read, and logs why when the text could not be converted.
bool readOrWarn(const Parameter& parameter, const boost::function<void()>& read);
}

/// A parameter that holds one value with a default.
///
/// getValue() takes no lock. Inside a step's compute() the parameters are read-locked already; elsewhere a reader that
/// runs beside writers holds a ReadLocker. setValue(value, true) locks by itself, so the caller must hold no lock.
template<class T, class ValuePolicy = ParameterTemplateDetails::ValuePolicy<T>>
class ParameterTemplate : public Parameter, public ValuePolicy
{
public:
  explicit ParameterTemplate(Configurable* owner = nullptr, const std::string& name = "")
    : Parameter(owner, name, false),
      mValue(),
      mDefault()
  {}
  ParameterTemplate(Configurable* owner, const std::string& name, const T& defaultValue)
    : Parameter(owner, name, true),
      mValue(defaultValue),
      mDefault(defaultValue)
  {}

  const T& getValue() const { return mValue; }

  /// Setting the value already held does nothing. A validator may refuse a value by throwing.
  virtual void setValue(const T& value, bool lock = false)
  {
    if (isHeld(value, lock))
      return;
    if (mValidator)
      mValidator(value);
    change(lock, [&] { mValue = value; });
    emitChangedSignal();
  }

  void setDefault(const T& value) { mDefault = value; }
  void setValidator(boost::function<void(const T&)> function) { mValidator = function; }
  void makeDefault() override { setValue(mDefault, false); }

  /// Stores what the text says, silently and unchecked; an unreadable text gives the default and a warning.
  void readFromNode(const ConfigurationNode& node) override
  {
    const std::string& text = ParameterTemplateDetails::textIn(node);
    if (!ParameterTemplateDetails::readOrWarn(*this, [&] { mValue = this->valueOf(text); }))
      makeDefault();
  }

  void writeToNode(ConfigurationNode& root) const override
  {
    ParameterTemplateDetails::writeText(root, getName(), this->textOf(mValue));
  }

  void writeToNodeXML(ConfigurationNode& root) const override
  {
    ParameterTemplateDetails::writeText(root, ParameterTemplateDetails::keyForXML(getName()), this->textOf(mValue));
  }

  void copyValueFrom(ConstParameterPtr other) override
  {
    const auto* source = dynamic_cast<const ParameterTemplate*>(other.get());
    if (!source)
      ParameterTemplateDetails::throwUncopyable("", *this, *other);
    setValue(copiedValue(source), !heldParameterLocks::areHeld());
  }

  bool canCopyFrom(ConstParameterPtr other) const override
  {
    return dynamic_cast<const ParameterTemplate*>(other.get()) != nullptr;
  }

protected:
  T mValue;

private:
  bool isHeld(const T& value, bool lock) const
  {
    if (!lock)
      return mValue == value;
    const ReadLocker locker(this);
    return mValue == value;
  }

  T mDefault;
  boost::function<void(const T&)> mValidator;
};

using BoolParameter = ParameterTemplate<bool>;
using StringParameter = ParameterTemplate<std::string>;

extern template class ParameterTemplate<bool>;
extern template class ParameterTemplate<std::string>;
extern template class ParameterTemplate<double>;
extern template class ParameterTemplate<unsigned int>;
extern template class ParameterTemplate<int>;
}
