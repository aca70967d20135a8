/*
 * A matrix plot that adds nothing but a constructor to its dispatcher.
 */
#pragma once

#include "auxiliaries/gui/MatrixPlotDispatcher.h"

namespace lirka::aux::gui
{
class MatrixPlot : public MatrixPlotDispatcher
{
public:
  explicit MatrixPlot(QWidget* parent = nullptr);
};
}
