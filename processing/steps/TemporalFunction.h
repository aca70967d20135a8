#pragma once

#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Base of matrix functions that remember former inputs. They start anew when they are reset, when their first input is
/// another one or gets another type or size, and at no other announcement.
class TemporalFunction : public MatrixFunction
{
protected:
  explicit TemporalFunction(const std::vector<MatrixInput>& inputs = {{"input"}}, const std::string& output = "output",
                            bool isLooped = true);

  /// For calculate(): the seconds on the global clock since it asked the last time, 0 at first, or else the number that
  /// is given.
  double getTimeStep(const cv::Mat& given = cv::Mat());
  /// Call it under the step's locks, as in reset().
  void startAnew();
  void inputConnectionChanged(const std::string& name) override;

private:
  /// Forgets all former inputs. Returns what the output shows then. Inputs may be empty.
  virtual cv::Mat restart(const Matrices& inputs) = 0;
  void reset() override { startAnew(); }

  boost::weak_ptr<const aux::Data> mFirstInput;
  MatrixShape mFirstShape;
  double mLastTime = 0; // in seconds
};
}
