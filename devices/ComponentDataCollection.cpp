/*
 * Keeps the commands or the measurements of a component as one matrix per type and side, beside
 * their names, sizes, transformations and the outcomes of communication. Each public operation
 * takes mLock once, and the private helpers expect it to be held already. Matrices are exchanged
 * whole under the lock of their own data object, which is taken inside mLock and never the other
 * way round here. Measurements are written to DEVICE and reach USER through publish(). Commands go
 * to USER, or wait in INITIAL_USER for applyInitialValues(), and are refused while the matrix they
 * would replace is empty.
 */
#include "devices/ComponentDataCollection.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/stringFunctions.h"

namespace lirka::dev
{
namespace
{
// Copies of a cv::Mat share their pixels, so callers clone a matrix first that someone else may
// still write to.
void replaceMatrix(const aux::MatDataPtr& data, const cv::Mat& matrix)
{
  const QWriteLocker locker(&data->getLock());
  data->setData(matrix);
}

cv::Mat matrixOf(const aux::MatDataPtr& data)
{
  const QReadLocker locker(&data->getLock());
  return data->getData();
}

// The reference points into the pixels, which must outlive it: in getElement() the temporary
// matrix lives until the float is copied out.
const float& elementOf(const cv::Mat& matrix, int index)
{
  LIRKA_ASSERT(matrix.type() == CV_32F && index >= 0 && index < matrix.rows);
  return matrix.at<float>(index, 0);
}
}

// Types

void Component::DataCollection::installType(Type type, const std::string& name)
{
  const QWriteLocker locker(&mLock);
  if (mSides.count(type))
    LIRKA_THROW(DuplicateTypeException, "This type already exists.");
  mInstalledTypeNames[type] = name;
  // Every side needs an object of its own, or publish() would overwrite one side with another.
  // Sizes that were set earlier are not applied here.
  for (aux::MatDataPtr& data : mSides[type])
    data = boost::make_shared<aux::MatData>();
}

bool Component::DataCollection::hasType(Type type) const
{
  const QReadLocker locker(&mLock);
  return mSides.count(type) > 0;
}

std::set<Component::Type> Component::DataCollection::getInstalledTypes() const
{
  const QReadLocker locker(&mLock);
  std::set<Type> types;
  for (const auto& entry : mSides)
    types.insert(entry.first);
  return types;
}

std::string Component::DataCollection::getNameForType(Type type) const
{
  const QReadLocker locker(&mLock);
  const auto name = mInstalledTypeNames.find(type);
  if (name == mInstalledTypeNames.end())
    LIRKA_THROW(TypeNotFoundException, "The requested type is not installed.");
  return name->second;
}

Component::Type Component::DataCollection::getTypeForName(const std::string& name) const
{
  const QReadLocker locker(&mLock);
  // Names need not be unique. The map is ordered by type, so the lowest type with this name is
  // found.
  for (const auto& [type, itsName] : mInstalledTypeNames)
    if (itsName == name)
      return type;
  LIRKA_THROW(TypeNotFoundException, "No type with the name \"" + name + "\" was found.");
}

// For messages composed while mLock is held: getNameForType() would lock it again and block, since
// the lock is not recursive.
std::string Component::DataCollection::nameOf(Type type) const
{
  const auto name = mInstalledTypeNames.find(type);
  return name == mInstalledTypeNames.end() ? std::to_string(type) : name->second;
}

// The array is const, but not the objects it points to, so callers can replace matrices through
// it.
const Component::DataCollection::Sides& Component::DataCollection::sidesOf(Type type) const
{
  const auto sides = mSides.find(type);
  if (sides == mSides.end())
    LIRKA_THROW(TypeNotFoundException, "This type is not installed.");
  return sides->second;
}

// Sizes

bool Component::DataCollection::setDimensionality(Type type, std::vector<unsigned int> sizes, int matrixType)
{
  LIRKA_ASSERT(!sizes.empty());
  // A single size means a column: {6} is kept, and later returned, as {6, 1}.
  if (sizes.size() == 1)
    sizes.push_back(1);
  const QWriteLocker locker(&mLock);
  mDimensionalities[type] = sizes;
  const auto sides = mSides.find(type);
  if (sides == mSides.end())
    return false;
  const cv::Mat present = matrixOf(sides->second[USER]);
  // cv::Size takes the width first, so {6, 1} is compared as 1 column by 6 rows. USER stands for
  // all sides here.
  if (present.size() == cv::Size(sizes[1], sizes[0]) && present.type() == matrixType)
    return false;
  for (const aux::MatDataPtr& data : sides->second)
    replaceMatrix(data, cv::Mat::zeros(sizes[0], sizes[1], matrixType));
  // The initial value has just become zeros. If its type stayed listed, applyInitialValues() would
  // put these zeros over a newer command.
  mTypesWithInitialValue.erase(type);
  return true;
}

std::vector<unsigned int> Component::DataCollection::getDimensionality(Type type) const
{
  const QReadLocker locker(&mLock);
  const auto sizes = mDimensionalities.find(type);
  if (sizes == mDimensionalities.end())
    LIRKA_THROW(DimensionalityNotSetException, "No dimensionality set for the given type.");
  return sizes->second;
}

// Values

aux::MatDataPtr Component::DataCollection::getData(Side side, Type type) const
{
  const QReadLocker locker(&mLock);
  const auto sides = mSides.find(type);
  if (sides == mSides.end())
    LIRKA_THROW(TypeNotFoundException, "The given type does not exist.");
  // Both checks count: sizes set before the installation leave the matrix empty, and setMatrix()
  // fills one without recording sizes.
  if (!mDimensionalities.count(type) || matrixOf(sides->second[side]).empty())
    LIRKA_THROW(DimensionalityNotSetException, "The data has not yet been initialized.");
  return sides->second[side];
}

cv::Mat Component::DataCollection::getMatrix(Side side, Type type) const
{
  const QReadLocker locker(&mLock);
  return matrixOf(sidesOf(type)[side]);
}

void Component::DataCollection::setMatrix(Side side, Type type, const cv::Mat& matrix)
{
  const QWriteLocker locker(&mLock);
  replaceMatrix(sidesOf(type)[side], matrix);
}

float Component::DataCollection::getElement(Side side, Type type, int index) const
{
  return elementOf(getMatrix(side, type), index);
}

void Component::DataCollection::publish()
{
  const QWriteLocker locker(&mLock);
  for (const auto& [type, sides] : mSides)
  {
    // The order matters: with 3 in USER and 5 in DEVICE, PREVIOUS_USER becomes 3, USER 5 and
    // DEVICE 0. DEVICE gets a new matrix of zeros because USER may now share the pixels of the
    // measured one.
    const cv::Mat measured = matrixOf(sides[DEVICE]);
    replaceMatrix(sides[PREVIOUS_USER], matrixOf(sides[USER]));
    replaceMatrix(sides[USER], measured);
    replaceMatrix(sides[DEVICE], cv::Mat::zeros(measured.size(), measured.type()));
  }
}

void Component::DataCollection::applyInitialValues()
{
  const QWriteLocker locker(&mLock);
  // The clone keeps both sides apart. Types in use stay as they are, so an initial value alone
  // gives takeCommand() nothing to send.
  for (const Type type : mTypesWithInitialValue)
    replaceMatrix(sidesOf(type)[USER], matrixOf(sidesOf(type)[INITIAL_USER]).clone());
}

// What users set

void Component::DataCollection::checkExclusiveness(Type type, const Component& component) const
{
  // Once a command of type 1 is set, type 1 passes again and type 2 throws, until
  // forgetTypesInUse().
  if (!mTypesInUse.empty() && !mTypesInUse.count(type))
    LIRKA_THROW(CouldNotGuessCommandTypeException, "You used more than one type of commands. Component "
                                                     + component.prettifyName() + " cannot handle this.");
}

std::string Component::DataCollection::setUserCommand(Type type, const cv::Mat& matrix, const Component& component)
{
  const QWriteLocker locker(&mLock);
  // Checked before anything is replaced, so that a command of a second type leaves the stored
  // matrices untouched.
  checkExclusiveness(type, component);
  const std::string refusal = replaceCommand(USER, type, matrix);
  if (refusal.empty())
    mTypesInUse.insert(type);
  return refusal;
}

std::string Component::DataCollection::setInitialCommand(Type type, const cv::Mat& matrix)
{
  const QWriteLocker locker(&mLock);
  const std::string refusal = replaceCommand(INITIAL_USER, type, matrix);
  if (refusal.empty())
    mTypesWithInitialValue.insert(type);
  return refusal;
}

std::string Component::DataCollection::replaceCommand(Side side, Type type, const cv::Mat& matrix)
{
  const aux::MatDataPtr& data = sidesOf(type)[side];
  const cv::Mat present = matrixOf(data);
  // With 6 by 1 stored, a 7 by 1 matrix is refused, and the text names the sizes "6,1" and "7,1".
  if (present.empty() || matrix.size != present.size || matrix.type() != present.type())
  {
    const auto size = [](const cv::Mat& of) { return std::to_string(of.rows) + "," + std::to_string(of.cols); };
    return "New buffer object has wrong size or type. Old Buffer Size: " + size(present) + " New Size: " + size(matrix)
           + ". Old Buffer Type: " + std::to_string(present.type()) + " New Type: " + std::to_string(matrix.type());
  }
  replaceMatrix(data, matrix.clone());
  return "";
}

void Component::DataCollection::setUserCommandElement(Type type, int index, float value, const Component& component)
{
  const QWriteLocker locker(&mLock);
  checkExclusiveness(type, component);
  const aux::MatDataPtr& data = sidesOf(type)[USER];
  // Works on a copy, since the old matrix may have been handed out. The lock is held from reading
  // to replacing, so that two threads setting different elements do not lose one of them.
  cv::Mat changed = matrixOf(data).clone();
  // Called for its check alone, which must come before the write: its const result cannot be
  // assigned to.
  elementOf(changed, index);
  changed.at<float>(index, 0) = value;
  replaceMatrix(data, changed);
  mTypesInUse.insert(type);
}

std::set<Component::Type> Component::DataCollection::getTypesInUse() const
{
  const QReadLocker locker(&mLock);
  return mTypesInUse;
}

void Component::DataCollection::forgetTypesInUse()
{
  const QWriteLocker locker(&mLock);
  mTypesInUse.clear();
}

// Transformations

void Component::DataCollection::registerTransformation(Type from, Type to, const TransformationHook& hook)
{
  const QWriteLocker locker(&mLock);
  if (!mTransformationHooks.emplace(std::make_pair(from, to), hook).second)
    LIRKA_THROW(DuplicateTransformationHookException,
                "A transformation hook from \"" + nameOf(from) + "\" to \"" + nameOf(to) + "\" is already set.");
}

Component::TransformationHook Component::DataCollection::findTransformation(Type from, Type to) const
{
  const QReadLocker locker(&mLock);
  const auto hook = mTransformationHooks.find({from, to});
  // Returns a copy, so that the hook runs without the lock and may use the collection itself.
  return hook == mTransformationHooks.end() ? TransformationHook() : hook->second;
}

// Subsets

void Component::DataCollection::defineSubset(const std::string& name)
{
  const QWriteLocker locker(&mLock);
  if (!mSubsets.emplace(name, std::vector<Type>()).second)
    LIRKA_THROW(DuplicateUserSelectableCommandTypeSubsetNameException,
                "The group name \"" + name + "\" already exists.");
}

namespace
{
// A template because addToSubset() needs a subset it can change and getSubset() has only a const
// map. The caller holds mLock, as the result refers into the map.
template<class Subsets> auto& findSubset(Subsets& subsets, const std::string& name)
{
  const auto subset = subsets.find(name);
  if (subset == subsets.end())
    LIRKA_THROW(Component::UserSelectableCommandTypeSubsetNameNotFoundException,
                "Could not find a group with the name \"" + name + "\".");
  return subset->second;
}
}

void Component::DataCollection::addToSubset(const std::string& name, Type type)
{
  const QWriteLocker locker(&mLock);
  findSubset(mSubsets, name).push_back(type);
}

std::vector<Component::Type> Component::DataCollection::getSubset(const std::string& name) const
{
  const QReadLocker locker(&mLock);
  return findSubset(mSubsets, name);
}

std::vector<std::string> Component::DataCollection::listSubsets() const
{
  const QReadLocker locker(&mLock);
  std::vector<std::string> names;
  for (const auto& subset : mSubsets)
    names.push_back(subset.first);
  return names;
}

void Component::DataCollection::setActiveSubset(const std::string& name)
{
  const QWriteLocker locker(&mLock);
  mActiveSubset = name;
}

// Outcomes

void Component::DataCollection::recordCommunicationSuccess()
{
  const QWriteLocker locker(&mLock);
  mErrorRate.append(0);
}

void Component::DataCollection::recordCommunicationError(const std::string& text)
{
  const QWriteLocker locker(&mLock);
  mErrorRate.append(1);
  mLastErrors.push_back(text);
  // One text is added per call, so dropping one is enough: the sixth pushes out the first.
  if (mLastErrors.size() > ERRORS_KEPT)
    mLastErrors.pop_front();
}

double Component::DataCollection::getErrorRate() const
{
  const QReadLocker locker(&mLock);
  // Successes count 0 and errors 1, so the average is the share of errors: one in four gives 0.25.
  // Without outcomes there is nothing to average.
  return mErrorRate.size() == 0 ? 0 : mErrorRate.getAverage();
}

std::vector<std::string> Component::DataCollection::getLastErrors() const
{
  const QReadLocker locker(&mLock);
  return {mLastErrors.begin(), mLastErrors.end()};
}
}
