#pragma once

#include <QWidget>

class QFrame;
class QLabel;

namespace lirka::aux
{
class ColorGradient;
}

namespace lirka::aux::gui::detail
{
/// A bar of all colours between the values that the lowest and the highest one stand for.
class QImagePlotLegend : public QWidget
{
public:
  QImagePlotLegend();

  void updateMinMax(double min, double max);
  void setGradient(const ColorGradient& gradient);

private:
  QLabel* const mMinLabel;
  QLabel* const mMaxLabel;
  QFrame* const mBar;
};
}
