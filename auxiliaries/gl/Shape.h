#pragma once

#include "auxiliaries/gl/ObjectVisualization.h"

namespace lirka::aux::gl
{
/// Base of the simple solids, which have one colour.
class Shape : public ObjectVisualization
{
public:
  using ObjectVisualization::ObjectVisualization;

  void draw() override;

private:
  /// Draws the shape in its own frame and in the current colour.
  virtual void drawSolid() const = 0;
};

// What shapes measure, in metres. These sizes are no parameters: files do not hold them.

class HasLength
{
public:
  explicit HasLength(double length) : mLength(length) {}
  double length() const { return mLength; }
  void setLength(double length) { mLength = length; }

private:
  double mLength;
};

class HasWidth
{
public:
  explicit HasWidth(double width) : mWidth(width) {}
  double width() const { return mWidth; }
  void setWidth(double width) { mWidth = width; }

private:
  double mWidth;
};

class HasHeight
{
public:
  explicit HasHeight(double height) : mHeight(height) {}
  double height() const { return mHeight; }
  void setHeight(double height) { mHeight = height; }

private:
  double mHeight;
};

class HasRadius
{
public:
  explicit HasRadius(double radius) : mRadius(radius) {}
  double radius() const { return mRadius; }
  void setRadius(double radius) { mRadius = radius; }

private:
  double mRadius;
};

class HasThickness
{
public:
  explicit HasThickness(double thickness) : mThickness(thickness) {}
  double thickness() const { return mThickness; }
  void setThickness(double thickness) { mThickness = thickness; }

private:
  double mThickness;
};
}
