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

constexpr int NUMBERS = 1; // their column
constexpr int USUAL_ROOM = 35;
}

QImagePlotLegend::QImagePlotLegend()
  : mMinLabel(new QLabel("min")),
    mMaxLabel(new QLabel("max")),
    mBar(new QFrame),
    mLayout(new QGridLayout(this))
{
  mBar->setFixedWidth(20);
  mBar->setFrameShape(QFrame::Box);
  mBar->setAutoFillBackground(true);
  mLayout->setContentsMargins(1, 1, 1, 1);
  mLayout->addWidget(mBar, 0, 0, 3, 1);
  mLayout->addWidget(mMaxLabel, 0, NUMBERS);
  mLayout->addWidget(mMinLabel, 2, NUMBERS);
  mLayout->setColumnStretch(NUMBERS, 1);
  mLayout->setRowStretch(1, 1);
  mLayout->setColumnMinimumWidth(NUMBERS, USUAL_ROOM);
}

void QImagePlotLegend::updateMinMax(double min, double max)
{
  const bool isSmall = parentWidget() && parentWidget()->width() < 300; // Most of it belongs to the picture.
  const int digits = digitsFor(min, max, !isSmall);
  mMinLabel->setText(QString::number(withoutTraces(min, max - min), 'g', digits));
  mMaxLabel->setText(QString::number(withoutTraces(max, max - min), 'g', digits));
  const int width = getWidthOfNumbers();
  mWidestLately = std::max(mWidestLately, width);
  if (width > mLayout->columnMinimumWidth(NUMBERS))
    widen(width);
}

/// Long numbers that come again and again, as with each trial, keep their room in the end.
void QImagePlotLegend::widen(int width)
{
  mLayout->setColumnMinimumWidth(NUMBERS, width);
  if (std::exchange(mWasNarrowed, false))
    mPatience *= 2;
  mWidestLately = 0;
  mNarrowing.start(mPatience, this);
}

/// The picture beside it would jump if it got back room with each shorter number. It does once no long one has come for
/// a while, since pictures above each other have the same width then.
void QImagePlotLegend::timerEvent(QTimerEvent*)
{
  const int room = std::max({USUAL_ROOM, getWidthOfNumbers(), std::exchange(mWidestLately, 0)});
  mWasNarrowed |= room < mLayout->columnMinimumWidth(NUMBERS);
  mLayout->setColumnMinimumWidth(NUMBERS, room);
  if (room == USUAL_ROOM)
    mNarrowing.stop();
}

int QImagePlotLegend::getWidthOfNumbers() const
{
  return std::max(mMinLabel->sizeHint().width(), mMaxLabel->sizeHint().width());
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
