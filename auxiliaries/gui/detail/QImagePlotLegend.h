#pragma once

#include <QBasicTimer>
#include <QWidget>

class QFrame;
class QGridLayout;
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

protected:
  void timerEvent(QTimerEvent* event) override;

private:
  int getWidthOfNumbers() const;
  void widen(int width);

  QBasicTimer mNarrowing; // while there is more room than usual
  int mPatience = 5000;   // milliseconds
  int mWidestLately = 0;
  bool mWasNarrowed = false;
  QLabel* const mMinLabel;
  QLabel* const mMaxLabel;
  QFrame* const mBar;
  QGridLayout* const mLayout;
};
}
