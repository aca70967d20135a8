/*
 * Shows matrices as pictures, coloured by a gradient or by the colour space they are annotated
 * with. plot() ends the running conversion before it exchanges the data, and then starts a new
 * one. doConversion() copies the matrix under its read lock and computes the colours from the
 * copy, so that the lock is not held meanwhile. Each copy also notes which legend and scaling fit
 * the data, and updatePlot() hands that to the widget.
 */
#include "auxiliaries/gui/ImagePlot.h"

#include "auxiliaries/ColorGradient.h"
#include "auxiliaries/annotation/ColorSpace.h"
#include "auxiliaries/gui/Glimpse.h"
#include "auxiliaries/gui/PlotDeclarationTemplate.h"
#include "auxiliaries/gui/toMatData.h"
#include "auxiliaries/math/matrixTypes.h"
#include "auxiliaries/math/tools.h"

#include <QMouseEvent>
#include <QToolTip>
#include <opencv2/imgproc.hpp>

namespace lirka::aux::gui
{
namespace
{
using annotation::ColorSpace;

bool isDisplayable(const cv::Mat& matrix)
{
  // CV_64F is the highest of the classic depths, so one channel may hold any integer type, float
  // or double, but not CV_16F.
  const bool hasKnownType =
    (matrix.channels() == 1 && matrix.depth() <= CV_64F) || matrix.type() == CV_8UC3 || matrix.type() == CV_32FC3;
  return hasKnownType && matrix.dims <= 2 && !matrix.empty();
}

boost::shared_ptr<ColorSpace> findColorSpace(const Data& data)
{
  return data.hasAnnotation<ColorSpace>() ? data.getAnnotation<ColorSpace>() : nullptr;
}

/// Floats hold a hue in degrees, or half of them where they have been converted from bytes. Numbers tell what it is.
bool hasAmbiguousHue(const MatData& data)
{
  const auto colors = findColorSpace(data);
  return colors && colors->getChannelCode() == "H" && data.getData().depth() >= CV_32F;
}

/// Uses the whole range from black to white. A picture of one brightness keeps it.
cv::Mat stretch(const cv::Mat& matrix, const math::Limits<double>& range)
{
  // Equal limits leave no range to stretch. The values are then rounded and saturated instead:
  // 100.4 becomes 100, and 300 becomes 255.
  if (range.lower != range.upper)
    return ColorGradient::toBytes(matrix, range.lower, range.upper);
  cv::Mat bytes;
  matrix.convertTo(bytes, CV_8U);
  return bytes;
}

/// Bytes hold half the angle, so that it fits; all others the angle in degrees.
cv::Mat fromHue(const cv::Mat& hue)
{
  cv::Mat degrees, picture;
  // A byte of 60 stands for 120 degrees, which at full saturation and value gives pure green, (0,
  // 255, 0) in BGR.
  hue.convertTo(degrees, CV_32F, hue.depth() == CV_8U ? 2 : 1);
  const cv::Mat full = cv::Mat::ones(hue.size(), CV_32F);
  cv::merge(std::vector<cv::Mat>{degrees, full, full}, picture);
  cv::cvtColor(picture, picture, cv::COLOR_HSV2BGR);
  picture.convertTo(picture, CV_8U, 255);
  return picture;
}

cv::Mat fromBrightness(const cv::Mat& brightness, ColorSpace::ChannelType channel)
{
  const cv::Mat none = cv::Mat::zeros(brightness.size(), CV_8U);
  // The three planes share one black matrix. Assigning to one replaces only its header, so the
  // others stay black.
  std::vector<cv::Mat> planes{none, none, none};
  switch (channel)
  {
  // OpenCV orders the channels blue, green, red, hence red is plane 2. Other channel types fill
  // all three alike and appear grey.
  case ColorSpace::Red: planes[2] = brightness; break;
  case ColorSpace::Green: planes[1] = brightness; break;
  case ColorSpace::Blue: planes[0] = brightness; break;
  default: planes.assign(3, brightness);
  }
  cv::Mat picture;
  cv::merge(planes, picture);
  return picture;
}
}

ImagePlot::ImagePlot(QWidget* parent) : QImagePlot(parent) { setValueScalingEnabled(false); }

ImagePlot::ImagePlot(ConstDataPtr data, const std::string& title, QWidget* parent) : ImagePlot(parent)
{
  ImagePlot::plot(data, title);
}

ImagePlot::~ImagePlot()
{
  // A conversion that still runs would use members of this class, which are gone when the
  // destructor of the base class begins.
  stop();
  wait();
}

void ImagePlot::plot(ConstDataPtr data, const std::string& title)
{
  // Comes before stop(): should it throw, the present picture goes on.
  const ConstMatDataPtr matrix =
    toMatData(data, "Cannot cast to lirka::aux::MatData in lirka::aux::gui::ImagePlot::plot.");
  stop();
  wait();
  mData = matrix;
  QImagePlot::plot(data, title);
  bool isEmpty = false;
  {
    // Locks the copy when a glimpse lives, so opening the plot need not wait for a slow step.
    const MatData& seen = Glimpse::of(*mData);
    const QReadLocker locker(&seen.getLock());
    noteKind(seen);
    isEmpty = seen.isEmpty();
    mDimensionality = seen.getDimensionality();
  }
  setInfo(isEmpty ? "no image loaded" : "");
  start(); // Also for empty data: a camera, for one, may begin later.
}

/// Pictures may announce their colours as late as with their first image.
void ImagePlot::noteKind(const MatData& data)
{
  // Without a colour space, colorChannel() sends these hues through the gradient, and the legend
  // tells their numbers.
  mColorSpace = hasAmbiguousHue(data) ? nullptr : findColorSpace(data);
  mHasLegend = !mColorSpace && data.getData().channels() == 1;
  mHasValueScaling = !mColorSpace || data.getCvType() == CV_32FC1;
}

bool ImagePlot::copyData()
{
  const QReadLocker locker(&mData->getLock());
  const cv::Mat& matrix = mData->getData();
  noteKind(*mData);
  if (!isDisplayable(matrix))
  {
    explainMissing(matrix);
    return false;
  }
  if (mData->getDimensionality() < mDimensionality) // It can be shown, but lines and single values have better plots.
    requestOtherPlot();
  matrix.copyTo(mMatrix);
  return true;
}

void ImagePlot::explainMissing(const cv::Mat& matrix)
{
  if (matrix.empty() && !hasPicture())
    return; // The text says already that there was none yet.
  if (matrix.empty())
    return setInfo("Matrix is empty.");
  // What is neither empty nor of more than two dimensions was refused by isDisplayable() for its
  // type.
  if (matrix.dims <= 2)
    return setInfo("Cannot display matrix of type " + math::matrixTypeToString(matrix) + ".");
  setInfo("cannot display matrices of dimensionality > 2");
  requestOtherPlot();
}

bool ImagePlot::doConversion()
{
  if (!copyData())
    return false;
  displayMatrix(toPicture());
  return true;
}

cv::Mat ImagePlot::toPicture()
{
  if (mMatrix.channels() == 1)
    return colorChannel();
  // This can only be CV_32FC3. reshape(1) views all channels as one, so they share one range and
  // keep their proportions: with values from 0.2 to 0.8, a channel that reaches just 0.5 is not
  // stretched to full brightness.
  if (mMatrix.depth() == CV_32F)
    return stretch(mMatrix, math::Limits<double>(math::min(mMatrix.reshape(1)), math::max(mMatrix.reshape(1))));
  // Only CV_8UC3 is left here. Unless annotated as HSV, it is taken for BGR and shown unchanged.
  if (!mColorSpace || mColorSpace->getChannelCode() != "HSV")
    return mMatrix;
  cv::Mat picture;
  cv::cvtColor(mMatrix, picture, cv::COLOR_HSV2BGR);
  return picture;
}

cv::Mat ImagePlot::colorChannel()
{
  // A gradient other than the default takes precedence over the colours of the channel.
  if (!mColorSpace || getColorJet() != ColorGradient::StandardGradients::PlotDefault)
    return colorizeMatrix(mMatrix);
  const ColorSpace::ChannelType channel = mColorSpace->getChannelType(0);
  if (channel == ColorSpace::Hue)
    return fromHue(mMatrix);
  return fromBrightness(stretch(mMatrix, findValueRange(mMatrix)), channel);
}

void ImagePlot::updatePlot()
{
  QImagePlot::updatePlot();
  setLegendAvailable(mHasLegend);
  setValueScalingEnabled(mHasValueScaling);
}

void ImagePlot::plotClicked(QMouseEvent* event, double x, double y)
{
  if (event->button() == Qt::LeftButton)
    QToolTip::showText(event->globalPos(), describeElement(x, y), this);
}

QString ImagePlot::describeElement(double x, double y) const
{
  // Reads the data itself and not the copy, so the value may be newer than the picture.
  const QReadLocker locker(&mData->getLock());
  const cv::Mat& matrix = mData->getData();
  // The position is a fraction of the picture: with 640 columns, 0.5 is column 320, and 1.0 gives
  // 640, which is outside. Rounding down matters left of the picture, where truncation would turn
  // -0.4 into column 0. Matrices of more than two dimensions have -1 rows and columns, so no place
  // is inside.
  const cv::Point place(cvFloor(matrix.cols * x), cvFloor(matrix.rows * y));
  if (!cv::Rect(0, 0, matrix.cols, matrix.rows).contains(place))
    return QString();
  cv::Mat1d channels;
  // reshape(1) turns the single element into a row with one entry for each channel, so a BGR pixel
  // lists three values.
  matrix(cv::Rect(place, cv::Size(1, 1))).clone().reshape(1).convertTo(channels, CV_64F);
  QStringList values;
  for (const double value : channels)
    values << QString::number(value);
  const auto colorSpace = findColorSpace(*mData);
  const QString colors = colorSpace ? " (" + QString::fromStdString(colorSpace->getChannelCode()) + ")" : "";
  return QString("x, y = %1, %2<br />value: %3%4").arg(place.x).arg(place.y).arg(values.join(", "), colors);
}

namespace
{
// Initialising this constant registers the plot for MatData, without a call from elsewhere.
[[maybe_unused]] const bool isDeclared = declarePlot<MatData, ImagePlot>();
}
}
