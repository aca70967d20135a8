/*
 * Wraps one plot widget and replaces it on each call of plot() with the default one for the data.
 * The last data and title are kept, so that a plot which reports changed data can be made anew
 * from them. Appending goes to the inner plot if it takes several.
 */
#include "processing/auxiliaries/gui/DataPlotter.h"

#include "auxiliaries/gui/PlotManager.h"

#include <QVBoxLayout>

namespace lirka::proc::aux::gui
{
using lirka::aux::gui::MultiPlotInterface;

DataPlotter::DataPlotter(QWidget* parent) : MultiPlotInterface(parent), mLayout(new QVBoxLayout(this))
{
  mLayout->setContentsMargins(0, 0, 0, 0);
}

void DataPlotter::plot(lirka::aux::ConstDataPtr data, const std::string& title)
{
  mData = data;
  mTitle = title;
  const auto declaration =
    lirka::aux::Singleton<lirka::aux::gui::PlotManager>::getInstance()->getDefaultDeclarationFor(data);
  // The member is null while the old plot is destroyed and the new one is made, so it never points
  // to a deleted widget.
  delete std::exchange(mPlotter, nullptr);
  mPlotter = declaration->createPlot();
  mLayout->addWidget(mPlotter);
  connect(mPlotter, &PlotInterface::dataChanged, this, [this] { plot(mData, mTitle); });
  mPlotter->plot(data, title);
}

bool DataPlotter::canAppend(lirka::aux::ConstDataPtr data) const
{
  // Casting null gives null, so this is false before the first plot, whereas doAppend() then
  // starts one.
  const auto* const multiPlot = dynamic_cast<const MultiPlotInterface*>(mPlotter);
  return multiPlot && multiPlot->canAppend(data);
}

void DataPlotter::doAppend(lirka::aux::ConstDataPtr data, const std::string& title)
{
  if (!mPlotter)
    return plot(data, title);
  auto* const multi_plotter = dynamic_cast<MultiPlotInterface*>(mPlotter);
  LIRKA_ASSERT(multi_plotter);
  multi_plotter->append(data, title);
}
}
