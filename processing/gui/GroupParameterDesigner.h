#pragma once

#include "auxiliaries/Parameter.h"
#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QDialog>

class QComboBox;
class QTreeWidget;
class QTreeWidgetItem;

namespace lirka::proc::gui
{
/// Adds, renames and deletes the parameters that users have given to a group, which stays while the dialog is open.
class GroupParameterDesigner : public QDialog
{
public:
  GroupParameterDesigner(const Group& group, QWidget* parent);

private:
  void fillParameterTypeBox();
  void addClicked();
  void deleteClicked();
  void rename(QTreeWidgetItem* item);
  void addParameterToList(const lirka::aux::ParameterPtr& parameter);
  void removeParameterFromList(const lirka::aux::ParameterPtr& parameter);

  const Group& mGroup;
  QComboBox* const mpTypeSelector;
  QTreeWidget* const mpParameterDisplay;
  Relay mRelay;
};
}
