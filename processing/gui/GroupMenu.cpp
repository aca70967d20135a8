/*
 * Builds the context menu of a group and turns its choices into commands on the undo stack.
 * Changes of look pass through changeLook, whose function gets a flag for the new or the former
 * state and so serves both directions; changes of inputs and outputs pass through
 * changeConnectors. Expanding a group stores the borders of the groups around it in mWidened, and
 * a later collapse reads them to take the widening back. Deletion waits until the menu has closed.
 */
#include "auxiliaries/gui/plainMenuText.h"
#include "processing/GroupDeclaration.h"
#include "processing/gui/Group.h"
#include "processing/gui/GroupParameterDesigner.h"
#include "processing/gui/Scene.h"
#include "processing/gui/addUserColors.h"
#include "processing/undoRedo/commands/ChangeConnectors.h"
#include "processing/undoRedo/commands/ChangeLook.h"

#include <QClipboard>
#include <QGraphicsSceneContextMenuEvent>
#include <QGuiApplication>
#include <QInputDialog>
#include <QMenu>
#include <QMessageBox>

namespace lirka::proc::gui
{
namespace
{
// The result is empty both when users cancel and when they clear the field, so callers take an
// empty name as no change.
QString ask(const QString& title, const std::string& suggestion)
{
  return QInputDialog::getText(nullptr, title, "Name", QLineEdit::Normal, QString::fromStdString(suggestion));
}
}

void Group::contextMenuEvent(QGraphicsSceneContextMenuEvent* event)
{
  // Accepted before the early return, so that the event does not pass on to an item beneath when
  // no menu opens.
  event->accept();
  if (!getScene() || getScene()->selectedItems().size() > 1)
    return;
  // Read before the menu opens, so Ctrl counts at the click and not at the choice. Ctrl together
  // with Shift does not count, since the whole set of modifiers is compared.
  const bool isAsked = QGuiApplication::keyboardModifiers() != Qt::ControlModifier;
  QMenu menu;
  fillConnectableMenu(&menu);
  menu.addSeparator();
  menu.addAction("reset", this, &Group::reset);
  // It has no slot: its pointer is compared with what exec returns, which is null when the menu is
  // dismissed.
  QAction* const remove = menu.addAction("delete");
  remove->setEnabled(!isReadOnly());
  menu.addSeparator();
  addSwitch(&menu, "collapse", isCollapsed(), &Group::setCollapsed);
  addSwitch(&menu, "lock size/position", isGeometryLocked(), &Group::setLockGeometry);
  fillColorMenu(menu.addMenu("color"));
  menu.addAction("show contents in container", this, &Group::openGroupContainer);
  menu.addSeparator();
  fillConnectorMenu(&menu);
  menu.addSeparator();
  menu
    .addAction("edit parameters ...",
               [this] {
                 GroupParameterDesigner designer(*this, getMainWindow());
                 designer.exec();
                 if (designer.isWindowModified())
                   emitChangedEventToScene(false);
               })
    ->setEnabled(!mGroup->isDefinedElsewhere());
  // The position is in the coordinates of this item, not of the scene. A click at (12.5, 40) puts
  // "12.5, 40" on the clipboard.
  menu.addAction("copy coordinates", [place = event->pos()] {
    QGuiApplication::clipboard()->setText(QString("%1, %2").arg(place.x()).arg(place.y()));
  });
  if (menu.exec(event->screenPos()) == remove) // which ends this item, and so comes after the menu
    getScene()->deleteElements({this}, !isAsked);
}

void Group::addSwitch(QMenu* menu, const QString& text, bool isOn, void (Group::*set)(bool))
{
  QAction* const action = menu->addAction(text);
  action->setCheckable(true);
  action->setChecked(isOn);
  // Connected after setChecked, since showing the present state would otherwise push a command.
  connect(action, &QAction::toggled, this, [=](bool turnOn) {
    const QString edit = text + (turnOn ? " on" : " off");
    // Lives until the lambda ends, so a collapse and the narrowing of the groups around it are
    // undone in one step.
    const undoRedo::Macro macro(edit);
    const bool wasCollapsed = isCollapsed();
    // State and borders have to be taken before changeLook, which may alter both.
    const Borders former = listBordersAround();
    // Switching on sets true for the new state and false for the former one; switching off gives
    // false == false, hence true, on the way back.
    changeLook(edit, [=](Group& item, bool isNew) { (item.*set)(isNew == turnOn); });
    if (wasCollapsed && !isCollapsed())
      mWidened = {former, listBordersAround()};
    else if (!wasCollapsed && isCollapsed())
      narrowGroupsAround();
  });
}

Group::Borders Group::listBordersAround() const
{
  Borders borders;
  // Goes from the direct parent outwards and ends at the first parent that is no group, so the
  // list is empty for a group that lies in none.
  for (QGraphicsItem* item = parentItem(); auto* const group = dynamic_cast<Group*>(item); item = item->parentItem())
    borders.emplace_back(group, group->getBorder());
  return borders;
}

/// They have widened when this one expanded. Users who have only looked into it get their arrangement back.
void Group::narrowGroupsAround() const
{
  const auto& [formerBorders, widened] = mWidened;
  const Borders borders = listBordersAround();
  // Equal lists also have equal length and order, which lets the loop use one index for both
  // borders and formerBorders. Without an earlier expansion both stored lists are empty, and
  // nothing is narrowed.
  if (borders != widened) // Users have changed them since.
    return;
  for (size_t i = 0; i < borders.size(); ++i)
    if (const QRectF former = formerBorders[i].second, present = borders[i].second; former != present)
      borders[i].first->changeLook("Narrowed group", [former, present](Group& item, bool isNew) {
        // The border is shifted by as much as the item has moved away from the start of from. With
        // from starting at (10, 0), to at (30, 0) and the item at (15, 0), it goes to (35, 0).
        const QRectF &from = isNew ? present : former, &to = isNew ? former : present;
        item.moveBorder(to.translated(item.pos() - from.topLeft()));
      });
}

void Group::fillColorMenu(QMenu* menu)
{
  menu->setEnabled(!getScene()->getRootGroup()->showsTriggerColors());
  const auto choose = [this](const QColor& color) {
    // The former colour is read when a colour is chosen, not when the menu is built, and stays
    // with the command.
    changeLook("Coloured group", [color, former = getBackgroundColor()](Group& item, bool isNew) {
      item.setBackgroundColor(isNew ? color : former);
    });
  };
  addUserColors(menu, choose);
  addColor(menu, "white", Qt::white, choose);
}

void Group::changeLook(const QString& text, const std::function<void(Group&, bool)>& show) const
{
  // The command keeps a copy of show beyond the life of the menu, so callers have to capture their
  // values by copy.
  undoRedo::push(std::make_unique<undoRedo::commands::ChangeLook>(
    *this, text, [show](Element& item, bool isNew) { show(dynamic_cast<Group&>(item), isNew); }));
}

// Connectors

void Group::fillConnectorMenu(QMenu* menu)
{
  for (const bool isInput : {true, false})
    menu->addAction(isInput ? "add input" : "add output", [this, isInput] { addConnector(isInput); })
      ->setEnabled(!mGroup->isDefinedElsewhere());
  menu->addSeparator();
  const auto addChoices = [&](const QString& verb, const std::function<void(const std::string&, bool)>& change) {
    for (const bool isInput : {true, false})
    {
      QMenu* const choices = menu->addMenu(verb + (isInput ? " input" : " output"));
      choices->setEnabled(!mGroup->isDefinedElsewhere());
      // The callback gets the name of the connector itself, not the text shown in the menu.
      for (const auto& [name, isOfInput] : mGroup->getConnectorMap())
        if (isOfInput == isInput)
          choices->addAction(lirka::aux::gui::plainMenuText(name), [=, name = name] { change(name, isInput); });
      if (choices->isEmpty())
        choices->addAction("none")->setEnabled(false);
    }
    menu->addSeparator();
  };
  addChoices("rename", [this](const std::string& name, bool isInput) { renameConnector(name, isInput); });
  addChoices("remove", [this](const std::string& name, bool isInput) {
    changeConnectors("Removed connector", [=](proc::Group& group) { group.removeConnector(name, isInput); });
  });
  menu
    ->addAction("prune unused connectors",
                [this] { changeConnectors("Pruned connectors", &proc::Group::pruneUnusedConnectors); })
    ->setEnabled(!mGroup->isDefinedElsewhere());
}

void Group::changeConnectors(const char* text, const Edit& change, const Edit& takeBack)
{
  // An exception from the change reaches the caller through push, and addConnector relies on that
  // to report a refused name.
  undoRedo::push(std::make_unique<undoRedo::commands::ChangeConnectors>(*mGroup, text, change, getScene(), takeBack));
}

void Group::addConnector(bool isInput)
{
  const std::string name = ask("Enter a name", mGroup->getNewConnectorName(isInput)).toStdString();
  if (name.empty())
    return;
  try
  {
    changeConnectors("Added connector", [=](proc::Group& group) { group.addConnector(name, isInput); });
  }
  catch (const lirka::aux::ExceptionBase& error) // Another one has this name, or it holds a dot.
  {
    QMessageBox::critical(nullptr, "Could not add connector.", QString::fromStdString(error.getMessage()));
  }
}

void Group::renameConnector(const std::string& name, bool isInput)
{
  const std::string newName = ask("Enter a new name", name).toStdString();
  std::string problem;
  if (newName.empty())
    return;
  // Asked beforehand, so a refused name pushes no command and problem holds the text to show. The
  // way back is the same call with the names swapped: after a became b, it renames b to a.
  if (mGroup->canRenameConnector(name, newName, isInput, problem))
    changeConnectors(
      "Renamed connector", [=](proc::Group& group) { group.renameConnector(name, newName, isInput); },
      [=](proc::Group& group) { group.renameConnector(newName, name, isInput); });
  else
    QMessageBox::critical(nullptr, "New name exists", QString::fromStdString(problem));
}
}
