#pragma once

namespace lirka::aux::gui
{
/// A colour for plots of other libraries; those here have their colours from gradients.
struct ColorValueRGBA
{
  ColorValueRGBA() = default;
  ColorValueRGBA(double red, double green, double blue, double alpha) : red(red), green(green), blue(blue), alpha(alpha)
  {}

  double red = 0;
  double green = 0;
  double blue = 0;
  double alpha = 0;
};
}
