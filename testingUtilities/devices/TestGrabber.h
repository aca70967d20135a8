#pragma once

#include "auxiliaries/NumericParameter.h"
#include "devices/sensors/visual/Grabber.h"

namespace lirka::test::dev
{
class TestChannel;

/// Stands in for a camera: it needs no device, shows one black pixel on each channel, and counts its grabs.
class TestGrabber : public lirka::dev::sensors::visual::Grabber
{
public:
  explicit TestGrabber(const std::string& file = "./default_parameter_value_for_code_instantiation");
  TestGrabber(const std::string& firstFile, const std::string& secondFile);
  ~TestGrabber() override;

  /// The number of grabs since the last call.
  unsigned int getCounter() { return mCounter.exchange(0); }
  std::string getSourceFileName(unsigned int channel) const;

  int getTestParam() const;
  void setTestParam(int value);

protected:
  void onCreateGrabber() override;
  void onCloseGrabber() override {}
  void onGrab(unsigned int channel) override;
  std::string onGetSourceInfo(unsigned int channel) override;

private:
  std::atomic<unsigned int> mCounter{0};
  const boost::intrusive_ptr<aux::NumericParameter<int>> mTestParameter{
    new aux::NumericParameter<int>(this, "testparameter", 0)};
};
}
