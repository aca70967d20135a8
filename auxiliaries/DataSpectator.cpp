#include "auxiliaries/DataSpectator.h"

#include "auxiliaries/Data.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/SerializationFormat.h"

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
  start();
}

void DataSpectator::step(unit::Time)
{
  const Sample sample = takeSample();
  const std::lock_guard<std::mutex> guard(mQueueMutex);
  mQueue.push_back(sample);
}

DataSpectator::Sample DataSpectator::takeSample() const
{
  const ConstDataPtr copy = mData->clone();
  return {globalClock()->getTime(), copy};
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
