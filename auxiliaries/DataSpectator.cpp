#include "auxiliaries/DataSpectator.h"

#include "auxiliaries/Data.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/SerializationFormat.h"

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

DataSpectator::~DataSpectator() { stop(); }

namespace
{
/// Some kinds of data have no form for files.
template<class Write> void nameInFailure(const std::string& data, const Write& write)
try
{
  write();
}
catch (const NotImplementedException& exception)
{
  Singleton<Log>::getInstance()->error("Cannot record \"" + data + "\": " + exception.getMessage(),
                                       "lirka::aux::DataSpectator");
  throw;
}
}

void DataSpectator::startRecording(const std::string& directory, unsigned int mode)
{
  nameInFailure(mName, [&] {
    const std::lock_guard<std::mutex> guard(mFileMutex);
    mFile.open(directory + "/" + mFileName + (mode == SerializationFormat::Compact ? ".data" : ".csv"), mode);
    mFile.writeHeader(*mData);
  });
  mHasGap = false;
  allowMissedSteps(globalClock()->getLoopMode() == LoopMode::FakeDT); // where it waits for the end of each cycle
  start();
}

namespace
{
std::atomic<size_t> waitingMemory{0};
std::atomic<size_t> mostWaitingMemory{static_cast<size_t>(sysconf(_SC_PHYS_PAGES)) / 2
                                      * static_cast<size_t>(sysconf(_SC_PAGESIZE))};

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
  return ConstDataPtr(sample.get(), [sample, memory](const Data*) { waitingMemory -= memory; });
}
}

size_t DataSpectator::limitWaitingMemory(size_t bytes) { return mostWaitingMemory.exchange(bytes); }

void DataSpectator::step(unit::Time)
{
  Sample sample = takeSampleBetweenCycles();
  if (waitingMemory + memoryOf(*sample.data) > mostWaitingMemory)
    return reportGap();
  sample.data = counted(sample.data);
  const std::lock_guard<std::mutex> guard(mQueueMutex);
  mQueue.push_back(sample);
}

void DataSpectator::reportGap()
{
  if (!std::exchange(mHasGap, true))
    Singleton<Log>::getInstance()->error("The disk is too slow for all that is recorded. Samples of \"" + mName
                                           + "\" are left out until it has caught up.",
                                         "lirka::aux::DataSpectator");
}

DataSpectator::Sample DataSpectator::takeSample() const
{
  const ConstDataPtr copy = mData->clone();
  return {globalClock()->getTime(), copy};
}

DataSpectator::Sample DataSpectator::takeSampleBetweenCycles() const
{
  constexpr auto PATIENCE = std::chrono::seconds(1); // since users may end the recording meanwhile
  const std::shared_lock<std::shared_timed_mutex> pause(globalClock()->getCycleMutex(), PATIENCE);
  return takeSample();
}

void DataSpectator::writeAllRecordData()
{
  std::unique_lock<std::mutex> queueLock(mQueueMutex);
  // Whoever takes samples out first must also write them first.
  const std::lock_guard<std::mutex> fileGuard(mFileMutex);
  std::list<Sample> samples;
  samples.swap(mQueue);
  queueLock.unlock();
  for (; !samples.empty(); samples.pop_front())
    mFile.write(samples.front().time, *samples.front().data);
}

void DataSpectator::processQuit()
{
  writeAllRecordData();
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
