/*
 * Decides whether the data in a slot suits a step and says why if it does not. FaultCheck turns
 * the text from findFault() into a validity, so the checks derived from it only search for a
 * fault. They work on what snapshotOf() gives them and take null as a sign that the data is no
 * matrix. Some judge the matrix alone, while others compare it with matrices in other slots or
 * with other entries of its collection. And joins several checks into one.
 */
#include "processing/typecheck/typecheck.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/math/matrixTypes.h"
#include "processing/ExternalData.h"
#include "processing/matrixSnapshot.h"

#include <algorithm>
#include <atomic>
#include <mutex>

namespace lirka::proc::typecheck
{
namespace
{
const std::string NO_MATRIX = "Expected MatData, but got something else.";
const std::string EMPTY_MATRIX = "Got an empty matrix, but cannot handle empty matrices.";

template<class T> bool accepts(const std::vector<T>& accepted, T value)
{
  return accepted.empty() || std::find(accepted.begin(), accepted.end(), value) != accepted.end();
}

bool haveSameSize(const aux::MatData& first, const aux::MatData& second, bool acceptTransposedVectors)
{
  // OpenCV compares the number of dimensions and each extent, so 3 x 1 and 1 x 3 differ here. The
  // test below can still pair them, as both have dimensionality 1 and a total of 3.
  if (first.getData().size == second.getData().size)
    return true;
  return acceptTransposedVectors && first.getDimensionality() == 1 && second.getDimensionality() == 1
         && first.getData().total() == second.getData().total();
}

// The cast is not checked at run time, so checks for collections may only be bound to slots that
// are ExternalData.
size_t countAt(const ConstDataSlotPtr& slot)
{
  return boost::static_pointer_cast<const ExternalData>(slot)->getDataCount();
}

/// The matrix at an entry of a collection; null for the given data itself and for other data.
aux::ConstMatDataPtr otherAt(const ConstDataSlotPtr& slot, size_t index, const aux::ConstDataPtr& data)
{
  const aux::ConstDataPtr entry = boost::static_pointer_cast<const ExternalData>(slot)->getData(index);
  return entry == data ? aux::ConstMatDataPtr() : snapshotOf(entry);
}
}

DataSlot::VALIDITY FaultCheck::check(ConstDataSlotPtr slot, aux::ConstDataPtr data, std::string& info) const
{
  const std::string fault = findFault(slot, data);
  if (fault.empty())
    return validityOk();
  info = fault;
  return validityBad();
}

std::string IsMatrix::findFault(const ConstDataSlotPtr&, const aux::ConstDataPtr& data) const
{
  const aux::ConstMatDataPtr matrix = snapshotOf(data);
  return matrix && !matrix->isEmpty() ? "" : NO_MATRIX;
}

// The range 1 to 3 adds 1, 2 and 3. If first is greater than last, nothing is added.
Matrix& Matrix::addAcceptedDimensionalityRange(unsigned int first, unsigned int last)
{
  for (unsigned int dimensionality = first; dimensionality <= last; ++dimensionality)
    addAcceptedDimensionality(dimensionality);
  return *this;
}

Matrix& Matrix::addAcceptedMinimumSizes(const std::vector<std::optional<unsigned int>>& sizes)
{
  // The number of entries is the key, so a second list of the same length replaces the first. The
  // list {2, nullopt} asks two-dimensional matrices for at least two rows and leaves their columns
  // open.
  mMinimumSizes[sizes.size()] = sizes;
  return *this;
}

std::string Matrix::findFault(const ConstDataSlotPtr&, const aux::ConstDataPtr& data) const
{
  const aux::ConstMatDataPtr matrix = snapshotOf(data);
  if (!matrix)
    return NO_MATRIX;
  // An empty matrix is decided here, so one that is accepted skips the tests of type,
  // dimensionality, size and channels.
  if (matrix->isEmpty())
    return mAcceptsEmptyMatrix ? "" : EMPTY_MATRIX;
  if (!accepts(mTypes, matrix->getCvType()))
    return "Cannot handle the matrix type \"" + aux::math::matrixTypeToString(matrix->getData()) + "\".";
  if (!accepts(mDimensionalities, matrix->getDimensionality()))
    return "Cannot handle this dimensionality.";
  const std::string tooSmall = findTooSmallDimension(*matrix);
  if (!tooSmall.empty())
    return tooSmall;
  return accepts(mChannels, static_cast<unsigned int>(matrix->getData().channels()))
           ? ""
           : "Cannot handle this amount of channels.";
}

std::string Matrix::findTooSmallDimension(const aux::MatData& matrix) const
{
  const unsigned int dimensionality = matrix.getDimensionality();
  const auto minimumSizes = mMinimumSizes.find(dimensionality);
  if (minimumSizes == mMinimumSizes.end())
    return "";
  // The list was stored under its own length, so the index cannot run past its end.
  for (unsigned int i = 0; i < dimensionality; ++i)
  {
    const std::optional<unsigned int> minimum = minimumSizes->second[i];
    // A vector is as long as it is, whether it lies or stands.
    const size_t size = dimensionality == 1 ? matrix.getData().total() : matrix.getData().size[i];
    if (minimum && size < *minimum)
      return "The size of dimension " + std::to_string(i) + " is smaller than the required minimum size of "
             + std::to_string(*minimum) + ".";
  }
  return "";
}

// Keeps samples together with the counter value they belong to. Checks may run on several threads
// at once, so the mutex guards both as a pair. Samples are handed out as shared pointers to const,
// so a thread can go on using them while another one replaces them.
class ComparesSlots::Memory
{
public:
  explicit Memory(const boost::shared_ptr<const std::atomic<unsigned int>>& change) : mChange(change) {}

  unsigned int now() const { return *mChange; }
  /// Null when a slot has changed since.
  boost::shared_ptr<const Samples> recall() const
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    return mTakenAt == now() ? mSamples : nullptr;
  }
  void keep(const boost::shared_ptr<const Samples>& samples, unsigned int takenAt)
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    mSamples = samples;
    mTakenAt = takenAt;
  }

private:
  const boost::shared_ptr<const std::atomic<unsigned int>> mChange;
  mutable std::mutex mMutex;
  boost::shared_ptr<const Samples> mSamples;
  // This may equal a counter that still stands at 0, but recall() then gives null all the same, as
  // there are no samples before the first keep().
  unsigned int mTakenAt = 0;
};

void ComparesSlots::rememberUntil(const boost::shared_ptr<const std::atomic<unsigned int>>& change)
{
  mMemory = boost::make_shared<Memory>(change);
}

std::string ComparesSlots::findFault(const ConstDataSlotPtr&, const aux::ConstDataPtr& data) const
{
  const aux::ConstMatDataPtr matrix = snapshotOf(data);
  if (!matrix)
    return "Expected MatData, but got something different.";
  if (!mMemory)
    return findMismatch(*matrix, *takeSamples());
  if (const auto remembered = mMemory->recall(); remembered && !remembered->empty())
  {
    const std::string fault = findMismatch(*matrix, *remembered);
    // Two samples mean that the slots disagree among themselves, so looking again would not help.
    // With a single sample, a mismatch may only show that the samples are older than this matrix,
    // so they are taken anew.
    if (fault.empty() || remembered->size() > 1)
      return fault;
  }
  // Nothing is known yet, or the matrix itself is new and the owner will hear of it in a moment.
  const unsigned int now = mMemory->now();
  // The counter was read before the slots. If it rises while they are being sampled, the samples
  // are kept under the old value and recall() rejects them.
  const auto samples = takeSamples();
  mMemory->keep(samples, now);
  return findMismatch(*matrix, *samples);
}

// Without samples there is nothing to contradict the matrix, so it passes.
std::string ComparesSlots::findMismatch(const aux::MatData& matrix, const Samples& samples) const
{
  for (const auto& [slot, other] : samples)
    if (!match(matrix, *other))
      return "The " + comparedProperty() + " of this matrix does not match the " + comparedProperty()
             + " of the matrix in slot " + slot + ".";
  return "";
}

// Takes the first matrix it finds and the first one that does not match it, then stops. For slots
// of sizes A, A, B, A it returns A and B, so a matrix of size A passes the first sample and fails
// at the second. If all are of size A, one sample is enough, because matching carries over from
// one matrix to the next.
boost::shared_ptr<const ComparesSlots::Samples> ComparesSlots::takeSamples() const
{
  const auto samples = boost::make_shared<Samples>();
  for (auto weakSlot = mSlots.begin(); weakSlot != mSlots.end() && samples->size() < 2; ++weakSlot)
  {
    const DataSlotPtr slot = weakSlot->lock();
    // Slots that no longer exist are passed over like those without a matrix.
    const aux::ConstMatDataPtr matrix = slot ? snapshotOf(slot->getData()) : aux::ConstMatDataPtr();
    if (matrix && (samples->empty() || !match(*matrix, *samples->front().second)))
      samples->emplace_back(slot->getName(), matrix);
  }
  return samples;
}

bool SameSize::match(const aux::MatData& first, const aux::MatData& second) const
{
  return haveSameSize(first, second, true);
}

bool SameType::match(const aux::MatData& first, const aux::MatData& second) const
{
  return first.getCvType() == second.getCvType();
}

// Compares with one other entry only, the first that is a matrix and no accepted scalar. Five
// entries are visited in the order 0, 4, 1, 3, 2. If none qualifies, the matrix passes.
std::string SameSizedCollection::findFault(const ConstDataSlotPtr& slot, const aux::ConstDataPtr& data) const
{
  const std::string fault = "Not all matrices are of same size.";
  const aux::ConstMatDataPtr matrix = snapshotOf(data);
  if (!matrix)
    return fault;
  if (matrix->isEmpty())
    return EMPTY_MATRIX;
  // When scalars are not accepted this is false for every matrix, so they are compared like the
  // others.
  const auto isScalar = [this](const aux::MatData& candidate) {
    return mAcceptScalars && candidate.getDimensionality() == 0;
  };
  if (isScalar(*matrix))
    return "";
  // From both ends in turn, since scalars may fill either one while the terms get their sizes one by one.
  for (size_t i = 0, count = countAt(slot); i < count; ++i)
    if (const aux::ConstMatDataPtr other = otherAt(slot, i % 2 == 0 ? i / 2 : count - 1 - i / 2, data);
        other && !isScalar(*other))
      return haveSameSize(*matrix, *other, mAcceptTransposedVectors) ? "" : fault;
  return "";
}

std::string SameTypeCollection::findFault(const ConstDataSlotPtr& slot, const aux::ConstDataPtr& data) const
{
  const std::string fault = "Not all matrices are of same type.";
  const aux::ConstMatDataPtr matrix = snapshotOf(data);
  if (!matrix)
    return fault;
  if (matrix->isEmpty())
    return EMPTY_MATRIX;
  // The index is tested before it is lowered, so the body sees count - 1 down to 0 and is not
  // entered for an empty collection.
  for (size_t i = countAt(slot); i-- > 0;)
    if (const aux::ConstMatDataPtr other = otherAt(slot, i, data))
      return other->getCvType() == matrix->getCvType() ? "" : fault;
  return "";
}

// Stops at the first check whose result is not validityOk(), so that later ones cannot overwrite
// its text. With the default validities, a mere warning from one check becomes an error here.
// Without checks, everything is accepted.
DataSlot::VALIDITY And::check(ConstDataSlotPtr slot, aux::ConstDataPtr data, std::string& info) const
{
  const auto isBad = [&](const DataSlot::Check& check) { return check(slot, data, info) != validityOk(); };
  return std::any_of(mChecks.begin(), mChecks.end(), isBad) ? validityBad() : validityOk();
}

DataSlot::Check warnOfRows(const std::string& consequence)
{
  // The text is captured by value because the returned check may outlive the argument. The
  // snapshot is dereferenced at once, so a check that refuses other data has to come before this
  // one.
  return [consequence](const auto&, const aux::ConstDataPtr& data, std::string& info) {
    if (snapshotOf(data)->getData().rows != 1)
      return DataSlot::VALIDITY_VALID;
    info = consequence + " A Transpose step makes it a column.";
    return DataSlot::VALIDITY_WARNING;
  };
}
}
