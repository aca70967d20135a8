#pragma once

#include "auxiliaries/gui/HistoryPlot0D.h"

namespace lirka::aux::gui
{
/// Keeps 500 samples.
class QCHistoryPlot0D : public HistoryPlot0D
{
public:
  explicit QCHistoryPlot0D(QWidget* parent = nullptr);
  QCHistoryPlot0D(ConstDataPtr data, const std::string& title, QWidget* parent = nullptr);

private:
  size_t getSamplingSize() const override { return 500; }
};
}
