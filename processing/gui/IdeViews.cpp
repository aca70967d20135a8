/*
 * Passes the main window's commands for the grid, plots, dashboards and plot groups on to the
 * scene, the settings and mGroup. The combo box holds the names of the plot groups, and its
 * current text is the key by which the commands address one. Adding, renaming and deleting refill
 * the box through loadPlotGroupsIntoComboBox(), which ends in togglePlotGroupActions() to bring
 * the buttons in line, and then report architectureChanged(). Only togglePlotGroupActions() copes
 * with a null mGroup; the other functions that use it need it set.
 */
#include "auxiliaries/gui/plainMenuText.h"
#include "processing/gui/ArchitectureWidgetList.h"
#include "processing/gui/Group.h"
#include "processing/gui/Ide.h"
#include "processing/gui/Settings.h"
#include "processing/gui/View.h"
#include "processing/gui/showException.h"

#include <QInputDialog>
#include <QMessageBox>
#include <QToolBar>

namespace lirka::proc::gui
{
void Ide::toggleGrid(bool isShown)
{
  lirka::aux::Singleton<Settings>::getInstance()->snapToGrid(isShown);
  mpProcessingDrawer->getScene()->setSnapToGrid(isShown);
  mpActionAutoSnapAll->setEnabled(isShown);
}

// All plots

void Ide::closePlots()
{
  // Plots are held by the single items and by the group, so both have to be told.
  for (Connectable* item : mpProcessingDrawer->getScene()->getConnectableItems())
    item->closeAllPlots();
  mGroup->closeAllPlots();
  mpActionToggleVisibilityOfPlots->setChecked(false); // The next plots are visible.
  // Has to come before togglePlotGroupActions(), which reads this visibility; else the display
  // button could stay checked for a group whose plots are closed.
  mGroup->setAllPlotGroupsVisibility(false);
  togglePlotGroupActions();
}

// The action says "hidden" while the callees expect "visible", hence the negation in each call.
void Ide::toggleVisibilityOfPlots(bool hidden)
{
  for (Connectable* item : mpProcessingDrawer->getScene()->getConnectableItems())
    item->toggleVisibilityOfPlots(!hidden);
  mGroup->toggleVisibilityOfPlots(!hidden);
  mGroup->setAllPlotGroupsVisibility(!hidden);
  togglePlotGroupActions();
}

// Dashboards

namespace
{
/// Users write dashboards by hand, so that what is wrong with one is no fault of the editor.
void openDashboard(Group& group, const std::string& name)
try
{
  group.showArchitectureWidget(name);
}
catch (const std::exception&)
{
  showCurrentException("Could not open the architecture widget \"" + name + "\".");
}
}

// Rebuilds the whole menu from the present list, so that dashboards added or removed since the
// last call need no tracking.
void Ide::updateArchitectureWidgetsMenu()
{
  mpMenuArchitecturePlots->clear();
  mpMenuArchitecturePlots->addAction("Manage...", this, [this] { ArchitectureWidgetList(this, mGroup).exec(); });
  mpMenuArchitecturePlots->addSeparator();
  const auto& widgets = mGroup->getArchitectureWidgets();
  // The lambda runs long after this loop and needs its own copy of the name. C++17 does not let it
  // capture a structured binding directly, hence "name = name".
  for (const auto& [name, file] : widgets)
    mpMenuArchitecturePlots->addAction(lirka::aux::gui::plainMenuText(name),
                                       [this, name = name] { openDashboard(*mGroup, name); });
  if (widgets.empty())
    mpMenuArchitecturePlots->addAction("none")->setEnabled(false);
}

// Plot groups

void Ide::buildPlotGroupControls(QToolBar* bar)
{
  mpPlotGroupsComboBox = new QComboBox;
  mpPlotGroupsComboBox->setMinimumContentsLength(12); // The suggested names differ in their last letters.
  bar->addWidget(mpPlotGroupsComboBox);
  const auto add = [&](const char* icon, const char* text, const char* toolTip, const auto& slot) {
    QAction* const action = bar->addAction(QIcon(QString(":/toolbaricons/") + icon + ".svg"), text, this, slot);
    action->setToolTip(toolTip);
    return action;
  };
  mpActionDisplayPlotGroup = add("display", "Display Plot Group", "Toggle visibility of selected plot group",
                                 [this] { changePlotGroup(&Group::displayPlotGroup); });
  mpActionDisplayPlotGroup->setCheckable(true);
  add("new", "New Plot Group", "Add a new plot group, containing all open plots", [this] { addPlotGroup(); });
  mpActionRenamePlotGroup =
    add("edit", "Rename Current Plot Group", "Rename selected plot group", [this] { renamePlotGroup(); });
  mpActionEditPlotGroup =
    add("store_plotgroup", "Store Open Plots in Current Plot Group", "Overwrite selected plot group with open plots",
        [this] { changePlotGroup(&Group::editPlotGroup); });
  mpActionDeletePlotGroup =
    add("trash", "Delete Plot Group", "delete selected plot group", [this] { deletePlotGroup(); });
  // Connected last, since the slot uses the four actions created above.
  connect(mpPlotGroupsComboBox, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
          &Ide::togglePlotGroupActions);
}

// The buttons work only while the box names a group that exists. An empty box yields an empty
// name, and without mGroup nothing counts as chosen.
void Ide::togglePlotGroupActions()
{
  const std::string name = mpPlotGroupsComboBox->currentText().toStdString();
  const bool isChosen = mGroup && mGroup->plotGroupNameExists(name);
  for (QAction* action :
       {mpActionDisplayPlotGroup, mpActionRenamePlotGroup, mpActionEditPlotGroup, mpActionDeletePlotGroup})
    action->setEnabled(isChosen);
  // setChecked() emits toggled() but not triggered(), to which the tool bar binds the slot, so
  // this does not display or hide the group once more.
  mpActionDisplayPlotGroup->setChecked(isChosen && mGroup->isPlotGroupVisible(name));
}

// Selects a visible group if there is one, and the last of several: with A, B and C, of which A
// and B are visible, B ends up current. With none visible, the first entry stays current, as Qt
// selects it when it is added to an empty box.
void Ide::loadPlotGroupsIntoComboBox()
{
  mpPlotGroupsComboBox->clear();
  for (const std::string& name : mGroup->getPlotGroupNames())
  {
    mpPlotGroupsComboBox->addItem(QString::fromStdString(name));
    if (mGroup->isPlotGroupVisible(name)) // Storing the open plots would otherwise replace those of another.
      mpPlotGroupsComboBox->setCurrentIndex(mpPlotGroupsComboBox->count() - 1);
  }
  // A box that was empty and stays so emits no index change, so the buttons are updated
  // explicitly.
  togglePlotGroupActions();
}

// Runs a member function of Group that takes just the name, such as displayPlotGroup() or
// editPlotGroup(), on the selected group.
void Ide::changePlotGroup(void (Group::*change)(const std::string&))
{
  (mGroup.get()->*change)(mpPlotGroupsComboBox->currentText().toStdString());
  togglePlotGroupActions();
  architectureChanged();
}

// Cancelling returns an empty string, which callers treat like an empty name and give up.
QString Ide::askPlotGroupName(const QString& suggestion)
{
  return QInputDialog::getText(this, "QInputDialog::getText()", "Plotgroup name:", QLineEdit::Normal, suggestion);
}

bool Ide::checkPlotGroupName(const QString& name)
{
  const bool isFree = !mGroup->plotGroupNameExists(name.toStdString());
  if (!isFree)
    QMessageBox::critical(this, "Notification", "The name you picked does already exist.");
  return isFree;
}

void Ide::addPlotGroup()
{
  const auto nameOf = [](size_t number) { return "Plotgroup#" + std::to_string(number); };
  // The count is only a first guess. If #0 and #2 are left after #1 was deleted, it is 2, which is
  // taken, so the loop suggests #3.
  size_t number = mGroup->getPlotGroupNames().size();
  while (mGroup->plotGroupNameExists(nameOf(number))) // since earlier ones may have been deleted
    ++number;
  const QString name = askPlotGroupName(QString::fromStdString(nameOf(number)));
  if (name.isEmpty() || !checkPlotGroupName(name))
    return;
  mGroup->addPlotGroup(name.toStdString());
  loadPlotGroupsIntoComboBox();
  // Refilling may have selected a visible group instead of the new one.
  mpPlotGroupsComboBox->setCurrentText(name);
  architectureChanged();
}

void Ide::renamePlotGroup()
{
  const QString present = mpPlotGroupsComboBox->currentText(), name = askPlotGroupName(present);
  // The unchanged name has to be caught before checkPlotGroupName(), which would report it as
  // taken.
  if (name.isEmpty() || name == present || !checkPlotGroupName(name))
    return;
  mGroup->renamePlotGroup(present.toStdString(), name.toStdString());
  loadPlotGroupsIntoComboBox();
  mpPlotGroupsComboBox->setCurrentText(name);
  architectureChanged();
}

void Ide::deletePlotGroup()
{
  const QString name = mpPlotGroupsComboBox->currentText();
  if (QMessageBox::question(this, "Delete Plot Group", "This will delete " + name + ". Proceed?") != QMessageBox::Yes)
    return;
  mGroup->removePlotGroup(name.toStdString());
  loadPlotGroupsIntoComboBox();
  architectureChanged();
}
}
