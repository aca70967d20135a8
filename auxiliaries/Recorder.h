#pragma once

#include "auxiliaries/DataSpectator.h"
#include "auxiliaries/Singleton.h"

#include <QReadWriteLock>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <vector>

namespace lirka::aux
{
/// Writes the registered data objects to files while its thread runs: start() and stop() begin and end a recording.
/// Reached through Singleton<Recorder>::getInstance(), from any thread that holds no lock of a data object.
class Recorder : public LoopedThread
{
  Q_OBJECT

public:
  ~Recorder() override;

  /// During a recording the data is recorded from now on. Throws DuplicateNameException.
  void registerData(ConstDataPtr data, const unit::Time& recordInterval, const std::string& name);
  /// Refused with a RecorderException during a recording, like all changes that would tear it apart.
  void unregisterData(const std::string& name);
  /// Allowed during a recording: the object may be about to go. Does nothing for data that is not registered.
  void unregisterData(ConstDataPtr data);
  /// Allowed during a recording, too: what was recorded under the name is about to go. Returns its record interval.
  /// Does nothing when the name stands for other data, as for that of the next architecture; null stands for any.
  std::optional<unit::Time> endRecording(const std::string& name, const ConstDataPtr& data);
  /// What was recorded under the name comes from another object from now on, also during a recording. Does nothing when
  /// the name does not stand for the former one.
  void exchangeData(const std::string& name, const ConstDataPtr& former, const ConstDataPtr& data);
  void renameRegisteredData(ConstDataPtr data, const std::string& newName);
  void removeAllRecordings();
  void clear();

  bool isRegistered(const std::string& name) const;
  bool isRegistered(ConstDataPtr data) const;
  bool hasDataToRecord() const;
  /// Names and record intervals.
  std::map<std::string, unit::Time> getRegisteredData() const;
  void setRecordIntervalTime(const std::string& name, const unit::Time& interval);
  unit::Time getRecordIntervalTime(const std::string& name) const;
  unit::Time getRecordIntervalTime(ConstDataPtr data) const;

  /// Takes the path of the architecture's file.
  void setRecordedProjectName(const std::string& path);
  std::string getRecorderProjectName() const;
  /// For the next recording only; "#T#" in it stands for the time at which that starts.
  void setSubfolder(const std::string& subfolder);
  /// For several recordings that belong together. Returns its name, with a number when there was one of the given name.
  std::string createFolder(const std::string& name);
  /// Of the present recording, else of the last one.
  std::string getOutputDirectory() const;
  unsigned int getSerializationMode() const;
  void setSerializationMode(unsigned int mode);
  std::string getTimeStamp() const;

  /// These two interrupt a recording and resume it. Without one, nobody would write what is sampled: nothing starts.
  void stopAllRecordings();
  void startAllRecordings();
  void takeSnapshot();
  /// For whoever has just moved simulated time, and computed what belongs to it.
  void recordCycle();
  /// Whatever the record intervals are: something has happened that a recording should explain.
  void recordNow();

Q_SIGNALS:
  void recordedDataChanged();

private:
  friend class Singleton<Recorder>;
  using Spectators = std::map<std::string, DataSpectatorPtr>;
  struct EndedFile
  {
    boost::weak_ptr<const Data> data;
    std::string name;
  };
  static constexpr const char* DEFAULT_SUBFOLDER = "recording_#T#";
  Recorder();

  void prepareStart();
  void startHasFailed() override;
  void processQuit();
  void step(unit::Time time) override;
  Spectators getSpectators() const;
  /// Null when the function, which is called under the lock, finds no entry.
  DataSpectatorPtr end(const std::function<Spectators::const_iterator()>& findEntry);
  DataSpectatorPtr getSpectator(const std::string& name) const;
  // The caller of these holds the lock.
  std::string getProjectDirectory() const;
  void createOutputDirectoryOnce();
  void startDuringRecording(DataSpectator& spectator);
  void refuseWhileRecording(const std::string& message) const;
  /// Data that comes back during a recording, as under another name, goes on in its file.
  std::string chooseFileName(const ConstDataPtr& data, const std::string& name);
  std::string findFreeFileName(const std::string& name) const;
  bool isTaken(const std::string& fileName) const;
  /// Names the files of the next recording or snapshot after what their data is called by now. Returns the spectators
  /// that have gone.
  Spectators giveOwnFiles();
  Spectators::const_iterator find(const ConstDataPtr& data) const;

  // Held until all have started or stopped, or one has taken another's place. Taken before the lock, which others may
  // use meanwhile.
  std::mutex mStartStopAllMutex;
  // Guards everything below. Not recursive.
  mutable QReadWriteLock mLock;
  Spectators mSpectators;
  std::vector<EndedFile> mEndedFiles; // of this recording
  std::set<std::string> mNewNames;    // since it began, whose data may have to do with another file for now
  bool mIsRecording = false;          // from the start of the thread until it has ended
  bool mHasDirectory = false;         // of this recording; without data it makes none
  std::string mOutputDirectory;
  std::string mProjectName = "Unnamed";
  std::string mSubfolder = DEFAULT_SUBFOLDER;
};

extern template class Singleton<Recorder>;
}
