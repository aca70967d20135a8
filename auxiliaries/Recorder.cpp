/*
 * Records registered data into files. Each name has a spectator that takes the samples, and the
 * recorder's own thread writes them out in step(). A recording begins with prepareStart(), which
 * settles file names and step size and starts the spectators, and ends with processQuit(), which
 * stops them. mLock guards the spectators and the state of the recording; mStartStopAllMutex keeps
 * starting all, stopping all and exchanging data apart, and is taken before mLock. Data can join
 * or leave during a recording, while renaming and changes of interval, project or subfolder are
 * refused then.
 */
#include "auxiliaries/Recorder.h"

#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/stringFunctions.h"

#include <algorithm>
#include <boost/filesystem.hpp>
#include <cstring>

namespace lirka::aux
{
template class Singleton<Recorder>;

namespace
{
// The error reaches the log too, since whoever starts a recording may be a button or an experiment.
bool createDirectories(const std::string& directory)
{
  try
  {
    // The result is false if the directory already exists, which createNewDirectory() relies on.
    return boost::filesystem::create_directories(directory);
  }
  catch (const boost::filesystem::filesystem_error& error)
  {
    Singleton<Log>::getInstance()->error("Cannot record into \"" + directory + "\": " + error.code().message() + ".",
                                         "lirka::aux::Recorder");
    throw;
  }
}

/// Recordings begin in the same second: users compare several editors, or repeat short trials.
std::string createNewDirectory(const std::string& path)
{
  std::string directory = path;
  // Creating the directory is itself the test whether the name is free, so two processes cannot
  // end up with the same one. If "trial" and "trial_2" exist, the result is "trial_3".
  for (int number = 2; !createDirectories(directory); ++number)
    directory = path + "_" + std::to_string(number);
  return directory;
}
}

Recorder::Recorder()
{
  // The destructor, which ends a recording, still needs these.
  Singleton<Log>::getInstance();
  Singleton<Settings>::getInstance();
  globalClock();
  connectToStartSignal([this] { prepareStart(); });
  connectToQuitSignal([this] { processQuit(); });
  allowMissedSteps(); // Samples wait until they are written.
}

// The recording has to end here, while the members that step() and processQuit() use still exist.
Recorder::~Recorder() { stop(); }

void Recorder::registerData(ConstDataPtr data, const unit::Time& recordInterval, const std::string& name)
{
  LIRKA_ASSERT(data);
  {
    QWriteLocker locker(&mLock);
    if (mSpectators.count(name) > 0)
      LIRKA_THROW(DuplicateNameException, "The data with name " + name + " is already registered");
    const DataSpectatorPtr spectator(new DataSpectator(data, recordInterval, name, chooseFileName(data, name)));
    // Started before it enters the map: if the start throws, the data is not registered.
    startDuringRecording(*spectator);
    mSpectators.emplace(name, spectator);
  }
  // Emitted after the lock is released, so that a directly connected slot can call methods that
  // take mLock.
  Q_EMIT recordedDataChanged();
}

// Needs mLock held for writing. During a recording, data that was ended and comes back goes on in
// its former file, even under a new name: ended as "a" and registered again as "b", it still
// writes to the file "a". mNewNames remembers "b", so that giveOwnFiles() can give it a file of
// its own name for the next recording.
std::string Recorder::chooseFileName(const ConstDataPtr& data, const std::string& name)
{
  if (!mIsRecording)
    return findFreeFileName(name);
  mNewNames.insert(name);
  const auto former = std::find_if(mEndedFiles.begin(), mEndedFiles.end(),
                                   [&](const EndedFile& file) { return file.data.lock() == data; });
  if (former == mEndedFiles.end())
    return findFreeFileName(name);
  const std::string fileName = former->name;
  // Each ended file is handed out once; if the same data is registered under a second name too,
  // that one gets another file.
  mEndedFiles.erase(former);
  return isTaken(fileName) ? findFreeFileName(name) : fileName;
}

bool Recorder::isTaken(const std::string& fileName) const
{
  return std::any_of(mSpectators.begin(), mSpectators.end(),
                     [&](const auto& entry) { return entry.second->getFileName() == fileName; });
}

// "my data" becomes "my_data"; if "my/data" is registered as well, its file is "my_data_2". Names
// that differ can thus collide as file names, which is why isTaken() compares file names and not
// the names of the data.
std::string Recorder::findFreeFileName(const std::string& name) const
{
  std::string stem = name;
  // strchr() also finds the terminating null, so a null character within the name is replaced as
  // well.
  std::replace_if(
    stem.begin(), stem.end(), [](char c) { return std::strchr(" \t\n\v\f\r/", c) != nullptr; }, '_');
  std::string fileName = stem;
  for (int i = 2; isTaken(fileName); ++i)
    fileName = stem + "_" + std::to_string(i);
  return fileName;
}

void Recorder::unregisterData(const std::string& name)
{
  DataSpectatorPtr spectator; // outlives the lock
  {
    QWriteLocker locker(&mLock);
    refuseWhileRecording("Cannot unregister data while Recorder is running");
    const auto entry = mSpectators.find(name);
    if (entry == mSpectators.end())
      LIRKA_THROW(NotFoundException, "Thread of name \"" + name + "\" is not registered.");
    spectator = entry->second;
    mSpectators.erase(entry);
  }
  Q_EMIT recordedDataChanged();
}

// Unlike the overload for names, this also works during a recording, and data that is not
// registered is no error. If the data has several names, only the first entry found goes.
void Recorder::unregisterData(ConstDataPtr data)
{
  end([&] { return find(data); });
  Q_EMIT recordedDataChanged();
}

// Null data matches whatever is recorded under the name. If the name now belongs to other data,
// that stays and the result is empty; otherwise the caller gets the interval that the data was
// recorded with.
std::optional<unit::Time> Recorder::endRecording(const std::string& name, const ConstDataPtr& data)
{
  const DataSpectatorPtr spectator = end([&] {
    const auto entry = mSpectators.find(name);
    return entry == mSpectators.end() || !data || entry->second->getData() == data ? entry : mSpectators.end();
  });
  if (!spectator)
    return std::nullopt;
  Q_EMIT recordedDataChanged();
  return spectator->getRecordIntervalTime();
}

// Calls findEntry with mLock held for writing, so that nothing can change between finding the
// entry and removing it. The callback must not take the lock itself.
DataSpectatorPtr Recorder::end(const std::function<Spectators::const_iterator()>& findEntry)
{
  DataSpectatorPtr spectator;
  {
    QWriteLocker locker(&mLock);
    const auto entry = findEntry();
    if (entry == mSpectators.end())
      return spectator;
    spectator = entry->second;
    mSpectators.erase(entry);
    // chooseFileName() looks here when the same data comes back before the recording ends.
    if (mIsRecording)
      mEndedFiles.push_back({spectator->getData(), spectator->getFileName()});
  }
  // Stopped without the lock, so that other threads need not wait until the spectator is done.
  spectator->stop();
  return spectator;
}

// Lets other data take over a name together with its interval and file. Nothing happens if the
// name is gone or no longer belongs to the former data. The new spectator enters the map at once
// but starts only after the old one has stopped; the mutex keeps startAllRecordings() from
// starting it in between.
void Recorder::exchangeData(const std::string& name, const ConstDataPtr& former, const ConstDataPtr& data)
{
  const std::lock_guard<std::mutex> untilTheFormerHasEnded(mStartStopAllMutex); // Both write into the same file.
  DataSpectatorPtr ended, next;
  {
    QWriteLocker locker(&mLock);
    const auto entry = mSpectators.find(name);
    if (entry == mSpectators.end() || entry->second->getData() != former)
      return;
    ended = entry->second;
    next.reset(new DataSpectator(data, ended->getRecordIntervalTime(), name, ended->getFileName()));
    entry->second = next;
  }
  ended->stop();
  try
  {
    // Locked anew, because the former spectator was stopped without the lock. Without a recording
    // the start does nothing.
    QWriteLocker locker(&mLock);
    startDuringRecording(*next);
  }
  catch (const NotImplementedException&)
  {
    // The log tells it.
  }
}

// Works by unregistering and registering again, so recordedDataChanged() is emitted twice and the
// file name is chosen anew from the new name.
void Recorder::renameRegisteredData(ConstDataPtr data, const std::string& newName)
{
  DataSpectatorPtr spectator;
  {
    QReadLocker locker(&mLock);
    refuseWhileRecording("Cannot rename data while recorder is running");
    const auto entry = find(data);
    if (entry == mSpectators.end() || entry->first == newName)
      return;
    // Checked before anything is removed; if registerData() found the duplicate, the old entry
    // would already be lost.
    if (mSpectators.count(newName) > 0)
      LIRKA_THROW(DuplicateNameException, "The data with name " + newName + " is already registered");
    spectator = entry->second;
  }
  // Both calls lock for writing, so the read lock above must have been released.
  unregisterData(spectator->getName());
  registerData(data, spectator->getRecordIntervalTime(), newName);
}

void Recorder::removeAllRecordings()
{
  // Declared before the locker and hence destroyed after it: the spectators go when the lock is
  // already free.
  Spectators spectators;
  QWriteLocker locker(&mLock);
  spectators.swap(mSpectators);
}

void Recorder::clear()
{
  {
    QReadLocker locker(&mLock);
    refuseWhileRecording("Cannot unregister data while Recorder is Running");
  }
  // This takes the lock for writing, which is why the check above has a scope of its own.
  removeAllRecordings();
}

bool Recorder::isRegistered(const std::string& name) const
{
  QReadLocker locker(&mLock);
  return mSpectators.count(name) > 0;
}

bool Recorder::isRegistered(ConstDataPtr data) const
{
  QReadLocker locker(&mLock);
  return find(data) != mSpectators.end();
}

bool Recorder::hasDataToRecord() const
{
  QReadLocker locker(&mLock);
  return !mSpectators.empty();
}

std::map<std::string, unit::Time> Recorder::getRegisteredData() const
{
  std::map<std::string, unit::Time> intervals;
  for (const auto& [name, spectator] : getSpectators())
    intervals.emplace(name, spectator->getRecordIntervalTime());
  return intervals;
}

void Recorder::setRecordIntervalTime(const std::string& name, const unit::Time& interval)
{
  {
    QReadLocker locker(&mLock);
    refuseWhileRecording("Cannot change record interval while recorder is running");
  }
  getSpectator(name)->setStepSize(interval);
}

unit::Time Recorder::getRecordIntervalTime(const std::string& name) const
{
  return getSpectator(name)->getRecordIntervalTime();
}

unit::Time Recorder::getRecordIntervalTime(ConstDataPtr data) const
{
  QReadLocker locker(&mLock);
  const auto entry = find(data);
  if (entry == mSpectators.end())
    LIRKA_THROW(NotFoundException, "No data found.");
  return entry->second->getRecordIntervalTime();
}

void Recorder::setRecordedProjectName(const std::string& path)
{
  QWriteLocker locker(&mLock);
  refuseWhileRecording("Cannot change output directory while recorder is running");
  // Only the stem counts: "/a/b.xml" gives "b".
  mProjectName = boost::filesystem::path(path).stem().string();
}

std::string Recorder::getRecorderProjectName() const
{
  QReadLocker locker(&mLock);
  return mProjectName;
}

void Recorder::setSubfolder(const std::string& subfolder)
{
  QWriteLocker locker(&mLock);
  refuseWhileRecording("Cannot set output directory while recorder is running");
  // Holds for one recording, since processQuit() restores the default.
  mSubfolder = subfolder;
}

// The caller has to hold mLock, as mProjectName is read without locking. createFolder() needs the
// slash at the end to cut the directory off again.
std::string Recorder::getProjectDirectory() const
{
  return Singleton<Settings>::getInstance()->getRecorderOutputDirectory() + "/" + mProjectName + "/";
}

// Returns the name relative to the project's directory, with a number if it was taken: "trial" may
// come back as "trial_2".
std::string Recorder::createFolder(const std::string& name)
{
  std::string project;
  {
    QReadLocker locker(&mLock);
    project = getProjectDirectory();
  }
  return createNewDirectory(project + name).substr(project.size());
}

// Changes when the first spectator of a recording starts; until then it is still the directory of
// the recording before.
std::string Recorder::getOutputDirectory() const
{
  QReadLocker locker(&mLock);
  return mOutputDirectory;
}

unsigned int Recorder::getSerializationMode() const
{
  return Singleton<Settings>::getInstance()->getSerializationFormat();
}

void Recorder::setSerializationMode(unsigned int mode)
{
  Singleton<Settings>::getInstance()->setSerializationFormat(mode);
}

std::string Recorder::getTimeStamp() const { return Path::getTimestampForFileName(); }

void Recorder::prepareStart()
{
  // The upper limit: with intervals of 0.5 and 2 units the step is 0.5, with none registered it is
  // 1.
  unit::Time stepSize = 1.0 * unit::DEFAULT_TIME_UNIT;
  Spectators replaced; // outlive the lock
  {
    QWriteLocker locker(&mLock);
    replaced = giveOwnFiles();
    // Set before the lock is released, since startDuringRecording() does nothing without it. Data
    // registered from here on starts by itself, and startAllRecordings() then passes over it as
    // already running.
    mIsRecording = true;
    mHasDirectory = false;
    for (const auto& [name, spectator] : mSpectators)
      stepSize = std::min(stepSize, spectator->getRecordIntervalTime());
  }
  setStepSize(stepSize);
  startAllRecordings();
}

// Gives data that joined during the last recording a file of its own name. Needs mLock held for
// writing and no recording under way. The former spectators are returned so that the caller can
// destroy them after unlocking.
Recorder::Spectators Recorder::giveOwnFiles()
{
  mEndedFiles.clear();
  Spectators replaced; // All of them first, since each may have the name of another one's file.
  // The exchange empties the list for the next recording. For a name that is no longer registered
  // extract() gives an empty handle, which is skipped.
  for (const std::string& name : std::exchange(mNewNames, {}))
    if (auto entry = mSpectators.extract(name))
      replaced.insert(std::move(entry));
  for (const auto& [name, former] : replaced)
    mSpectators.emplace(name, DataSpectatorPtr(new DataSpectator(former->getData(), former->getRecordIntervalTime(),
                                                                 name, findFreeFileName(name))));
  return replaced;
}

// Called when a spectator is about to start, so a recording without data leaves no empty directory
// behind. Needs mLock held for writing.
void Recorder::createOutputDirectoryOnce()
{
  if (mHasDirectory)
    return;
  const std::string pattern = getProjectDirectory() + mSubfolder;
  mOutputDirectory = replaceAll(pattern, "#T#", getTimeStamp());
  // Without "#T#" the same directory serves every recording and may exist already. With a time
  // stamp each recording gets a new one, numbered if two begin in the same second.
  if (mOutputDirectory == pattern)
    createDirectories(mOutputDirectory);
  else
    mOutputDirectory = createNewDirectory(mOutputDirectory);
  // Set only after success, so that the next spectator to start tries again after a failure.
  mHasDirectory = true;
}

void Recorder::startAllRecordings()
{
  const std::lock_guard<std::mutex> untilAllHaveStopped(mStartStopAllMutex);
  QWriteLocker locker(&mLock);
  for (const auto& [name, spectator] : mSpectators)
    startDuringRecording(*spectator);
}

// Needs mLock held for writing. A spectator that already runs is left alone, so starting one that
// registerData() has just started does no harm.
void Recorder::startDuringRecording(DataSpectator& spectator)
{
  if (!mIsRecording || spectator.isRunning() || !spectator.checkDelivery())
    return;
  createOutputDirectoryOnce();
  spectator.startRecording(mOutputDirectory, getSerializationMode());
}

void Recorder::stopAllRecordings()
{
  const std::lock_guard<std::mutex> untilAllHaveStarted(mStartStopAllMutex);
  Spectators spectators;
  {
    QReadLocker locker(&mLock);
    // Works on a copy, so that mLock is free while the spectators finish.
    spectators = mSpectators;
  }
  // All are asked before any is waited for, so that they finish side by side and not one after the
  // other.
  for (const auto& [name, spectator] : spectators)
    spectator->requestStop();
  for (const auto& [name, spectator] : spectators)
    spectator->stop();
}

// Undoes what prepareStart() has done so far: spectators that did start are stopped, and changes
// are no longer refused.
void Recorder::startHasFailed()
{
  LoopedThread::startHasFailed();
  processQuit();
}

void Recorder::processQuit()
{
  {
    QWriteLocker locker(&mLock);
    // Cleared before stopping, so that data registered from now on does not start after
    // stopAllRecordings() has copied the map.
    mIsRecording = false;
    mSubfolder = DEFAULT_SUBFOLDER;
  }
  stopAllRecordings();
}

void Recorder::step(unit::Time)
{
  // Goes round until no spectator had anything left to write. Each gets one turn per round, so one
  // with many samples does not hold up the others, and the map is copied for each round, so data
  // that has joined meanwhile is included.
  for (bool hasWritten = true; hasWritten;)
  {
    hasWritten = false;
    for (const auto& [name, spectator] : getSpectators())
    {
      // From then on each spectator writes what is left itself, all at the same time.
      if (stopRequested())
        return;
      // The call stands on the left of ||; the other way round, the first success would make the
      // round skip the remaining spectators.
      hasWritten = spectator->writeFirstRecordData() || hasWritten;
    }
  }
}

void Recorder::takeSnapshot()
{
  Spectators replaced; // outlive the lock
  {
    QWriteLocker locker(&mLock);
    // During a recording the files are in use, so their names stay as they are.
    if (!mIsRecording)
      replaced = giveOwnFiles();
  }
  const std::string directory = Singleton<Settings>::getInstance()->getRecorderOutputDirectory() + "/"
                                + getRecorderProjectName() + "/Snapshots/snapshot_" + getTimeStamp();
  FirstFailure failure; // The others have values to keep.
  for (const auto& [name, spectator] : getSpectators())
  {
    // Inside the loop, so that nothing is created if no data is registered. A failure here ends
    // the snapshot at once, unlike one of a single spectator.
    createDirectories(directory);
    // The binding is captured by an initializer, since C++17 does not let a lambda capture
    // structured bindings directly.
    failure.attempt([&, &spectator = spectator] { spectator->makeSnapshot(directory); });
  }
  failure.rethrow();
}

void Recorder::recordCycle()
{
  // Samples from a copy of the map, so mLock is not held while the spectators work.
  for (const auto& [name, spectator] : getSpectators())
    spectator->sampleCycle();
}

void Recorder::recordNow()
{
  for (const auto& [name, spectator] : getSpectators())
    spectator->sampleNow();
}

// The caller has to hold mLock, or a recording could begin right after the check.
void Recorder::refuseWhileRecording(const std::string& message) const
{
  if (mIsRecording)
    LIRKA_THROW(RecorderException, message);
}

// The caller has to hold mLock for as long as it uses the result. Data is compared by pointer, so
// equal values in another object do not match.
Recorder::Spectators::const_iterator Recorder::find(const ConstDataPtr& data) const
{
  return std::find_if(mSpectators.begin(), mSpectators.end(),
                      [&](const auto& entry) { return entry.second->getData() == data; });
}

DataSpectatorPtr Recorder::getSpectator(const std::string& name) const
{
  QReadLocker locker(&mLock);
  const auto entry = mSpectators.find(name);
  if (entry == mSpectators.end())
    LIRKA_THROW(NotFoundException, "No data of name \"" + name + "\" registered.");
  // The shared pointer keeps the spectator alive for the caller, even if it is unregistered
  // meanwhile.
  return entry->second;
}

// The copy shares the spectators with the map. Loops over it need no lock, but may still reach one
// that has just been removed.
Recorder::Spectators Recorder::getSpectators() const
{
  QReadLocker locker(&mLock);
  return mSpectators;
}
}

#include "moc_Recorder.cpp"
