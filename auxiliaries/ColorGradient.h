#pragma once

#include "auxiliaries/Enum.h"

#include <QColor>
#include <array>
#include <map>
#include <vector>

namespace cv
{
class Mat;
}

namespace lirka::aux
{
/// Maps numbers to colours, linearly between colour stops at positions from 0 to 1.
class ColorGradient
{
public:
  class StandardGradients : public EnumType<StandardGradients>
  {
  public:
    static constexpr unsigned int PlotDefault = 0;
    static constexpr unsigned int Gray = 1;
    static constexpr unsigned int GrayInverse = 2;

    static std::string prefix() { return "lirka::aux::ColorGradient::StandardGradients::"; }
    static void construct(EnumBase& table);
  };

  /// Replaces the stop that lies at exactly this position.
  void setStop(double location, const QColor& color);
  const std::map<double, QColor>& getStops() const { return mStops; }
  bool empty() const { return mStops.empty(); }
  QColor getColor(double location) const;

  /// Gives a matrix of one channel the colours of the range from minimum to maximum: 8-bit blue, green and red.
  /// Values outside the range take its nearest colour, or white when they are to be marked. NaN is always white.
  cv::Mat applyTo(const cv::Mat& matrix, bool markOutOfRange, double minimum, double maximum) const;

  /// Where the elements lie between minimum and maximum, from 0 to 255. Those outside take the nearest.
  static cv::Mat toBytes(const cv::Mat& matrix, double minimum, double maximum);

  /// These gradients are shared by the whole process: do not change them.
  static boost::shared_ptr<ColorGradient> getDefaultPlotColorJet();
  static boost::shared_ptr<ColorGradient> getPlotGrayColorJet();
  static boost::shared_ptr<ColorGradient> getPlotInverseGrayColorJet();
  /// The plots' default for an unknown value.
  static boost::shared_ptr<ColorGradient> getStandardGradient(const Enum& gradient);

private:
  using Pixel = std::array<unsigned char, 3>; // blue, green, red

  void updateLookupTable();

  std::map<double, QColor> mStops;
  std::vector<Pixel> mLookupTable; // empty without stops, else 256 entries
};
}
