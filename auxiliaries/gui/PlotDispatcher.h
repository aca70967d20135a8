#pragma once

#include "auxiliaries/gui/MultiPlotInterface.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::aux::gui
{
/// Chooses a plot that suits the data, shows it as its only widget and leaves everything else to it, settings too.
class PlotDispatcher : public MultiPlotInterface
{
public:
  explicit PlotDispatcher(QWidget* parent);

  bool canAppend(ConstDataPtr data) const override;
  bool canDetach(ConstDataPtr data) const override;
  void lookAgain() override;
  bool appendWhenPossible(ConstDataPtr data, const std::string& title) override;
  void readConfiguration(const ConfigurationNode& node) override;
  void writeConfiguration(ConfigurationNode& node) const override;

protected:
  /// Deletes the former widget. Nothing is shown for null.
  void exchangeWidget(QWidget* widget);
  /// Null while there is none, or a text.
  PlotInterface* getPlot() const;
  /// Null while the plot shows a single data object only.
  MultiPlotInterface* getMultiPlot() const;

private:
  void doAppend(ConstDataPtr data, const std::string& title) override;
  void doDetach(ConstDataPtr data) override;

  QWidget* mpCurrentPlotWidget = nullptr;
  ConfigurationNode mWaitingSettings; // while a text stands in for the plot
};
}
