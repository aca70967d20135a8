#include "auxiliaries/gui/QCHistoryPlot0D.h"

#include "auxiliaries/gui/QCLinePlot.h"

namespace lirka::aux::gui
{
namespace
{
QCLinePlot* createLinePlot()
{
  auto* const plot = new QCLinePlot;
  plot->setAccepts0DData(true);
  return plot;
}
}

QCHistoryPlot0D::QCHistoryPlot0D(QWidget* parent) : HistoryPlot0D(createLinePlot(), parent) {}

QCHistoryPlot0D::QCHistoryPlot0D(ConstDataPtr data, const std::string& title, QWidget* parent) : QCHistoryPlot0D(parent)
{
  plot(data, title);
}
}
