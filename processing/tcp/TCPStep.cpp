#include "processing/tcp/TCPStep.h"

#include <iostream>

namespace lirka::proc::tcp
{
TCPStep::TCPStep() : Step(true)
{
  connect(this, &TCPStep::stateChanged, this, &TCPStep::updateState);
  connect(Connectable::getParameter("name").get(), &aux::Parameter::valueChanged, this, &TCPStep::updateNameInThread);
}

TCPStep::~TCPStep() = default;

void TCPStep::onStart()
{
  for (const aux::ParameterPtr& parameter : mConstantWhileStarted)
    parameter->setConstant(true);
  updateNameInThread(); // A configuration sets names silently.
  startCommunicationThread();
}

void TCPStep::onStop()
{
  for (const aux::ParameterPtr& parameter : mConstantWhileStarted)
    parameter->setConstant(false);
  abortAndJoin();
}

void TCPStep::reset()
{
  const std::lock_guard<std::recursive_mutex> guard(mThreadMutex);
  if (!mThread.joinable())
    return;
  abortAndJoin();
  startCommunicationThread();
}

void TCPStep::startCommunicationThread()
{
  const std::lock_guard<std::recursive_mutex> guard(mThreadMutex);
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
  const std::lock_guard<std::recursive_mutex> guard(mThreadMutex);
  mIsAborted = true;
  if (mThread.joinable())
    mThread.join();
  closeConnection();
}

void TCPStep::communicationLoop()
{
  const auto describe = [this](const std::string& before, const std::string& text, const std::string& after) {
    std::cout << before + text + after + getNameInThread() << std::endl;
  };
  mIsRunning = true;
  establishConnection();
  while (!mIsAborted)
  {
    try
    {
      communicate();
    }
    catch (const std::runtime_error& error)
    {
      describe("Caught an error: ", error.what(), " in ");
    }
    catch (const std::exception& error)
    {
      describe("Error occurred:  ", error.what(), " while running: ");
    }
  }
  mIsRunning = false;
}

void TCPStep::setCurrentStateAndAnnotation(State state, const std::string& annotation)
{
  {
    const std::lock_guard<std::mutex> guard(mStateMutex);
    if (mCurrentState == std::make_pair(state, annotation))
      return;
    mCurrentState = {state, annotation};
  }
  if (!mHasNews.exchange(true))
    Q_EMIT stateChanged();
}

void TCPStep::updateState()
{
  mHasNews = false;
  std::pair<State, std::string> current;
  {
    const std::lock_guard<std::mutex> guard(mStateMutex);
    current = mCurrentState;
  }
  setState(current.first, current.second);
}

void TCPStep::updateNameInThread()
{
  const std::string name = copyOfName();
  const std::lock_guard<std::mutex> guard(mStateMutex);
  mNameInThread = name;
}

std::string TCPStep::getNameInThread() const
{
  const std::lock_guard<std::mutex> guard(mStateMutex);
  return mNameInThread;
}
}

#include "moc_TCPStep.cpp"
