#pragma once

#include "auxiliaries/gui/LatestValue.h"
#include "auxiliaries/gui/PlotInterface.h"

#include <opencv2/core/mat.hpp>
#include <optional>

namespace lirka::aux::gui
{
class ImagePlot;

/// Shows how a vector developed while the plot was seen: a row for each entry, and a column for each tenth of a second,
/// the newest at the right. It rests while the simulation does.
class HistoryPlot1D : public PlotInterface
{
public:
  explicit HistoryPlot1D(QWidget* parent = nullptr);
  HistoryPlot1D(ConstDataPtr data, const std::string& title, QWidget* parent = nullptr);

  void plot(ConstDataPtr data, const std::string& title) override;
  /// Its settings are those of the picture.
  void readConfiguration(const ConfigurationNode& node) override;
  void writeConfiguration(ConfigurationNode& node) const override;

protected:
  void timerEvent(QTimerEvent* event) override;

private:
  void setUsual(const char* setting, bool value);
  bool hasNews(const cv::Mat& newest);
  void advanceHistory(const cv::Mat& newest);
  void resetHistory(const cv::Mat& newest);
  void append(const cv::Mat& newest);
  void setHistory(const cv::Mat& history);

  const MatDataPtr mHistory;
  std::optional<LatestValue<cv::Mat>> mVector; // empty when the data is no vector any more
  ImagePlot* const mImagePlot;
  int mTimerId = 0;
  double mLastTime = 0; // in seconds, of the clock
};
}
