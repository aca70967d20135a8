/*
 * Runs a subclass's connection in a second thread and brings its news back to the step's own
 * thread. Starting makes the settings constant and launches a loop that connects, communicates
 * round after round until interrupted, closes and begins anew until aborted. The interrupted flag
 * thus ends one connection, while the aborted flag ends the thread. News takes the opposite way,
 * through a pair guarded by a mutex and a signal.
 */
#include "processing/tcp/TCPStep.h"

#include <iostream>

namespace lirka::proc::tcp
{
TCPStep::TCPStep() : Step(true) { connect(this, &TCPStep::stateChanged, this, &TCPStep::updateState); }

void TCPStep::dependOn(const std::vector<aux::ParameterPtr>& settings)
{
  mConstantWhileStarted = settings;
  for (const aux::ParameterPtr& setting : settings)
    onChangeOf({setting}, [this] { mIsInterrupted = true; });
}

void TCPStep::onStart()
{
  for (const aux::ParameterPtr& parameter : mConstantWhileStarted)
    parameter->setConstant(true);
  startCommunicationThread();
}

void TCPStep::onStop()
{
  for (const aux::ParameterPtr& parameter : mConstantWhileStarted)
    parameter->setConstant(false);
  abortAndJoin();
  // Only after the join, since a thread still running could store fresh news behind this.
  forgetNews();
}

void TCPStep::reset()
{
  mIsInterrupted = true;
  forgetNews();
}

/// Those that still wait for the step's own thread are out of date.
void TCPStep::forgetNews()
{
  const std::lock_guard<std::mutex> guard(mStateMutex);
  mCurrentState = {STATE_CLEAR, ""};
}

void TCPStep::startCommunicationThread()
{
  if (mThread.joinable())
  {
    std::cout << "Tried to start thread even though it was already running!" << std::endl;
    return;
  }
  mIsAborted = false;
  mThread = std::thread(&TCPStep::communicationLoop, this);
}

void TCPStep::abortAndJoin()
{
  // Were the interruption set first, the loop could clear it, still read mIsAborted as false and
  // go on communicating, and the join could wait forever.
  mIsAborted = true;
  mIsInterrupted = true;
  if (mThread.joinable())
    mThread.join();
}

void TCPStep::communicationLoop()
{
  mIsRunning = true;
  // The flags are looked at in the opposite order to that in which abortAndJoin() sets them, so that none is missed.
  for (mIsInterrupted = false; !mIsAborted; mIsInterrupted = false)
  {
    callAndTellErrors([this] { establishConnection(); });
    while (!mIsInterrupted)
      callAndTellErrors([this] { communicate(); });
    closeConnection();
  }
  mIsRunning = false;
}

void TCPStep::callAndTellErrors(const boost::function<void()>& call) const
{
  try
  {
    call();
  }
  catch (const std::runtime_error& error)
  {
    std::cout << "Caught an error: " + std::string(error.what()) + " in " + copyOfName() << std::endl;
  }
  catch (const std::exception& error)
  {
    std::cout << "Error occurred:  " + std::string(error.what()) + " while running: " + copyOfName() << std::endl;
  }
}

void TCPStep::setCurrentStateAndAnnotation(State state, const std::string& annotation)
{
  {
    const std::lock_guard<std::mutex> guard(mStateMutex);
    mCurrentState = {state, annotation};
  }
  // Only the caller that turns the flag from false to true emits. States set before updateState()
  // runs just replace the pair, so the newest one wins.
  if (!mHasNews.exchange(true))
    Q_EMIT stateChanged();
}

void TCPStep::updateState()
{
  // Cleared before the pair is read, so that news arriving from here on queues another event.
  // Clearing it afterwards could lose that news.
  mHasNews = false;
  std::pair<State, std::string> current;
  {
    const std::lock_guard<std::mutex> guard(mStateMutex);
    current = mCurrentState;
  }
  setState(current.first, current.second);
}
}

#include "moc_TCPStep.cpp"
