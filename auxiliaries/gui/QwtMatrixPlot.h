#pragma once

#include "auxiliaries/gui/MatrixPlotDispatcher.h"

namespace lirka::aux::gui
{
/// Shows matrices as pictures only. No menu offers it.
class QwtMatrixPlot : public MatrixPlotDispatcher
{
public:
  explicit QwtMatrixPlot(QWidget* parent = nullptr);
};
}
