/*
 * Shows the scripts of a group as rows with controls and status, next to an editor for the
 * settings of the selected one. The buttons change only the group; its signals for added and
 * removed scripts then lead to updateRows, which matches the rows to the group. Texts take another
 * path: a script's status or name signal leads to showTexts, which rewrites them in every row.
 * Changes to the set of scripts or to their settings are also passed on to the scene.
 */
#include "processing/gui/ArchitectureScriptEditor.h"

#include "processing/CppScript.h"
#include "processing/auxiliaries/gui/Configurable.h"
#include "processing/gui/Group.h"
#include "processing/gui/ScriptControlWidget.h"

#include <QComboBox>
#include <QHeaderView>
#include <QPushButton>
#include <QSplitter>
#include <QStandardItemModel>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace lirka::proc::gui
{
namespace
{
// The values serve as column indexes, so their order has to match the header labels set in
// buildList.
enum Column
{
  NAME,
  CONTROLS,
  STATUS,
  TYPE
};

// Ties a row to its script, so that a selected row leads back to it. The casts to Row elsewhere
// hold because addRow alone puts items into the list.
struct Row : QTreeWidgetItem
{
  explicit Row(const CppScriptPtr& script) : script(script) {}
  const CppScriptPtr script;
};
}

ArchitectureScriptEditor::ArchitectureScriptEditor(const boost::shared_ptr<Group>& item, QWidget* parent)
  : QWidget(parent, Qt::Dialog), // which stays in front of a maximized editor
    mItem(item),
    mGroup(item->getGroup()),
    mpTypeSelector(new QComboBox),
    mpScriptList(new QTreeWidget),
    mpConfigurationEditor(new lirka::proc::aux::gui::Configurable)
{
  setWindowTitle("Architecture Script Editor");
  resize(900, 423);
  auto* const addButton = new QPushButton("add");
  auto* const removeButton = new QPushButton(QIcon(":/lirka/auxiliaries/gui/trashcan.svg"), "");
  auto* const buttons = new QHBoxLayout;
  buttons->addWidget(mpTypeSelector);
  buttons->addWidget(addButton);
  buttons->addStretch();
  buttons->addWidget(removeButton);
  auto* const splitter = new QSplitter;
  splitter->addWidget(mpScriptList);
  splitter->addWidget(mpConfigurationEditor);
  splitter->setSizes({560, 340});
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(2, 2, 2, 2);
  layout->addLayout(buttons);
  layout->addWidget(splitter, 1);
  buildList();
  fillTypeComboBox();
  // Filling the list before the signals are connected shows the existing scripts without reporting
  // a change of the scene.
  updateRows();
  connect(addButton, &QPushButton::clicked, this, &ArchitectureScriptEditor::addClicked);
  connect(removeButton, &QPushButton::clicked, this, &ArchitectureScriptEditor::removeClicked);
  connect(mpConfigurationEditor, &lirka::proc::aux::gui::Configurable::settingsChanged, this,
          &ArchitectureScriptEditor::emitSceneChanged);
  const auto update = mRelay.latest([this] {
    updateRows();
    emitSceneChanged();
  });
  mRelay.keep(mGroup->connectToScriptAddedSignal(update));
  mRelay.keep(mGroup->connectToScriptRemovedSignal(update));
}

void ArchitectureScriptEditor::buildList()
{
  mpScriptList->setHeaderLabels({"name", "controls", "status", "type"});
  mpScriptList->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
  mpScriptList->setRootIsDecorated(false);
  mpScriptList->setAlternatingRowColors(true);
  mpScriptList->setSelectionMode(QAbstractItemView::ExtendedSelection);
  connect(mpScriptList, &QTreeWidget::itemSelectionChanged, this, &ArchitectureScriptEditor::itemSelected);
}

void ArchitectureScriptEditor::fillTypeComboBox()
{
  const auto manager = lirka::aux::Singleton<CppScriptDeclarationManager>::getInstance();
  for (const std::string& category : manager->listCategories())
  {
    // Each category starts with two entries that can't be added: its name, disabled here, and a
    // separator. The cast relies on the standard item model that a QComboBox has by default.
    mpTypeSelector->addItem(QString::fromStdString(category));
    static_cast<QStandardItemModel*>(mpTypeSelector->model())->item(mpTypeSelector->count() - 1)->setEnabled(false);
    mpTypeSelector->insertSeparator(mpTypeSelector->count());
    // The full class name goes into the item's data, while users see the short one. Category names
    // get no data, by which addClicked tells them from classes.
    for (const auto& declaration : manager->getCategoryEntries(category))
      mpTypeSelector->addItem(QString::fromStdString(declaration->getClassNameWithoutNamespace()),
                              QString::fromStdString(declaration->getClassName()));
  }
  // Index 0 is the first category's name and 1 its separator, so 2 is its first class. With no
  // categories the count is 0 and the index becomes -1, which selects nothing.
  mpTypeSelector->setCurrentIndex(std::min(2, mpTypeSelector->count() - 1)); // the first class
}

// Rows

void ArchitectureScriptEditor::updateRows()
{
  // Begins with all scripts and loses those that already have a row. With rows A and B and scripts
  // B and C, B is struck out, row A is deleted, and C remains to be added.
  std::set<CppScriptPtr> missing = mGroup->getScripts();
  // Goes backwards because deleting a row moves up those after it, which a forward loop would then
  // skip.
  for (int i = mpScriptList->topLevelItemCount() - 1; i >= 0; --i)
  {
    const auto* const row = static_cast<const Row*>(mpScriptList->topLevelItem(i));
    if (missing.erase(row->script) == 0)
      delete row;
  }
  // New rows are appended in the group's order; rows that were already there keep their places.
  for (const CppScriptPtr& script : mGroup->getOrderedScripts())
    if (missing.count(script))
      addRow(script);
}

void ArchitectureScriptEditor::addRow(const CppScriptPtr& script)
{
  auto* const row = new Row(script);
  row->setText(TYPE, QString::fromStdString(script->getType()));
  mpScriptList->addTopLevelItem(row);
  // The row has to be in the tree by now, since setItemWidget finds its cell through the tree.
  mpScriptList->setItemWidget(row, CONTROLS, new ScriptControlWidget(script));
  // Called at once, since scripts may report their progress thousands of times a second, and without this window as the
  // receiver, since it may end meanwhile.
  const auto update = mRelay.latest([this] { showTexts(); });
  connect(script.get(), &CppScript::statusChanged, update);
  connect(script->getParameter("name").get(), &lirka::aux::Parameter::valueChanged, update);
  showTexts();
}

// Reads the texts of all rows afresh, so a caller needn't know which script has changed.
void ArchitectureScriptEditor::showTexts()
{
  for (int i = 0; i < mpScriptList->topLevelItemCount(); ++i)
  {
    auto* const row = static_cast<Row*>(mpScriptList->topLevelItem(i));
    row->setText(NAME, QString::fromStdString(row->script->copyOfName()));
    row->setText(STATUS, QString::fromStdString(row->script->getStatus()));
  }
}

// What users do

void ArchitectureScriptEditor::addClicked()
{
  const QString type = mpTypeSelector->currentData().toString();
  // Empty when the box has no current class, as when there are no categories.
  if (!type.isEmpty())
    mGroup->createScript(type.toStdString());
}

void ArchitectureScriptEditor::removeClicked()
{
  // Rows are not deleted here; updateRows does so when the group reports the removal.
  for (const QTreeWidgetItem* row : mpScriptList->selectedItems())
    mGroup->removeScript(static_cast<const Row*>(row)->script);
}

void ArchitectureScriptEditor::itemSelected()
{
  const QList<QTreeWidgetItem*> selected = mpScriptList->selectedItems();
  // The editor shows one script at a time, so selecting several rows empties it just as selecting
  // none does.
  if (selected.size() == 1)
    mpConfigurationEditor->display(static_cast<const Row*>(selected.first())->script, false);
  else
    mpConfigurationEditor->clear();
}

void ArchitectureScriptEditor::emitSceneChanged() const
{
  // Without a scene there is nothing to notify.
  if (Scene* const scene = mItem->getScene())
    scene->emitSceneChanged();
}
}
