/*
 * A timer in the GUI thread wakes the converter thread, which runs doConversion() and reports the
 * outcome by signal; success brings updatePlot() back in the GUI thread.
 */
#include "auxiliaries/gui/ThreadedPlot.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Log.h"

namespace lirka::aux::gui
{
ThreadedPlot::ThreadedPlot(QWidget* parent) : PlotInterface(parent), mConverter([this] { convert(); })
{
  // The signal comes from the converter thread. Being queued, it may still lead to updatePlot()
  // after wait() has returned.
  connect(
    this, &ThreadedPlot::conversionDoneSignal, this, [this] { updatePlot(); }, Qt::QueuedConnection);
  mConverter.start();
}

ThreadedPlot::~ThreadedPlot() { stop(); }

void ThreadedPlot::start()
{
  stop();
  mTimerId = startTimer(70, Qt::CoarseTimer);
}

void ThreadedPlot::stop()
{
  if (mTimerId != 0)
    killTimer(mTimerId);
  mTimerId = 0;
}

void ThreadedPlot::wait()
{
  // A running timer could start another conversion right after the loop.
  LIRKA_ASSERT_NON_CRITICAL(this->mTimerId == 0);
  while (mConverter.isExecuting())
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

void ThreadedPlot::timerEvent(QTimerEvent*)
{
  // Ticks are dropped, not saved up: during a conversion from 0 to 100 ms, the one at 70 is lost
  // and that at 140 starts the next.
  if (isVisible() && !mConverter.isExecuting())
    mConverter.execute();
}

void ThreadedPlot::convert()
{
  if (tryConversion())
    Q_EMIT conversionDoneSignal();
  else
    Q_EMIT conversionFailedSignal();
}

/// An exception would end the thread, though the next conversion may succeed.
bool ThreadedPlot::tryConversion()
try
{
  return doConversion();
}
catch (const std::exception& error)
{
  // A lasting error would otherwise fill the log with every conversion.
  if (mLastError != error.what())
    Singleton<Log>::getInstance()->error(error.what(), "lirka::aux::gui::ThreadedPlot::convert()");
  mLastError = error.what();
  return false;
}
}

#include "moc_ThreadedPlot.cpp"
