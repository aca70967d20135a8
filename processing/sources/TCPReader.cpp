#include "processing/sources/TCPReader.h"

#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"

#include <chrono>

namespace lirka::proc::sources
{
using Clock = std::chrono::steady_clock;

namespace
{
constexpr int PATIENCE = 100; // milliseconds, after which the thread looks whether it shall end
constexpr unsigned int LARGEST_BUFFER = 1 << 24;
}

TCPReader::TCPReader()
  : mLastMatrix(cv::Mat::zeros(50, 50, CV_32F)),
    mOutput(declareMatrixOutput("output", mLastMatrix)),
    mBufferSize(new aux::UIntParameter(this, "buffer size", 32768)),
    mPort(new aux::UIntParameter(this, "port", 50000, 49152, 65535)),
    mPacketTimeout(new aux::UIntParameter(this, "packet timeout (ms)", 500)),
    mMessageTimeout(new aux::UIntParameter(this, "message timeout (ms)", 5)),
    mAcceptInterval(new aux::UIntParameter(this, "accept interval (steps)", 30))
{
  for (const auto& parameter : {mBufferSize, mPacketTimeout, mMessageTimeout, mAcceptInterval})
    parameter->markAdvanced(true);
  mConstantWhileStarted = {mPort};
}

void TCPReader::compute(const Arguments&)
{
  {
    const std::lock_guard<std::mutex> guard(mMatrixMutex);
    mOutput->setData(mLastMatrix);
  }
  announceIfChanged("output");
  if (isCommunicating() && mIsConnected)
    setCurrentStateAndAnnotation(STATE_ACTIVE, "Connected");
  else
    setCurrentStateAndAnnotation(STATE_CAUTION, "Is thread running: " + std::to_string(isCommunicating())
                                                  + " and is socket connected: " + std::to_string(mIsConnected));
}

// The communication thread

void TCPReader::establishConnection()
{
  mListener = tcp::TCPSocket::listenOn(getPort());
  acceptClient();
}

void TCPReader::acceptClient()
{
  mClient = mListener.accept(PATIENCE);
  mIsConnected = mClient.isOpen();
  mFrames.clear(); // What the last client left unfinished would spoil the next one's first matrix.
}

void TCPReader::closeConnection()
{
  mClient.close();
  mListener.close();
  mIsConnected = false;
}

void TCPReader::reconnect()
{
  if (mListener.isOpen())
    return acceptClient();
  closeConnection();
  establishConnection();
}

void TCPReader::communicate()
{
  if (mClient.isOpen())
    receiveMatData();
  else if (++mRoundsWithoutClient > mAcceptInterval->getValue())
  {
    mRoundsWithoutClient = 0;
    reconnect();
  }
  else
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  if (mClient.isOpen())
    mClient.send(getNameInThread() + " is alive!", isAborted());
}

void TCPReader::receiveMatData()
{
  std::vector<char> buffer(std::min(mBufferSize->getValue(), LARGEST_BUFFER));
  Clock::time_point start = Clock::time_point::max(); // when the first bytes came; a silent writer is not late
  while (!isAborted())
  {
    if (!mClient.hasInput(PATIENCE))
      continue;
    const bool isOverdue =
      Clock::now() > start && Clock::now() - start > std::chrono::milliseconds(mPacketTimeout->getValue());
    const size_t size = mClient.receive(buffer.data(), buffer.size());
    if (size == 0)
      return countMissingData();
    mRoundsWithoutData = 0;
    start = std::min(start, Clock::now());
    const bool isComplete = mFrames.append(buffer.data(), size);
    if (isOverdue)
    {
      closeConnection();
      return establishConnection();
    }
    if (isComplete)
      return useFrame(mFrames.takeNewest());
  }
}

void TCPReader::countMissingData()
{
  if (++mRoundsWithoutData <= mMessageTimeout->getValue())
    return;
  mRoundsWithoutData = 0;
  mClient.close();
  reconnect();
}

void TCPReader::useFrame(const std::string& frame)
{
  const std::optional<cv::Mat> matrix = tcp::decodeFrame(frame);
  if (!matrix)
    return;
  const std::lock_guard<std::mutex> guard(mMatrixMutex);
  mLastMatrix = *matrix;
}

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<TCPReader>({"lirka.processing.sources.TCPReader", "Sources", ":/steps/tcp_reader.svg",
                             "Receives a tensor via a TCP Socket. See also the TCPWriter step."});
}
}
