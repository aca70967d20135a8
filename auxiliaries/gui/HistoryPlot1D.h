#pragma once

#include "auxiliaries/MatData.h"
#include "auxiliaries/gui/PlotInterface.h"

namespace lirka::aux::gui
{
class ImagePlot;

/// Shows how a vector developed while the plot was seen: a row for each entry, and a column for each tenth of a second,
/// the newest at the right.
class HistoryPlot1D : public PlotInterface
{
public:
  explicit HistoryPlot1D(QWidget* parent = nullptr);
  HistoryPlot1D(ConstDataPtr data, const std::string& title, QWidget* parent = nullptr);

  void plot(ConstDataPtr data, const std::string& title) override;

protected:
  void timerEvent(QTimerEvent* event) override;

private:
  bool advanceHistory();
  void resetHistory(const cv::Mat& newest);
  void append(const cv::Mat& newest);
  void setHistory(const cv::Mat& history);

  const MatDataPtr mHistory;
  ConstMatDataPtr mData;
  ImagePlot* const mImagePlot;
  int mTimerId = 0;
};
}
