/*
 * Samples single values by a timer and leaves the drawing to a line plot. Each source has one
 * ValueHistory in mSeries, whose samples the line plot shows. While the widget is visible, each
 * tick advances the histories, and dataChanged is emitted when a source holds no single value any
 * more.
 */
#include "auxiliaries/gui/HistoryPlot0D.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/GlobalClock.h"

#include <QHideEvent>

namespace lirka::aux::gui
{
HistoryPlot0D::HistoryPlot0D(MultiPlotInterface* linePlot, QWidget* parent)
  : MultiPlotInterface(parent),
    mpLinePlot(linePlot)
{
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  // The layout makes the line plot a child of this widget, which thereby owns it.
  layout->addWidget(mpLinePlot);
}

void HistoryPlot0D::plot(ConstDataPtr data, const std::string& title)
{
  // Checked before the old series go, so refused data leaves the present plot as it is.
  if (!canAppend(data))
    LIRKA_THROW(InvalidPlotData, "Cannot plot this data.");
  while (!mSeries.empty())
    detach(mSeries.front().getSource());
  append(data, title);
  mTimer.start(30, this);
}

bool HistoryPlot0D::canAppend(ConstDataPtr data) const { return SingleValue::isHeldBy(data); }

HistoryPlot0D::Series::const_iterator HistoryPlot0D::find(const ConstDataPtr& data) const
{
  return std::find_if(mSeries.begin(), mSeries.end(),
                      [&](const ValueHistory& history) { return history.getSource() == data; });
}

bool HistoryPlot0D::canDetach(ConstDataPtr data) const { return find(data) != mSeries.end(); }

void HistoryPlot0D::doAppend(ConstDataPtr data, const std::string& title)
{
  // A source that is shown already keeps its history. A new one takes its first sample at once,
  // not at the next tick.
  if (!canDetach(data))
  {
    mSeries.emplace_back(boost::dynamic_pointer_cast<const MatData>(data));
    advance(mSeries.back());
  }
  mpLinePlot->append(find(data)->getSamples(), title);
}

void HistoryPlot0D::doDetach(ConstDataPtr data)
{
  const auto history = find(data);
  if (history == mSeries.end())
    return;
  // The line plot has to let go first: erasing ends the history that the iterator refers to.
  mpLinePlot->detach(history->getSamples());
  mSeries.erase(history);
}

bool HistoryPlot0D::advance(ValueHistory& history) const
{
  const std::optional<double> value = history.readSource();
  if (value)
    history.add(*value, globalClock()->getTime().value(), getSamplingSize());
  // With no separate mark, the newest sample of the line has to show the present value.
  if (value && !marksPresentValue())
    history.correctNewest(*value);
  return value.has_value();
}

void HistoryPlot0D::timerEvent(QTimerEvent*)
{
  const auto canAdvance = [this](ValueHistory& history) { return advance(history); };
  // Emitting stays the last step, since a listener may replace this plot.
  if (isVisible() && !std::all_of(mSeries.begin(), mSeries.end(), canAdvance))
    Q_EMIT dataChanged();
}

/// Minimised windows go on.
void HistoryPlot0D::hideEvent(QHideEvent* event)
{
  // Spontaneous events come from the window system, as on minimising, and leave isVisible() true,
  // so sampling continues. When the program hides the widget, timerEvent() takes no samples.
  if (!event->spontaneous())
    std::for_each(mSeries.begin(), mSeries.end(), std::mem_fn(&ValueHistory::interrupt));
}

void HistoryPlot0D::readConfiguration(const ConfigurationNode& node) { mpLinePlot->readConfiguration(node); }
void HistoryPlot0D::writeConfiguration(ConfigurationNode& node) const { mpLinePlot->writeConfiguration(node); }
}
