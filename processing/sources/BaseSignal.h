#pragma once

#include "auxiliaries/NumericParameter.h"
#include "processing/Step.h"

namespace lirka::proc::sources
{
/// Base of numbers that swing with the time on the global clock, from the last start or reset on.
class BaseSignal : public Step
{
public:
  BaseSignal() : Step(true) {}

private:
  /// The wave before the user's amplitude and offset are applied. The times are in seconds.
  virtual double calculateSignal(double time, double period) const = 0;

  void compute(const Arguments&) override;
  void reset() override;
  void onStart() override { startClock(); }
  void configurationLoaded() override;
  void startClock();
  void show(double time);

  const aux::MatDataPtr mOutput = declareMatrixOutput("signal", cv::Mat::zeros(1, 1, CV_32F));
  const boost::intrusive_ptr<aux::DoubleParameter> mPeriod = new aux::DoubleParameter(this, "period", 1);
  const boost::intrusive_ptr<aux::DoubleParameter> mAmplitude = new aux::DoubleParameter(this, "amplitude", 1);
  const boost::intrusive_ptr<aux::DoubleParameter> mPhaseShift = new aux::DoubleParameter(this, "phase shift", 0);
  const boost::intrusive_ptr<aux::DoubleParameter> mVerticalOffset =
    new aux::DoubleParameter(this, "vertical offset", 0);
  std::atomic<double> mStart{0};
};
}
