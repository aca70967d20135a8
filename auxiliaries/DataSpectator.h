#pragma once

#include "auxiliaries/LoopedThread.h"
#include "auxiliaries/RecordingFile.h"

#include <atomic>
#include <list>
#include <mutex>

namespace lirka::aux
{
class Data;
using ConstDataPtr = boost::shared_ptr<const Data>;

/// Samples one data object once in each record interval, which is its step size. The recorder makes, starts and stops
/// it and writes its samples; the thread itself only copies, so that no sample waits for a disk.
/// In simulated time whoever has computed a cycle has the samples taken, and the thread helps to write them.
class DataSpectator : public LoopedThread
{
public:
  ~DataSpectator() override;

  const ConstDataPtr& getData() const { return mData; }
  const std::string& getName() const { return mName; }
  /// The name without what leads into other directories, unique among the registered data.
  const std::string& getFileName() const { return mFileName; }
  unit::Time getRecordIntervalTime() const { return getStepSize(); }
  /// How much memory the samples that wait for the disk may take, of all data together: half of the machine's by
  /// default. Beyond that samples are left out, or the system would end the program. Returns the former limit.
  static size_t limitWaitingMemory(size_t bytes);
  /// Writes the present value, always as text.
  void makeSnapshot(const std::string& directory) const;

private:
  friend class Recorder;
  struct Sample
  {
    unit::Time time;
    ConstDataPtr data;
  };

  DataSpectator(ConstDataPtr data, const unit::Time& recordInterval, const std::string& name,
                const std::string& fileName);
  /// False, with an error in the log, for plain data, which outputs of groups show while no line leads to them.
  bool checkDelivery() const;
  void startRecording(const std::string& directory, unsigned int mode);
  void step(unit::Time time) override;
  void sampleBetweenResets();
  /// Call it after each cycle of simulated time. Not each needs a sample.
  void sampleCycle();
  void sampleNow();
  void sample();
  Sample takeSample() const;
  void reportGap();
  /// One sample only, so that nobody waits for long. Returns false when there is none.
  bool writeFirstRecordData();
  void writeAllRecordData();
  void processQuit();

  const ConstDataPtr mData;
  const std::string mName;
  const std::string mFileName;

  // Taken in this order.
  std::mutex mQueueMutex;
  std::mutex mFileMutex;
  bool mIsRecording = false;
  std::atomic<unsigned long> mCycles{0}; // of this recording, in simulated time
  std::atomic<double> mLastTime{0};      // of the last sample; not a number before the first one
  std::list<Sample> mQueue;
  RecordingFile mFile;
  std::atomic<bool> mHasGap{false}; // in this recording
};

using DataSpectatorPtr = boost::shared_ptr<DataSpectator>;
}
