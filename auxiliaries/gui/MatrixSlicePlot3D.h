#pragma once

#include "auxiliaries/MatData.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/gui/QImagePlot.h"

namespace lirka::aux::gui
{
/// Shows a matrix of three dimensions as slices beside and below each other, with white lines between them. The menu
/// chooses the dimension that is cut, + and - change the number of columns, and a click tells the value under the
/// mouse.
class MatrixSlicePlot3D : public QImagePlot
{
  Q_OBJECT

public:
  explicit MatrixSlicePlot3D(QWidget* parent = nullptr);
  MatrixSlicePlot3D(ConstDataPtr data, const std::string& title, QWidget* parent = nullptr);
  ~MatrixSlicePlot3D() override;

  void plot(ConstDataPtr data, const std::string& title) override;

protected:
  void keyPressEvent(QKeyEvent* event) override;

private:
  struct Grid;

  bool doConversion() override;
  void fillContextMenu(QMenu& menu) override;
  void plotClicked(QMouseEvent* event, double x, double y) override;

  bool copyData();
  Grid arrange(const cv::Mat& matrix) const;
  cv::Mat slicesFromMat(const Grid& grid);
  unsigned int countSlices() const;
  QString describeElement(double x, double y) const;

  ConstMatDataPtr mData;
  cv::Mat mMatrix; // the thread's own copy, which keeps its memory
  const boost::intrusive_ptr<UIntParameter> mSlicedDimension;
  const boost::intrusive_ptr<UIntParameter> mDesiredColumns;
};
}
