#pragma once

#include "auxiliaries/LockerBase.h"
#include "auxiliaries/MovingAverage.h"
#include "processing/Arguments.h"
#include "processing/Connectable.h"
#include "processing/MatrixShape.h"
#include "processing/Triggerable.h"

#include <QMutex>
#include <QObject>
#include <chrono>
#include <initializer_list>
#include <opencv2/core/mat.hpp>
#include <optional>

namespace lirka::aux::annotation
{
class ColorSpace;
}

namespace lirka::proc
{
/// Base of every element that computes something. A subclass declares its slots in the constructor and overrides
/// compute(); all the rest is done here.
///
/// While compute() runs, its inputs and parameters are locked for reading, its outputs and buffers for writing: lock,
/// clone or serialize none of them, set no parameter with its lock flag, declare, set or remove no slot. Everywhere
/// else changeData() locks them in the same way. Both announce matrix outputs that have got another type, another size
/// or other colors. What compute() throws becomes the step's fault state.
class Step : public QObject, public Connectable, public Triggerable
{
  Q_OBJECT

public:
  using Actions = std::map<std::string, std::pair<boost::function<void()>, bool>>;

  /// Looped steps are driven by looped triggers with step times.
  explicit Step(bool isLooped = false);
  ~Step() override;

  void onTrigger(ArgumentsPtr arguments, TriggerPtr trigger) override;
  /// Computes now, if the inputs allow it. Fires the finished trigger only for a looped step or one that no trigger
  /// lists.
  void callComputeWithoutTriggering(ArgumentsPtr arguments = ArgumentsPtr());
  /// Computes now, and with it all steps behind. Leaves a fault first, which may have got its remedy.
  void recompute();
  void callReset() override;
  /// Whether a trigger has let it compute since it, or the clock, was reset. Before, its outputs may show what an
  /// earlier run has left.
  bool hasComputedSinceReset() const;
  QMutex& getComputeMutex() const { return mComputeMutex; }

  bool isXMLExportable();
  /// Steps say so by their flag; those that only weigh what passes through them depend on their connections.
  virtual bool isXMLExportable(std::string& reason);
  /// While the step's data is locked the announcement waits.
  void emitOutputPropertiesChangedSignal(const std::string& name) override;
  void updateTriggerChains(std::set<Trigger*>& visited) override;
  /// Reactions to changes on other threads arrive here.
  bool event(QEvent* event) override;

  TriggerPtr getTrigger(size_t index);
  ConstTriggerPtr getTrigger(size_t index) const;
  size_t getTriggerCount() const { return mTriggers.size(); }

  // Named operations that users may call
  bool hasAction(const std::string& name) const { return mActions.count(name) > 0; }
  const Actions& getActions() const { return mActions; }
  void callAction(const std::string& name);

  // Moving averages of what the step's computations take
  size_t getNumberOfTimeMeasurements() const { return mTimeMeasurementNames.size(); }
  std::string getTimeMeasurementName(unsigned int id) const;
  bool hasTimeMeasurement(unsigned int id) const;
  unit::Time getLastTimeMeasurement(unsigned int id) const;
  unit::Time getTimeMeasurementAverage(unsigned int id) const;
  bool hasRunTimeMeasurement() const { return hasTimeMeasurement(RUN_TIME); }
  unit::Time getRunTimeMeasurement() const { return getLastTimeMeasurement(RUN_TIME); }
  unit::Time getRunTimeAverage() const { return getTimeMeasurementAverage(RUN_TIME); }
  bool hasLockTimeMeasurement() const { return hasTimeMeasurement(LOCK_TIME); }
  unit::Time getLockTimeMeasurement() const { return getLastTimeMeasurement(LOCK_TIME); }
  unit::Time getLockTimeAverage() const { return getTimeMeasurementAverage(LOCK_TIME); }
  bool hasRoundTimeMeasurement() const { return hasTimeMeasurement(ROUND_TIME); }
  unit::Time getRoundTimeMeasurement() const { return getLastTimeMeasurement(ROUND_TIME); }
  unit::Time getRoundTimeAverage() const { return getTimeMeasurementAverage(ROUND_TIME); }
  double getNumberOfStepsMissed() const { return mNumberOfStepsMissed; }

public Q_SLOTS:
  void onNameChanged();

Q_SIGNALS:
  void nameChanged();
  void outPutValueChanged(bool);

protected:
  /// Locks the step as for a computation, its parameters for reading or writing, until the end of the scope.
  class ReadLocker : public aux::LockerBase
  {
  public:
    explicit ReadLocker(const Step& step);
  };
  class WriteLocker : public aux::LockerBase
  {
  public:
    explicit WriteLocker(const Step& step);
  };

  void lock(aux::LOCK_TYPE type) const;
  void unlock(aux::LOCK_TYPE type) const;
  /// When off, only the buffers are locked, and compute() locks its inputs and outputs itself.
  void setAutoLockInputsAndOutputs(bool autoLock) { mAutoLockInputsAndOutputs = autoLock; }
  void revalidateInputSlot(const std::string& name) override;

  /// Changes what a computation uses (data, members, annotations) from outside a computation. Inside one, and in
  /// reset() and locked actions, it just calls the function.
  void changeData(const boost::function<void()>& change);

  /// An output for a matrix. Others may show the matrix, too: replace it, or write into that which writable() returns.
  aux::MatDataPtr declareMatrixOutput(const std::string& name, const cv::Mat& initial = cv::Mat());
  OwnedDataPtr declareOutput(const std::string& name, aux::DataPtr data);
  /// Null when there is no matrix.
  aux::ConstMatDataPtr getMatrixInput(const std::string& name) const;
  /// The first number at an input, of whatever type; nothing while there is none.
  std::optional<double> getNumberInput(const std::string& name) const;

  using NameOf = boost::function<std::string(size_t)>;
  /// Gives the step as many outputs as told, each for one number and named by its index. They come and go at the end;
  /// the others keep their data.
  void resizeOutputs(std::vector<aux::MatDataPtr>& outputs, size_t count, const NameOf& nameOf);
  /// The same for optional inputs with a common check.
  void resizeInputs(std::vector<ExternalDataPtr>& inputs, size_t count, const NameOf& nameOf,
                    const DataSlot::Check& check);

  // What a change of parameters leads to, also when they have been read from a file. Several reactions to one parameter
  // follow each other in the order of these calls.
  using ParameterList = std::initializer_list<aux::ParameterPtr>;
  void onChangeOf(ParameterList parameters, const boost::function<void()>& react);
  template<class S> void onChangeOf(ParameterList parameters, void (S::*react)())
  {
    onChangeOf(parameters, [this, react] { (static_cast<S*>(this)->*react)(); });
  }
  /// The step and all behind it compute.
  void triggerOnChangeOf(ParameterList parameters);
  /// The step computes alone. For looped ones: nothing else would tell those behind a step whose inputs rest.
  void computeOnChangeOf(ParameterList parameters);
  /// Lets the step try again, for settings that may have caused the fault.
  void leaveFault();

  void registerFunction(const std::string& name, boost::function<void()> function, bool autoLock = true);
  void unregisterFunction(const std::string& name) { mActions.erase(name); }
  bool isRegistered(const std::string& name) const { return hasAction(name); }
  unsigned int registerTimeMeasurement(const std::string& name);
  void setTimeMeasurement(unsigned int id, const unit::Time& time);
  void addTrigger(TriggerPtr trigger) { mTriggers.push_back(trigger); }
  /// Makes a call that leads to others, who may want the step's data, as soon as this thread does not hold that.
  void callWhenFree(const std::function<void()>& call);

  bool mIsXMLExportable = false;

private:
  enum BuiltInMeasurement : unsigned int
  {
    RUN_TIME,
    LOCK_TIME,
    ROUND_TIME
  };
  using TimeMeasurement = aux::MovingAverage<unit::Time>;
  using TimePoint = std::chrono::steady_clock::time_point;

  struct MatrixOutput
  {
    OwnedDataPtr slot;
    aux::MatDataPtr data;
    MatrixShape announced;
    boost::shared_ptr<const aux::annotation::ColorSpace> announcedColors;
  };

  virtual void compute(const Arguments& arguments) = 0;
  void reset() override {}
  void storedDataRead() override { leaveFault(); } // which unfit data has caused, perhaps

  void run(const ArgumentsPtr& arguments, const Trigger* trigger, bool firesAlways);
  bool computeLocked(const ArgumentsPtr& arguments, const Trigger* trigger);
  /// Returns what went wrong, or an empty text.
  std::string computeContained(const ArgumentsPtr& arguments, const Trigger* trigger, bool isNewMoment);
  void logFault(const std::string& fault, const std::string& message) const;
  void computeOnce(const ArgumentsPtr& arguments, bool isNewMoment);
  /// Steps compute once for each moment of the global clock, however many triggers reach them.
  bool isNewMoment(const ArgumentsPtr& arguments) const;
  void announceChangedOutputs();
  void followShapeOf(const MatrixOutput& output);
  enum Request : unsigned int
  {
    COMPUTATION = 1,
    TRIGGERING = 2 // of this step and all behind it
  };
  /// For changed parameters. Unlike a trigger this also has an effect while another thread computes with the former
  /// values.
  void request(unsigned int requests);
  unsigned int takeRequests() { return mRequests ? mRequests.exchange(0) : 0; }
  void fulfilMissedRequests();
  bool firesAfter(const Trigger* trigger, bool firesAlways) const;
  std::vector<std::string> unconnectedMandatoryInputs() const;
  void measureCycle(TimePoint lockStart, TimePoint start);
  void lockData() const;
  void unlockData() const;
  void processChangedSlots();
  void processSlotsChangedMeanwhile();
  void signalStateChanged() override;
  void computeWhenFree();

  std::vector<TriggerPtr> mTriggers;
  Actions mActions;
  std::vector<MatrixOutput> mMatrixOutputs; // guarded by the slot lock, each entry by the lock of its data
  std::vector<std::string> mChangedSlots;
  QReadWriteLock mChangedSlotsLock;
  std::vector<std::string> mTimeMeasurementNames{"compute call", "locking", "round time"}; // by id

  // What every computation uses lies together.
  mutable QMutex mComputeMutex;
  mutable QReadWriteLock mTimeMeasurementsLock;
  std::vector<TimeMeasurement> mTimeMeasurements; // by id
  TimePoint mLastRoundStart;
  bool mAutoLockInputsAndOutputs = true;
  std::atomic<bool> mHasChangedSlots{false};
  std::atomic<bool> mComputesWhenFree{false};
  std::atomic<unsigned int> mRequests{0}; // that no computation has taken over yet
  std::atomic<bool> mFulfilsRequests{false};
  std::atomic<double> mNumberOfStepsMissed{0};
  static constexpr double BEFORE_ALL_TIME = -1;
  std::atomic<double> mLastGlobalTimeStamp{BEFORE_ALL_TIME}; // in seconds
  unsigned int mLastClockResets = 0;
};
}
