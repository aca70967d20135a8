#pragma once

#include "auxiliaries/NumericParameter.h"
#include "processing/tcp/TCPSocket.h"
#include "processing/tcp/TCPStep.h"

#include <chrono>
#include <condition_variable>

namespace lirka::proc::sinks
{
/// Sends its input to another program, such as one with a TCPReader. Of matrices that come faster than the peer takes
/// them only the latest is sent.
class TCPWriter : public tcp::TCPStep
{
public:
  TCPWriter();
  ~TCPWriter() override { abortAndJoin(); }

  unsigned int getPort() const { return mPort->getValue(); }
  void setPort(unsigned int port) { mPort->setValue(port); }
  void onStart() override;

private:
  using Clock = std::chrono::steady_clock;

  void compute(const Arguments&) override;
  DataSlot::VALIDITY determineInputValidity(ConstDataSlotPtr slot, aux::ConstDataPtr data) const override;
  void inputConnectionChanged(const std::string&) override;
  void reset() override;
  void establishConnection() override;
  void communicate() override;
  void closeConnection() override;

  void setMatrixToSend(const cv::Mat& matrix);
  cv::Mat waitForMatrix();
  bool checkReaderStatus();

  tcp::TCPSocket mSocket;
  unsigned int mIterations = 0;
  unsigned int mConsecutiveTimeouts = 0;
  Clock::time_point mLastReply = Clock::now();
  std::mutex mMatrixMutex;
  std::condition_variable mMatrixIsNew;
  bool mHasNewMatrix = false;
  cv::Mat mMatrixToSend; // is never written to, so that it can be sent without the lock

  const boost::intrusive_ptr<aux::UIntParameter> mPort;
  const boost::intrusive_ptr<aux::StringParameter> mAddress;
  const boost::intrusive_ptr<aux::UIntParameter> mTimeout;
  const boost::intrusive_ptr<aux::UIntParameter> mMaximumTimeouts;
  const boost::intrusive_ptr<aux::UIntParameter> mSendInterval;
};
}
