#pragma once

#include "auxiliaries/gui/LatestValue.h"
#include "auxiliaries/gui/MultiPlotInterface.h"
#include "auxiliaries/math/LimitsParameter.h"

#include <QBasicTimer>
#include <QSharedPointer>
#include <opencv2/core/mat.hpp>
#include <optional>
#include <vector>

class QCPAxisTickerFixed;
class QCPGraph;
class QCustomPlot;

namespace lirka::aux::annotation
{
class Dimensions;
}

namespace lirka::aux::gui
{
/// Draws vectors as lines, over their index or the sampling positions that the data tells.
class QCLinePlot : public MultiPlotInterface
{
public:
  explicit QCLinePlot(QWidget* parent = nullptr);
  QCLinePlot(ConstDataPtr data, const std::string& title, QWidget* parent = nullptr);

  /// Adds a line: the earlier ones stay.
  void plot(ConstDataPtr data, const std::string& title) override { append(data, title); }
  bool canAppend(ConstDataPtr data) const override;
  /// The last line always stays.
  bool canDetach(ConstDataPtr data) const override;

  /// Draws single values as well, and names the x axis after the first dimension of the data.
  void setAccepts0DData(bool accepts) { mAccepts0DData = accepts; }
  void setAutomaticYAxisScaling();
  void setFixedYAxisScaling(double lower, double upper);

protected:
  void doAppend(ConstDataPtr data, const std::string& title) override;
  void doDetach(ConstDataPtr data) override;
  void timerEvent(QTimerEvent* event) override;
  QCustomPlot* getPlot() const { return mpCustomPlot; }

private:
  /// The values of matrices with more dimensions are left out.
  struct Vector
  {
    unsigned int dimensionality;
    cv::Mat1d values;
    boost::shared_ptr<const annotation::Dimensions> dimensions;
  };
  struct Line
  {
    ConstDataPtr data;
    QCPGraph* graph;
    std::optional<LatestValue<Vector>> vector; // none for data that is no matrix
  };
  using Lines = std::vector<Line>;

  static Vector readVector(const MatData& data);
  Lines::const_iterator find(const ConstDataPtr& data) const;
  void addLine(const ConstDataPtr& data);
  /// False when one of the lines shows something that is no line any more.
  bool draw();
  bool updateLine(Line& line);
  void drawLine(QCPGraph& graph, const cv::Mat1d& values, const annotation::Dimensions& dimensions);
  void updateAxes();
  bool isGridVisible() const { return mMajorGrid->getValue() || mMinorGrid->getValue(); }
  void showContextMenu(const QPoint& position);
  void showGrid(bool show);
  void switchFixedYAxisScaling();

  const boost::intrusive_ptr<BoolParameter> mAutoscaling{new BoolParameter(this, "autoscaling", true)};
  const boost::intrusive_ptr<BoolParameter> mMajorGrid{new BoolParameter(this, "major grid visible", false)};
  const boost::intrusive_ptr<BoolParameter> mMinorGrid{new BoolParameter(this, "minor grid visible", false)};
  const boost::intrusive_ptr<math::LimitsParameter<double>> mYLimits;
  const boost::intrusive_ptr<BoolParameter> mDiscrete{new BoolParameter(this, "discrete plot", false)};
  const boost::intrusive_ptr<BoolParameter> mShowLegend{new BoolParameter(this, "show legend", false)};
  QCustomPlot* const mpCustomPlot;
  const QSharedPointer<QCPAxisTickerFixed> mXTicks; // at whole numbers, unless the data tells its positions
  Lines mLines;
  math::Limits<double> mDrawnValues{0, 1};
  bool mAccepts0DData = false;
  QBasicTimer mTimer;
};
}
