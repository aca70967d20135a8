/*
 * Draws a board as a grid of blocks, with the rows along its length and the columns along its
 * width. Without rows or columns the loops draw nothing, and drawSquare() never divides by zero.
 */
#include "auxiliaries/gl/Chessboard.h"

#include "auxiliaries/gl/drawingFunctions.h"

#include <GL/gl.h>

namespace lirka::aux::gl
{
Chessboard::Chessboard(const LocalCoordinateFramePtr& frame, double length, double width, double height,
                       int numberOfRows, int numberOfColumns, double red, double green, double blue)
  : Shape(frame, "Chessboard", red, green, blue),
    HasLength(length),
    HasWidth(width),
    HasHeight(height),
    mNumberOfRows(numberOfRows),
    mNumberOfColumns(numberOfColumns)
{}

void Chessboard::drawSolid() const
{
  for (int row = 0; row < mNumberOfRows; ++row)
    for (int column = 0; column < mNumberOfColumns; ++column)
      drawSquare(row, column);
}

void Chessboard::drawSquare(int row, int column) const
{
  const double squareLength = length() / mNumberOfRows, squareWidth = width() / mNumberOfColumns;
  // Squares with an even sum, such as the first, take the shape's colour, their neighbours white.
  if ((row + column) % 2 == 0)
    gl::setColor(getColorR(), getColorG(), getColorB());
  else
    gl::setColor(1, 1, 1);
  // Restored below, or the shifts of the squares would add up.
  glPushMatrix();
  glTranslated((row + .5) * squareLength, (column + .5) * squareWidth, 0);
  drawBlock(squareLength, squareWidth, height(), isDrawnAsWireFrame());
  glPopMatrix();
}
}
