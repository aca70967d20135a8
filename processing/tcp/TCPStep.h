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
  ~TCPStep() override;

  void onStart() override;
  void onStop() override;

Q_SIGNALS:
  /// The thread has news about the connection, which the step's own thread then makes its state.
  void stateChanged();

protected:
  /// Restarts a running thread.
  void reset() override;
  void startCommunicationThread();
  void abortAndJoin();
  bool isCommunicating() const { return mIsRunning; }
  const std::atomic<bool>& isAborted() const { return mIsAborted; }
  void setCurrentStateAndAnnotation(State state, const std::string& annotation);
  /// For the thread, which must not wait for the parameters: reset() holds their locks while it waits for the thread.
  std::string getNameInThread() const;

  std::vector<aux::ParameterPtr> mConstantWhileStarted; // what a connection depends on

private:
  virtual void establishConnection() = 0;
  /// One round, over and over until the thread is aborted. It must end soon then.
  virtual void communicate() = 0;
  virtual void closeConnection() = 0;

  void communicationLoop();
  void updateState();
  void updateNameInThread();

  std::recursive_mutex mThreadMutex; // held while the thread is exchanged
  std::thread mThread;
  std::atomic<bool> mIsRunning{false};
  std::atomic<bool> mIsAborted{false};
  mutable std::mutex mStateMutex; // guards what the step and its thread tell each other
  std::pair<State, std::string> mCurrentState{STATE_CLEAR, ""};
  std::string mNameInThread;
  std::atomic<bool> mHasNews{false}; // so that only one event is ever queued
};
}
