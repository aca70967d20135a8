#include "auxiliaries/gui/detail/QImagePlotLegend.h"

#include "auxiliaries/ColorGradient.h"

#include <QFrame>
#include <cmath>

namespace lirka::aux::gui::detail
{
namespace
{
int exponentOf(double value)
{
  return value == 0 || !std::isfinite(value) ? 0 : static_cast<int>(std::floor(std::log10(std::abs(value))));
}

/// As many significant digits as tell the two numbers apart, and none of their whole parts in powers of ten. Where
/// there is room, small ranges get more.
int digitsFor(double min, double max, bool hasRoom)
{
  constexpr int FEWEST = 2, MOST = 10, LONGEST_WHOLE_PART = 7;
  const double range = std::abs(max - min);
  const int exponent = exponentOf(std::max(std::abs(min), std::abs(max)));
  int digits = exponent < LONGEST_WHOLE_PART ? exponent + 1 : 0;
  if (range > 0 && std::isfinite(range))
    digits = std::max(
      {digits, exponent - exponentOf(range) + 2, hasRoom ? static_cast<int>(std::lround(-std::log10(range))) : 0});
  return std::clamp(digits, FEWEST, MOST);
}

/// A resting field holds tiny numbers, whose digits would only flicker.
double withoutTraces(double value, double range)
{
  return std::isfinite(range) && std::abs(value) < range / 1000 ? 0 : value;
}

/// Never takes back width that it once had: the picture beside it would jump with each new number.
void showNumber(QLabel& label, double value, int digits)
{
  label.setText(QString::number(value, 'g', digits));
  label.setMinimumWidth(std::max(label.minimumWidth(), label.sizeHint().width()));
}
}

QImagePlotLegend::QImagePlotLegend() : mMinLabel(new QLabel("min")), mMaxLabel(new QLabel("max")), mBar(new QFrame)
{
  for (QLabel* const label : {mMinLabel, mMaxLabel})
    label->setMinimumWidth(35);
  mBar->setFixedWidth(20);
  mBar->setFrameShape(QFrame::Box);
  mBar->setAutoFillBackground(true);
  auto* const layout = new QGridLayout(this);
  layout->setContentsMargins(1, 1, 1, 1);
  layout->addWidget(mBar, 0, 0, 3, 1);
  layout->addWidget(mMaxLabel, 0, 1);
  layout->addWidget(mMinLabel, 2, 1);
  layout->setColumnStretch(1, 1);
  layout->setRowStretch(1, 1);
}

void QImagePlotLegend::updateMinMax(double min, double max)
{
  const bool isSmall = parentWidget() && parentWidget()->width() < 300; // Most of it belongs to the picture.
  const int digits = digitsFor(min, max, !isSmall);
  showNumber(*mMinLabel, withoutTraces(min, max - min), digits);
  showNumber(*mMaxLabel, withoutTraces(max, max - min), digits);
}

void QImagePlotLegend::setGradient(const ColorGradient& gradient)
{
  QLinearGradient upwards(0, 1, 0, 0);
  upwards.setCoordinateMode(QGradient::ObjectBoundingMode);
  for (const auto& [position, color] : gradient.getStops())
    upwards.setColorAt(position, color);
  QPalette palette = mBar->palette();
  palette.setBrush(QPalette::Window, upwards);
  mBar->setPalette(palette);
}
}
