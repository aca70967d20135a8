/*
 * Measures how many matrices a second reach one process from another over TCP. The program runs as
 * two processes: the parent starts itself again with --send, and this child counts up the first
 * element of one matrix and triggers a writer without end. The parent triggers a reader until that
 * element changes, which makes one iteration. Matrices that come between two looks therefore count
 * as one.
 */
#include "auxiliaries/MatData.h"
#include "processing/Arguments.h"
#include "processing/ElementDeclaration.h"
#include "processing/Step.h"

#include <QApplication>
#include <QProcess>
#include <benchmark/benchmark.h>
#include <csignal>
#include <iostream>
#include <sys/prctl.h>
#include <thread>

using namespace lirka;

// How many matrices of 200 x 200 floats a second one process sends to another.
namespace
{
proc::StepPtr createStep(const std::string& classId)
{
  const auto step =
    boost::dynamic_pointer_cast<proc::Step>(aux::Singleton<proc::ElementFactory>::getInstance()->allocate(classId));
  step->postConstructor();
  step->callOnStart();
  return step;
}

void advance(const proc::StepPtr& step)
{
  static double now = 0;
  now += 0.001;
  step->onTrigger(boost::make_shared<proc::StepTime>(unit::Time::from_value(0.001), unit::Time::from_value(now)),
                  proc::TriggerPtr());
}

/// Numbers the matrices, so that the other side sees when a new one has come.
void sendWithoutEnd()
{
  // The loop below never ends, so the kernel kills this process when its parent dies, even if the
  // parent never gets as far as kill().
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  const proc::StepPtr writer = createStep("lirka.processing.sinks.TCPWriter");
  const auto matrix = boost::make_shared<aux::MatData>(cv::Mat::zeros(200, 200, CV_32F));
  writer->setInput("input", matrix);
  for (;;)
  {
    ++matrix->getData().at<float>(0, 0);
    advance(writer);
    std::this_thread::sleep_for(std::chrono::microseconds(100));
  }
}

void framesBetweenProcesses(benchmark::State& state)
{
  const proc::StepPtr reader = createStep("lirka.processing.sources.TCPReader");
  const auto newest = [&] {
    advance(reader);
    return boost::dynamic_pointer_cast<const aux::MatData>(reader->getOutput("output"))->getData().at<float>(0, 0);
  };
  QProcess writer;
  writer.start(QCoreApplication::applicationFilePath(), {"--send"});
  // The sender counts up before it first sends, so its values begin at 1, and 0 means that nothing
  // has come yet.
  while (newest() == 0)
    std::this_thread::yield();
  for (auto _ : state)
    for (const float last = newest(); newest() == last;)
      std::this_thread::yield();
  state.SetItemsProcessed(static_cast<int64_t>(state.iterations()));
  writer.kill();
  writer.waitForFinished();
  reader->callOnStop();
}
BENCHMARK(framesBetweenProcesses)->UseRealTime()->MinTime(3);
}

int main(int argc, char** argv)
{
  // Qt chooses its platform when the application is constructed, so this must be set before.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QApplication application(argc, argv);
  // Comes before the benchmark library sees the arguments; the call does not return.
  if (argc > 1 && argv[1] == std::string("--send"))
    sendWithoutEnd();
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
