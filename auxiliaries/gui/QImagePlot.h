#pragma once

#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/LockableMember.h"
#include "auxiliaries/gui/ThreadedPlot.h"
#include "auxiliaries/math/LimitsParameter.h"

#include <QImage>
#include <opencv2/core/mat.hpp>
#include <optional>

class QMenu;

namespace lirka::aux
{
class ColorGradient;
}

namespace lirka::aux::gui
{
namespace detail
{
class QImagePlotLegend;
}

/// Base of the plots that show a matrix as a picture. It knows how to colour numbers, scales the picture to the window
/// and has a legend and a menu.
class QImagePlot : public ThreadedPlot
{
  Q_OBJECT

public:
  explicit QImagePlot(QWidget* parent = nullptr);

  /// Takes the fixed range that the data asks for. Derived classes call it first in their own plot().
  void plot(ConstDataPtr data, const std::string& title) override;
  void readConfiguration(const ConfigurationNode& node) override;
  void writeConfiguration(ConfigurationNode& node) const override;

  math::Limits<double> getValueLimits() const;
  bool isAutoScaling() const;
  bool isSmoothScaling() const;
  bool keepAspectRatio() const;
  /// An id of ColorGradient::StandardGradients.
  unsigned int getColorJet() const;

  /// Colours this range from now on, whatever the values are.
  void setLimits(double lower, double upper);

public Q_SLOTS:
  void setSmoothScaling(bool smooth);
  void setKeepAspectRatio(bool keepAspectRatio);
  void showLegend(bool show);

Q_SIGNALS:
  /// The range of the values last coloured, if it follows them. Comes from the converting thread.
  void minMaxChanged(double min, double max);

protected:
  void contextMenuEvent(QContextMenuEvent* event) override;
  void updatePlot() override;

  // For conversions

  /// The range that the colours span: the fixed one, or else that of the values, which is announced.
  math::Limits<double> findValueRange(const cv::Mat& values);
  /// Blue, green and red for single numbers. Bytes are coloured from 0 to 255 unless there is a fixed range.
  cv::Mat colorizeMatrix(const cv::Mat& matrix);
  /// Values outside the range are white when it is limited.
  cv::Mat colorizeMatrix(const cv::Mat& matrix, bool limited, double min, double max) const;
  /// Takes over a picture of 8-bit blue, green and red.
  void displayMatrix(const cv::Mat& matrix);
  /// Emits dataChanged() in the GUI thread, where the owner may delete this plot.
  void requestOtherPlot();

  // For any thread

  /// Shows a text in place of the picture, until there is another one.
  void setInfo(const std::string& text);
  bool hasPicture() const;

  // For the GUI thread

  void setLegendAvailable(bool available);
  void setValueScalingEnabled(bool enabled) { mIsValueScalingEnabled = enabled; }

private:
  class ImageDisplay;
  struct Content
  {
    QImage image;
    QString text; // while there is no image
  };

  virtual void fillContextMenu(QMenu& /*menu*/) {}
  /// The position is relative to the picture: 0 to 1 inside it.
  virtual void plotClicked(QMouseEvent* /*event*/, double /*x*/, double /*y*/) {}

  Content getContent() const;
  void setContent(const Content& content);
  boost::shared_ptr<ColorGradient> getGradient() const;
  void takeRangeOfData();
  void updateLegend();
  void updateMinMax(double min, double max);
  void addColorMenu(QMenu& menu);
  void addScalingMenu(QMenu& menu);
  void saveImage();

  // Late updates of the window then show the newest, and nothing of data that was plotted before.
  LockableMember<Content> mContent;
  bool mIsLegendAvailable = false;
  bool mIsValueScalingEnabled = true;
  std::optional<math::Limits<double>> mRangeOfData; // that it asks for
  const boost::intrusive_ptr<BoolParameter> mIsSmoothScaling;
  const boost::intrusive_ptr<BoolParameter> mKeepAspectRatio;
  const boost::intrusive_ptr<BoolParameter> mIsAutoScaling;
  const boost::intrusive_ptr<BoolParameter> mShowLegend;
  const boost::intrusive_ptr<math::LimitsParameter<double>> mValueLimits;
  const boost::intrusive_ptr<EnumParameter> mColorJet;
  ImageDisplay* const mDisplay;
  detail::QImagePlotLegend* const mLegend;
};
}
