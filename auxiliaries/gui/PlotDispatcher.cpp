#include "auxiliaries/gui/PlotDispatcher.h"

namespace lirka::aux::gui
{
PlotDispatcher::PlotDispatcher(QWidget* parent) : MultiPlotInterface(parent)
{
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
}

void PlotDispatcher::exchangeWidget(QWidget* widget)
{
  delete mpCurrentPlotWidget;
  mpCurrentPlotWidget = widget;
  if (!widget)
    return;
  layout()->addWidget(widget);
  widget->show(); // at once, so that nothing flickers
}

PlotInterface* PlotDispatcher::getPlot() const { return dynamic_cast<PlotInterface*>(mpCurrentPlotWidget); }
MultiPlotInterface* PlotDispatcher::getMultiPlot() const
{
  return dynamic_cast<MultiPlotInterface*>(mpCurrentPlotWidget);
}

bool PlotDispatcher::canAppend(ConstDataPtr data) const { return getMultiPlot() && getMultiPlot()->canAppend(data); }
bool PlotDispatcher::canDetach(ConstDataPtr data) const { return getMultiPlot() && getMultiPlot()->canDetach(data); }

void PlotDispatcher::lookAgain()
{
  if (getPlot())
    getPlot()->lookAgain();
}

bool PlotDispatcher::appendWhenPossible(ConstDataPtr data, const std::string& title)
{
  return MultiPlotInterface::appendWhenPossible(data, title)
         || (getMultiPlot() && getMultiPlot()->appendWhenPossible(data, title));
}

void PlotDispatcher::doAppend(ConstDataPtr data, const std::string& title)
{
  if (getMultiPlot())
    getMultiPlot()->append(data, title);
}

void PlotDispatcher::doDetach(ConstDataPtr data)
{
  if (getMultiPlot())
    getMultiPlot()->detach(data);
}

void PlotDispatcher::readConfiguration(const ConfigurationNode& node)
{
  if (getPlot())
    getPlot()->readConfiguration(node);
  else if (mpCurrentPlotWidget)
    mWaitingSettings = node;
}

void PlotDispatcher::writeConfiguration(ConfigurationNode& node) const
{
  if (getPlot())
    getPlot()->writeConfiguration(node);
  else if (mpCurrentPlotWidget)
    node = mWaitingSettings;
}
}
