/*
 * Registers a viewport that takes all its behavior from the base class and only chooses 32-bit
 * floats for black frames.
 */
#include "dynamics/steps/ViewportSlice.h"

#include "processing/ElementDeclarationTemplate.h"

namespace lirka::dyn::steps
{
ViewportSlice::ViewportSlice() : Viewport(CV_32F) {}

namespace
{
[[maybe_unused]] const bool declared = proc::declareElement<ViewportSlice>(
  {"lirka.dynamics.ViewportSlice", "Image Processing", ":/steps/viewport_camera.svg",
   "Crops an array to a viewport given as an activation input."});
}
}
