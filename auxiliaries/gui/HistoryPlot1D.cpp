#include "auxiliaries/gui/HistoryPlot1D.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/annotation/Dimensions.h"
#include "auxiliaries/gui/ImagePlot.h"
#include "auxiliaries/gui/toMatData.h"

namespace lirka::aux::gui
{
namespace
{
constexpr int LENGTH = 150;

/// Empty when the data is no vector.
cv::Mat copyAsColumn(const MatData& data)
{
  const cv::Mat& vector = data.getData();
  if (data.getDimensionality() != 1)
    return cv::Mat();
  return vector.rows == 1 ? cv::Mat(vector.t()) : vector.clone();
}
}

HistoryPlot1D::HistoryPlot1D(QWidget* parent)
  : PlotInterface(parent),
    mHistory(boost::make_shared<MatData>()),
    mImagePlot(new ImagePlot)
{
  const auto dimensions = boost::make_shared<annotation::Dimensions>(2);
  dimensions->setLabel(1, "time");
  mHistory->setAnnotation(dimensions);
  setUsual("keep aspect ratio", false); // Short vectors would be thin lines.
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(mImagePlot);
}

HistoryPlot1D::HistoryPlot1D(ConstDataPtr data, const std::string& title, QWidget* parent) : HistoryPlot1D(parent)
{
  HistoryPlot1D::plot(data, title);
}

/// Also for files that say nothing of it.
void HistoryPlot1D::setUsual(const char* setting, bool value)
{
  const auto parameter = mImagePlot->getParameterAs<BoolParameter>(setting);
  parameter->setDefault(value);
  parameter->setValue(value);
}

void HistoryPlot1D::plot(ConstDataPtr data, const std::string& title)
{
  LatestValue<cv::Mat> vector(toMatData(data, "Cannot plot data that is not a matrix."), copyAsColumn);
  const cv::Mat first = vector.get();
  if (first.empty())
    LIRKA_THROW(InvalidPlotData, "Cannot plot data with this dimension.");
  mVector = std::move(vector);
  resetHistory(first);
  setUsual("smooth scaling", first.rows > LENGTH); // Few entries stay apart, and of many none is left out.
  mImagePlot->plot(mHistory, title + " (history)");
  if (mTimerId == 0)
    mTimerId = startTimer(100, Qt::CoarseTimer);
}

void HistoryPlot1D::readConfiguration(const ConfigurationNode& node) { mImagePlot->readConfiguration(node); }
void HistoryPlot1D::writeConfiguration(ConfigurationNode& node) const { mImagePlot->writeConfiguration(node); }

void HistoryPlot1D::timerEvent(QTimerEvent*)
{
  if (!isVisible())
    return;
  const cv::Mat newest = mVector->get();
  if (newest.empty())
    return dataChanged(); // The last thing to do: whoever hears it may delete this plot.
  if (hasNews(newest))
    advanceHistory(newest);
}

/// What users pause to look at must not move out of the picture. They may still change the vector by hand.
bool HistoryPlot1D::hasNews(const cv::Mat& newest)
{
  const double time = globalClock()->getTime().value();
  if (std::exchange(mLastTime, time) != time)
    return true;
  const cv::Mat& former = mHistory->getData();
  return former.rows != newest.rows || former.type() != newest.type()
         || cv::norm(former.col(LENGTH - 1), newest, cv::NORM_INF) != 0;
}

void HistoryPlot1D::advanceHistory(const cv::Mat& newest)
{
  const cv::Mat& former = mHistory->getData(); // which only this thread changes
  if (former.rows != newest.rows || former.type() != newest.type())
    resetHistory(newest);
  else
    append(newest);
}

/// Nobody has seen what was before. Zeros would look like the activity of a resting field, and stretch the colours.
void HistoryPlot1D::resetHistory(const cv::Mat& newest)
{
  const double unknown = newest.depth() < CV_32F ? 0 : std::numeric_limits<double>::quiet_NaN();
  cv::Mat history(newest.rows, LENGTH, newest.type(), cv::Scalar::all(unknown));
  newest.copyTo(history.col(LENGTH - 1));
  setHistory(history);
}

void HistoryPlot1D::append(const cv::Mat& newest)
{
  cv::Mat history;
  cv::hconcat(mHistory->getData().colRange(1, LENGTH), newest, history);
  setHistory(history);
}

void HistoryPlot1D::setHistory(const cv::Mat& history)
{
  const QWriteLocker locker(&mHistory->getLock());
  mHistory->setData(history);
}
}
