/*
 * Compares the values in a step's matrix with a number, and holds when all of them, or at least a
 * given count, match. check() first turns away missing data and data that may stem from the former
 * trial, then counts under the read lock of the data. Each channel of an element counts as a value
 * of its own.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/lockedValue.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/Step.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/StepPropertyParameter.h"
#include "processing/experiment/Supervisor.h"
#include "processing/experiment/condition/Condition.h"

#include <opencv2/core.hpp>

namespace lirka::proc::experiment::condition
{
/// A matrix whose values, all or as many as told, are greater than a number, less or equal.
class OnMatrixValue : public QObject, public Condition
{
public:
  OnMatrixValue()
  {
    mMatrix->setType(StepPropertyParameter::OUTPUT);
    // Called once by hand, since the signal only comes with later changes.
    toggleNumberOfElements();
    connect(mIsForAll.get(), &aux::Parameter::valueChanged, this, &OnMatrixValue::toggleNumberOfElements);
  }

  bool checkValidity(Messages& errors, Messages&) const override
  {
    // Only the presence and the kind of the data matter here: an empty matrix passes.
    const aux::ConstDataPtr data = mMatrix->getData();
    if (!data)
      errors.push_back("No proper data slot selected in OnMatrixValue.");
    else if (!boost::dynamic_pointer_cast<const aux::MatData>(data))
      errors.push_back("Selected data slot does not contain matrix data.");
    else
      return true;
    return false;
  }

private:
  bool check() const override
  {
    const auto data = boost::dynamic_pointer_cast<const aux::MatData>(mMatrix->getData());
    if (!data || isOfFormerTrial(*data))
      return false;
    // The matrix below is a reference and not a copy, so the lock must be held until its values
    // are counted and its size is read.
    const QReadLocker locker(&data->getLock());
    const cv::Mat& matrix = data->getData();
    const size_t count = countMatches(matrix);
    // Without the test for emptiness, 0 matches of 0 values would hold. A matrix of 2 x 3 elements
    // with 3 channels needs 18 matches.
    if (aux::lockedValue(mIsForAll))
      return !matrix.empty() && count == matrix.total() * matrix.channels();
    return count >= aux::lockedValue(mCount);
  }

  /// Resets leave some outputs as they are, such as the place of an arm, until their step has computed again.
  bool isOfFormerTrial(const aux::Data& data) const
  {
    const Experiment* experiment = supervisor()->getExperiment();
    if (experiment && experiment->isStartingTriggers())
      return true;
    // Only steps that a loop drives, directly or from before them, are waited for. Others might
    // not compute again in this trial, so their data is taken as it is, as is data whose step is
    // not found.
    const StepPtr step = findSource(data);
    return step && step->isStarted() && !step->hasComputedSinceReset()
           && (step->isLooped() || step->isBehindLoopedOnes());
  }

  /// Groups show what a step inside them holds. Null when there is none.
  StepPtr findSource(const aux::Data& data) const
  {
    const ConnectablePtr element = mMatrix->getStep();
    const auto group = boost::dynamic_pointer_cast<Group>(element);
    if (!group)
      return boost::dynamic_pointer_cast<Step>(element);
    // The step inside the group is recognised by being the owner of the data; if several paths
    // lead to it, the first is used.
    const auto isOwner = [&](const ConstElementPtr& inner) { return inner.get() == data.getOwner(); };
    const std::vector<GroupPath> paths = group->listElementPaths(isOwner, GroupPath());
    return paths.empty() ? nullptr : group->getElementAs<Step>(paths.front());
  }

  size_t countMatches(const cv::Mat& matrix) const
  {
    static const std::map<unsigned int, int> operations = {{Experiment::CompareMethod::Greater, cv::CMP_GT},
                                                           {Experiment::CompareMethod::Less, cv::CMP_LT},
                                                           {Experiment::CompareMethod::Equal, cv::CMP_EQ}};
    const auto operation = operations.find(aux::lockedValue(mMethod).id());
    // An unknown operator matches nothing, and empty matrices do not reach OpenCV.
    if (matrix.empty() || operation == operations.end())
      return 0;
    cv::Mat values, matches;
    matrix.convertTo(values, CV_64F); // Whole numbers would be compared with a rounded one.
    // Reshaping to one channel lays the channels out as columns, because countNonZero() accepts
    // only a single channel. Each match is a non-zero entry in the result.
    cv::compare(values.reshape(1), getValueFor(matrix), matches, operation->second);
    return cv::countNonZero(matches);
  }

  /// A matrix of floats cannot hold 0.3 exactly: what users see as that would exceed it.
  double getValueFor(const cv::Mat& matrix) const
  {
    const double value = aux::lockedValue(mValue);
    // As a float, 0.3 is about 0.300000012, which is greater than the double 0.3. Rounding the
    // number in the same way makes the two equal.
    return matrix.depth() == CV_32F ? static_cast<float>(value) : value;
  }

  // The count is made constant while all values have to match, as check() does not read it then.
  void toggleNumberOfElements() { mCount->setConstant(aux::lockedValue(mIsForAll)); }

  const boost::intrusive_ptr<StepPropertyParameter> mMatrix = new StepPropertyParameter(this, "Step Data");
  const boost::intrusive_ptr<aux::BoolParameter> mIsForAll = new aux::BoolParameter(this, "check full matrix", true);
  const boost::intrusive_ptr<aux::UIntParameter> mCount = new aux::UIntParameter(this, "number of elements", 1);
  const boost::intrusive_ptr<aux::EnumParameter> mMethod = new aux::EnumParameter(
    this, "compare operator", Experiment::CompareMethod::typePtr(), Experiment::CompareMethod::Greater);
  const boost::intrusive_ptr<aux::DoubleParameter> mValue = new aux::DoubleParameter(this, "value", 0);
};

namespace
{
[[maybe_unused]] const bool isRegistered =
  registerPart<Condition, OnMatrixValue>({"lirka.proc.experiment.condition.CheckData"});
}
}
