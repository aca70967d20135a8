#pragma once

#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QWidget>

class QComboBox;
class QTreeWidget;

namespace lirka::proc::gui
{
/// Adds scripts to an architecture and deletes them, starts and stops them, and edits their parameters.
class ArchitectureScriptEditor : public QWidget
{
public:
  ArchitectureScriptEditor(const boost::shared_ptr<Group>& item, QWidget* parent);

private:
  void buildList();
  void fillTypeComboBox();
  /// Gives each script of the group a row.
  void updateRows();
  void addRow(const CppScriptPtr& script);
  void showTexts();
  void addClicked();
  void removeClicked();
  void itemSelected();
  void emitSceneChanged() const;

  const boost::shared_ptr<Group> mItem;
  const GroupPtr mGroup;
  QComboBox* const mpTypeSelector;
  QTreeWidget* const mpScriptList;
  lirka::proc::aux::gui::Configurable* const mpConfigurationEditor;
  Relay mRelay;
};
}
