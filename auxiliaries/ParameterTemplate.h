#pragma once

#include "auxiliaries/ParameterValue.h"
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
/// getValue() takes no lock: inside a step's compute() the parameters are read-locked already. Elsewhere, beside
/// threads that may set the value, use lockedValue() or hold a ReadLocker. Everything else locks by itself.
template<class T, class ValuePolicy = ParameterTemplateDetails::ValuePolicy<T>>
class ParameterTemplate : public Parameter, public ValuePolicy
{
public:
  explicit ParameterTemplate(Configurable* owner = nullptr, const std::string& name = "")
    : Parameter(owner, name, false),
      mValue(this, T()),
      mDefault()
  {}
  ParameterTemplate(Configurable* owner, const std::string& name, const T& defaultValue)
    : Parameter(owner, name, true),
      mValue(this, defaultValue),
      mDefault(defaultValue)
  {}

  const T& getValue() const { return mValue.get(); }

  /// Setting the value already held does nothing. A validator may refuse a value by throwing.
  /// It always locks, unless the thread holds the lock; the flag is there for older callers.
  virtual void setValue(const T& value, bool /*lock*/ = false)
  {
    if (mValue.read([&](const T& stored) { return stored == value; }))
      return;
    if (mValidator)
      mValidator(value);
    mValue.exchange(value);
    emitChangedSignal();
  }

  void setDefault(const T& value) { mDefault = value; }
  void setValidator(boost::function<void(const T&)> function) { mValidator = function; }
  void makeDefault() override { setValue(mDefault, false); }

  /// Stores what the text says, silently and unchecked; an unreadable text gives the default and a warning.
  void readFromNode(const ConfigurationNode& node) override
  {
    const std::string& text = ParameterTemplateDetails::textIn(node);
    if (!ParameterTemplateDetails::readOrWarn(*this, [&] { mValue.exchange(whenRead(this->valueOf(text))); }))
      makeDefault();
  }

  void writeToNode(ConfigurationNode& root) const override
  {
    ParameterTemplateDetails::writeText(root, getName(), this->textOf(mValue.read()));
  }

  void writeToNodeXML(ConfigurationNode& root) const override
  {
    ParameterTemplateDetails::writeText(root, ParameterTemplateDetails::keyForXML(getName()),
                                        this->textOf(mValue.read()));
  }

  void copyValueFrom(ConstParameterPtr other) override
  {
    const auto* source = dynamic_cast<const ParameterTemplate*>(other.get());
    if (!source)
      ParameterTemplateDetails::throwUncopyable("", *this, *other);
    setValue(source->mValue.read());
  }

  bool canCopyFrom(ConstParameterPtr other) const override
  {
    return dynamic_cast<const ParameterTemplate*>(other.get()) != nullptr;
  }

protected:
  /// What to hold when a configuration holds the value.
  virtual T whenRead(const T& stored) const { return stored; }

  ParameterValue<T> mValue;

private:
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
