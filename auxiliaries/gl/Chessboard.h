#pragma once

#include "auxiliaries/gl/Shape.h"

namespace lirka::aux::gl
{
/// Begins at the origin of its frame with a square in its own colour; every other one is white.
class Chessboard : public Shape, public HasLength, public HasWidth, public HasHeight
{
public:
  Chessboard(const LocalCoordinateFramePtr& frame, double length, double width, double height, int numberOfRows,
             int numberOfColumns, double red, double green, double blue);

  /// Along the length.
  int numberOfRows() const { return mNumberOfRows; }
  void setNumberOfRows(int number) { mNumberOfRows = number; }
  /// Along the width.
  int numberOfColumns() const { return mNumberOfColumns; }
  void setNumberOfColumns(int number) { mNumberOfColumns = number; }

private:
  void drawSolid() const override;
  void drawSquare(int row, int column) const;

  int mNumberOfRows;
  int mNumberOfColumns;
};
}
