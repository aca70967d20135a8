#pragma once

#include "auxiliaries/MatData.h"
#include "auxiliaries/gui/QImagePlot.h"

namespace lirka::aux::annotation
{
class ColorSpace;
}

namespace lirka::aux::gui
{
/// Shows matrices of up to two dimensions. Those with a colour space are pictures and keep their own colours; all
/// others are numbers, which a legend explains. A click tells the value under the mouse.
class ImagePlot : public QImagePlot
{
public:
  explicit ImagePlot(QWidget* parent = nullptr);
  ImagePlot(ConstDataPtr data, const std::string& title, QWidget* parent = nullptr);
  ~ImagePlot() override;

  void plot(ConstDataPtr data, const std::string& title) override;

private:
  bool doConversion() override;
  void updatePlot() override;
  void plotClicked(QMouseEvent* event, double x, double y) override;

  bool copyData();
  void noteKind(const MatData& data);
  void explainMissing(const cv::Mat& matrix);
  cv::Mat toPicture();
  cv::Mat colorChannel();
  QString describeElement(double x, double y) const;

  ConstMatDataPtr mData;
  unsigned int mDimensionality = 0; // when the data was plotted
  // The thread's own, so that steps wait for nothing but the copy. It keeps its memory from one to the next.
  cv::Mat mMatrix;
  boost::shared_ptr<annotation::ColorSpace> mColorSpace; // null for plain numbers
  std::atomic<bool> mHasLegend{true};
  std::atomic<bool> mHasValueScaling{false};
};
}
