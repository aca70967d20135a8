/*
 * Times the conversion of one matrix into a picture, then runs a group of neural fields in real
 * time, once without plots and once with a plot for each field. The second part starts the group's
 * triggers, lets the event loop run for five seconds while a timer notes how late it is served,
 * and stops the triggers again. Step statistics are then read from the first field and reported as
 * counters. Widgets need an application object, so main creates it before any benchmark runs.
 */
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/gui/ImagePlot.h"
#include "processing/ElementDeclaration.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/Step.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QGridLayout>
#include <QTimer>
#include <benchmark/benchmark.h>
#include <opencv2/core.hpp>

using namespace lirka;

// What it costs to watch running fields. Run it on a display of its own: tests/withDisplay build/release/bin/...
namespace
{
class Converter : public aux::gui::QImagePlot
{
public:
  void convert(const cv::Mat& matrix)
  {
    // The member keeps its buffer, so passes after the first copy into memory that is already
    // allocated.
    matrix.copyTo(mCopy);
    displayMatrix(colorizeMatrix(mCopy));
  }

private:
  bool doConversion() override { return false; }

  cv::Mat mCopy;
};

/// All that the plot's thread does for one picture.
void conversion(benchmark::State& state)
{
  const int size = static_cast<int>(state.range(0));
  cv::Mat matrix(size, size, CV_32F);
  cv::randn(matrix, 0, 1);
  Converter converter;
  for (auto _ : state)
    converter.convert(matrix);
}
BENCHMARK(conversion)->Arg(200)->Arg(1000)->Unit(benchmark::kMillisecond);

constexpr int FIELDS = 20;

proc::GroupPtr createFields()
{
  const auto group = boost::make_shared<proc::Group>();
  group->postConstructor();
  group->setLoopMode(aux::LoopMode::RealDT);
  for (int i = 0; i < FIELDS; ++i)
  {
    const auto field = boost::dynamic_pointer_cast<proc::Step>(
      aux::Singleton<proc::ElementFactory>::getInstance()->allocate("lirka.dynamics.NeuralField"));
    field->postConstructor();
    field->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue({200, 200});
    // Gives the names "field 0" to "field 19", by which runningFields finds the fields again.
    group->add(field, "field " + std::to_string(i));
  }
  return group;
}

/// How late a timer of the window comes at most: what users feel.
class Delay : public QObject
{
public:
  Delay()
  {
    // Must run before the first timer event, because restart() needs a started timer.
    mSinceLast.start();
    startTimer(5, Qt::PreciseTimer);
  }

  double get() const { return mLongest; }

private:
  // restart() returns the milliseconds since the last event and begins anew. A gap of 42 ms counts
  // as 37 ms late; an early event gives a negative number, which the maximum drops.
  void timerEvent(QTimerEvent*) override { mLongest = std::max(mLongest, mSinceLast.restart() - 5.0); }

  QElapsedTimer mSinceLast;
  double mLongest = 0;
};

/// Do twenty fields miss steps because somebody looks at them, and does the window answer?
void runningFields(benchmark::State& state)
{
  const proc::GroupPtr group = createFields();
  QWidget window;
  window.resize(1600, 1000);
  auto* const layout = new QGridLayout(&window);
  for (int i = 0; i < static_cast<int>(state.range(0)); ++i)
  {
    const auto field = group->getElementAs<proc::Step>(proc::GroupPath("field " + std::to_string(i)));
    // Five plots per row: field 7 goes to row 1, column 2.
    layout->addWidget(new aux::gui::ImagePlot(field->getOutput("sigmoided activation"), "field"), i / 5, i % 5);
  }
  window.show();
  double delay = 0;
  for (auto _ : state)
  {
    group->startTriggers(true);
    const Delay delayed;
    // Ends exec() below, which would otherwise go on while the window is open.
    QTimer::singleShot(5000, qApp, &QApplication::quit);
    QApplication::exec();
    delay = delayed.get();
    group->stopTriggers(true);
  }
  const auto field = group->getElementAs<proc::Step>(proc::GroupPath("field 0"));
  // One field stands for the whole group. The averages are in seconds, hence the factor of 1000.
  state.counters["ms from step to step"] = field->getRoundTimeAverage().value() * 1000;
  state.counters["ms to lock"] = field->getLockTimeAverage().value() * 1000;
  state.counters["ms to compute"] = field->getRunTimeAverage().value() * 1000;
  state.counters["steps missed"] = field->getNumberOfStepsMissed();
  state.counters["ms that the window waits at most"] = delay;
}
// A single iteration is enough, as it already lasts five seconds.
BENCHMARK(runningFields)->ArgName("plots")->Arg(0)->Arg(FIELDS)->Iterations(1)->Unit(benchmark::kSecond);
}

int main(int argc, char** argv)
{
  const QApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
