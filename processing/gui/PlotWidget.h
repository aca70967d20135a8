#pragma once

#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QBasicTimer>
#include <QWidget>
#include <boost/property_tree/ptree.hpp>
#include <map>

class QGridLayout;

namespace lirka::proc::gui
{
class LabeledPlot;

/// Plots of data slots of one element, in two columns. They come and go with the connections.
class PlotWidget : public QWidget
{
public:
  /// A stored window opens with its file.
  PlotWidget(const ConnectablePtr& connectable, const std::vector<PlotDataPtr>& plotData,
             const lirka::aux::ConfigurationNode& file = {});

  /// In plots.
  int getRowCount() const;
  int getColumnCount() const;
  const std::string& getWidgetLabel() const { return mLabel; }
  void setWidgetLabel(const std::string& label) { mLabel = label; }

  /// The place is that of the window that holds the widget.
  void writeConfiguration(lirka::aux::ConfigurationNode& node) const;
  /// Opens a stored window again.
  static void createAndShowFromConfiguration(const lirka::aux::ConfigurationNode& node, Connectable* item,
                                             const std::string& label);
  static std::string getStepNameFromConfiguration(const lirka::aux::ConfigurationNode& node);

private:
  using ConstDataPtr = lirka::aux::ConstDataPtr;

  void timerEvent(QTimerEvent* event) override;
  /// Returns whether the slot may show something, now or later.
  bool plotSlot(const PlotDataPtr& entry);
  void slotAdded(unsigned int role, const std::string& name);
  std::vector<PlotDataPtr> getEntriesOf(unsigned int role, const std::string& slot) const;
  void follow(const DataSlotPtr& slot, const PlotDataPtr& entry);
  void add(const ConstDataPtr& data, const QString& title, const PlotDataPtr& entry);
  void remove(const ConstDataPtr& data, const PlotDataPtr& entry);
  /// Slots, and the sources of what they collect, get other names while they are shown.
  void updateTitles();
  DataSlotPtr findSlotOf(const PlotDataPtr& entry) const;
  std::vector<ConstDataPtr> getDataOf(const PlotDataPtr& entry) const;
  /// Null when there is none.
  LabeledPlot* findPlotOf(const PlotDataPtr& entry, const ConstDataPtr& data) const;
  using Places = std::map<std::pair<PlotDataPtr, boost::weak_ptr<const lirka::aux::Data>>, int>;
  /// Returns false when the data cannot share the plot, or should not.
  bool appendTo(LabeledPlot& plot, const ConstDataPtr& data, const QString& title, const PlotDataPtr& entry) const;
  Places::const_iterator findPlaceOf(const LabeledPlot& plot) const;
  void restoreSettings(LabeledPlot& plot, const QString& title, const PlotDataPtr& entry);
  void end(LabeledPlot* plot);
  void separate(LabeledPlot* plot);
  void reunite();
  struct Opening
  {
    const LabeledPlot* plot;                // null while its line is deactivated
    lirka::aux::ConfigurationNode settings; // of one without a plot now
  };
  struct Arrangement
  {
    std::vector<Opening> plots;
    std::vector<int> places; // of all data among the plots
  };
  /// Without the gaps that ended ones leave, as the window will be when it opens again.
  Arrangement listAsOpened() const;
  /// Lets a plot before it show what that in the cell shows, if it can.
  void join(const std::pair<int, int>& cell);
  bool hasMorePlotsThanStored() const;
  void hideWaitingPlots();
  void readPlaces(const std::vector<PlotDataPtr>& entries);
  void readPlots();
  static void readPlot(LabeledPlot& plot, const lirka::aux::ConfigurationNode& stored);
  static void noteKinds(const std::vector<Opening>& inOrder);
  lirka::aux::ConfigurationNode describePlots() const;
  lirka::aux::ConfigurationNode describePlaces(size_t plotCount) const;
  void keepMissingKinds(lirka::aux::ConfigurationNode& entries) const;

  const ConnectablePtr mConnectable;
  const lirka::aux::ConfigurationNode mFile; // that it was opened from
  bool mIsSeparate = false;                  // with a plot for each data object, also where one could show several
  Places mPlaces;                            // as far as the file tells them
  std::vector<PlotDataPtr> mPlotData;
  QGridLayout* const mGrid;
  QWidget* const mSizeGrip;
  std::map<std::pair<int, int>, LabeledPlot*> mPlots; // by row and column
  /// For the next data, as after rewiring. By title, since an input may get several.
  std::map<PlotDataPtr, std::map<QString, lirka::aux::ConfigurationNode>> mSettingsOfEnded;
  using Group = std::vector<std::pair<PlotDataPtr, ConstDataPtr>>;
  std::vector<Group> mSeparated; // that have shared a plot, and may do so again
  QBasicTimer mReuniting;
  QBasicTimer mJoining;                          // while there are more plots than in the file
  bool mAwaitsPlugin = false;                    // which brings a plot that the file names
  lirka::aux::ConfigurationNode mPlotsMeanwhile; // as they have opened then
  std::string mLabel;
  Relay mRelay;
};
}
