/*
 * Integrates two coupled columns of nodes, one row per position. In each step updateOutputs()
 * first passes the activations through the sigmoid, then eulerStep() changes every node from those
 * fixed outputs, so the result does not depend on the order of the rows. The coupling makes an
 * ordinal node switch on its memory node, which in turn prepares the next position. All four
 * columns must have the same number of rows, which numberOfOrdinalPositionsChanged() ensures. A
 * cyclic sequence has no virtual predecessor and is started by reset() instead.
 */
#include "dynamics/steps/SerialOrder.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/annotation/DiscreteMetric.h"
#include "auxiliaries/math/TransferFunction.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/typecheck/typecheck.h"

#include <opencv2/core.hpp>

namespace lirka::dyn
{
using aux::DoubleParameter;

namespace
{
// For floating-point types, min() is the smallest normal positive number, not the most negative
// one. As a bound it keeps excitations above 0 and inhibitions below 0, so a user cannot reverse
// the role of a weight.
constexpr double SMALLEST = std::numeric_limits<double>::min();
const char* const COS = "CoS signal input";

boost::intrusive_ptr<DoubleParameter> excitation(SerialOrder* step, const char* name, double value)
{
  return new DoubleParameter(step, name, value, SMALLEST, std::numeric_limits<double>::max());
}

boost::intrusive_ptr<DoubleParameter> inhibition(SerialOrder* step, const char* name, double value)
{
  return new DoubleParameter(step, name, value, std::numeric_limits<double>::lowest(), -SMALLEST);
}

aux::MatDataPtr emptyColumn()
{
  // There are no rows yet, but type and width must be right already, because resizing a cv::Mat
  // later changes only its rows.
  const auto column = boost::make_shared<aux::MatData>(cv::Mat(0, 1, CV_32F));
  column->setAnnotation(boost::make_shared<aux::annotation::DiscreteMetric>());
  return column;
}
}

SerialOrder::SerialOrder()
  : mOrdinalNodes(emptyColumn()),
    mMemoryNodes(emptyColumn()),
    mOrdinalNodeOutputs(emptyColumn()),
    mMemoryNodeOutputs(emptyColumn()),
    mNumberOfOrdinalPositions(new aux::UIntParameter(this, "number of ordinal positions", 3, 1, 10)),
    mTau(excitation(this, "tau", 100)),
    mOrdinalRestingLevel(inhibition(this, "ordinal resting level", -5)),
    mOrdinalSelfExcitation(excitation(this, "ordinal self excitation", 11)),
    mOrdinalGlobalInhibition(inhibition(this, "ordinal global inhibition", -11)),
    mMemoryToNextOrdinal(excitation(this, "memory to next ordinal", 5)),
    mMemoryToSameOrdinal(inhibition(this, "memory to same ordinal", -5)),
    mMemoryRestingLevel(inhibition(this, "memory resting level", -2)),
    mMemorySelfExcitation(excitation(this, "memory self excitation", 7)),
    mMemoryGlobalInhibition(inhibition(this, "memory global inhibition", -2)),
    mOrdinalToSameMemory(excitation(this, "ordinal to same memory", 7)),
    mOrdinalToPreviousMemory(inhibition(this, "ordinal to prev memory", -7)),
    mSigmoid(new aux::ObjectParameterTemplate<aux::math::TransferFunction>(
      this, "sigmoid", boost::make_shared<aux::math::AbsSigmoid>(0, 100))),
    mCyclic(new aux::BoolParameter(this, "cyclic", false))
{
  declareInput(COS, false)->setCheck(proc::typecheck::floats().addAcceptedDimensionality(0));
  declareBuffer("ordinal node activation", mOrdinalNodes);
  declareBuffer("memory node activation", mMemoryNodes);
  declareBuffer("ordinal node output", mOrdinalNodeOutputs);
  declareBuffer("memory node output", mMemoryNodeOutputs);
  // This gives the columns their first rows and creates the outputs for the default count, as no
  // change signal has done so yet.
  numberOfOrdinalPositionsChanged();
  onChangeOf({mNumberOfOrdinalPositions}, &SerialOrder::numberOfOrdinalPositionsChanged);
  onChangeOf({mCyclic}, &SerialOrder::cyclicChanged);
  onChangeOf({mTau}, &SerialOrder::leaveFault);
  declareSizing({mNumberOfOrdinalPositions});
}

void SerialOrder::eulerStep(const unit::Time& time)
{
  const double change = lengthIn(*mTau, time);
  const double satisfaction = getNumberInput(COS).value_or(0);
  const bool isCyclic = mCyclic->getValue();
  updateOutputs();
  // These share their data with the buffers, so assigning to u(i) and m(i) changes the nodes
  // themselves.
  cv::Mat_<float> u = proc::writable(*mOrdinalNodes);
  cv::Mat_<float> m = proc::writable(*mMemoryNodes);
  const cv::Mat_<float> ordinal = mOrdinalNodeOutputs->getData();
  const cv::Mat_<float> memory = mMemoryNodeOutputs->getData();
  const double sum = cv::sum(ordinal)[0];
  for (int i = 0, last = u.rows - 1; i <= last; ++i)
  {
    // A sequence with a beginning starts as if there had been a position before it.
    const double previousMemory = i > 0 ? memory(i - 1) : isCyclic ? memory(last) : 1;
    // In a cycle the next position, once active, erases the memory of this one, so that it can
    // have its turn again in the next round. Otherwise memories stay, and no position is repeated.
    const double nextOrdinal = isCyclic ? ordinal(i < last ? i + 1 : 0) : 0;
    // With the default values and all nodes at rest, the first position of a sequence with a
    // beginning gets about 5 - 5 + 5 * 1 = 5 and rises towards 0, where the sigmoid opens and
    // self-excitation takes over. The others lack the 5 from a previous memory and stay near -5. A
    // signal of satisfaction lowers all ordinal nodes equally, so the next one cannot rise before
    // it has gone.
    const double du = -u(i) + mOrdinalRestingLevel->getValue() + mOrdinalSelfExcitation->getValue() * ordinal(i)
                      + mOrdinalGlobalInhibition->getValue() * (sum - ordinal(i))
                      + mMemoryToSameOrdinal->getValue() * memory(i) + mMemoryToNextOrdinal->getValue() * previousMemory
                      - satisfaction;
    // The memory nodes are inhibited by the ordinal nodes, not by each other.
    const double dm = -m(i) + mMemoryRestingLevel->getValue() + mMemorySelfExcitation->getValue() * memory(i)
                      + mMemoryGlobalInhibition->getValue() * (sum - memory(i))
                      + mOrdinalToSameMemory->getValue() * ordinal(i)
                      + mOrdinalToPreviousMemory->getValue() * nextOrdinal;
    u(i) = changedBy(u(i), change * du);
    m(i) = changedBy(m(i), change * dm);
  }
}

void SerialOrder::updateOutputs()
{
  // This copy of the pointer makes both columns use the same function, even if the parameter is
  // changed in between.
  const auto sigmoid = mSigmoid->getValue();
  const cv::Mat ordinal = sigmoid->compute(mOrdinalNodes->getData());
  mOrdinalNodeOutputs->setData(ordinal);
  mMemoryNodeOutputs->setData(sigmoid->compute(mMemoryNodes->getData()));
  // The outputs follow the number of positions a moment later than the nodes.
  for (size_t i = 0; i < std::min(mOutputs.size(), ordinal.total()); ++i)
    proc::writable(*mOutputs[i]).at<float>(0) = ordinal.at<float>(static_cast<int>(i));
}

void SerialOrder::reset()
{
  cv::Mat& nodes = proc::writable(*mOrdinalNodes);
  nodes.setTo(mOrdinalRestingLevel->getValue());
  proc::writable(*mMemoryNodes).setTo(mMemoryRestingLevel->getValue());
  if (mCyclic->getValue())
    activateFirst();
  // Without this, the outputs would show the state before the reset until the next step.
  updateOutputs();
}

/// Nothing but an active position would start a cyclic sequence.
void SerialOrder::activateFirst()
{
  // This is the level at which an active node settles while the memory before it is on and its own
  // is off: -5 + 11 + 5 = 11 with the default values. It is far enough above 0 for self-excitation
  // to hold the node once that memory is missing, at about -5 + 11 = 6.
  proc::writable(*mOrdinalNodes).at<float>(0) = static_cast<float>(
    mOrdinalRestingLevel->getValue() + mOrdinalSelfExcitation->getValue() + mMemoryToNextOrdinal->getValue());
}

/// Also lets a sequence begin that has just been read from a file, which nobody resets.
void SerialOrder::cyclicChanged()
{
  const auto isAtRest = [](const aux::MatDataPtr& nodes) { return cv::countNonZero(nodes->getData() > 0) == 0; };
  changeData([&] {
    // If any node is above 0, a sequence is under way and goes on from its present position under
    // the new setting.
    if (isAtRest(mOrdinalNodes) && isAtRest(mMemoryNodes))
      reset();
  });
}

void SerialOrder::numberOfOrdinalPositionsChanged()
{
  const unsigned int count = mNumberOfOrdinalPositions->getValue();
  // All four columns change within one call of changeData(), since eulerStep() takes the row count
  // from the ordinal nodes and uses it to index the others.
  changeData([&] {
    // Rows that remain keep their activation, and only added ones start at the resting level:
    // going from 3 to 5 positions leaves rows 0 to 2 as they are.
    mOrdinalNodes->getData().resize(count, mOrdinalRestingLevel->getValue());
    mMemoryNodes->getData().resize(count, mMemoryRestingLevel->getValue());
    for (const aux::MatDataPtr& outputs : {mOrdinalNodeOutputs, mMemoryNodeOutputs})
      outputs->getData().resize(count, 0);
  });
  resizeOutputs(mOutputs, count, [](size_t i) { return "ordinal node " + std::to_string(i) + " output"; });
}

namespace
{
[[maybe_unused]] const bool declared = proc::declareElement<SerialOrder>(
  {"lirka.dynamics.SerialOrder", "DFT Templates", ":/steps/serial_order.svg",
   "Generates a sequences of transitions between nodes that represent the ordinal position of an action in a "
   "sequence."});
}
}
