#pragma once

#include "processing/Group.h"
#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QDialog>

class QComboBox;
class QFormLayout;
class QLineEdit;
class QPushButton;
class QTreeWidget;
class QTreeWidgetItem;

namespace lirka::proc::gui
{
/// Makes and edits the links between parameters of an architecture. Each belongs to a group that holds both its ends.
/// The window is modified as soon as a link has changed.
class AdvancedParameterLinker : public QDialog
{
public:
  AdvancedParameterLinker(const GroupPtr& group, QWidget* parent);

private:
  using LinkInfo = proc::Group::ParameterLinkInfo;

  /// Where users enter one end of a link.
  struct EndEdits
  {
    QLineEdit* element;
    QLineEdit* parameter;
  };
  struct End
  {
    ElementPtr element; // null when the text names none
    lirka::aux::ParameterPtr parameter;
  };

  QLayout* buildTree();
  QLayout* buildEditors();
  EndEdits addEdits(QFormLayout* form, const QString& name);
  void follow(const GroupPtr& group);

  /// Selects the link's row.
  void fillTree(const lirka::aux::ParameterLink* selected = nullptr);
  void addGroup(QTreeWidgetItem* parent, const GroupPtr& group);
  /// Null unless a link is selected.
  LinkInfo* getCurrentLinkInfo() const;
  /// Whose links a new one joins.
  GroupPtr getCurrentGroup() const;
  void itemSelectionChanged();
  void showLink(const LinkInfo& info);

  void linkInfoChanged();
  void linkParameters(const LinkInfo& info, const End& source, const End& target);
  /// A link heeds its new settings only now, since it would have followed each half equation before.
  void applySettings();
  static End readEnd(const EndEdits& edits, const GroupPtr& group);
  void addLinkClicked();
  void removeLinkClicked();

  const GroupPtr mGroup;
  QTreeWidget* const mpLinkTree;
  QComboBox* const mpLinkTypeSelector;
  QPushButton* const mpAddButton;
  QPushButton* const mpRemoveButton;
  EndEdits mSource, mTarget;
  lirka::proc::aux::gui::Configurable* const mpLinkParameters;
  struct Settings
  {
    GroupPtr group;
    boost::shared_ptr<lirka::aux::ParameterLink> link;
    lirka::aux::ConfigurationNode former;
    bool haveChanged = false; // until the link heeds them
  };
  Settings mSettings; // of the selected link
  Relay mRelay;
};
}
