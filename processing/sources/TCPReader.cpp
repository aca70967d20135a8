/*
 * Receives matrices on a communication thread and hands the newest to the output. Each round of
 * communicate() either reads from the client or, now and then, tries to get one. Bytes gather in
 * mFrames until a frame is complete, and its decoded matrix becomes mLastMatrix. compute() passes
 * that on under mMatrixMutex, which is held just for the assignment and not while the thread waits
 * for the network. Connection state and problem text cross between the threads as atomics.
 */
#include "processing/sources/TCPReader.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/lockedValue.h"
#include "processing/ElementDeclarationTemplate.h"

namespace lirka::proc::sources
{
using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

namespace
{
constexpr int PATIENCE = 100; // milliseconds, after which the thread looks whether it shall end
constexpr int LONGEST_SILENCE = 1000;
constexpr unsigned int LARGEST_BUFFER = 1 << 24;

constexpr char PORT_IS_TAKEN[] = ". Another reader or program uses the port.";
constexpr char IS_TOO_SLOW[] = ". A matrix took longer than \"packet timeout (ms)\" and was dropped.";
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
  dependOn({mPort});
}

void TCPReader::compute(const Arguments&)
{
  if (getPort() == 0) // Files may hold anything.
    return setState(STATE_FAULT, "Port must not be empty!");
  {
    const std::lock_guard<std::mutex> guard(mMatrixMutex);
    mOutput->setData(mLastMatrix);
  }
  // Read once, so that the test and the annotation below use the same text even if the
  // communication thread changes it in between.
  const std::string problem = mProblem.load();
  if (isCommunicating() && mIsConnected && problem.empty())
    setCurrentStateAndAnnotation(STATE_ACTIVE, "Connected");
  else
    setCurrentStateAndAnnotation(STATE_CAUTION, "Is thread running: " + std::to_string(isCommunicating())
                                                  + " and is socket connected: " + std::to_string(mIsConnected)
                                                  + problem);
}

// The communication thread

void TCPReader::establishConnection()
{
  mListener = tcp::TCPSocket::listenOn(aux::lockedValue(mPort));
  mProblem = mListener.isOpen() ? "" : PORT_IS_TAKEN;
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
  // An open listener is kept, and only the client is replaced. Otherwise the port has to be opened
  // again first.
  if (mListener.isOpen())
    return acceptClient();
  closeConnection();
  establishConnection();
}

void TCPReader::communicate()
{
  if (mClient.isOpen())
    receiveMatData();
  else if (++mRoundsWithoutClient > aux::lockedValue(mAcceptInterval))
  {
    // With an interval of 30, rounds 1 to 30 without a client sleep for a millisecond each, and
    // round 31 tries to accept one.
    mRoundsWithoutClient = 0;
    reconnect();
  }
  else
    std::this_thread::sleep_for(milliseconds(1));
  mClient.offer(copyOfName() + " is alive!");
}

void TCPReader::receiveMatData()
{
  std::vector<char> buffer(std::min(aux::lockedValue(mBufferSize), LARGEST_BUFFER));
  for (bool isFirst = true; waitForBytes(); isFirst = false)
  {
    // The time of a packet runs from its first bytes, so waiting for a writer to begin does not
    // count.
    if (isFirst)
      mPacketStart = Clock::now();
    const bool isOverdue =
      std::chrono::duration_cast<milliseconds>(Clock::now() - mPacketStart).count() > aux::lockedValue(mPacketTimeout);
    const size_t size = mClient.receive(buffer.data(), buffer.size());
    if (size == 0)
      return countMissingData();
    mRoundsWithoutData = 0;
    const bool isComplete = mFrames.append(buffer.data(), size);
    if (isOverdue)
    {
      closeConnection();
      establishConnection();
      // Must come after establishConnection(), which overwrites mProblem. The next matrix that can
      // be decoded clears it.
      mProblem = IS_TOO_SLOW;
      return;
    }
    if (isComplete)
      return useFrame(mFrames.takeNewest());
  }
}

/// False when the thread shall end or another writer has taken the place of a silent one: a machine that lost its power
/// or its network does not say goodbye.
bool TCPReader::waitForBytes()
{
  // Silence is counted in waits of 100 ms: the listener is first asked after the tenth empty one,
  // at 1000 ms, then after each further one.
  for (int silence = PATIENCE; !isInterrupted(); silence += PATIENCE)
  {
    if (mClient.hasInput(PATIENCE))
      return true;
    mPacketStart += milliseconds(PATIENCE); // A pause does not make a frame late.
    if (silence >= LONGEST_SILENCE && mListener.hasInput(0))
    {
      acceptClient();
      return false;
    }
  }
  return false;
}

void TCPReader::countMissingData()
{
  // With a limit of 5, the sixth empty read in a row drops the client. Data in between set the
  // count back to 0.
  if (++mRoundsWithoutData <= aux::lockedValue(mMessageTimeout))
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
  mProblem = "";
  const std::lock_guard<std::mutex> guard(mMatrixMutex);
  // Assigning a cv::Mat exchanges the reference, not the pixels, so a matrix that the output still
  // shows stays intact.
  mLastMatrix = *matrix;
}

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<TCPReader>({"lirka.processing.sources.TCPReader", "Sources", ":/steps/tcp_reader.svg",
                             "Receives a tensor via a TCP Socket. See also the TCPWriter step."});
}
}
