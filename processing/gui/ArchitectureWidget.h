#pragma once

#include "auxiliaries/Configurable.h"
#include "processing/pointers.h"

#include <QWidget>
#include <boost/property_tree/ptree.hpp>
#include <set>

class QGridLayout;

namespace lirka::aux::gui
{
class PlotInterface;
}

namespace lirka::proc::gui
{
/// A dashboard: plots, texts, and buttons that trigger actions of steps, in the cells of a grid. It is built once, from
/// a file that users write, and never changes that file.
class ArchitectureWidget : public QWidget, public lirka::aux::Configurable
{
public:
  /// The group is where the file's paths begin.
  explicit ArchitectureWidget(const GroupPtr& group, QWidget* parent = nullptr);

  void readConfiguration(const lirka::aux::ConfigurationNode& node) override;
  void writeConfiguration(lirka::aux::ConfigurationNode&) const override {}
  /// Else plots would go on to show the last values of elements that others have replaced, as after an undone deletion.
  void plotReplacedData();

private:
  using ConfigurationNode = lirka::aux::ConfigurationNode;

  /// What a cell takes from the template that places it, unless it says otherwise.
  struct BaseCellAttributes
  {
    int rowSpan = 1, columnSpan = 1, rowStretch = 1, columnStretch = 1;
  };
  struct StepActionParameters
  {
    std::vector<std::pair<std::string, std::string>> actions; // steps by their paths, with the names of the actions
    bool confirm = false;
  };
  struct DataItem
  {
    std::string path, title;
  };
  struct Plot
  {
    QWidget* widget;
    ConfigurationNode entry;
    int row, column;
    std::vector<lirka::aux::ConstDataPtr> data;
  };

  void readTemplates(const ConfigurationNode& templates);
  void readConfig(const ConfigurationNode& configuration);
  void addEntry(const ConfigurationNode& entry, int rowOffset, int columnOffset, const BaseCellAttributes& base);
  void addTemplate(int row, int column, const ConfigurationNode& cell, const BaseCellAttributes& base);
  static void applySubstitutions(ConfigurationNode& node, const ConfigurationNode& substitutions);

  QWidget* readCell(const std::string& type, const ConfigurationNode& entry, int row, int column);
  QWidget* readPlot(const ConfigurationNode& entry, int row, int column) const;
  void appendData(lirka::aux::gui::PlotInterface& plot, const ConfigurationNode& list, int row, int column) const;
  QWidget* readStepAction(const ConfigurationNode& entry);
  static DataItem readDataNode(const ConfigurationNode& item);
  /// Null for a slot without data.
  lirka::aux::ConstDataPtr findData(const std::string& path) const;
  /// Empty when an element or slot is missing.
  std::vector<lirka::aux::ConstDataPtr> findAllData(const ConfigurationNode& entry) const;
  void triggerStepAction(const QString& label, const StepActionParameters& parameters);

  const GroupPtr mGroup;
  std::map<std::string, ConfigurationNode> mTemplates;
  std::set<std::string> mExpandedTemplates; // those around the entry that is being read
  std::vector<Plot> mPlots;
  QGridLayout* const mpLayout;
};
}
