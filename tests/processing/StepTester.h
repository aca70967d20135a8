/*
 * Runs a single step without a group around it and compares the matrices that come out. A test
 * names a class, sets parameters, hands in matrices, triggers, and reads an output; most calls
 * return the tester, so that they can be chained. Parameters and inputs have to be in place before
 * the trigger that shall use them.
 */
#pragma once

#include "auxiliaries/MatData.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "processing/Arguments.h"
#include "processing/ElementDeclaration.h"
#include "processing/Step.h"

#include <gtest/gtest.h>

namespace lirka::test
{
/// Same size and type, and every entry within the tolerance; not-a-number equals itself.
inline ::testing::AssertionResult equalMatrices(const cv::Mat& expected, const cv::Mat& actual, double tolerance = 0)
{
  const auto describe = [](const cv::Mat& matrix) {
    std::ostringstream text;
    text << "type " << matrix.type() << ", dimensions";
    for (int i = 0; i < matrix.dims; ++i)
      text << " " << matrix.size[i];
    if (matrix.dims == 2 && matrix.total() < 100)
      text << "\n" << matrix;
    return text.str();
  };
  const auto differ = [&] {
    return ::testing::AssertionFailure() << "expected " << describe(expected) << "\ngot " << describe(actual);
  };
  if (expected.type() != actual.type() || expected.size != actual.size)
    return differ();
  if (expected.empty())
    return ::testing::AssertionSuccess();
  // Both become one row of doubles, so that one comparison serves different types and shapes.
  // Changing the number of rows needs continuous data: the clone provides it for the actual
  // matrix, the expected one has to bring it along.
  cv::Mat first, second;
  expected.reshape(1, 1).convertTo(first, CV_64F);
  actual.clone().reshape(1, 1).convertTo(second, CV_64F);
  // Not-a-number is unequal to itself, so first == first is 0 just there. Entries without a number
  // on both sides are left out of the norm; one on a single side is a difference. Thus {1, NaN}
  // equals {1, NaN} but not {1, 2}.
  const cv::Mat areNumbers = (first == first) & (second == second);
  const cv::Mat areDifferentKinds = (first == first) != (second == second);
  if (cv::countNonZero(areDifferentKinds) > 0 || cv::norm(first, second, cv::NORM_INF, areNumbers) > tolerance)
    return differ();
  return ::testing::AssertionSuccess();
}

/// Drives one step as an architecture does: created by its identifier, fed through its slots, triggered.
class StepTester
{
public:
  explicit StepTester(const std::string& classId)
    : mStep(
      boost::dynamic_pointer_cast<proc::Step>(aux::Singleton<proc::ElementFactory>::getInstance()->allocate(classId)))
  {
    mStep->postConstructor();
    mStep->setName("step");
  }

  template<class S> boost::shared_ptr<S> as() const { return boost::dynamic_pointer_cast<S>(mStep); }
  proc::Step* operator->() const { return mStep.get(); }

  /// Sets a parameter by the text that an architecture file would hold.
  StepTester& set(const std::string& parameter, const std::string& text)
  {
    const aux::ParameterPtr found = mStep->getParameter(parameter);
    found->readFromNode(aux::ConfigurationNode(text));
    found->emitChangedSignal();
    return *this;
  }

  /// The tester owns the data, as the step before would.
  StepTester& input(const std::string& slot, const cv::Mat& matrix)
  {
    mInputs.push_back(boost::make_shared<aux::MatData>(matrix));
    mStep->setInput(slot, mInputs.back());
    return *this;
  }

  StepTester& disconnect(const std::string& slot)
  {
    mStep->freeInput(slot, boost::const_pointer_cast<aux::Data>(mStep->getInput(slot)));
    return *this;
  }

  StepTester& trigger(proc::ArgumentsPtr arguments = proc::ArgumentsPtr())
  {
    mStep->onTrigger(arguments, proc::TriggerPtr());
    return *this;
  }

  /// Advances the step by some seconds, as a looped trigger would.
  StepTester& advance(double seconds)
  {
    // The sum is the global time stamp: two calls with 0.01 pass 0.01 and then 0.02.
    mTime += seconds;
    return trigger(boost::make_shared<proc::StepTime>(unit::Time::from_value(seconds), unit::Time::from_value(mTime)));
  }

  cv::Mat output(const std::string& slot) const
  {
    // The copy is made under the lock, so later triggers do not change what the test holds.
    const auto data = boost::dynamic_pointer_cast<const aux::MatData>(mStep->getOutput(slot));
    const QReadLocker locker(&data->getLock());
    return data->getData().clone();
  }

private:
  // Declared before the step, so that the inputs outlive it.
  std::vector<aux::MatDataPtr> mInputs;
  proc::StepPtr mStep;
  double mTime = 0;
};
}
