/*
 * Compares a VideoGrabber with OpenCV reading the same video directly. The video is made on first
 * use and shared by the benchmarks. One of them grabs without a break, another leaves 10 ms
 * between the frames. Real time is measured, as work or waiting outside the calling thread would
 * not show in its processor time.
 */
#include "devices/sensors/visual/VideoGrabber.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <opencv2/imgproc.hpp>

using namespace lirka;

// What a grabber costs beside the bare reading of a video.
namespace
{
const std::string& video()
{
  // Static, so that the folder with the video stays until the program ends.
  static const QTemporaryDir folder;
  static const std::string file = [] {
    const std::string name = folder.filePath("video.avi").toStdString();
    cv::VideoWriter writer(name, cv::CAP_FFMPEG, cv::VideoWriter::fourcc('M', 'J', 'P', 'G'), 25, {640, 480});
    cv::Mat frame(480, 640, CV_8UC3);
    for (int i = 0; i < 100; ++i)
    {
      // The blur turns the noise into soft patches, and each of the 100 frames differs from the
      // others.
      cv::randu(frame, 0, 255);
      cv::GaussianBlur(frame, frame, {15, 15}, 0);
      writer.write(frame);
    }
    return name;
  }();
  return file;
}

void readBare(benchmark::State& state)
{
  cv::VideoCapture capture(video(), cv::CAP_FFMPEG);
  for (auto _ : state)
  {
    cv::Mat frame;
    // At the end of the video the read fails and this pass goes back to the start, so one pass in
    // about a hundred yields no frame.
    if (!capture.read(frame))
      capture.set(cv::CAP_PROP_POS_FRAMES, 0);
  }
}
BENCHMARK(readBare)->UseRealTime();

void grab(benchmark::State& state)
{
  dev::sensors::visual::VideoGrabber grabber(video());
  grabber.applyParameter();
  for (auto _ : state)
    grabber.grab();
}
BENCHMARK(grab)->UseRealTime();

/// As in an architecture, which needs a frame only now and then: the next one is already there.
void grabAtTimes(benchmark::State& state)
{
  dev::sensors::visual::VideoGrabber grabber(video());
  grabber.applyParameter();
  for (auto _ : state)
  {
    state.PauseTiming();
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    state.ResumeTiming();
    grabber.grab();
  }
}
// The number is fixed because the pauses are not counted: the library would otherwise add
// iterations until the short grabs sum up to its minimum time.
BENCHMARK(grabAtTimes)->UseRealTime()->Iterations(100);
}

int main(int argumentCount, char** arguments)
{
  const QCoreApplication application(argumentCount, arguments);
  benchmark::Initialize(&argumentCount, arguments);
  benchmark::RunSpecifiedBenchmarks();
}
