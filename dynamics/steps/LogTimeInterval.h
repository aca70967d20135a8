#pragma once

#include "auxiliaries/FileParameter.h"
#include "dynamics/Dynamics.h"

namespace lirka::dyn::steps
{
/// Measures the simulated time from a rise of its first input to one of its second, prints it, and appends it to a text
/// file, whose name must contain ".txt". After that it waits for a reset.
class LogTimeInterval : public Dynamics
{
public:
  LogTimeInterval();

private:
  void eulerStep(const unit::Time& time) override;
  void print(double value);
  void reset() override;

  const aux::MatDataPtr mOutput;
  // Their order is that of stored configurations.
  const boost::intrusive_ptr<aux::FileParameter> mLogFile;
  const boost::intrusive_ptr<aux::StringParameter> mLogPrefix;
  const boost::intrusive_ptr<aux::DoubleParameter> mLogThreshold;

  double mElapsedTime = 0; // in milliseconds
  bool mIsMeasuring = false;
  bool mIsFinished = false;
  std::string mUnwritten; // while the disk is full, for example
};
}
