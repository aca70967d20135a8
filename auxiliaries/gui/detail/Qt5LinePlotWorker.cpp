/*
 * Turns vectors into lines of points, away from the thread that draws. Each vector is copied under
 * its read lock, its points are computed after the lock is released, and the finished lines go to
 * the plot's thread together. One unsuitable vector makes the whole result empty.
 */
#include "auxiliaries/gui/detail/Qt5LinePlotWorker.h"

#include "auxiliaries/annotation/Dimensions.h"
#include "auxiliaries/gui/Qt5LinePlot.h"
#include "auxiliaries/gui/elementsAsDouble.h"

namespace lirka::aux::gui::detail
{
namespace
{
void include(math::Limits<double>& range, double value)
{
  range = {std::min(range.lower, value), std::max(range.upper, value)};
}

bool isLine(const MatData& data, bool accepts0DData)
{
  const unsigned int dimensionality = data.getDimensionality();
  return dimensionality == 1 || (accepts0DData && dimensionality == 0);
}

/// The place where the dimension says that its values are, or else their indices.
math::Limits<double> getXRange(const annotation::Dimensions* dimension, size_t size, bool accepts0DData)
{
  // Without positions, four values span 0 to 4 and so lie at 0, 1, 2 and 3. Where single values
  // are accepted, the range is one wide around 0.
  if (!dimension || !dimension->hasSamplingPositions(0))
    return accepts0DData ? math::Limits<double>(-0.5, 0.5) : math::Limits<double>(0, size);
  const std::vector<double>& positions = dimension->getSamplingPositions(0);
  math::Limits<double> range(positions[0], positions[0]);
  for (size_t i = 0; i < size; ++i)
    include(range, i < positions.size() ? positions[i] : i);
  return range;
}

/// Spreads the values evenly. Those that are no numbers leave gaps.
void addPoints(Line& line, const cv::Mat1d& values)
{
  const double distance = (line.x.upper - line.x.lower) / values.total();
  double x = line.x.lower;
  for (const double value : values)
  {
    const bool isNumber = std::isfinite(value);
    if (isNumber)
      include(line.y, value);
    line.points.append({x, isNumber ? value : std::numeric_limits<double>::quiet_NaN()});
    // Gaps take a step too, so the values behind them keep their places.
    x += distance;
  }
}

std::optional<Line> read(const ConstMatDataPtr& data, bool accepts0DData)
{
  QReadLocker lock(&data->getLock());
  if (!isLine(*data, accepts0DData))
    return std::nullopt;
  const cv::Mat1d values = elementsAsDouble(data->getData());
  boost::shared_ptr<annotation::Dimensions> dimension;
  if (data->hasAnnotation<annotation::Dimensions>())
    dimension = data->getAnnotation<annotation::Dimensions>();
  Line line;
  line.data = data;
  line.x = getXRange(dimension.get(), values.total(), accepts0DData);
  if (accepts0DData && dimension && dimension->getDimensionality() > 0)
    line.dimension = dimension->getLabel(0);
  // The values are a copy by now, so whoever wants to write the data need not wait for the points.
  lock.unlock();
  addPoints(line, values);
  return line;
}
}

void Qt5LinePlotWorker::convert(const std::vector<ConstMatDataPtr>& vectors, bool accepts0DData) const
{
  std::vector<Line> lines;
  for (const ConstMatDataPtr& vector : vectors)
  {
    std::optional<Line> line = read(vector, accepts0DData);
    if (!line)
    {
      // Lines that were read before are dropped as well: the plot gets all of them or an empty
      // list.
      lines.clear();
      break;
    }
    lines.push_back(std::move(*line));
  }
  // The function runs in the plot's event loop with its own copy of the lines, and is dropped if
  // the plot is destroyed before.
  QMetaObject::invokeMethod(&mPlot, [plot = &mPlot, lines] { plot->conversionDone(lines); });
}
}
