/*
 * Colours matrices and keeps the picture, the settings and the legend that belong to them. A
 * conversion calls colorizeMatrix(), which takes its range from findValueRange() or the fixed span
 * of bytes, and stores the result by displayMatrix(), or a text by setInfo(). Then updatePlot()
 * passes the stored content to the display widget. Content and parameters are read under locks,
 * because the converting thread and the GUI thread share them. A range that the data asks for
 * replaces automatic scaling when data is plotted, or when a configuration tells nothing of the
 * scaling.
 */
#include "auxiliaries/gui/QImagePlot.h"

#include "auxiliaries/ColorGradient.h"
#include "auxiliaries/Data.h"
#include "auxiliaries/annotation/ValueRangeHint.h"
#include "auxiliaries/gui/Glimpse.h"
#include "auxiliaries/gui/QImagePlotDisplay.h"
#include "auxiliaries/gui/askForLimits.h"
#include "auxiliaries/gui/detail/QImagePlotLegend.h"

#include <opencv2/imgproc.hpp>

namespace lirka::aux::gui
{
namespace
{
std::optional<math::Limits<double>> findRangeOf(const Data& data)
{
  const QReadLocker locker(&data.getLock());
  if (!data.hasAnnotation<annotation::ValueRangeHint>())
    return std::nullopt;
  return data.getAnnotation<annotation::ValueRangeHint>()->getRange();
}
}

QImagePlot::QImagePlot(QWidget* parent)
  : ThreadedPlot(parent),
    mIsSmoothScaling(new BoolParameter(this, "smooth scaling", true)),
    mKeepAspectRatio(new BoolParameter(this, "keep aspect ratio", true)),
    mIsAutoScaling(new BoolParameter(this, "automatic value scaling", true)),
    mShowLegend(new BoolParameter(this, "show legend", true)),
    mValueLimits(new math::LimitsParameter<double>(this, "value limits", 0, ALL_NUMBERS, 1, ALL_NUMBERS)),
    mColorJet(new EnumParameter(this, "color jet", ColorGradient::StandardGradients::typePtr(),
                                ColorGradient::StandardGradients::PlotDefault)),
    mDisplay(new ImageDisplay(*this)),
    mLegend(new detail::QImagePlotLegend)
{
  auto* const layout = new QHBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(mDisplay, 1);
  layout->addWidget(mLegend);
  updateLegend();
  // A signal from the converting thread is queued by this connection, so that the legend widget
  // changes in the thread of the plot.
  connect(this, &QImagePlot::minMaxChanged, this, &QImagePlot::updateMinMax);
  // The switch for automatic scaling is not among them: setLimits() updates the legend itself, and
  // automatic scaling announces its range with a conversion.
  for (const ParameterPtr& parameter : {ParameterPtr(mShowLegend), ParameterPtr(mValueLimits), ParameterPtr(mColorJet)})
    connect(parameter.get(), &Parameter::valueChanged, this, &QImagePlot::updateLegend);
}

void QImagePlot::plot(ConstDataPtr data, const std::string&)
{
  // Data without a range has to undo the fixed range of the data before it. When neither has one,
  // the scaling that the user has chosen stays.
  const bool hadRange = mRangeOfData.has_value();
  mRangeOfData = findRangeOf(Glimpse::of(*data));
  if (mRangeOfData || hadRange)
    takeRangeOfData();
}

void QImagePlot::takeRangeOfData()
{
  if (mRangeOfData)
    setLimits(mRangeOfData->lower, mRangeOfData->upper);
  else
    mIsAutoScaling->setValue(true);
}

void QImagePlot::readConfiguration(const ConfigurationNode& node)
{
  ThreadedPlot::readConfiguration(node);
  // A missing entry means that the data decides, as writeConfiguration() leaves it out in that
  // case.
  if (node.count(mIsAutoScaling->getName()) == 0)
    takeRangeOfData();
}

/// Other data may come in this place, such as that of another line to the same input. It gets only what users have
/// chosen.
void QImagePlot::writeConfiguration(ConfigurationNode& node) const
{
  ThreadedPlot::writeConfiguration(node);
  // If the data asks for 0 to 5 and these limits are in use, the entry goes. With limits of 0 to 3
  // it stays, since somebody chose them. Without a range of the data, automatic scaling is what
  // needs no entry. The base class has to write first, or there would be nothing to erase.
  if (mRangeOfData ? !isAutoScaling() && getValueLimits() == *mRangeOfData : isAutoScaling())
    node.erase(mIsAutoScaling->getName());
}

math::Limits<double> QImagePlot::getValueLimits() const { return lockedValue(mValueLimits); }
bool QImagePlot::isAutoScaling() const { return lockedValue(mIsAutoScaling); }
bool QImagePlot::isSmoothScaling() const { return lockedValue(mIsSmoothScaling); }
bool QImagePlot::keepAspectRatio() const { return lockedValue(mKeepAspectRatio); }
unsigned int QImagePlot::getColorJet() const { return lockedValue(mColorJet).id(); }

void QImagePlot::setLimits(double lower, double upper)
{
  mIsAutoScaling->setValue(false);
  mValueLimits->setValue({lower, upper});
  updateLegend();
}

void QImagePlot::setSmoothScaling(bool smooth) { mIsSmoothScaling->setValue(smooth); }
void QImagePlot::setKeepAspectRatio(bool keepAspectRatio) { mKeepAspectRatio->setValue(keepAspectRatio); }
void QImagePlot::showLegend(bool show) { mShowLegend->setValue(show); }

void QImagePlot::setLegendAvailable(bool available)
{
  // This comes before the comparison, so that a first call with false, which equals the initial
  // state, still switches the parameter off. A later call with true does not switch it on again.
  if (!available)
    showLegend(false);
  if (available == mIsLegendAvailable)
    return;
  mIsLegendAvailable = available;
  updateLegend();
}

void QImagePlot::updateLegend()
{
  mLegend->setVisible(mIsLegendAvailable && lockedValue(mShowLegend));
  mLegend->setGradient(*getGradient());
  const math::Limits<double> limits = getValueLimits();
  // With automatic scaling the numbers come from updateMinMax() instead, and the stored limits
  // would be wrong here.
  if (!isAutoScaling())
    mLegend->updateMinMax(limits.lower, limits.upper);
}

void QImagePlot::updateMinMax(double min, double max)
{
  if (isAutoScaling()) // No longer true for a conversion that ended after the user fixed the range.
    mLegend->updateMinMax(min, max);
}

boost::shared_ptr<ColorGradient> QImagePlot::getGradient() const
{
  return ColorGradient::getStandardGradient(lockedValue(mColorJet));
}

math::Limits<double> QImagePlot::findValueRange(const cv::Mat& values)
{
  if (!isAutoScaling())
    return getValueLimits();
  math::Limits<double> range;
  // Channels become columns, so that one range spans them all. The mask is built only if something
  // is not finite, and an empty mask lets all numbers count. NaN fails the comparison too: of
  // -inf, NaN, 0 and 3 the range is 0 to 3.
  const cv::Mat numbers = values.reshape(1);
  // One infinite value, as of the logarithm of 0, would leave a single colour to all others.
  const cv::Mat finite =
    cv::checkRange(numbers) ? cv::Mat() : cv::Mat(cv::abs(numbers) < std::numeric_limits<double>::infinity());
  cv::minMaxIdx(numbers, &range.lower, &range.upper, nullptr, nullptr, finite);
  if (!finite.empty() && cv::countNonZero(finite) == 0) // The legend would tell of zeros.
    range.lower = range.upper = std::numeric_limits<double>::quiet_NaN();
  // What a Fourier transform rounds in a resting field would look like noise.
  constexpr double ROUNDED = 1e-6;
  // From 1000 to 1000.0005 the difference is below 0.001, so both ends become 1000. A lower end of
  // 0 gives a threshold of 0, and the range stays as it is.
  if (numbers.depth() == CV_32F && range.upper - range.lower < ROUNDED * std::abs(range.lower))
    range.upper = range.lower;
  Q_EMIT minMaxChanged(range.lower, range.upper);
  return range;
}

cv::Mat QImagePlot::colorizeMatrix(const cv::Mat& matrix)
{
  // Bytes between 10 and 50 still span 0 to 255 here, while floating point numbers between 10 and
  // 50 would span just these.
  math::Limits<double> range(0, 255);
  if (isAutoScaling() && matrix.type() == CV_8UC1)
    Q_EMIT minMaxChanged(range.lower, range.upper);
  else
    range = findValueRange(matrix);
  return colorizeMatrix(matrix, !isAutoScaling(), range.lower, range.upper);
}

cv::Mat QImagePlot::colorizeMatrix(const cv::Mat& matrix, bool limited, double min, double max) const
{
  return getGradient()->applyTo(matrix, limited, min, max);
}

void QImagePlot::displayMatrix(const cv::Mat& matrix)
{
  QImage image(matrix.cols, matrix.rows, QImage::Format_RGB32);
  // This matrix is only a view of the memory of the image, whose rows may be padded, hence the
  // explicit step. Size and type have to match what cvtColor() creates: otherwise it would
  // allocate a matrix of its own and leave the image unfilled.
  cv::Mat pixels(image.height(), image.width(), CV_8UC4, image.bits(), static_cast<size_t>(image.bytesPerLine()));
  cv::cvtColor(matrix, pixels, cv::COLOR_BGR2BGRA);
  setContent({image, QString()});
}

// Queued even within the GUI thread, so that the caller has returned before anybody reacts to the
// signal.
void QImagePlot::requestOtherPlot() { QMetaObject::invokeMethod(this, &QImagePlot::dataChanged, Qt::QueuedConnection); }

void QImagePlot::setInfo(const std::string& text)
{
  setContent({QImage(), QString::fromStdString(text)});
  // Runs at once in the GUI thread and is queued from others. It reads the content only when it
  // runs, so a newer one may be shown instead.
  QMetaObject::invokeMethod(this, [this] { updatePlot(); });
}

bool QImagePlot::hasPicture() const { return !getContent().image.isNull(); }

void QImagePlot::setContent(const Content& content)
{
  const QWriteLocker locker(mContent.getLock());
  mContent.member() = content;
}

QImagePlot::Content QImagePlot::getContent() const
{
  // The copy is cheap, as QImage and QString share their data until one of them is changed.
  const QReadLocker locker(mContent.getLock());
  return mContent.member();
}

void QImagePlot::updatePlot() { mDisplay->showContent(getContent()); }
}

#include "moc_QImagePlot.cpp"
