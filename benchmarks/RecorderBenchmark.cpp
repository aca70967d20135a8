// Eight matrices of 200x200 that eight threads keep blurring, recorded every 20 ms for five seconds. Tells how many
// samples reached the files, and what one change took beside the same changes without a recording.
#include "auxiliaries/MatData.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/SerializationFormat.h"
#include "auxiliaries/Settings.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <filesystem>
#include <fstream>
#include <opencv2/imgproc.hpp>
#include <sys/resource.h>

using namespace lirka;
using namespace lirka::aux;
using Clock = std::chrono::steady_clock;

namespace
{
constexpr int SECONDS = 5;
// Travels through the same benchmark argument as the serialization formats, so it must differ from
// CSV and Compact.
constexpr unsigned int NO_RECORDING = 2;

/// Changes its matrix about every 5 ms, as a step does, and measures how long that takes.
class Writer
{
public:
  ~Writer() { finish(); }
  void finish()
  {
    // May be called twice, by record() and again by the destructor. The joinable() check keeps the
    // second call from joining a finished thread, which would throw.
    mIsDone = true;
    if (mThread.joinable())
      mThread.join();
  }
  /// The median, which other programs on the machine hardly touch.
  double microsecondsPerChange()
  {
    // Call finish() first: nth_element reorders the vector to which the thread appends. At least
    // one change must have been measured. For an even number this takes the upper of the two
    // middle values, such as index 2 of 4.
    const auto middle = mMicroseconds.begin() + mMicroseconds.size() / 2;
    std::nth_element(mMicroseconds.begin(), middle, mMicroseconds.end());
    return *middle;
  }

  const MatDataPtr data = boost::make_shared<MatData>(noise());

private:
  static cv::Mat noise()
  {
    cv::Mat matrix(200, 200, CV_32F);
    cv::randn(matrix, 0, 3);
    return matrix;
  }

  void run()
  {
    while (!mIsDone)
    {
      // Starts before the lock is requested, so time spent waiting for a reader of the data counts
      // as part of the change.
      const auto start = Clock::now();
      data->lockForWrite();
      cv::GaussianBlur(data->getData(), data->getData(), cv::Size(15, 15), 3);
      data->unlock();
      mMicroseconds.push_back(std::chrono::duration<double, std::micro>(Clock::now() - start).count());
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  }

  std::atomic<bool> mIsDone{false};
  std::vector<double> mMicroseconds;
  // Last, because run() uses the data, the flag and the vector, which must exist before the thread
  // starts.
  std::thread mThread{[this] { run(); }};
};

double processorSeconds()
{
  // User and system time of all threads in the process together, so the result can grow faster
  // than the clock on the wall.
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_utime.tv_sec + usage.ru_stime.tv_sec + (usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) * 1e-6;
}

int countSamples(const std::string& directory, int entry, unsigned int mode)
{
  const std::string path = directory + "/" + std::to_string(entry);
  // A sample is 200 * 200 * 4 = 160,000 bytes, so a file of 40,000,000 bytes holds 250.
  if (mode == SerializationFormat::Compact)
    return static_cast<int>(std::filesystem::file_size(path + ".data") / (200 * 200 * sizeof(float)));
  std::ifstream stream(path + ".csv");
  const auto lines = std::count(std::istreambuf_iterator<char>(stream), {}, '\n');
  // One line of the file is not a sample.
  return static_cast<int>(lines) - 1;
}

void record(benchmark::State& state)
{
  const auto mode = static_cast<unsigned int>(state.range(0));
  const auto recorder = Singleton<Recorder>::getInstance();
  recorder->setSerializationMode(mode);
  for (auto _ : state)
  {
    std::vector<std::unique_ptr<Writer>> writers;
    for (int i = 0; i < 8; ++i)
    {
      writers.emplace_back(new Writer);
      // An interval of 0.02 s gives 250 samples in five seconds. The names "0" to "7" return as
      // file names in countSamples.
      recorder->registerData(writers.back()->data, 0.02 * unit::DEFAULT_TIME_UNIT, std::to_string(i));
    }
    const double before = processorSeconds();
    if (mode != NO_RECORDING)
      recorder->start();
    std::this_thread::sleep_for(std::chrono::seconds(SECONDS));
    // Ten processor seconds within five seconds mean two busy cores.
    state.counters["cores busy"] = (processorSeconds() - before) / SECONDS;
    const auto stopping = Clock::now();
    recorder->stop();
    state.counters["ms to stop"] = std::chrono::duration<double, std::milli>(Clock::now() - stopping).count();

    double change = 0;
    int fewest = std::numeric_limits<int>::max();
    for (int i = 0; i < 8; ++i)
    {
      // Ends the thread before its measurements are read.
      writers[i]->finish();
      change += writers[i]->microsecondsPerChange() / 8;
      // Reports the worst of the eight files, so that one starved recording is not hidden by the
      // others. Counting waits until stop() has returned.
      if (mode != NO_RECORDING)
        fewest = std::min(fewest, countSamples(recorder->getOutputDirectory(), i, mode));
    }
    state.counters["us per change"] = change;
    if (mode != NO_RECORDING)
      state.counters["samples of 250"] = fewest;
    recorder->clear();
  }
}
BENCHMARK(record)
  ->ArgName("format")
  ->Arg(NO_RECORDING)
  ->Arg(SerializationFormat::CSV)
  ->Arg(SerializationFormat::Compact)
  ->Iterations(1)
  ->Unit(benchmark::kMillisecond)
  ->UseRealTime();
}

int main(int argc, char** argv)
{
  QTemporaryDir scratch;
  // Set before the application and the recorder exist, so that paths derived from these variables
  // lead into the temporary directory, which is removed when main ends.
  qputenv("HOME", scratch.path().toLocal8Bit());
  qputenv("XDG_DATA_HOME", scratch.path().toLocal8Bit());
  QCoreApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
