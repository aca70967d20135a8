#pragma once

#include "auxiliaries/MatData.h"
#include "auxiliaries/gui/LatestValue.h"
#include "auxiliaries/gui/PlotDispatcher.h"

#include <QBasicTimer>
#include <map>
#include <optional>
#include <vector>

namespace lirka::aux::gui
{
/// Chooses among plots by the number of dimensions of a matrix, and again when the plot cannot follow its data any
/// more. A button with an explanation stands in until there is one. Of several data that do not fit into one plot
/// any more it keeps one, and emits dataChanged(). The others come back once they fit again, unless the owner has made
/// plots of their own for them.
class MatrixPlotDispatcher : public PlotDispatcher
{
public:
  void plot(ConstDataPtr data, const std::string& title) override;
  void lookAgain() override;
  bool appendWhenPossible(ConstDataPtr data, const std::string& title) override;
  void readConfiguration(const ConfigurationNode& settings) override;
  void writeConfiguration(ConfigurationNode& node) const override;

protected:
  using CreatePlot = PlotInterface* (*)(ConstDataPtr data, const std::string& title);
  template<class Plot> static PlotInterface* create(ConstDataPtr data, const std::string& title)
  {
    return new Plot(data, title);
  }

  /// The plots for no, one, two and more dimensions, null where there is none. The name begins explanations, the place
  /// ends the refusal of data that is no matrix.
  MatrixPlotDispatcher(const std::string& name, const std::string& place, const std::vector<CreatePlot>& plots,
                       QWidget* parent);

private:
  QWidget* createWidget();
  bool canPlot(unsigned int dimensionality) const;
  /// Returns what is shown meanwhile.
  QWidget* waitForData(const std::string& problem);
  void timerEvent(QTimerEvent* event) override;
  QWidget* createButton(const std::string& explanation);
  void processChangedData();
  void appendLeftOut();
  /// Returns false when some data found no place.
  bool plotAgain();
  /// Whether the present plot has it.
  bool isSetting(const std::string& name) const;

  const std::string mName;
  const std::string mPlace;
  const std::vector<CreatePlot> mPlots;
  ConstMatDataPtr mData;
  std::string mTitle;
  std::optional<LatestValue<std::optional<unsigned int>>> mDimensionality;
  std::map<std::string, ConfigurationNode> mSettingsOfKinds;  // of plots that are not shown now, by their first entry
  ConfigurationNode mSettingsToCome;                          // for which files keep a place until users set up others
  ConfigurationNode mSettingsMeanwhile;                       // as they were when the former were read
  std::vector<std::pair<ConstDataPtr, std::string>> mLeftOut; // with their titles
  QBasicTimer mWaiting;                                       // for data that it can plot
};
}
