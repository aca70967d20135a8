#pragma once

#include "processing/gui/layout/Layout.h"

namespace lirka::proc::gui::layout
{
/// Puts all elements on a grid, each a little off, so that lines between them stay apart.
class GridLayout : public Layout
{
public:
  void arrange() override;
};
}
