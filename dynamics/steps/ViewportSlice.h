#pragma once

#include "dynamics/steps/Viewport.h"

namespace lirka::dyn::steps
{
/// Shows a window of a plane of numbers.
class ViewportSlice : public Viewport
{
public:
  ViewportSlice();
};
}
