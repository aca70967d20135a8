#pragma once

#include "auxiliaries/ParameterTemplate.h"
#include "processing/Step.h"

namespace lirka::proc::sinks
{
/// Shows its input to every LocalReader of the same process that names the same port. Ports are common to all
/// architectures of the process and keep their last matrix when their writer is gone.
class LocalWriter : public Step
{
public:
  LocalWriter();

  const std::string& getPort() const { return mPort->getValue(); }
  /// Throws ValidationFailedException for a port that exists, and for names with blanks or line ends.
  void setPort(const std::string& port) { mPort->setValue(port); }

  // All ports, on any thread. What they hand in and out are copies.
  static void setMatrix(const std::string& port, const cv::Mat& matrix);
  /// Empty when there is no such port.
  static cv::Mat getMatrix(const std::string& port);
  /// 1 or 0.
  static unsigned int getPortCount(const std::string& port);

private:
  void compute(const Arguments&) override;
  void onStart() override;
  void onStop() override { mPort->setConstant(false); }
  void inputConnectionChanged(const std::string&) override { callComputeWithoutTriggering(); }
  void openPort();

  const boost::intrusive_ptr<aux::StringParameter> mPort = new aux::StringParameter(this, "port", "default local port");
  std::string mOpenedPort; // since the last start
};
}
