#pragma once

#include "processing/Step.h"

#include <thread>

namespace lirka::proc::tcp
{
/// Base of the steps that exchange matrices with other programs in a thread of their own, while computing only hands
/// matrices over. Subclasses call abortAndJoin() in their destructors.
class TCPStep : public Step
{
  Q_OBJECT

public:
  TCPStep();

  void onStart() override;
  void onStop() override;

Q_SIGNALS:
  /// The thread has news about the connection, which the step's own thread then makes its state.
  void stateChanged();

protected:
  /// What a connection depends on. Users can only change it while the step is stopped, or by Ctrl+Z.
  void dependOn(const std::vector<aux::ParameterPtr>& settings);
  /// Makes a running thread begin anew. Does not wait for it, since whoever resets a step holds its locks.
  void reset() override;
  void abortAndJoin();
  bool isCommunicating() const { return mIsRunning; }
  /// Whether the thread shall drop what it is doing.
  const std::atomic<bool>& isInterrupted() const { return mIsInterrupted; }
  void setCurrentStateAndAnnotation(State state, const std::string& annotation);

private:
  // Called in the thread, which reads parameters under their locks
  virtual void establishConnection() = 0;
  /// One round, over and over until the thread is interrupted. It must end soon then.
  virtual void communicate() = 0;
  virtual void closeConnection() = 0;

  void startCommunicationThread();
  void communicationLoop();
  void callAndTellErrors(const boost::function<void()>& call) const;
  void updateState();
  void forgetNews();

  std::vector<aux::ParameterPtr> mConstantWhileStarted;
  std::thread mThread;
  std::atomic<bool> mIsRunning{false};
  std::atomic<bool> mIsAborted{false};
  std::atomic<bool> mIsInterrupted{false};
  std::mutex mStateMutex;
  std::pair<State, std::string> mCurrentState{STATE_CLEAR, ""};
  std::atomic<bool> mHasNews{false}; // so that only one event is ever queued
};
}
