#include "auxiliaries/gui/HistoryPlot1D.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/annotation/Dimensions.h"
#include "auxiliaries/gui/BriefReadLocker.h"
#include "auxiliaries/gui/ImagePlot.h"
#include "auxiliaries/gui/toMatData.h"

namespace lirka::aux::gui
{
namespace
{
constexpr int LENGTH = 150;

cv::Mat copyAsColumn(const cv::Mat& vector) { return vector.rows == 1 ? cv::Mat(vector.t()) : vector.clone(); }
}

HistoryPlot1D::HistoryPlot1D(QWidget* parent)
  : PlotInterface(parent),
    mHistory(boost::make_shared<MatData>()),
    mImagePlot(new ImagePlot)
{
  const auto dimensions = boost::make_shared<annotation::Dimensions>(2);
  dimensions->setLabel(1, "time");
  mHistory->setAnnotation(dimensions);
  mImagePlot->setKeepAspectRatio(false); // Short vectors would be thin lines.
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(mImagePlot);
}

HistoryPlot1D::HistoryPlot1D(ConstDataPtr data, const std::string& title, QWidget* parent) : HistoryPlot1D(parent)
{
  HistoryPlot1D::plot(data, title);
}

void HistoryPlot1D::plot(ConstDataPtr data, const std::string& title)
{
  const ConstMatDataPtr matrix = toMatData(data, "Cannot plot data that is not a matrix.");
  cv::Mat first;
  {
    const QReadLocker locker(&matrix->getLock());
    if (matrix->getDimensionality() != 1)
      LIRKA_THROW(InvalidPlotData, "Cannot plot data with this dimension.");
    first = copyAsColumn(matrix->getData());
  }
  mData = matrix;
  resetHistory(first);
  mImagePlot->setSmoothScaling(first.rows > LENGTH); // Few entries stay apart, and of many none is left out.
  mImagePlot->plot(mHistory, title + " (history)");
  if (mTimerId == 0)
    mTimerId = startTimer(100, Qt::CoarseTimer);
}

void HistoryPlot1D::timerEvent(QTimerEvent*)
{
  if (isVisible() && !advanceHistory())
    Q_EMIT dataChanged(); // The last thing to do: whoever hears it may delete this plot.
}

/// Returns false when the data is no vector any more.
bool HistoryPlot1D::advanceHistory()
{
  cv::Mat newest;
  {
    const BriefReadLocker locker(mData->getLock());
    if (!locker)
      return true;
    if (mData->getDimensionality() != 1)
      return false;
    newest = copyAsColumn(mData->getData());
  }
  const cv::Mat& former = mHistory->getData(); // which only this thread changes
  if (former.rows != newest.rows || former.type() != newest.type())
    resetHistory(newest);
  else
    append(newest);
  return true;
}

void HistoryPlot1D::resetHistory(const cv::Mat& newest)
{
  cv::Mat history = cv::Mat::zeros(newest.rows, LENGTH, newest.type());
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
