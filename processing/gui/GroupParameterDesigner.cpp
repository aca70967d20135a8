/*
 * Edits the custom parameters of a group in a dialog, where each edit is a command on the undo
 * stack. The command takes a former and a new name: an empty former name adds, an empty new name
 * deletes, and two names rename. Adding and deleting do not touch the list themselves; it follows
 * the signals of the group. A renamed row already shows what was typed, and gets its old text back
 * if the group refuses.
 */
#include "processing/gui/GroupParameterDesigner.h"

#include "auxiliaries/ParameterDeclaration.h"
#include "processing/gui/Group.h"
#include "processing/gui/showException.h"
#include "processing/undoRedo/UndoStack.h"
#include "processing/undoRedo/commands/ChangeGroupParameter.h"

#include <QComboBox>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace lirka::proc::gui
{
using lirka::aux::ParameterPtr;
using undoRedo::commands::ChangeGroupParameter;

namespace
{
// Holds the parameter itself, so a row can be found whatever its text says, and the text can be
// restored from it.
struct Row : QTreeWidgetItem
{
  explicit Row(const ParameterPtr& parameter) : parameter(parameter) { showName(); }
  void showName() { setText(0, QString::fromStdString(parameter->getName())); }
  const ParameterPtr parameter;
};
}

GroupParameterDesigner::GroupParameterDesigner(const Group& group, QWidget* parent)
  : QDialog(parent),
    mGroup(group),
    mpTypeSelector(new QComboBox),
    mpParameterDisplay(new QTreeWidget)
{
  // Qt puts an asterisk in place of [*] while the window is marked as modified.
  setWindowTitle("Parameters of " + QString::fromStdString(group.getGroup()->getName()) + "[*]");
  resize(537, 443);
  auto* const addButton = new QPushButton("add");
  auto* const deleteButton = new QPushButton("delete selected");
  for (QPushButton* button : {addButton, deleteButton}) // Return ends the editing of a name.
    button->setAutoDefault(false);
  auto* const adding = new QHBoxLayout;
  adding->addWidget(mpTypeSelector, 1);
  adding->addWidget(addButton);
  // Set on the dialog, the layout makes it the parent of the widgets created without one, and so
  // their owner.
  auto* const layout = new QVBoxLayout(this);
  layout->addLayout(adding);
  layout->addWidget(mpParameterDisplay);
  layout->addWidget(deleteButton, 0, Qt::AlignHCenter);
  mpParameterDisplay->setHeaderLabel("name");
  mpParameterDisplay->setRootIsDecorated(false);
  mpParameterDisplay->setAlternatingRowColors(true);
  mpParameterDisplay->setSelectionMode(QAbstractItemView::ExtendedSelection);
  fillParameterTypeBox();
  // Those already there go straight into the list and do not mark the dialog as modified.
  for (const ParameterPtr& parameter : group.getGroup()->getCustomParameters())
    addParameterToList(parameter);

  connect(addButton, &QPushButton::clicked, this, &GroupParameterDesigner::addClicked);
  connect(deleteButton, &QPushButton::clicked, this, &GroupParameterDesigner::deleteClicked);
  connect(mpParameterDisplay, &QTreeWidget::itemChanged, this, &GroupParameterDesigner::rename);
  // Marked as modified here and not in addClicked, so an addition counts once the group has made
  // it.
  mRelay.keep(group.getGroup()->connectToCustomParameterAddedSignal(mRelay.each([this](const ParameterPtr& parameter) {
    addParameterToList(parameter);
    setWindowModified(true);
  })));
  mRelay.keep(
    group.getGroup()->connectToCustomParameterRemovedSignal(mRelay.each([this](const ParameterPtr& parameter) {
      removeParameterFromList(parameter);
      setWindowModified(true);
    })));
}

void GroupParameterDesigner::fillParameterTypeBox()
{
  // The entry text is the class name that addClicked passes to the command, so it cannot be
  // prettified for display alone.
  const auto manager = lirka::aux::Singleton<lirka::aux::DeclarationManagerTemplate<ParameterPtr>>::getInstance();
  for (const std::string& category : manager->listCategories())
    for (const auto& declaration : manager->getCategoryEntries(category))
      mpTypeSelector->addItem(QString::fromStdString(declaration->getClassName()));
}

void GroupParameterDesigner::addClicked()
{
  push(std::make_unique<ChangeGroupParameter>(mGroup, "", mGroup.getGroup()->getUniqueParameterName("new parameter"),
                                              mpTypeSelector->currentText().toStdString()));
}

void GroupParameterDesigner::deleteClicked()
{
  // This list is a copy, which matters because a deletion takes its row out of the tree during the
  // loop. The name is read from a row before its own command runs.
  const QList<QTreeWidgetItem*> chosen = mpParameterDisplay->selectedItems();
  if (chosen.isEmpty())
    return;
  const undoRedo::Macro macro("Deleted parameters");
  for (const QTreeWidgetItem* item : chosen)
    push(std::make_unique<ChangeGroupParameter>(mGroup, static_cast<const Row*>(item)->parameter->getName(), ""));
}

void GroupParameterDesigner::rename(QTreeWidgetItem* item)
{
  Row& row = *static_cast<Row*>(item);
  const std::string name = row.text(0).toStdString();
  // Also ends the second call that showName causes, since setting the text emits itemChanged
  // again.
  if (name == row.parameter->getName())
    return;
  if (name.empty()) // which would delete the parameter
    return row.showName();
  try
  {
    push(std::make_unique<ChangeGroupParameter>(mGroup, row.parameter->getName(), name));
    setWindowModified(true);
  }
  catch (const lirka::aux::ExceptionBase&) // The group refuses it.
  {
    row.showName();
    showCurrentException();
  }
}

void GroupParameterDesigner::addParameterToList(const ParameterPtr& parameter)
{
  // Text, flags and tip are set before the row joins the tree; afterwards they would emit
  // itemChanged and run rename.
  auto* const row = new Row(parameter);
  row->setFlags(row->flags() | Qt::ItemIsEditable);
  row->setToolTip(0, QString::fromStdString(lirka::aux::getParameterTypeId(parameter)));
  mpParameterDisplay->addTopLevelItem(row);
}

void GroupParameterDesigner::removeParameterFromList(const ParameterPtr& parameter)
{
  // Compares the parameters and not their names. Deleting an item also takes it out of its tree,
  // and the walk ends there.
  for (QTreeWidgetItemIterator row(mpParameterDisplay); *row; ++row)
    if (static_cast<const Row*>(*row)->parameter == parameter)
      return delete *row;
}
}
