#include "auxiliaries/gui/QCHistoryPlot0D.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/gui/QCLinePlot.h"

namespace lirka::aux::gui
{
namespace
{
/// Adds the present value. False when the source holds no single value any more.
bool advance(ValueHistory& history)
{
  const std::optional<double> value = history.readSource();
  if (value)
    history.add(*value, globalClock()->getTime().value(), 500);
  return value.has_value();
}
}

QCHistoryPlot0D::QCHistoryPlot0D(QWidget* parent) : MultiPlotInterface(parent), mpLinePlot(new QCLinePlot)
{
  mpLinePlot->setAccepts0DData(true);
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(mpLinePlot);
}

QCHistoryPlot0D::QCHistoryPlot0D(ConstDataPtr data, const std::string& title, QWidget* parent) : QCHistoryPlot0D(parent)
{
  QCHistoryPlot0D::plot(data, title);
}

void QCHistoryPlot0D::plot(ConstDataPtr data, const std::string& title)
{
  if (!canAppend(data))
    LIRKA_THROW(InvalidPlotData, "Cannot plot this data.");
  while (!mSeries.empty())
    detach(mSeries.front().getSource());
  append(data, title);
  mTimer.start(30, this);
}

bool QCHistoryPlot0D::canAppend(ConstDataPtr data) const { return SingleValue::isHeldBy(data); }

QCHistoryPlot0D::Series::const_iterator QCHistoryPlot0D::find(const ConstDataPtr& data) const
{
  return std::find_if(mSeries.begin(), mSeries.end(),
                      [&](const ValueHistory& history) { return history.getSource() == data; });
}

bool QCHistoryPlot0D::canDetach(ConstDataPtr data) const { return find(data) != mSeries.end(); }

void QCHistoryPlot0D::doAppend(ConstDataPtr data, const std::string& title)
{
  if (!canDetach(data))
  {
    mSeries.emplace_back(boost::dynamic_pointer_cast<const MatData>(data));
    advance(mSeries.back());
  }
  mpLinePlot->append(find(data)->getSamples(), title);
}

void QCHistoryPlot0D::doDetach(ConstDataPtr data)
{
  const auto history = find(data);
  if (history == mSeries.end())
    return;
  mpLinePlot->detach(history->getSamples());
  mSeries.erase(history);
}

void QCHistoryPlot0D::timerEvent(QTimerEvent*)
{
  if (isVisible() && !std::all_of(mSeries.begin(), mSeries.end(), advance))
    Q_EMIT dataChanged();
}

void QCHistoryPlot0D::readConfiguration(const ConfigurationNode& node) { mpLinePlot->readConfiguration(node); }
void QCHistoryPlot0D::writeConfiguration(ConfigurationNode& node) const { mpLinePlot->writeConfiguration(node); }
}
