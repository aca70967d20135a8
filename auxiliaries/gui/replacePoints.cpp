/*
 * Compares the present points with the new ones exactly, in number, order and both coordinates,
 * and replaces them only when something differs.
 */
#include "auxiliaries/gui/replacePoints.h"

namespace lirka::aux::gui
{
void replacePoints(QtCharts::QXYSeries& series, const QVector<QPointF>& points)
{
  const QVector<QPointF> former = series.pointsVector();
  const auto isSame = [](const QPointF& left, const QPointF& right) { // Qt's own comparison takes tiny values for 0.
    return left.x() == right.x() && left.y() == right.y();
  };
  if (!std::equal(former.begin(), former.end(), points.begin(), points.end(), isSame))
    series.replace(points);
}
}
