/*
 * Adds a dot for the present value to each line of a history. The base class and the line plot
 * care for the lines, while the timer moves the dots here. Dots belong to the chart, and mMarkers
 * only points to them, so both have to be removed together.
 */
#include "auxiliaries/gui/Qt5HistoryPlot0D.h"

#include "auxiliaries/gui/Qt5LinePlot.h"
#include "auxiliaries/gui/replacePoints.h"

#include <QtCharts/QScatterSeries>

namespace lirka::aux::gui
{
using QtCharts::QScatterSeries;

namespace
{
constexpr double PLACE_OF_MARKERS = -0.03; // seconds: the whole dot is to be seen
}

Qt5HistoryPlot0D::Qt5HistoryPlot0D(Qt5LinePlot* linePlot, QWidget* parent)
  : HistoryPlot0D(linePlot, parent),
    mpLinePlot(linePlot)
{
  mpLinePlot->setAccepts0DData(true);
}

Qt5HistoryPlot0D::Qt5HistoryPlot0D(QWidget* parent) : Qt5HistoryPlot0D(new Qt5LinePlot, parent) {}

Qt5HistoryPlot0D::Qt5HistoryPlot0D(ConstDataPtr data, const std::string& title, QWidget* parent)
  : Qt5HistoryPlot0D(parent)
{
  plot(data, title);
}

size_t Qt5HistoryPlot0D::getSamplingSize() const { return mpLinePlot->getSamplingSize(); }

void Qt5HistoryPlot0D::doAppend(ConstDataPtr data, const std::string& title)
{
  const bool isNew = !canDetach(data);
  // The line has to exist before addMarker(), which asks for its style and attaches the dot to the
  // line added last.
  HistoryPlot0D::doAppend(data, title);
  if (isNew)
    addMarker(data);
}

void Qt5HistoryPlot0D::addMarker(const ConstDataPtr& data)
{
  QPen pen;
  QBrush brush;
  mpLinePlot->getStyleFor(getSamplesOf(data), pen, brush);
  auto* const dot = new QScatterSeries;
  dot->setPen(pen);
  // The colour of a line is in its pen, so the filling of the dot comes from there as well.
  dot->setBrush(pen.brush());
  dot->setMarkerSize(5);
  mpLinePlot->attachMarker(dot);
  mMarkers.push_back({SingleValue(boost::dynamic_pointer_cast<const MatData>(data)), dot});
}

void Qt5HistoryPlot0D::doDetach(ConstDataPtr data)
{
  HistoryPlot0D::doDetach(data); // The dot goes with its line.
  mMarkers.erase(std::remove_if(mMarkers.begin(), mMarkers.end(),
                                [&](const Marker& marker) { return marker.value.getData() == data; }),
                 mMarkers.end());
}

void Qt5HistoryPlot0D::timerEvent(QTimerEvent* event)
{
  if (!isVisible())
    return;
  // Without a new reading the dot stays where it is. A value such as NaN removes its point, but
  // keeps the series for later values.
  for (Marker& marker : mMarkers)
    if (const std::optional<double> value = marker.value.read())
      replacePoints(*marker.dot,
                    std::isfinite(*value) ? QVector<QPointF>{{PLACE_OF_MARKERS, *value}} : QVector<QPointF>());
  HistoryPlot0D::timerEvent(event);
}
}
