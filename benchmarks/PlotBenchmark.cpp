/*
 * Measures what plots cost the fields they show and the window they are in. One benchmark converts
 * a matrix by itself, one finds how long a plot keeps writers from its data, and the last runs
 * twenty fields under different plot classes and field sizes. The latter two share showForSeconds,
 * which shows the window, drives its plots from one timer and returns the longest delay of
 * another. All of this needs the application object from main and a running event loop, since
 * timers and signals are served there.
 */
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/gui/ImagePlot.h"
#include "auxiliaries/gui/PlotManager.h"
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
#include <thread>

using namespace lirka;

// What it costs to watch running fields. Run it on a display of its own: tests/withDisplay build/release/bin/...
namespace
{
class Converter : public aux::gui::QImagePlot
{
public:
  void convert(const cv::Mat& matrix)
  {
    matrix.copyTo(mCopy);
    displayMatrix(colorizeMatrix(mCopy));
  }

private:
  // Conversion happens in convert() instead, on the thread of the benchmark.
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

/// Everything in the window draws as often as line plots do.
class Refresher : public QObject
{
public:
  // Collects the plots that are in the window at this moment, at any depth. Create it after the
  // plots, and let them outlive it, since it keeps plain pointers.
  explicit Refresher(const QWidget& window) : mPlots(window.findChildren<aux::gui::ThreadedPlot*>()) { startTimer(30); }

private:
  void timerEvent(QTimerEvent* event) override
  {
    // sendEvent calls the plot's handler at once and leaves the event with its owner, so the same
    // object can go to one plot after the other.
    for (aux::gui::ThreadedPlot* plot : mPlots)
      QApplication::sendEvent(plot, event);
  }

  const QList<aux::gui::ThreadedPlot*> mPlots;
};

/// How late a timer of the window comes at most: what users feel.
class Delay : public QObject
{
public:
  Delay()
  {
    mSinceLast.start();
    startTimer(5, Qt::PreciseTimer);
  }

  double get() const { return mLongest; }

private:
  // With events due every 5 ms, a pause of 105 ms raises the maximum to 100. Delays are not added
  // up, so many short ones do not look like a long one.
  void timerEvent(QTimerEvent*) override { mLongest = std::max(mLongest, mSinceLast.restart() - 5.0); }

  QElapsedTimer mSinceLast;
  double mLongest = 0;
};

/// Returns how long the window did not react at most.
double showForSeconds(QWidget& window)
{
  window.resize(1600, 1000);
  window.show();
  // Both helpers live until the function returns, which stops their timers before the window is
  // used again.
  const Refresher refresher(window);
  const Delay delay;
  QTimer::singleShot(5000, qApp, &QApplication::quit);
  QApplication::exec();
  return delay.get();
}

/// The share of its life in which a step could not have written into the data.
class LockedShare
{
public:
  explicit LockedShare(const aux::Data& data) : mData(data) {}
  ~LockedShare()
  {
    // The flag has to fall first, or join() would wait forever. Without the join, destroying a
    // running std::thread would end the program.
    mIsRunning = false;
    mThread.join();
  }

  // With 500 failures in 20000 attempts the share is 0.025.
  double get() const { return static_cast<double>(mFailures) / mAttempts; }

private:
  void watch()
  {
    // Samples the lock about every 50 microseconds. tryLockForWrite does not wait, so a failure
    // means that somebody held the lock at that moment, and a success is given back immediately to
    // disturb others as little as possible.
    for (; mIsRunning; ++mAttempts, std::this_thread::sleep_for(std::chrono::microseconds(50)))
      if (mData.getLock().tryLockForWrite())
        mData.unlock();
      else
        ++mFailures;
  }

  const aux::Data& mData;
  std::atomic<bool> mIsRunning{true};
  std::atomic<size_t> mAttempts{0};
  std::atomic<size_t> mFailures{0};
  // Has to stay the last member: members are initialized in the order of declaration, and watch()
  // uses the flag and both counters as soon as the thread starts.
  std::thread mThread{[this] { watch(); }};
};

double millisecondsToCopy(const cv::Mat& matrix)
{
  constexpr int COPIES = 100;
  cv::Mat copy;
  qint64 nanoseconds = 0;
  for (int i = 0; i < COPIES; ++i)
  {
    QElapsedTimer time;
    time.start();
    matrix.copyTo(copy);
    nanoseconds += time.nsecsElapsed();
    std::this_thread::sleep_for(std::chrono::milliseconds(30)); // Others use the cache meanwhile, as between pictures.
  }
  // Nanoseconds to milliseconds, then the mean: 40,000,000 ns for 100 copies are 0.4 ms each. The
  // pauses lie outside the measured spans.
  return 1e-6 * nanoseconds / COPIES;
}

/// How long does a picture keep steps from its data, and how long would a copy alone?
void lockedForPicture(benchmark::State& state)
{
  cv::Mat matrix(1000, 1000, CV_32F);
  cv::randn(matrix, 0, 1);
  const auto data = boost::make_shared<aux::MatData>(matrix);
  QWidget window;
  // The window is the parent and deletes the plot.
  const auto* const plot = new aux::gui::ImagePlot(data, "data", &window);
  int pictures = 0;
  // With the window as context the lambda runs in the window's thread, also when a plot emits from
  // its own. That is why a plain int suffices for the count.
  QObject::connect(plot, &aux::gui::ThreadedPlot::conversionDoneSignal, &window, [&] { ++pictures; });
  for (auto _ : state)
  {
    const LockedShare share(*data);
    QElapsedTimer time;
    time.start();
    showForSeconds(window);
    // Share of time locked, times the milliseconds that passed, spread over the pictures: 0.02 of
    // 5000 ms are 100 ms, which makes 1 ms each for 100 pictures.
    state.counters["ms locked"] = share.get() * static_cast<double>(time.elapsed()) / pictures;
  }
  state.counters["ms to copy"] = millisecondsToCopy(matrix);
}
BENCHMARK(lockedForPicture)->Iterations(1)->Unit(benchmark::kSecond);

constexpr int FIELDS = 20;

proc::StepPtr createField(const std::vector<unsigned int>& sizes)
{
  const auto field = boost::dynamic_pointer_cast<proc::Step>(
    aux::Singleton<proc::ElementFactory>::getInstance()->allocate("lirka.dynamics.NeuralField"));
  field->postConstructor();
  // Taken from the length of the list, so that both parameters agree: {200} gives 1 and {200, 200}
  // gives 2.
  field->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(static_cast<unsigned int>(sizes.size()));
  field->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue(sizes);
  return field;
}

proc::GroupPtr createFields(const std::vector<unsigned int>& sizes)
{
  const auto group = boost::make_shared<proc::Group>();
  group->postConstructor();
  group->setLoopMode(aux::LoopMode::RealDT);
  for (int i = 0; i < FIELDS; ++i)
    group->add(createField(sizes), "field " + std::to_string(i));
  return group;
}

void plotFields(const proc::Group& group, const std::string& plotClass, QWidget& window)
{
  const auto declaration = aux::Singleton<aux::gui::PlotManager>::getInstance()->getDeclaration(plotClass);
  auto* const layout = new QGridLayout(&window);
  for (int i = 0; i < FIELDS; ++i)
  {
    const auto field = group.getElementAs<proc::Step>(proc::GroupPath("field " + std::to_string(i)));
    aux::gui::PlotInterface* const plot = declaration->createPlot();
    // The layout belongs to the window, so adding the plot makes it a child of the window. This is
    // what lets Refresher find it and the window delete it.
    layout->addWidget(plot, i / 5, i % 5);
    plot->plot(field->getOutput("sigmoided activation"), "field");
  }
}

/// Do twenty fields miss steps because somebody looks at them, and does the window answer? Without a plot class nobody
/// looks.
void runningFields(benchmark::State& state, const std::string& plotClass, const std::vector<unsigned int>& sizes)
{
  const proc::GroupPtr group = createFields(sizes);
  QWidget window;
  if (!plotClass.empty())
    plotFields(*group, plotClass, window);
  for (auto _ : state)
  {
    group->startTriggers(true);
    state.counters["ms that the window waits at most"] = showForSeconds(window);
    group->stopTriggers(true);
  }
  const auto field = group->getElementAs<proc::Step>(proc::GroupPath("field 0"));
  state.counters["ms from step to step"] = field->getRoundTimeAverage().value() * 1000;
  state.counters["ms to lock"] = field->getLockTimeAverage().value() * 1000;
  state.counters["ms to compute"] = field->getRunTimeAverage().value() * 1000;
  state.counters["steps missed"] = field->getNumberOfStepsMissed();
}
// The list is variadic because the preprocessor splits {200, 200} at its comma; __VA_ARGS__ puts
// the pieces together again.
#define WATCH(name, ...) BENCHMARK_CAPTURE(runningFields, name, __VA_ARGS__)->Iterations(1)->Unit(benchmark::kSecond)
WATCH(unseen, "", {200, 200});
WATCH(pictures, "lirka.aux.gui.MatDataPlot", {200, 200});
WATCH(landscapes, "lirka.aux.gui.Qt5MatrixPlot", {200, 200});
WATCH(lines, "lirka.aux.gui.MatDataPlot", {200});
WATCH(charts, "lirka.aux.gui.Qt5MatrixPlot", {200});
}

int main(int argc, char** argv)
{
  const QApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
