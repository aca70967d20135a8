/*
 * Hands matrices from the computing thread to a communication thread that sends them over a
 * socket. compute() stores a copy through setMatrixToSend(), and communicate() fetches it with
 * waitForMatrix(), sends it and checks for a reply. A mutex guards the stored matrix and its flag,
 * and an empty matrix stands for nothing to send. When the peer stays silent for too long, the
 * connection is replaced.
 */
#include "processing/sinks/TCPWriter.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/lockedValue.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/tcp/MatrixFrame.h"

#include <iostream>

namespace lirka::proc::sinks
{
using std::chrono::milliseconds;

TCPWriter::TCPWriter()
  : mPort(new aux::UIntParameter(this, "port", 50000, 49152, 65535)),
    mAddress(new aux::StringParameter(this, "ip_adress", "127.0.0.1")),
    mTimeout(new aux::UIntParameter(this, "timeout (ms)", 100)),
    mMaximumTimeouts(new aux::UIntParameter(this, "max timeouts", 50)),
    mSendInterval(new aux::UIntParameter(this, "send interval (timesteps)", 1))
{
  for (const auto& parameter : {mTimeout, mMaximumTimeouts, mSendInterval})
    parameter->markAdvanced(true);
  dependOn({mPort, mAddress});
  declareInput("input");
}

// Null data fails the cast as well and counts as an error.
DataSlot::VALIDITY TCPWriter::determineInputValidity(ConstDataSlotPtr, aux::ConstDataPtr data) const
{
  return boost::dynamic_pointer_cast<const aux::MatData>(data) ? DataSlot::VALIDITY_VALID : DataSlot::VALIDITY_ERROR;
}

/// Replies to a matrix whose line is gone would hide that the step lacks its input.
void TCPWriter::inputConnectionChanged(const std::string&)
{
  if (!getMatrixInput("input"))
    setMatrixToSend(cv::Mat());
}

void TCPWriter::onStart()
{
  setMatrixToSend(cv::Mat()); // That of the last run is out of date.
  TCPStep::onStart();
}

void TCPWriter::reset()
{
  const auto tell = [this](const char* progress) { std::cout << getName() + progress << std::endl; };
  tell(" reset()!");
  tell(" resetting...");
  setMatrixToSend(cv::Mat());
  TCPStep::reset();
  tell(" Reset: Done!");
}

void TCPWriter::compute(const Arguments&)
{
  const std::string& address = mAddress->getValue();
  if (getPort() == 0 || address.empty())
    return setState(STATE_FAULT, "Port and Ip Address must not be empty!");
  if (!tcp::TCPSocket::isAddress(address))
    LIRKA_THROW(aux::InvalidValueException,
                "\"" + address + "\" is no address. It must be four numbers, such as 127.0.0.1.");
  // The clone is needed because the owner of the input may change it while the other thread is
  // still sending.
  if (const auto input = getMatrixInput("input"))
    setMatrixToSend(input->getData().clone());
}

// An empty matrix counts as new too: it wakes the communication thread, which then has nothing to
// send.
void TCPWriter::setMatrixToSend(const cv::Mat& matrix)
{
  {
    const std::lock_guard<std::mutex> guard(mMatrixMutex);
    mMatrixToSend = matrix;
    mHasNewMatrix = true;
  }
  // Notifies after the mutex is released, so that the woken thread need not wait for it.
  mMatrixIsNew.notify_one();
}

/// The latest matrix when there is a new one, or after a while the last one again, since the peer may have missed it.
cv::Mat TCPWriter::waitForMatrix()
{
  std::unique_lock<std::mutex> lock(mMatrixMutex);
  // The condition covers a matrix that was set before the wait began, and wake-ups without a
  // cause. After 100 ms the wait ends regardless.
  mMatrixIsNew.wait_for(lock, milliseconds(100), [this] { return mHasNewMatrix; });
  mHasNewMatrix = false;
  return mMatrixToSend;
}

// The communication thread

void TCPWriter::establishConnection()
{
  mSocket = tcp::TCPSocket::connectTo(aux::lockedValue(mAddress), aux::lockedValue(mPort), isInterrupted());
}

void TCPWriter::closeConnection()
{
  mSocket.close();
  mConsecutiveTimeouts = 0;
}

void TCPWriter::communicate()
{
  const cv::Mat matrix = waitForMatrix();
  // Empty matrices are not counted, but repeated ones are. With an interval of 3, the counter
  // returns at 1 and 2, and the third matrix is sent.
  if (matrix.empty() || ++mIterations < aux::lockedValue(mSendInterval))
    return;
  mIterations = 0;
  mSocket.send(tcp::encodeFrame(matrix), isInterrupted());
  if (!checkReaderStatus())
  {
    // Closes the socket alone. closeConnection() would also set the count of timeouts to zero, and
    // the maximum could never be reached.
    mSocket.close();
    establishConnection();
  }
}

// Returns false only when the connection should be replaced. Silence that is shorter than the
// timeout still passes as a living peer.
bool TCPWriter::checkReaderStatus()
{
  char reply[32768]; // Whatever it says, the peer lives.
  const bool hasReplied = mSocket.hasInput(100) && mSocket.receive(reply, sizeof reply) > 0;
  if (isInterrupted()) // by a reset, which a fault from before would undo
    return true;
  if (hasReplied)
  {
    setCurrentStateAndAnnotation(STATE_ACTIVE, "Connected");
    mLastReply = Clock::now();
    mConsecutiveTimeouts = 0;
    return true;
  }
  const unsigned int timeout = aux::lockedValue(mTimeout);
  if (std::chrono::duration_cast<milliseconds>(Clock::now() - mLastReply).count() <= timeout)
    return true;
  // Starts a new period, so that the next timeout is counted only after the full time has passed
  // again.
  mLastReply = Clock::now();
  const unsigned int maximum = aux::lockedValue(mMaximumTimeouts);
  // With a maximum of 50, timeouts 1 to 50 in a row give a caution and the 51st gives the fault.
  // Both lead to a new connection attempt in communicate().
  if (++mConsecutiveTimeouts > maximum)
    setCurrentStateAndAnnotation(STATE_FAULT, "More than " + std::to_string(maximum)
                                                + " consecutive timeouts. Press Reset to start Reconnecting again.");
  else
    setCurrentStateAndAnnotation(STATE_CAUTION, "Timeout of at least " + std::to_string(timeout) + " ms.");
  return false;
}

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<TCPWriter>({"lirka.processing.sinks.TCPWriter", "Sinks", ":/steps/tcp_writer.svg",
                             "Forwards a tensor via a TCP Socket to a destination.See also the TCPReader step."});
}
}
