#pragma once

#include "processing/steps/MatrixFunction.h"
#include "processing/steps/RemembersInputs.h"

namespace lirka::proc::steps
{
/// Base of matrix functions that remember former inputs. They start anew when they are reset, when their first input is
/// another one or gets another type or size, and at no other announcement.
class TemporalFunction : public MatrixFunction, public RemembersInputs
{
protected:
  explicit TemporalFunction(const std::vector<MatrixInput>& inputs = {{"input"}}, const std::string& output = "output",
                            bool isLooped = true);

  /// For constructors: another first input of the same type and size goes on with what the one before has left.
  void continueWithOtherInputs() { mContinuesWithOthers = true; }

  /// For calculate(): the seconds on the global clock since it asked the last time or the step started anew with
  /// another input.
  double getElapsedTime();
  /// The same, but 0 if that was at the very start of the clock, or else the number that is given.
  double getTimeStep(const cv::Mat& given);
  /// Where integrals begin: floats of the same size, whatever the type.
  static cv::Mat floatZerosLike(const cv::Mat& input);
  /// Call it under the step's locks, as in reset().
  void startAnew();
  void inputConnectionChanged(const std::string& name) override;
  void configurationLoaded() override;
  bool beginsWithInputs() const override { return true; }
  void forgetInputs(bool alsoTheirSize) override;

private:
  /// Forgets all former inputs. Returns what the output shows then. Inputs may be empty.
  virtual cv::Mat restart(const Matrices& inputs) = 0;
  virtual bool startsAnewOnReset() const { return true; }
  void reset() override;
  void compute(const Arguments& arguments) override;
  void followFirstInput();

  boost::weak_ptr<const aux::Data> mFirstInput;
  MatrixShape mFirstShape;
  bool mContinuesWithOthers = false;
  double mLastTime = 0; // in seconds
};
}
