/*
 * Implements a parameter that holds a list, with a constancy flag for each entry and a default to
 * return to. Methods alter the state inside mState.change() and emit their signals after it has
 * returned. State::resize() and State::erase() keep the flags in step with the values, so changes
 * of length go through them or treat both lists alike. Reading from a node and makeDefault() emit
 * no signal here.
 */
#include "auxiliaries/VectorParameter.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/stringFunctions.h"
#include "auxiliaries/warnOfTextForList.h"

#include <algorithm>
#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
namespace VectorParameterDetails
{
void writeList(ConfigurationNode& root, const std::string& name, const std::vector<std::string>& texts,
               const std::string& key)
{
  // push_back() takes the name as it is, where put() would split it at dots, and lets many
  // children share one key. Children with empty keys are what Boost's JSON writer turns into an
  // array.
  ConfigurationNode& list = root.push_back({name, ConfigurationNode()})->second;
  for (const std::string& text : texts)
    list.push_back({key, ConfigurationNode()})->second.data() = text;
}

// Ignores the children's keys, so lists from writeToNode() and writeToNodeXML() read alike.
std::vector<std::string> textsIn(const ConfigurationNode& node)
{
  std::vector<std::string> texts;
  for (const auto& entry : node)
    texts.push_back(entry.second.data());
  return texts;
}

void throwUnreadable(const std::string& text, const std::string& reason)
{
  LIRKA_THROW(InvalidValueException,
              "Failed to read vector entry from string \"" + text + "\". Boost says: ptree_bad_data. " + reason);
}
}

using namespace VectorParameterDetails;

// Remembers entries that shrinking cuts off, so that growing brings them back before the fill is
// used. With an empty defaultList, {1, 2, 3} resized to 1 gives {1} and keeps {1, 2, 3}; resized
// to 4 with fill 9 it then gives {1, 2, 3, 9}.
template<class T> void VectorParameter<T>::State::resize(size_t size, const T& fill)
{
  // Comes before the early return, so the flags get the right length even if the values have it
  // already. New flags are false.
  areConstant.resize(size);
  if (size == values.size())
    return;
  if (defaultList.size() < values.size())
    defaultList.resize(values.size());
  std::copy(values.begin(), values.end(), defaultList.begin());
  values.resize(size, fill);
  std::copy_n(defaultList.begin(), std::min(size, defaultList.size()), values.begin());
}

// Removes the flag along with its entry, or else the flags behind it would belong to the wrong
// values.
template<class T> void VectorParameter<T>::State::erase(size_t index)
{
  values.erase(values.begin() + index);
  if (index < areConstant.size())
    areConstant.erase(areConstant.begin() + index);
}

template<class T> void VectorParameter<T>::State::setDefaultSize(size_t size)
{
  if (size == 0) // An empty default would have no value for entries that come later.
    return;
  // Once defaultSize is set, makeDefault() fills the list from defaultValue and no longer uses
  // defaultList, so the present default must be stored there first.
  if (hasDefaultValue())
    defaultValue = getDefaultValue();
  defaultSize = size;
}

template<class T> void VectorParameter<T>::setValue(size_t index, const T& value, bool)
{
  const bool isNew = mState.change([&](State& state) {
    LIRKA_ASSERT(index < state.values.size());
    const bool differs = !(state.values[index] == value);
    state.values[index] = value;
    return differs;
  });
  if (isNew)
    emitChangedSignal();
}

template<class T> void VectorParameter<T>::setValue(const std::vector<T>& values, bool)
{
  const std::vector<T> given = values; // may be the parameter's own list
  bool isResized = false;
  bool isNew = false;
  mState.change([&](State& state) {
    isResized = state.values.size() != given.size();
    // Although the values are replaced below, this saves the old ones in defaultList, adapts the
    // flags and gives std::equal() two lists of one length. Cutting {1, 2, 3} to {1, 2} therefore
    // leaves isNew false, and only the property signal follows.
    state.resize(given.size(), state.defaultValue);
    isNew = !std::equal(state.values.begin(), state.values.end(), given.begin());
    state.values = given;
  });
  if (isNew)
    emitChangedSignal();
  if (isResized)
    emitPropertyChangedSignal();
}

template<class T> void VectorParameter<T>::resize(size_t size, const T& value, bool quiet)
{
  const T fill = value; // may be one of the entries
  const bool isNew = mState.change([&](State& state) {
    const bool differs = size != state.values.size();
    state.resize(size, fill);
    return differs;
  });
  if (isNew && !quiet)
    emitPropertyChangedSignal();
}

template<class T> void VectorParameter<T>::resizeWithDefault(size_t size)
{
  // Throws before anything has changed if there is no default value.
  const T fill = getDefaultValue();
  const bool isNew = mState.change([&](State& state) {
    if (size == state.values.size())
      return false;
    state.resize(size, fill);
    // Only a real change of size sets the default size. With 0 the list becomes empty but the
    // default stays.
    state.setDefaultSize(size);
    return true;
  });
  if (isNew)
    emitPropertyChangedSignal();
}

template<class T> void VectorParameter<T>::makeDefault()
{
  mState.change([](State& state) {
    // A defaultSize of 3 with the defaultValue 7 gives {7, 7, 7}; with a defaultSize of 0 the list
    // comes from defaultList. All entries lose their constancy.
    state.values = state.defaultSize ? std::vector<T>(state.defaultSize, state.defaultValue) : state.defaultList;
    state.areConstant.assign(state.values.size(), false);
  });
}

template<class T> T VectorParameter<T>::getDefaultValue() const
{
  const auto value = mState.read([](const State& state) {
    return state.hasDefaultValue() ? std::optional<T>(state.getDefaultValue()) : std::nullopt;
  });
  if (!value)
    LIRKA_THROW(NoDefaultException, "the parameter " + getName() + " has no default value");
  return *value;
}

template<class T> void VectorParameter<T>::setDefaultSize(size_t size)
{
  mState.change([&](State& state) { state.setDefaultSize(size); });
}

template<class T> void VectorParameter<T>::readFromNode(const ConfigurationNode& node)
{
  // As in a file from when a list was a single value. Users could not enter anything into an empty one.
  if (warnOfTextForList(*this, node) && getHasDefault())
    return makeDefault();
  std::vector<T> values;
  // Also runs when an entry cannot be converted: the texts "1", "x", "3" read as int leave the
  // list {1}, and then the exception follows. The default is not touched.
  const auto store = [&] {
    mState.change([&](State& state) {
      state.values.swap(values);
      state.areConstant.assign(state.values.size(), false);
    });
  };
  for (const std::string& text : textsIn(node))
    try
    {
      values.push_back(whenRead(valueFromText<T>(text)));
    }
    catch (const ConversionFailedException& error)
    {
      store();
      throwUnreadable(text, error.getMessage() + " It is an entry of the parameter \"" + getName() + "\".");
    }
  store();
}

template<class T> std::vector<std::string> VectorParameter<T>::texts() const
{
  std::vector<std::string> result;
  // Works on a copy of the list, so the conversion to text happens after read() has returned.
  for (const T& value : mState.read([](const State& state) { return state.values; }))
    result.push_back(valueToText<T>(value));
  return result;
}

template<class T> void VectorParameter<T>::writeToNode(ConfigurationNode& root) const
{
  writeList(root, getName(), texts(), "");
}

template<class T> void VectorParameter<T>::writeToNodeXML(ConfigurationNode& root) const
{
  const std::string name = toUpperCamelCase(getName(), " ");
  // XML elements need a name, so the entries cannot have the empty key used in writeToNode().
  writeList(root, name, texts(), name + "Elem");
}

template<class T> void VectorParameter<T>::copyValueFrom(ConstParameterPtr other)
{
  const auto* source = dynamic_cast<const VectorParameter*>(other.get());
  if (!source)
    ParameterTemplateDetails::throwUncopyable("vector ", *this, *other);
  // Takes over the values only. Entries that remain keep this parameter's own flags, and
  // setValue() emits the signals.
  setValue(lockedValue(source));
}

template<class T> bool VectorParameter<T>::canCopyFrom(ConstParameterPtr other) const
{
  return dynamic_cast<const VectorParameter*>(other.get()) != nullptr;
}

template<class T> bool VectorParameter<T>::isSingleValueConst(size_t index) const
{
  const bool isSingle = mState.read([&](const State& state) {
    LIRKA_ASSERT(index < state.areConstant.size());
    return static_cast<bool>(state.areConstant[index]);
  });
  // A constant parameter makes each entry constant, whatever its own flag says.
  return isSingle || isConstant();
}

template<class T> void VectorParameter<T>::setSingleValueConst(size_t index)
{
  mState.change([&](State& state) {
    LIRKA_ASSERT(index < state.areConstant.size());
    state.areConstant[index] = true;
  });
  emitPropertyChangedSignal();
}

template<class T> void VectorParameter<T>::resetSingleValueConst()
{
  mState.change([](State& state) { state.areConstant.assign(state.areConstant.size(), false); });
  emitPropertyChangedSignal();
}

// Flags before the index are cleared: with four entries and index 2 they become false, false,
// true, true. An index past the end leaves no entry constant.
template<class T> void VectorParameter<T>::setConstantFrom(size_t index)
{
  const bool isNew = mState.change([&](State& state) {
    std::vector<bool> areConstant(state.values.size(), false);
    std::fill(areConstant.begin() + std::min(index, areConstant.size()), areConstant.end(), true);
    areConstant.swap(state.areConstant);
    // After the swap the local list holds the former flags, so this tells whether any has changed.
    return areConstant != state.areConstant;
  });
  if (isNew)
    emitPropertyChangedSignal();
}

// Makes exactly the given entries constant; flags from before are dropped. For {1, 2, 3}, the
// values 5 at index 1 and 9 at index 7 give {1, 5, 3} with only index 1 constant, since indices
// past the end are skipped.
template<class T> void VectorParameter<T>::follow(const std::map<size_t, T>& values)
{
  bool isNew = false;
  mState.change([&](State& state) {
    state.areConstant.assign(state.values.size(), false);
    for (const auto& [index, value] : values)
      if (index < state.values.size())
      {
        isNew |= !(state.values[index] == value);
        state.values[index] = value;
        state.areConstant[index] = true;
      }
  });
  if (isNew)
    emitChangedSignal();
  emitPropertyChangedSignal();
}

template<class T> void VectorParameter<T>::pushBack(const T& value)
{
  mState.change([&](State& state) {
    // The standard lets push_back() take a reference to one of the vector's own entries, so no
    // copy is needed first.
    state.values.push_back(value);
    state.areConstant.push_back(false);
  });
  emitChangedSignal();
}

template<class T> void VectorParameter<T>::eraseAll(const T& value)
{
  const T erased = value; // may be one of the entries
  const auto eraseOne = [&](State& state) {
    const auto found = std::find(state.values.begin(), state.values.end(), erased);
    if (found == state.values.end())
      return false;
    state.erase(found - state.values.begin());
    return true;
  };
  // Each round erases one entry and then emits, so {1, 2, 1} without 1 becomes {2} after two
  // signals. Slots may alter the list in between, which is why every round searches from the
  // beginning.
  while (mState.change(eraseOne))
    emitChangedSignal();
}

// Unlike eraseAll() it emits no signal.
template<class T> void VectorParameter<T>::eraseAt(size_t index)
{
  mState.change([&](State& state) {
    LIRKA_ASSERT(index < state.values.size());
    state.erase(index);
  });
}

template<class T> void VectorParameter<T>::swap(size_t first, size_t second)
{
  mState.change([&](State& state) {
    LIRKA_ASSERT(first < state.values.size());
    LIRKA_ASSERT(second < state.values.size());
    // Must be a T, not auto: for bool, auto would be a proxy for the bit that the next line
    // overwrites. The flags stay at their positions and do not move with the values.
    const T kept = state.values[first];
    state.values[first] = state.values[second];
    state.values[second] = kept;
  });
  emitChangedSignal();
}

// The bodies are visible only here, so a further entry type needs its own line.
template class VectorParameter<bool>;
template class VectorParameter<std::string>;
template class VectorParameter<double>;
template class VectorParameter<unsigned int>;
template class VectorParameter<int>;
template class NumericVectorParameter<double>;
template class NumericVectorParameter<unsigned int>;
template class NumericVectorParameter<int>;
}
