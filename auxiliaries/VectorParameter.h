#pragma once

#include "auxiliaries/NumericParameter.h"

#include <map>
#include <vector>

namespace lirka::aux
{
namespace VectorParameterDetails
{
/// Appends a list with one entry for each text, all with the same key.
void writeList(ConfigurationNode& root, const std::string& name, const std::vector<std::string>& texts,
               const std::string& key);
std::vector<std::string> textsIn(const ConfigurationNode& node);
[[noreturn]] void throwUnreadable(const std::string& text, const std::string& reason);
}

/// An ordered list of values. It remembers entries that resize() cut off, and brings them back when it grows again.
///
/// getValue() and size() take no lock: see ParameterTemplate. Everything else locks by itself.
template<class T> class VectorParameter : public Parameter
{
public:
  VectorParameter() : VectorParameter(nullptr, "", false, State()) {}
  VectorParameter(Configurable* owner, const std::string& name, const std::vector<T>& defaultList)
    : VectorParameter(owner, name, true, State{defaultList, defaultList, std::vector<bool>(defaultList.size())})
  {}
  VectorParameter(Configurable* owner, const std::string& name, size_t defaultSize, const T& defaultValue)
    : VectorParameter(
      owner, name, true,
      State{std::vector<T>(defaultSize, defaultValue), {}, std::vector<bool>(defaultSize), defaultSize, defaultValue})
  {}

  const std::vector<T>& getValue() const { return mState.get().values; }
  size_t size() const { return getValue().size(); }

  virtual void setValue(size_t index, const T& value, bool lock = false);
  void setValue(const std::vector<T>& values, bool lock = false);
  /// New entries get the value, unless entries cut off before come back.
  void resize(size_t size, const T& value, bool quiet = false);
  /// Makes this the number of entries, now and by default; new ones get the default value.
  void resizeWithDefault(size_t size);
  void makeDefault() override;
  T getDefaultValue() const;
  /// Makes the default that many copies of the default value.
  void setDefaultSize(size_t size);
  /// False for lists whose default is one of their own.
  bool isDefaultSize(size_t size) const
  {
    return size > 0 && mState.read([&](const State& state) { return state.defaultSize == size; });
  }

  void readFromNode(const ConfigurationNode& node) override;
  void writeToNode(ConfigurationNode& root) const override;
  void writeToNodeXML(ConfigurationNode& root) const override;
  void copyValueFrom(ConstParameterPtr other) override;
  bool canCopyFrom(ConstParameterPtr other) const override;

  /// For editors: entries marked constant cannot be changed by the user.
  bool isSingleValueConst(size_t index) const;
  void setSingleValueConst(size_t index);
  void resetSingleValueConst();
  /// Marks these entries constant, and no others.
  void setConstantFrom(size_t index);
  /// Sets entries that follow from something else, by index, and marks these and no others constant. Passes over those
  /// that do not exist.
  void follow(const std::map<size_t, T>& values);

  void pushBack(const T& value);
  void eraseAll(const T& value);
  void eraseAt(size_t index);
  void swap(size_t first, size_t second);

protected:
  /// What to hold when a configuration holds the entry.
  virtual T whenRead(const T& stored) const { return stored; }

private:
  struct State
  {
    /// New entries get the fill, unless entries cut off before come back.
    void resize(size_t size, const T& fill);
    void erase(size_t index);
    bool hasDefaultValue() const { return defaultSize || !defaultList.empty(); }
    T getDefaultValue() const { return defaultSize ? defaultValue : defaultList.front(); }
    void setDefaultSize(size_t size);

    std::vector<T> values;
    std::vector<T> defaultList; // also the memory of resize()
    std::vector<bool> areConstant;
    size_t defaultSize = 0; // 0: the default is the list
    T defaultValue = T();
  };

  VectorParameter(Configurable* owner, const std::string& name, bool hasDefault, const State& state)
    : Parameter(owner, name, hasDefault),
      mState(this, state)
  {}

  std::vector<std::string> texts() const;

  ParameterValue<State> mState;
};

/// Forces entries that are set one by one into limits.
template<class T> class NumericVectorParameter : public VectorParameter<T>
{
public:
  NumericVectorParameter() = default;
  NumericVectorParameter(Configurable* owner, const std::string& name, const std::vector<T>& defaultList,
                         const T& lowerLimit = NumericLimits<T>::lowest(),
                         const T& upperLimit = NumericLimits<T>::highest(), double singleStep = 1)
    : VectorParameter<T>(owner, name, defaultList),
      mLowerLimit(lowerLimit),
      mUpperLimit(upperLimit),
      mSingleStep(singleStep)
  {}
  NumericVectorParameter(Configurable* owner, const std::string& name, size_t defaultSize, const T& defaultValue,
                         const T& lowerLimit = NumericLimits<T>::lowest(),
                         const T& upperLimit = NumericLimits<T>::highest(), double singleStep = 1)
    : VectorParameter<T>(owner, name, defaultSize, defaultValue),
      mLowerLimit(lowerLimit),
      mUpperLimit(upperLimit),
      mSingleStep(singleStep)
  {}

  using VectorParameter<T>::setValue;
  void setValue(size_t index, const T& value, bool lock = false) override
  {
    VectorParameter<T>::setValue(index, clamped(value), lock);
  }

  T getLowerLimit() const { return mLowerLimit; }
  T getUpperLimit() const { return mUpperLimit; }
  double getSingleStep() const { return mSingleStep; }

protected:
  T whenRead(const T& stored) const override { return this->isSizing() ? clamped(stored) : stored; }

private:
  T clamped(const T& value) const
  {
    return value < mLowerLimit ? mLowerLimit : mUpperLimit < value ? mUpperLimit : value;
  }

  T mLowerLimit = NumericLimits<T>::lowest();
  T mUpperLimit = NumericLimits<T>::highest();
  double mSingleStep = 1;
};

using DoubleVectorParameter = NumericVectorParameter<double>;
using UIntVectorParameter = NumericVectorParameter<unsigned int>;

extern template class VectorParameter<bool>;
extern template class VectorParameter<std::string>;
extern template class VectorParameter<double>;
extern template class VectorParameter<unsigned int>;
extern template class VectorParameter<int>;
extern template class NumericVectorParameter<double>;
extern template class NumericVectorParameter<unsigned int>;
extern template class NumericVectorParameter<int>;
}
