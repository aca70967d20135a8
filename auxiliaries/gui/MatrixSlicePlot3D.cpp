/*
 * Cuts a three-dimensional matrix into slices and paints them as a grid in one picture. plot()
 * stops the worker thread, exchanges the matrix and starts the thread again. There doConversion()
 * copies the matrix under its lock, arranges a Grid and colours the copy without holding the lock.
 * Clicks and keys arrange a Grid of their own from the live matrix, to lead from a pixel back to
 * an element or to learn the number of slices.
 */
#include "auxiliaries/gui/MatrixSlicePlot3D.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/gui/Glimpse.h"
#include "auxiliaries/gui/addOption.h"
#include "auxiliaries/gui/toMatData.h"
#include "auxiliaries/math/matrixTypes.h"
#include "auxiliaries/math/tools.h"

#include <QMouseEvent>
#include <QToolTip>

namespace lirka::aux::gui
{
namespace
{
// The caller must hold the lock of the data.
bool isShowable(const MatData& data)
{
  return data.getDimensionality() == 3 && data.getData().channels() == 1 && data.getData().depth() <= CV_64F;
}

/// The same elements in two dimensions, the first two of three together.
cv::Mat asPlane(const cv::Mat& matrix) { return matrix.reshape(1, matrix.size[0] * matrix.size[1]); }

// The steps count elements, not bytes, so the colours must lie in memory without gaps. The slice
// comes by value and yet fills the picture, because copies of a cv::Mat share their pixels.
void copySlice(const cv::Vec3b* first, int rowStep, int columnStep, cv::Mat3b slice)
{
  for (int row = 0; row < slice.rows; ++row)
    for (int column = 0; column < slice.cols; ++column)
      slice(row, column) = first[row * rowStep + column * columnStep];
}
}

/// Where the slices lie in the picture.
struct MatrixSlicePlot3D::Grid
{
  /// Takes a number of columns that fits when the desired one does not.
  Grid(const cv::Mat& matrix, unsigned int dimension, unsigned int desiredColumns)
    : slicedDimension(std::min(dimension, 2u)),
      rowDimension(slicedDimension == 0 ? 1 : 0),
      columnDimension(slicedDimension == 2 ? 1 : 2),
      slices(matrix.size[slicedDimension]),
      slice(matrix.size[columnDimension], matrix.size[rowDimension]),
      columns(static_cast<int>(desiredColumns)),
      rows(0)
  {
    // Zero and numbers above that of the slices lead to a nearly square grid: 10 slices get 4
    // columns, as the root 3.16 is rounded up, and (10 + 3) / 4 = 3 rows, the last one partly
    // vacant.
    if (desiredColumns == 0 || desiredColumns > static_cast<unsigned int>(slices))
      columns = static_cast<int>(std::ceil(std::sqrt(slices)));
    rows = (slices + columns - 1) / columns;
  }

  // Each cell is one pixel wider and higher than its slice, for the white line, which the last
  // column and row do without. Slices of 5 x 4 pixels in 4 columns and 3 rows need 23 x 14 pixels,
  // and slice 5 begins at (6, 5).
  cv::Size getSize() const { return {(slice.width + 1) * columns - 1, (slice.height + 1) * rows - 1}; }
  cv::Rect getPlaceOf(int index) const
  {
    return {cv::Point(index % columns * (slice.width + 1), index / columns * (slice.height + 1)), slice};
  }

  // The order of these members matters: the constructor computes the later ones from the earlier.
  // The two dimensions that are not cut keep their order, the lower one running down the rows.
  int slicedDimension;
  int rowDimension;
  int columnDimension;
  int slices;
  cv::Size slice;
  int columns;
  int rows;
};

MatrixSlicePlot3D::MatrixSlicePlot3D(QWidget* parent)
  : QImagePlot(parent),
    mSlicedDimension(new UIntParameter(this, "sliced dimension", 2, 0)),
    mDesiredColumns(new UIntParameter(this, "desired columns", 0, 0))
{
  setFocusPolicy(Qt::StrongFocus);
  setToolTip("Use + and - to alter number of columns.");
  setLegendAvailable(true);
}

MatrixSlicePlot3D::MatrixSlicePlot3D(ConstDataPtr data, const std::string& title, QWidget* parent)
  : MatrixSlicePlot3D(parent)
{
  MatrixSlicePlot3D::plot(data, title);
}

MatrixSlicePlot3D::~MatrixSlicePlot3D()
{
  // The thread works with the members, so it must have ended before they are destroyed.
  stop();
  wait();
}

void MatrixSlicePlot3D::plot(ConstDataPtr data, const std::string& title)
{
  const ConstMatDataPtr matrix =
    toMatData(data, "Cannot cast to lirka::aux::MatData in lirka::aux::gui::MatrixSlicePlot3D::plot.");
  const MatData& seen = Glimpse::of(*matrix);
  // Refused before the thread is stopped, so that the former picture stays as it was.
  if (const QReadLocker locker(&seen.getLock()); seen.getDimensionality() != 3)
    LIRKA_THROW(InvalidPlotData, "MatrixSlicePlot3D expects 3D matrix in lirka::aux::gui::MatrixSlicePlot3D::plot.");
  // The thread reads mData, which must not change while it runs.
  stop();
  wait();
  mData = matrix;
  QImagePlot::plot(data, title);
  setInfo("");
  start();
}

bool MatrixSlicePlot3D::copyData()
{
  const QReadLocker locker(&mData->getLock());
  const cv::Mat& matrix = mData->getData();
  if (isShowable(*mData))
  {
    matrix.copyTo(mMatrix);
    return true;
  }
  // An unsuitable type only gets a message, as the number of dimensions is still right for this
  // plot. Any other number of dimensions calls for another plot.
  if (matrix.empty())
    setInfo("Matrix is empty.");
  else if (mData->getDimensionality() == 3)
    setInfo("Cannot display matrix of type " + math::matrixTypeToString(matrix) + ".");
  else
    requestOtherPlot();
  return false;
}

bool MatrixSlicePlot3D::doConversion()
{
  if (!copyData())
    return false;
  const Grid grid = arrange(mMatrix);
  // Writes back the number in use, so that + and - start from what is seen: a wish of 0 for 10
  // slices becomes 4.
  mDesiredColumns->setValue(static_cast<unsigned int>(grid.columns));
  displayMatrix(slicesFromMat(grid));
  return true;
}

MatrixSlicePlot3D::Grid MatrixSlicePlot3D::arrange(const cv::Mat& matrix) const
{
  return {matrix, lockedValue(mSlicedDimension), lockedValue(mDesiredColumns)};
}

cv::Mat MatrixSlicePlot3D::slicesFromMat(const Grid& grid)
{
  const cv::Mat numbers = asPlane(mMatrix);
  const math::Limits<double> range = findValueRange(numbers);
  const cv::Mat3b colors = colorizeMatrix(numbers, !isAutoScaling(), range.lower, range.upper);
  // How far apart neighbours along each dimension lie in the flattened colours. For 4 x 5 x 6
  // elements the steps are 30, 6 and 1, so element (1, 2, 3) is number 30 + 12 + 3 = 45.
  const int steps[] = {mMatrix.size[1] * mMatrix.size[2], mMatrix.size[2], 1};
  // White remains between the slices and in the cells behind the last one.
  cv::Mat3b picture(grid.getSize(), cv::Vec3b::all(255));
  for (int index = 0; index < grid.slices; ++index)
    copySlice(colors[0] + index * steps[grid.slicedDimension], steps[grid.rowDimension], steps[grid.columnDimension],
              picture(grid.getPlaceOf(index)));
  return picture;
}

void MatrixSlicePlot3D::fillContextMenu(QMenu& menu)
{
  QMenu& dimensions = *menu.addMenu("sliced dimension");
  for (unsigned int dimension = 0; dimension < 3; ++dimension)
    addOption(dimensions, QString("along %1").arg(dimension), dimension == lockedValue(mSlicedDimension),
              [this, dimension](bool) { mSlicedDimension->setValue(dimension); });
}

void MatrixSlicePlot3D::keyPressEvent(QKeyEvent* event)
{
  const unsigned int columns = lockedValue(mDesiredColumns);
  // More columns than slices would make the Grid fall back to its own choice, and so would 0,
  // hence the limit of 1 below.
  if (event->key() == Qt::Key_Plus && columns < countSlices())
    choose(this, [=] { mDesiredColumns->setValue(columns + 1); });
  else if (event->key() == Qt::Key_Minus && columns > 1)
    choose(this, [=] { mDesiredColumns->setValue(columns - 1); });
  else
    QImagePlot::keyPressEvent(event);
}

unsigned int MatrixSlicePlot3D::countSlices() const
{
  // Without data the result 0 lets the + key pass on to the base class.
  if (!mData)
    return 0;
  const QReadLocker locker(&mData->getLock());
  return isShowable(*mData) ? static_cast<unsigned int>(arrange(mData->getData()).slices) : 0;
}

void MatrixSlicePlot3D::plotClicked(QMouseEvent* event, double x, double y)
{
  QToolTip::showText(event->globalPos(), describeElement(x, y), this);
}

QString MatrixSlicePlot3D::describeElement(double x, double y) const
{
  const QReadLocker locker(&mData->getLock());
  const cv::Mat& matrix = mData->getData();
  // The matrix may have changed since the picture was painted, so it is checked again.
  if (!isShowable(*mData))
    return QString();
  const Grid grid = arrange(matrix);
  // The position comes as fractions of the width and height of the picture. A fraction of 1 lies
  // just outside, which the next check catches.
  const int column = cvFloor(grid.getSize().width * x), row = cvFloor(grid.getSize().height * y);
  if (!cv::Rect(cv::Point(), grid.getSize()).contains({column, row}))
    return QString();
  const int cellWidth = grid.slice.width + 1, cellHeight = grid.slice.height + 1;
  int index[3];
  // With slices of 5 x 4 pixels in 4 columns, pixel (8, 7) lies in cell column 8 / 6 = 1 and cell
  // row 7 / 5 = 1, thus in slice 1 * 4 + 1 = 5, at row 7 % 5 = 2 and column 8 % 6 = 2. Pixel
  // column 5 gives 5 % 6 = 5, which is no column of a slice but the white line.
  index[grid.slicedDimension] = row / cellHeight * grid.columns + column / cellWidth;
  index[grid.rowDimension] = row % cellHeight;
  index[grid.columnDimension] = column % cellWidth;
  for (int dimension = 0; dimension < 3; ++dimension)
    if (index[dimension] >= matrix.size[dimension])
      return QString(); // between the slices or behind the last one
  const double value = math::getMatrixEntry(asPlane(matrix), index[0] * matrix.size[1] + index[1], index[2]);
  return QString("index = (%1, %2, %3)<br />value = %4").arg(index[0]).arg(index[1]).arg(index[2]).arg(value);
}
}

#include "moc_MatrixSlicePlot3D.cpp"
