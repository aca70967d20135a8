#pragma once

#include "auxiliaries/Enum.h"
#include "auxiliaries/NamedConfigurable.h"
#include "auxiliaries/NumericParameter.h"
#include "processing/experiment/OwnValues.h"
#include "processing/experiment/SideEffects.h"
#include "processing/experiment/pointers.h"

#include <QObject>
#include <atomic>
#include <boost/property_tree/ptree.hpp>
#include <boost/signals2/connection.hpp>
#include <set>

namespace lirka::aux
{
class CallFunctionInThread;
class FileLog;
class LoopFunctionInThread;
template<class T> class ObjectListParameterTemplate;
}

namespace lirka::proc::experiment
{
/// Drives an architecture through a series of trials. In each, its sequences watch for their conditions and carry out
/// their actions, one of which ends the trial. Every trial has a recording of its own, and every run a log beside the
/// experiment's file.
///
/// Hold it by a shared pointer before anything is read or added. One thread edits, starts and stops it; conditions and
/// actions run in its own thread, which that one waits for when it stops the experiment.
class Experiment : public QObject, public aux::NamedConfigurable
{
  Q_OBJECT

public:
  /// What becomes of the architecture at the end of a trial.
  class ResetType : public aux::EnumType<ResetType>
  {
  public:
    static constexpr unsigned int None = 0;
    static constexpr unsigned int Wait = 1; // of former versions
    static constexpr unsigned int Reset = 2;
    static constexpr unsigned int Reload = 3;

    static std::string prefix() { return "Experiment.ResetType."; }
    static void construct(aux::EnumBase& table);
  };
  /// How values of a matrix are compared with a number.
  class CompareMethod : public aux::EnumType<CompareMethod>
  {
  public:
    static constexpr unsigned int Greater = 0;
    static constexpr unsigned int Less = 1;
    static constexpr unsigned int Equal = 2;

    static std::string prefix() { return "Experiment.CompareMethod."; }
    static void construct(aux::EnumBase& table);
  };

  explicit Experiment(const GroupPtr& group);
  ~Experiment() override;

  /// Another architecture ends the present run.
  void setGroup(const GroupPtr& group);
  const GroupPtr& getGroup() const { return mGroup; }
  /// Makes the present architecture the one whose names the experiment holds, as when it is read, saved or made.
  void adoptArchitecture();
  bool isInOwnArchitecture() const;
  /// The paths of everything that has data slots, in nested groups too.
  std::vector<std::string> getGroupSteps() const;

  void startExperiment();
  /// Ends the run, a repeated one too. The architecture goes on.
  void stopExperiment();
  /// For actions: ends the present trial; the next one follows by itself. The type is the id of a ResetType.
  void stopTrial(unsigned int resetType, bool stopTriggers);
  /// For actions that change a parameter: in the thread of the architecture, what is linked to it follows at once.
  void callWhereLinksFollow(const std::function<void()>& function);
  /// For those that set a parameter of a step for the trial, in that thread. What the step, and those linked to it or
  /// behind it, then change besides, such as with the number of their dimensions, is taken back as well. So are what
  /// steps had learned with other sizes, and the lines and recordings of slots that go for the trial.
  void changeForTrial(const aux::ParameterPtr& parameter, const std::function<void()>& change);
  OwnValues& getOwnValues() { return mOwnValues; }
  /// For actions that change a parameter for good.
  void setArchitectureChanged() { mHasChangedArchitecture = true; }
  /// Whether the last run has, so that users have something to save.
  bool hasChangedArchitecture() const { return mHasChangedArchitecture; }
  bool isRunning() const { return mIsRunning; }
  bool trialIsRunning() const { return mTrialIsRunning; }
  /// Whether the architecture is still being started for the present trial.
  bool isStartingTriggers() const;
  /// Counts from 0.
  unsigned int getCurrentTrial() const { return mCurrentTrial; }
  /// By the clock, when the sequences began to have their turn one after the other: with the present time, a later one
  /// could act before others that wait for the same moment, or end their trial.
  unit::Time getTimeOfTurn() const { return mTimeOfTurn; }
  bool hasMoreTrials() const { return getCurrentTrial() < getTrialCount(); }

  /// Whether everything is set up; the messages say what is not.
  bool checkValidity(Messages& errors, Messages& warnings) const;

  unsigned int getTrialCount() const;
  void setTrialCount(unsigned int count) { mTrialCount->setValue(count, true); }
  bool getRepeating() const;
  void setRepeating(bool isRepeating) { mIsRepeating->setValue(isRepeating, true); }
  const std::string& getFileName() const { return mFileName->getValue(); }
  void setFileName(const std::string& name) { mFileName->setValue(name, true); }
  /// A text by which actions tell others what they have done, such as the file that they have chosen for the trial.
  std::string getExperimentInfo() const { return mInfo; }
  void setExperimentInfo(const std::string& info) { mInfo = info; }

  std::vector<ActionSequencePtr> getActionSequences() const;
  void addActionSequence(const ActionSequencePtr& sequence);
  void removeActionSequence(const ActionSequencePtr& sequence);

Q_SIGNALS:
  void experimentRunning(bool isRunning);
  void trialNumberChanged(int number);
  /// Elements have come, gone or got other names.
  void groupChanged();

private:
  struct SavedElement
  {
    aux::ConfigurationNode configuration;
    std::set<std::string> changedParameters; // by users, since the architecture was saved
  };

  void configurationLoaded() override;
  void follow(const GroupPtr& group);
  void announceChange();
  void step();
  void stepUnlessInterrupted();
  std::string describeActivity() const;
  void beginRun();
  void prepareRecordings(const std::string& timeStamp);
  void endRun();
  void closeRun();
  void startTrial();
  void awaitSteps();
  void startAllTriggers();
  void finishTrial();
  void tellOfRefusedData();
  void resetGroup(bool isReloaded);
  void goOnAfterReset();
  void callDuringTrial(const std::function<void(ActionSequence&)>& function);
  void executeActionSequences();
  void preExperiment();
  void postExperiment();
  void saveGroupState();
  void saveParametersOf(const GroupPtr& group);
  void resetGroupState();
  void giveBackNames();
  void keepReloadedValues();
  void installLog();
  void removeLog();

  const boost::intrusive_ptr<aux::StringParameter> mFileName;
  const boost::intrusive_ptr<aux::UIntParameter> mTrialCount;
  const boost::intrusive_ptr<aux::ObjectListParameterTemplate<ActionSequence>> mActionSequences;
  const boost::intrusive_ptr<aux::BoolParameter> mIsRepeating;

  GroupPtr mGroup;
  GroupWeakPtr mOwnGroup;
  std::string mOwnArchitecture; // its file, empty while it has none
  // Both end when another architecture comes.
  std::vector<boost::signals2::scoped_connection> mGroupConnections;
  std::unique_ptr<QObject> mNameConnections;
  std::map<std::string, SavedElement> mSavedGroupState;                 // by element path
  std::vector<std::pair<ElementWeakPtr, std::string>> mSavedNames;      // also those of groups
  std::vector<std::pair<ElementPtr, std::string>> mNamesOfUsers;        // of what is being reloaded
  aux::ConfigurationNode mSavedData;                                    // what its steps had learned by then
  std::map<aux::ParameterPtr, aux::ParameterPtr> mSavedGroupParameters; // with copies
  OwnValues mOwnValues;
  SideEffects mSideEffects;        // until the end of the trial
  std::set<std::string> mRefusing; // the paths of steps that the log has told of in this run
  std::string mRecordName;
  std::string mInfo;
  boost::shared_ptr<aux::FileLog> mLog;
  std::atomic<bool> mIsRunning{false};
  std::atomic<bool> mTrialIsRunning{false};
  std::atomic<bool> mHasChangedArchitecture{false};
  std::atomic<unsigned int> mCurrentTrial{0};
  unsigned int mDueReset = ResetType::None; // at the end of the trial
  unit::Time mTimeOfTurn;                   // for conditions, in the experiment's thread
  // An architecture that goes on after its reset waits for the next trial, which would begin too late.
  std::function<void()> mGoOn = [] {};
  std::atomic<bool> mIsPaused{false};
  // The threads, which use all of the above
  const boost::shared_ptr<aux::CallFunctionInThread> mTriggerStarter;
  const boost::shared_ptr<aux::LoopFunctionInThread> mLoop;
};
}
