/*
 * Turns numbers into colours in two steps: toBytes() scales a matrix to indices from 0 to 255, and
 * applyTo() looks each index up in a table of 256 pixels. setStop() rebuilds that table from the
 * stops through getColor(), so at least one stop must be set before applyTo(); with an empty table
 * the lookup throws std::out_of_range. The standard gradients are built on first use and then
 * shared.
 */
#include "auxiliaries/ColorGradient.h"

#include "auxiliaries/Exceptions.h"

#include <algorithm>
#include <boost/smart_ptr/make_shared.hpp>
#include <opencv2/core.hpp>

namespace lirka::aux
{
void ColorGradient::StandardGradients::construct(EnumBase& table)
{
  // These ids are the ones that getStandardGradient() switches on.
  table.def(Enum(PlotDefault, "PlotDefault", "Default Plot Gradient"));
  table.def(Enum(Gray, "Gray", "Grayscale Gradient"));
  table.def(Enum(GrayInverse, "GrayInverse", "Inverse grayscale Gradient"));
}

void ColorGradient::setStop(double location, const QColor& color)
{
  LIRKA_ASSERT_NON_CRITICAL(location >= 0.0);
  LIRKA_ASSERT_NON_CRITICAL(location <= 1.0);
  mStops[location] = color;
  updateLookupTable();
}

void ColorGradient::updateLookupTable()
{
  mLookupTable.resize(256);
  for (size_t i = 0; i < mLookupTable.size(); ++i)
  {
    // Entry i holds the colour at i / 256: entry 64 that at 0.25, the last one that at 255 / 256.
    const QColor color = getColor(i / 256.0);
    mLookupTable[i] = {static_cast<unsigned char>(color.blue()), static_cast<unsigned char>(color.green()),
                       static_cast<unsigned char>(color.red())};
  }
}

QColor ColorGradient::getColor(double location) const
{
  if (empty())
    return Qt::black;
  // The first stop at or after the location. Before the first stop and after the last, their
  // colours go on unchanged.
  const auto next = mStops.lower_bound(location);
  if (next == mStops.begin())
    return next->second;
  const auto previous = std::prev(next);
  if (next == mStops.end())
    return previous->second;
  // The keys of a map differ, so the divisor is not zero. Halfway between black and white, a
  // channel gets 0.5 * 255 = 127.5, cut to 127.
  const double share = (location - previous->first) / (next->first - previous->first);
  const auto mix = [share](int from, int to) { return static_cast<int>(share * to + (1 - share) * from); };
  const QColor &from = previous->second, &to = next->second;
  return QColor(mix(from.red(), to.red()), mix(from.green(), to.green()), mix(from.blue(), to.blue()));
}

cv::Mat ColorGradient::toBytes(const cv::Mat& matrix, double minimum, double maximum)
{
  // Equal limits would divide by zero; a scale of 0 puts finite elements at index 0 instead. From
  // 10 to 20 the scale is 25.5, and 12 becomes 12 * 25.5 - 255 = 51.
  const double scale = maximum == minimum ? 0 : 255 / (maximum - minimum);
  cv::Mat positions, indices;
  matrix.convertTo(positions, CV_64F, scale, -minimum * scale);
  positions.convertTo(indices, CV_8U);
  indices.setTo(255, positions > 255); // The conversion turns numbers beyond all integers into 0.
  return indices;
}

cv::Mat ColorGradient::applyTo(const cv::Mat& matrix, bool markOutOfRange, double minimum, double maximum) const
{
  LIRKA_ASSERT(matrix.channels() == 1);
  // OpenCV sets rows and cols to -1 beyond two dimensions, and the loop counts on both.
  LIRKA_ASSERT(matrix.dims <= 2);
  const cv::Mat indices = toBytes(matrix, minimum, maximum);
  cv::Mat result(matrix.rows, matrix.cols, CV_8UC3);
  for (int row = 0; row < matrix.rows; ++row)
  {
    const auto* first = indices.ptr<unsigned char>(row);
    // A Pixel and an element of CV_8UC3 are both three bytes, so a row of the result is written as
    // Pixels.
    std::transform(first, first + matrix.cols, result.ptr<Pixel>(row),
                   [this](unsigned char index) { return mLookupTable.at(index); });
  }
  const cv::Scalar white = cv::Scalar::all(255);
  // What is no number would look like the lowest ones. OpenCV's != overlooks it in long rows.
  result.setTo(white, ~(matrix == matrix));
  // Both limits belong to the range. NaN compares false with either, so it needs the mask above.
  if (markOutOfRange)
    result.setTo(white, (matrix < minimum) | (matrix > maximum));
  return result;
}

namespace
{
boost::shared_ptr<ColorGradient> makeGradient(std::initializer_list<std::pair<double, QColor>> stops)
{
  const auto gradient = boost::make_shared<ColorGradient>();
  for (const auto& [location, color] : stops)
    gradient->setStop(location, color);
  return gradient;
}
}

boost::shared_ptr<ColorGradient> ColorGradient::getDefaultPlotColorJet()
{
  // Initialised once, even if several threads come here first.
  static const auto gradient = makeGradient({{0, QColor::fromRgbF(0, 0, 0.5)},
                                             {0.125, QColor::fromRgbF(0, 0, 1)},
                                             {0.375, QColor::fromRgbF(0, 1, 1)},
                                             {0.625, QColor::fromRgbF(1, 1, 0)},
                                             {0.875, QColor::fromRgbF(1, 0, 0)},
                                             {1, QColor::fromRgbF(0.5, 0, 0)}});
  return gradient;
}

boost::shared_ptr<ColorGradient> ColorGradient::getPlotGrayColorJet()
{
  static const auto gradient = makeGradient({{0, Qt::black}, {1, Qt::white}});
  return gradient;
}

boost::shared_ptr<ColorGradient> ColorGradient::getPlotInverseGrayColorJet()
{
  static const auto gradient = makeGradient({{0, Qt::white}, {1, Qt::black}});
  return gradient;
}

boost::shared_ptr<ColorGradient> ColorGradient::getStandardGradient(const Enum& gradient)
{
  switch (gradient.id())
  {
  case StandardGradients::Gray: return getPlotGrayColorJet();
  case StandardGradients::GrayInverse: return getPlotInverseGrayColorJet();
  default: return getDefaultPlotColorJet();
  }
}
}
