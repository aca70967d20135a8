#pragma once

#include "auxiliaries/NumericParameter.h"
#include "processing/tcp/MatrixFrame.h"
#include "processing/tcp/TCPSocket.h"
#include "processing/tcp/TCPStep.h"

#include <chrono>

namespace lirka::proc::sources
{
/// Gives the matrix that a TCPWriter in another program sent last. Listens on all network interfaces and takes one
/// writer at a time; when that one has been silent for a second, another may take its place.
class TCPReader : public tcp::TCPStep
{
public:
  TCPReader();
  ~TCPReader() override { abortAndJoin(); }

  unsigned int getPort() const { return mPort->getValue(); }
  void setPort(unsigned int port) { mPort->setValue(port); }

private:
  void compute(const Arguments&) override;
  void establishConnection() override;
  void communicate() override;
  void closeConnection() override;

  void acceptClient();
  void reconnect();
  bool waitForBytes();
  void receiveMatData();
  void countMissingData();
  void useFrame(const std::string& frame);

  tcp::TCPSocket mListener;
  tcp::TCPSocket mClient;
  std::atomic<const char*> mProblem{""}; // that keeps matrices away, for people
  std::atomic<bool> mIsConnected{false};
  tcp::FrameBuffer mFrames;
  std::chrono::steady_clock::time_point mPacketStart;
  unsigned int mRoundsWithoutClient = 0;
  unsigned int mRoundsWithoutData = 0;
  std::mutex mMatrixMutex;
  cv::Mat mLastMatrix; // is never written to, so that the output can show it
  const aux::MatDataPtr mOutput;

  const boost::intrusive_ptr<aux::UIntParameter> mBufferSize;
  const boost::intrusive_ptr<aux::UIntParameter> mPort;
  const boost::intrusive_ptr<aux::UIntParameter> mPacketTimeout;
  const boost::intrusive_ptr<aux::UIntParameter> mMessageTimeout;
  const boost::intrusive_ptr<aux::UIntParameter> mAcceptInterval;
};
}
