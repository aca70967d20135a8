/*
 * Lets users add, rename, redirect and remove the dashboards of a group, working on a separate
 * list until they save. The constructor makes one entry for each dashboard of the group, and the
 * editor beside the table shows the parameters of the selected one. Entries and table rows share
 * their indices, so both must be added and removed together. A new name passes the validator of
 * its parameter before it reaches the table, and saving collects the entries into a map for the
 * group.
 */
#include "processing/gui/ArchitectureWidgetList.h"

#include "auxiliaries/FileParameter.h"
#include "auxiliaries/NamedConfigurable.h"
#include "processing/auxiliaries/gui/Configurable.h"
#include "processing/gui/Group.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QPushButton>
#include <QSplitter>
#include <QTableWidget>

namespace lirka::proc::gui
{
namespace detail
{
/// One dashboard, as the parameters that users edit.
class ArchitectureWidgetInfo : public lirka::aux::NamedConfigurable
{
public:
  ArchitectureWidgetInfo(const std::string& name, const lirka::aux::Path& path)
    : mWidgetPath(new lirka::aux::FileParameter(this, "widget path", lirka::aux::FileParameter::READ)),
      mGivenPath(path)
  {
    setName(name);
    mWidgetPath->setPathMode(lirka::aux::PathParameter::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY);
    mWidgetPath->setPathModeConstant(true);
    mWidgetPath->setValue(path.toString());
    // Read back from the parameter instead of taken from the argument, because getPath() compares
    // it with what the parameter returns later. If the parameter writes a path differently, that
    // must not look like a choice of the user.
    mGivenText = mWidgetPath->getPath(false);
    resetChangedStates(false);
  }

  /// What was given, such as a resource, unless the user has chosen another file.
  lirka::aux::Path getPath() const
  {
    const std::string text = mWidgetPath->getPath(false);
    // Only texts are compared, so users who choose another file and then the first one again also
    // get the given path back.
    return text == mGivenText ? mGivenPath : lirka::aux::Path(text);
  }

private:
  const boost::intrusive_ptr<lirka::aux::FileParameter> mWidgetPath;
  const lirka::aux::Path mGivenPath;
  std::string mGivenText;
};
}

ArchitectureWidgetList::ArchitectureWidgetList(QWidget* parent, const boost::shared_ptr<Group>& group)
  : QDialog(parent),
    mGroup(group),
    mpLineEdit(new QLineEdit),
    mpTable(new QTableWidget(0, 1)),
    mpConfigurationEditor(new lirka::proc::aux::gui::Configurable)
{
  setWindowTitle("Architecture widgets");
  resize(562, 423);
  mpLineEdit->setPlaceholderText("myNewWidgetName");
  mpTable->setHorizontalHeaderLabels({"name"});
  mpTable->horizontalHeader()->setStretchLastSection(true);
  mpTable->verticalHeader()->hide();
  mpTable->setEditTriggers(QAbstractItemView::NoEditTriggers);
  mpTable->setAlternatingRowColors(true);
  mpTable->setSelectionBehavior(QAbstractItemView::SelectRows);
  // The widgets were made without a parent. The layout makes them children of the dialog, which
  // then deletes them.
  buildLayout();
  connect(mpLineEdit, &QLineEdit::textChanged, this, &ArchitectureWidgetList::checkCurrentName);
  connect(mpTable, &QTableWidget::itemSelectionChanged, this, &ArchitectureWidgetList::itemSelected);
  for (const auto& [name, path] : group->getArchitectureWidgets())
    addArchitectureWidgetInfo(name, path);
}

void ArchitectureWidgetList::buildLayout()
{
  auto* const add = new QPushButton("add");
  auto* const remove = new QPushButton(QIcon(":/lirka/auxiliaries/gui/trashcan.svg"), "");
  remove->setToolTip("Remove the selected dashboards");
  auto* const save = new QPushButton("Save");
  auto* const controls = new QHBoxLayout;
  controls->addWidget(add);
  controls->addWidget(mpLineEdit);
  controls->addStretch();
  controls->addWidget(remove);
  controls->addWidget(save);
  auto* const splitter = new QSplitter;
  splitter->addWidget(mpTable);
  splitter->addWidget(mpConfigurationEditor);
  splitter->setSizes({150, 410});
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(2, 2, 2, 2);
  layout->addLayout(controls);
  layout->addWidget(splitter, 1);
  connect(add, &QPushButton::clicked, this, &ArchitectureWidgetList::addRowClicked);
  connect(remove, &QPushButton::clicked, this, &ArchitectureWidgetList::removeRowClicked);
  connect(save, &QPushButton::clicked, this, &ArchitectureWidgetList::dialogAccepted);
}

// Names

bool ArchitectureWidgetList::isTaken(const std::string& name) const
{
  return std::any_of(mInfos.begin(), mInfos.end(), [&](const InfoPtr& info) { return info->getName() == name; });
}

void ArchitectureWidgetList::checkCurrentName(const QString& text)
{
  // Only a hint while users type: addRowClicked() checks the name again. The empty style sheet
  // brings back the normal look.
  mpLineEdit->setStyleSheet(isTaken(text.toStdString()) ? "QLineEdit { background: rgb(255, 0, 0); }" : "");
}

// Searches for the row, since a stored index would be wrong once a row above it has been removed.
// An entry that has left the list changes nothing.
void ArchitectureWidgetList::architectureWidgetNameChanged(const detail::ArchitectureWidgetInfo* info)
{
  for (size_t row = 0; row < mInfos.size(); ++row)
    if (mInfos[row].get() == info)
      mpTable->item(row, 0)->setText(QString::fromStdString(info->getName()));
}

// Rows

void ArchitectureWidgetList::addArchitectureWidgetInfo(const std::string& name, const lirka::aux::Path& path)
{
  const auto info = boost::make_shared<detail::ArchitectureWidgetInfo>(name, path);
  info->postConstructor();
  const auto nameParameter = info->getParameterAs<lirka::aux::StringParameter>("name");
  // Set after the constructor has stored the first name, so it judges later changes only. It keeps
  // names unique, which dialogAccepted() relies on.
  nameParameter->setValidator([this](const std::string& newName) {
    if (newName.empty() || isTaken(newName))
      LIRKA_THROW(lirka::aux::ValidationFailedException,
                  newName.empty() ? "A dashboard needs a name." : "There is already a dashboard of this name.");
  });
  // The connection holds a plain pointer: with a shared one, the entry's own parameter would keep
  // the entry alive.
  connect(nameParameter.get(), &lirka::aux::Parameter::valueChanged, this,
          [this, info = info.get()] { architectureWidgetNameChanged(info); });
  // The entry comes before its row, so that itemSelected() finds an entry for whatever row is
  // selected.
  mInfos.push_back(info);
  const int row = mpTable->rowCount();
  mpTable->insertRow(row);
  mpTable->setItem(row, 0, new QTableWidgetItem(QString::fromStdString(name)));
}

void ArchitectureWidgetList::addRowClicked()
{
  const std::string name = mpLineEdit->text().toStdString();
  if (name.empty() || isTaken(name))
    return;
  // Just a first value. Users choose the file in the editor after selecting the new row.
  addArchitectureWidgetInfo(name, "default.json");
  mpLineEdit->clear();
  mpLineEdit->clearFocus();
}

void ArchitectureWidgetList::removeRowClicked()
{
  // Descending order keeps the remaining indices right: of rows 1 and 3, row 3 goes first and 1
  // still means the same row. The other way round, 3 would have become 2 by then.
  std::set<int, std::greater<>> rows;
  for (const QTableWidgetItem* item : mpTable->selectedItems())
    rows.insert(item->row());
  for (const int row : rows)
  {
    mInfos.erase(mInfos.begin() + row);
    mpTable->removeRow(row);
  }
  // The editor may still show a removed entry. As removing rows can move the selection, what is
  // selected now is displayed again after clearing.
  mpConfigurationEditor->clear();
  itemSelected();
}

void ArchitectureWidgetList::itemSelected()
{
  const QList<QTableWidgetItem*> selected = mpTable->selectedItems();
  // With a single column, one selected item means one selected row. With none or several, the
  // editor keeps what it shows.
  if (selected.size() == 1)
    mpConfigurationEditor->display(mInfos[selected.first()->row()], false);
}

void ArchitectureWidgetList::dialogAccepted()
{
  // Names are the keys here. Being unique, no entry replaces another. Saving leaves the dialog
  // open, and without it the group keeps its former list.
  Group::ArchitectureWidgets widgets;
  for (const InfoPtr& info : mInfos)
    widgets[info->getName()] = info->getPath();
  mGroup->setArchitectureWidgets(widgets);
}
}
