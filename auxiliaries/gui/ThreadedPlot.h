#pragma once

#include "auxiliaries/CallFunctionInThreadALot.h"
#include "auxiliaries/gui/PlotInterface.h"

namespace lirka::aux::gui
{
/// Prepares what it shows in a thread of its own, every 70 ms while it is visible, so that large data never holds up
/// the window. At most one conversion runs at a time; a slow one leaves out the next.
///
/// Conversions use members of the derived class: its plot() and its destructor call stop() and wait() first.
class ThreadedPlot : public PlotInterface
{
  Q_OBJECT

public:
  explicit ThreadedPlot(QWidget* parent = nullptr);
  ~ThreadedPlot() override;

Q_SIGNALS:
  void conversionFailedSignal();
  void conversionDoneSignal();

protected:
  void timerEvent(QTimerEvent* event) override;

  void start();
  void stop();
  /// Until no conversion runs any more.
  void wait();

private:
  /// Runs in the thread, and thus touches no widget. Returns whether there is something new to show.
  virtual bool doConversion() = 0;
  /// Shows it, in the GUI thread.
  virtual void updatePlot() = 0;
  void convert();
  bool tryConversion();

  int mTimerId = 0;
  std::string mLastError;
  CallFunctionInThreadALot mConverter; // the last member: its thread uses the others
};
}
