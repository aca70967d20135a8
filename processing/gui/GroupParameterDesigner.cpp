#include "processing/gui/GroupParameterDesigner.h"

#include "auxiliaries/ParameterDeclaration.h"
#include "processing/Group.h"
#include "processing/gui/showException.h"

#include <QComboBox>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace lirka::proc::gui
{
using lirka::aux::ParameterPtr;

namespace
{
struct Row : QTreeWidgetItem
{
  explicit Row(const ParameterPtr& parameter) : parameter(parameter) { showName(); }
  void showName() { setText(0, QString::fromStdString(parameter->getName())); }
  const ParameterPtr parameter;
};

void renameParameter(QTreeWidgetItem* item)
{
  Row& row = *static_cast<Row*>(item);
  const std::string name = row.text(0).toStdString();
  if (name == row.parameter->getName())
    return;
  try
  {
    row.parameter->setName(name);
    row.treeWidget()->window()->setWindowModified(true);
  }
  catch (const lirka::aux::ExceptionBase&) // The group refuses it.
  {
    row.showName();
    showCurrentException();
  }
}
}

GroupParameterDesigner::GroupParameterDesigner(const GroupPtr& group, QWidget* parent)
  : QDialog(parent),
    mGroup(group),
    mpTypeSelector(new QComboBox),
    mpParameterDisplay(new QTreeWidget)
{
  setWindowTitle("Parameters of " + QString::fromStdString(group->getName()) + "[*]");
  resize(537, 443);
  auto* const addButton = new QPushButton("add");
  auto* const deleteButton = new QPushButton("delete selected");
  for (QPushButton* button : {addButton, deleteButton}) // Return ends the editing of a name.
    button->setAutoDefault(false);
  auto* const adding = new QHBoxLayout;
  adding->addWidget(mpTypeSelector, 1);
  adding->addWidget(addButton);
  auto* const layout = new QVBoxLayout(this);
  layout->addLayout(adding);
  layout->addWidget(mpParameterDisplay);
  layout->addWidget(deleteButton, 0, Qt::AlignHCenter);
  mpParameterDisplay->setHeaderLabel("name");
  mpParameterDisplay->setRootIsDecorated(false);
  mpParameterDisplay->setAlternatingRowColors(true);
  mpParameterDisplay->setSelectionMode(QAbstractItemView::ExtendedSelection);
  fillParameterTypeBox();
  for (const ParameterPtr& parameter : group->getCustomParameters())
    addParameterToList(parameter);

  connect(addButton, &QPushButton::clicked, this,
          [this] { mGroup->addCustomParameter(mpTypeSelector->currentText().toStdString(), "new parameter"); });
  connect(deleteButton, &QPushButton::clicked, this, &GroupParameterDesigner::deleteClicked);
  connect(mpParameterDisplay, &QTreeWidget::itemChanged, this, &renameParameter);
  mRelay.keep(group->connectToCustomParameterAddedSignal(mRelay.each([this](const ParameterPtr& parameter) {
    addParameterToList(parameter);
    setWindowModified(true);
  })));
  mRelay.keep(group->connectToCustomParameterRemovedSignal(mRelay.each([this](const ParameterPtr& parameter) {
    removeParameterFromList(parameter);
    setWindowModified(true);
  })));
}

void GroupParameterDesigner::fillParameterTypeBox()
{
  const auto manager = lirka::aux::Singleton<lirka::aux::DeclarationManagerTemplate<ParameterPtr>>::getInstance();
  for (const std::string& category : manager->listCategories())
    for (const auto& declaration : manager->getCategoryEntries(category))
      mpTypeSelector->addItem(QString::fromStdString(declaration->getClassName()));
}

void GroupParameterDesigner::deleteClicked()
{
  for (const QTreeWidgetItem* item : mpParameterDisplay->selectedItems())
    mGroup->removeCustomParameter(static_cast<const Row*>(item)->parameter->getName());
}

void GroupParameterDesigner::addParameterToList(const ParameterPtr& parameter)
{
  auto* const row = new Row(parameter);
  row->setFlags(row->flags() | Qt::ItemIsEditable);
  row->setToolTip(0, QString::fromStdString(lirka::aux::getParameterTypeId(parameter)));
  mpParameterDisplay->addTopLevelItem(row);
}

void GroupParameterDesigner::removeParameterFromList(const ParameterPtr& parameter)
{
  for (QTreeWidgetItemIterator row(mpParameterDisplay); *row; ++row)
    if (static_cast<const Row*>(*row)->parameter == parameter)
      return delete *row;
}
}
