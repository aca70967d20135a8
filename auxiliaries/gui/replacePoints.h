#pragma once

#include <QVector>
#include <QtCharts/QXYSeries>

namespace lirka::aux::gui
{
/// Leaves a series alone that has these points already. Its chart would be drawn anew all the same, which keeps a
/// processor busy while the simulation stands.
void replacePoints(QtCharts::QXYSeries& series, const QVector<QPointF>& points);
}
