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
  ConfigurationNode& list = root.push_back({name, ConfigurationNode()})->second;
  for (const std::string& text : texts)
    list.push_back({key, ConfigurationNode()})->second.data() = text;
}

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

template<class T> void VectorParameter<T>::setValue(size_t index, const T& value, bool lock)
{
  LIRKA_ASSERT(index < this->mValues.size());
  bool isNew = false;
  change(lock, [&] {
    isNew = !(mValues[index] == value);
    mValues[index] = value;
  });
  if (isNew)
    emitChangedSignal();
}

template<class T> void VectorParameter<T>::setValue(const std::vector<T>& values, bool lock)
{
  const std::vector<T> given = values; // may be the parameter's own list
  bool isResized = false;
  bool isNew = false;
  change(lock, [&] {
    isResized = mValues.size() != given.size();
    resize(given.size(), mDefaultValue, true);
    isNew = !std::equal(mValues.begin(), mValues.end(), given.begin());
    mValues = given;
  });
  if (isNew)
    emitChangedSignal();
  if (isResized)
    emitPropertyChangedSignal();
}

template<class T> void VectorParameter<T>::resize(size_t size, const T& value, bool quiet)
{
  const T fill = value; // may be one of the entries
  mSingleValueConst.resize(size);
  if (size == mValues.size())
    return;
  if (mDefaultList.size() < mValues.size())
    mDefaultList.resize(mValues.size());
  std::copy(mValues.begin(), mValues.end(), mDefaultList.begin());
  mValues.resize(size, fill);
  std::copy_n(mDefaultList.begin(), std::min(size, mDefaultList.size()), mValues.begin());
  if (!quiet)
    emitPropertyChangedSignal();
}

template<class T> void VectorParameter<T>::resizeWithDefault(size_t size)
{
  const T fill = getDefaultValue();
  {
    const WriteLocker locker(this);
    if (size == mValues.size())
      return;
    resize(size, fill, true);
    setDefaultSize(size);
  }
  emitPropertyChangedSignal();
}

template<class T> void VectorParameter<T>::makeDefault()
{
  mValues = mDefaultSize ? std::vector<T>(mDefaultSize, mDefaultValue) : mDefaultList;
  mSingleValueConst.assign(mValues.size(), false);
}

template<class T> T VectorParameter<T>::getDefaultValue() const
{
  if (mDefaultSize)
    return mDefaultValue;
  if (mDefaultList.empty())
    LIRKA_THROW(NoDefaultException, "the parameter " + getName() + " has no default value");
  return mDefaultList.front();
}

template<class T> void VectorParameter<T>::setDefaultSize(size_t size)
{
  if (!mDefaultSize && !mDefaultList.empty())
    mDefaultValue = mDefaultList.front(); // as getDefaultValue() tells
  mDefaultSize = size;
}

template<class T> void VectorParameter<T>::readFromNode(const ConfigurationNode& node)
{
  warnOfTextForList(*this, node);
  mValues.clear();
  mSingleValueConst.clear();
  for (const std::string& text : textsIn(node))
  {
    try
    {
      mValues.push_back(valueFromText<T>(text));
    }
    catch (const ConversionFailedException& error)
    {
      throwUnreadable(text, error.getMessage() + " It is an entry of the parameter \"" + getName() + "\".");
    }
    mSingleValueConst.push_back(false);
  }
}

template<class T> std::vector<std::string> VectorParameter<T>::texts() const
{
  std::vector<std::string> result;
  for (const T& value : mValues)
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
  writeList(root, name, texts(), name + "Elem");
}

template<class T> void VectorParameter<T>::copyValueFrom(ConstParameterPtr other)
{
  const auto* source = dynamic_cast<const VectorParameter*>(other.get());
  if (!source)
    ParameterTemplateDetails::throwUncopyable("vector ", *this, *other);
  setValue(copiedValue(source), !heldParameterLocks::areHeld());
}

template<class T> bool VectorParameter<T>::canCopyFrom(ConstParameterPtr other) const
{
  return dynamic_cast<const VectorParameter*>(other.get()) != nullptr;
}

template<class T> bool VectorParameter<T>::isSingleValueConst(size_t index) const
{
  LIRKA_ASSERT(index < mSingleValueConst.size());
  return isConstant() || mSingleValueConst[index];
}

template<class T> void VectorParameter<T>::setSingleValueConst(size_t index)
{
  LIRKA_ASSERT(index < mSingleValueConst.size());
  mSingleValueConst[index] = true;
  emitPropertyChangedSignal();
}

template<class T> void VectorParameter<T>::resetSingleValueConst()
{
  mSingleValueConst.assign(mSingleValueConst.size(), false);
  emitPropertyChangedSignal();
}

template<class T> void VectorParameter<T>::follow(const std::map<size_t, T>& values)
{
  bool isNew = false;
  change(true, [&] {
    mSingleValueConst.assign(mValues.size(), false);
    for (const auto& [index, value] : values)
      if (index < mValues.size())
      {
        isNew |= !(mValues[index] == value);
        mValues[index] = value;
        mSingleValueConst[index] = true;
      }
  });
  if (isNew)
    emitChangedSignal();
  emitPropertyChangedSignal();
}

template<class T> void VectorParameter<T>::pushBack(const T& value)
{
  mValues.push_back(value);
  mSingleValueConst.push_back(false);
  emitChangedSignal();
}

template<class T> void VectorParameter<T>::eraseAll(const T& value)
{
  const T erased = value; // may be one of the entries
  for (size_t index = 0; index < mValues.size();)
  {
    if (!(mValues[index] == erased))
    {
      ++index;
      continue;
    }
    LIRKA_ASSERT(index < this->mSingleValueConst.size());
    eraseAt(index);
    emitChangedSignal();
  }
}

template<class T> void VectorParameter<T>::eraseAt(size_t index)
{
  LIRKA_ASSERT(index < this->mValues.size());
  mValues.erase(mValues.begin() + index);
  if (index < mSingleValueConst.size())
    mSingleValueConst.erase(mSingleValueConst.begin() + index);
}

template<class T> void VectorParameter<T>::swap(size_t first, size_t second)
{
  LIRKA_ASSERT(first < this->mValues.size());
  LIRKA_ASSERT(second < this->mValues.size());
  const T kept = mValues[first];
  mValues[first] = mValues[second];
  mValues[second] = kept;
  emitChangedSignal();
}

template class VectorParameter<bool>;
template class VectorParameter<std::string>;
template class VectorParameter<double>;
template class VectorParameter<unsigned int>;
template class VectorParameter<int>;
template class NumericVectorParameter<double>;
template class NumericVectorParameter<unsigned int>;
template class NumericVectorParameter<int>;
}
