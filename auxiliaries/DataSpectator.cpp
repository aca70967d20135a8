/*
 * Copies one data object again and again, queues the copies with their times and writes them to a
 * file. In real time the thread's step() takes the samples and leaves writing to others; in
 * simulated time sampleCycle() and sampleNow() take them while step() writes. startRecording()
 * opens the file before samples are let in, and processQuit() shuts them out before it empties the
 * queue and closes the file. The memory of waiting samples is counted for all spectators together.
 */
#include "auxiliaries/DataSpectator.h"

#include "auxiliaries/Data.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/SerializationFormat.h"

#include <cmath>
#include <unistd.h>

namespace lirka::aux
{
DataSpectator::DataSpectator(ConstDataPtr data, const unit::Time& recordInterval, const std::string& name,
                             const std::string& fileName)
  : mData(data),
    mName(name),
    mFileName(fileName)
{
  setStepSize(recordInterval);
  connectToQuitSignal([this] { processQuit(); });
}

// Stops the thread while step() and the members it uses still exist; the base destructor would be
// too late.
DataSpectator::~DataSpectator() { stop(); }

namespace
{
bool isSimulated() { return globalClock()->getLoopMode() == LoopMode::FakeDT; }

void reportUnwritable(const std::string& data)
{
  Singleton<Log>::getInstance()->error(
    "Cannot record \"" + data + "\": nothing that files can hold is delivered there.", "lirka::aux::DataSpectator");
}

/// Some kinds of data have no form for files.
template<class Write> void nameInFailure(const std::string& data, const Write& write)
try
{
  write();
}
catch (const NotImplementedException&)
{
  reportUnwritable(data);
  throw;
}
}

bool DataSpectator::checkDelivery() const
{
  const Data& data = *mData;
  // Looks at the dynamic type, so each derived kind passes, even one that has no form for files.
  const bool isDelivered = typeid(data) != typeid(Data);
  if (!isDelivered)
    reportUnwritable(mName);
  return isDelivered;
}

void DataSpectator::startRecording(const std::string& directory, unsigned int mode)
{
  nameInFailure(mName, [&] {
    const std::lock_guard<std::mutex> guard(mFileMutex);
    mFile.open(directory + "/" + mFileName + (mode == SerializationFormat::Compact ? ".data" : ".csv"), mode);
    mFile.writeHeader(*mData);
  });
  mHasGap = false;
  {
    const std::lock_guard<std::mutex> guard(mQueueMutex);
    mIsRecording = true;
    // Equal to no time, so sampleNow() cannot skip the first sample.
    mLastTime = std::numeric_limits<double>::quiet_NaN();
  }
  mCycles = 0;
  allowMissedSteps(isSimulated()); // which only write there
  start();
}

namespace
{
std::atomic<size_t> waitingMemory{0};
// Half of the physical memory: 4194304 pages of 4096 bytes give 8 GiB.
std::atomic<size_t> mostWaitingMemory{static_cast<size_t>(sysconf(_SC_PHYS_PAGES)) / 2
                                      * static_cast<size_t>(sysconf(_SC_PAGESIZE))};

// Other kinds count as 0. A 640x480 matrix with 3 bytes per element counts 921600.
size_t memoryOf(const Data& sample)
{
  const auto* matrix = dynamic_cast<const MatData*>(&sample);
  return matrix ? matrix->getData().total() * matrix->getData().elemSize() : 0;
}

/// The same sample, whose memory counts as long as somebody holds it.
ConstDataPtr counted(const ConstDataPtr& sample)
{
  const size_t memory = memoryOf(*sample);
  waitingMemory += memory;
  // The deleter holds the original and takes off the same amount that was added.
  return ConstDataPtr(sample.get(), [sample, memory](const Data*) { waitingMemory -= memory; });
}
}

size_t DataSpectator::limitWaitingMemory(size_t bytes) { return mostWaitingMemory.exchange(bytes); }

void DataSpectator::step(unit::Time)
{
  if (!isSimulated())
    return sampleBetweenResets();
  // The stop is checked between samples, so it need not wait for a long queue; processQuit()
  // writes the rest.
  while (!stopRequested() && writeFirstRecordData())
    ;
}

void DataSpectator::sampleBetweenResets()
{
  const std::shared_lock<std::shared_timed_mutex> lock(globalClock()->getCycleMutex(), std::try_to_lock);
  if (lock) // Never wait: a reset may end this recording.
    sample();
}

void DataSpectator::sampleCycle()
{
  constexpr double USUAL_DURATION = 0.02; // of a cycle; those of the batch mode have the same samples
  // An interval of 0.1 gives 5, so every fifth cycle is sampled. One of 0.005 rounds to 0, which
  // the maximum turns into 1, or the remainder would divide by zero.
  const auto cyclesPerSample = std::max(1l, std::lround(getRecordIntervalTime().value() / USUAL_DURATION));
  if (++mCycles % cyclesPerSample == 0)
    sample();
}

void DataSpectator::sampleNow()
{
  const bool hasSample = isSimulated() && globalClock()->getTime().value() == mLastTime;
  if (!hasSample)
    sample();
}

void DataSpectator::sample()
{
  constexpr size_t LONGEST_QUEUE = 1000;
  // Simulations can wait. They would run far ahead of the disk in batch mode, and users wait when they end a recording.
  const bool canWait = isSimulated();
  const size_t mostMemory = canWait ? mostWaitingMemory / 20 : mostWaitingMemory.load();
  std::unique_lock<std::mutex> lock(mQueueMutex); // before the sample is taken, or another thread's may overtake it
  if (!mIsRecording)
    return;
  Sample sample = takeSample();
  // When full, real time drops the new sample. Simulated time still queues it and then writes the
  // oldest one itself, which holds the simulation back to the speed of the disk.
  const bool isFull =
    waitingMemory + memoryOf(*sample.data) > mostMemory || (canWait && mQueue.size() >= LONGEST_QUEUE);
  if (!isFull || canWait)
  {
    sample.data = counted(sample.data);
    mLastTime = sample.time.value();
    mQueue.push_back(sample);
  }
  // writeFirstRecordData() locks this mutex again and would deadlock.
  lock.unlock();
  if (isFull)
    canWait ? void(writeFirstRecordData()) : reportGap();
}

void DataSpectator::reportGap()
{
  if (!mHasGap.exchange(true))
    Singleton<Log>::getInstance()->error("The disk is too slow for all that is recorded. Samples of \"" + mName
                                           + "\" are left out until it has caught up.",
                                         "lirka::aux::DataSpectator");
}

DataSpectator::Sample DataSpectator::takeSample() const
{
  const ConstDataPtr copy = mData->clone();
  return {globalClock()->getTime(), copy};
}

bool DataSpectator::writeFirstRecordData()
{
  std::unique_lock<std::mutex> queueLock(mQueueMutex);
  if (mQueue.empty())
    return false;
  // Whoever takes a sample out first must also write it first.
  const std::lock_guard<std::mutex> fileGuard(mFileMutex);
  const Sample sample = mQueue.front();
  mQueue.pop_front();
  // The write may be slow and must not hold up those who add samples.
  queueLock.unlock();
  mFile.write(sample.time, *sample.data);
  return true;
}

void DataSpectator::writeAllRecordData()
{
  while (writeFirstRecordData())
    ;
}

void DataSpectator::processQuit()
{
  {
    // sample() checks the flag under the same mutex, so nothing joins the queue after this.
    const std::lock_guard<std::mutex> guard(mQueueMutex);
    mIsRecording = false;
  }
  writeAllRecordData();
  // The queue may be empty while another thread still writes the last sample; closing waits for
  // it.
  const std::lock_guard<std::mutex> guard(mFileMutex);
  mFile.close();
}

void DataSpectator::makeSnapshot(const std::string& directory) const
{
  nameInFailure(mName, [&] {
    const Sample sample = takeSample();
    RecordingFile file;
    file.open(directory + "/" + mFileName + ".csv", SerializationFormat::CSV);
    file.write(sample.time, *sample.data);
  });
}
}
