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
/// Adds, renames and deletes the parameters that users have given to a group.
class GroupParameterDesigner : public QDialog
{
public:
  GroupParameterDesigner(const GroupPtr& group, QWidget* parent);

private:
  void fillParameterTypeBox();
  void deleteClicked();
  void addParameterToList(const lirka::aux::ParameterPtr& parameter);
  void removeParameterFromList(const lirka::aux::ParameterPtr& parameter);

  const GroupPtr mGroup;
  QComboBox* const mpTypeSelector;
  QTreeWidget* const mpParameterDisplay;
  Relay mRelay;
};
}
