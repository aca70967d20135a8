#pragma once

#include "processing/DataSlot.h"

#include <initializer_list>
#include <map>
#include <opencv2/core/hal/interface.h>
#include <optional>
#include <set>

/// Checks that steps bind to their inputs: slot->setCheck(floats().addAcceptedDimensionality(2)). The slot keeps a
/// copy. A check may run on any thread, and on several at once.
namespace lirka::proc::typecheck
{
class TypeCheck
{
public:
  explicit TypeCheck(DataSlot::VALIDITY ok = DataSlot::VALIDITY_VALID,
                     DataSlot::VALIDITY bad = DataSlot::VALIDITY_ERROR)
    : mOk(ok),
      mBad(bad)
  {}
  virtual ~TypeCheck() = default;

  DataSlot::VALIDITY validityOk() const { return mOk; }
  DataSlot::VALIDITY validityBad() const { return mBad; }

  /// Writes the reason of a refusal into the text and leaves it alone otherwise.
  virtual DataSlot::VALIDITY check(ConstDataSlotPtr slot, aux::ConstDataPtr data, std::string& info) const = 0;
  DataSlot::VALIDITY operator()(ConstDataSlotPtr slot, aux::ConstDataPtr data, std::string& info) const
  {
    return check(slot, data, info);
  }

private:
  DataSlot::VALIDITY mOk;
  DataSlot::VALIDITY mBad;
};

/// Base of checks that say what is wrong.
class FaultCheck : public TypeCheck
{
public:
  DataSlot::VALIDITY check(ConstDataSlotPtr slot, aux::ConstDataPtr data, std::string& info) const override;

private:
  /// Empty when there is no fault.
  virtual std::string findFault(const ConstDataSlotPtr& slot, const aux::ConstDataPtr& data) const = 0;
};

/// Accepts every matrix that is not empty.
class IsMatrix : public FaultCheck
{
  std::string findFault(const ConstDataSlotPtr& slot, const aux::ConstDataPtr& data) const override;
};

template<class T> class DerivedFrom : public FaultCheck
{
  std::string findFault(const ConstDataSlotPtr&, const aux::ConstDataPtr& data) const override
  {
    return boost::dynamic_pointer_cast<const T>(data) ? "" : "Expected type, but got something else.";
  }
};

/// Accepts matrices with the given properties. A property without any accepted value is not looked at.
class Matrix : public FaultCheck
{
public:
  Matrix& addAcceptedDimensionality(unsigned int dimensionality)
  {
    mDimensionalities.push_back(dimensionality);
    return *this;
  }
  /// Both ends are included.
  Matrix& addAcceptedDimensionalityRange(unsigned int first, unsigned int last);
  Matrix& addAcceptedNumberOfChannels(unsigned int channels)
  {
    mChannels.push_back(channels);
    return *this;
  }
  Matrix& addAcceptedType(int type)
  {
    mTypes.push_back(type);
    return *this;
  }
  /// For matrices with as many dimensions as there are entries.
  Matrix& addAcceptedMinimumSizes(const std::vector<std::optional<unsigned int>>& sizes);
  Matrix& acceptsEmptyMatrix(bool accepts)
  {
    mAcceptsEmptyMatrix = accepts;
    return *this;
  }

private:
  std::string findFault(const ConstDataSlotPtr& slot, const aux::ConstDataPtr& data) const override;
  std::string findTooSmallDimension(const aux::MatData& matrix) const;

  std::vector<unsigned int> mDimensionalities;
  std::vector<unsigned int> mChannels;
  std::vector<int> mTypes;
  std::map<unsigned int, std::vector<std::optional<unsigned int>>> mMinimumSizes; // by dimensionality
  bool mAcceptsEmptyMatrix = false;
};

/// Accepts 32-bit floats.
inline Matrix floats() { return Matrix().addAcceptedType(CV_32F); }
/// Accepts a single number of any type.
inline Matrix number() { return Matrix().addAcceptedDimensionality(0); }
/// For steps that compute with vectors as columns only: warns of a row, and says what becomes of it. Add it to a check
/// for matrices.
DataSlot::Check warnOfRows(const std::string& consequence);

/// Base of checks that compare a matrix with those in other slots. Slots without a matrix do not count.
class ComparesSlots : public FaultCheck
{
public:
  explicit ComparesSlots(std::initializer_list<DataSlotWeakPtr> slots = {}) : mSlots(slots) {}

  void addSlot(DataSlotWeakPtr slot) { mSlots.insert(slot); }
  /// For hundreds of slots that have the same check: it looks at all of them only once for each value of the counter.
  /// The owner raises that, and makes all slots unknown, when one of them holds something new. Copies share what they
  /// remember.
  void rememberUntil(const boost::shared_ptr<const std::atomic<unsigned int>>& change);

private:
  /// A matrix with the name of its slot, and one that does not match it, if there is any. They stand for all.
  using Samples = std::vector<std::pair<std::string, aux::ConstMatDataPtr>>;
  class Memory;

  std::string findFault(const ConstDataSlotPtr& slot, const aux::ConstDataPtr& data) const override;
  std::string findMismatch(const aux::MatData& matrix, const Samples& samples) const;
  boost::shared_ptr<const Samples> takeSamples() const;
  /// Two matrices that match a third one match each other.
  virtual bool match(const aux::MatData& first, const aux::MatData& second) const = 0;
  virtual std::string comparedProperty() const = 0;

  std::set<DataSlotWeakPtr> mSlots;
  boost::shared_ptr<Memory> mMemory;
};

/// A row and a column of equal length have the same size.
class SameSize : public ComparesSlots
{
public:
  using ComparesSlots::ComparesSlots;

private:
  bool match(const aux::MatData& first, const aux::MatData& second) const override;
  std::string comparedProperty() const override { return "size"; }
};

class SameType : public ComparesSlots
{
public:
  using ComparesSlots::ComparesSlots;

private:
  bool match(const aux::MatData& first, const aux::MatData& second) const override;
  std::string comparedProperty() const override { return "type"; }
};

/// For collections: compares a matrix with the first other one.
class SameSizedCollection : public FaultCheck
{
public:
  SameSizedCollection(bool acceptScalars, bool acceptTransposedVectors)
    : mAcceptScalars(acceptScalars),
      mAcceptTransposedVectors(acceptTransposedVectors)
  {}

private:
  std::string findFault(const ConstDataSlotPtr& slot, const aux::ConstDataPtr& data) const override;

  bool mAcceptScalars;
  bool mAcceptTransposedVectors;
};

/// For collections: compares a matrix with the last other one.
class SameTypeCollection : public FaultCheck
{
  std::string findFault(const ConstDataSlotPtr& slot, const aux::ConstDataPtr& data) const override;
};

/// Refuses what any of its checks does not find valid, with the reason that this check gave.
class And : public TypeCheck
{
public:
  explicit And(std::initializer_list<DataSlot::Check> checks = {}) : mChecks(checks) {}

  void addCheck(const DataSlot::Check& check) { mChecks.push_back(check); }
  DataSlot::VALIDITY check(ConstDataSlotPtr slot, aux::ConstDataPtr data, std::string& info) const override;

private:
  std::vector<DataSlot::Check> mChecks;
};
}
