/*
 * Shows the parameter links of a group and its inner groups in a tree, and edits the selected one
 * beside it. Selecting a row copies the link's ends into four text fields and its settings into a
 * panel. Finished texts are read back into elements and parameters, and new ends go to the undo
 * stack as commands. Changed settings are only marked at first and pushed by applySettings, which
 * therefore runs before the selection or the ends change and when the dialog closes. Signals of
 * the groups rebuild the tree.
 */
#include "processing/gui/AdvancedParameterLinker.h"

#include "auxiliaries/ParameterLink.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/lockedValue.h"
#include "processing/auxiliaries/gui/Configurable.h"
#include "processing/keepParameterLinks.h"
#include "processing/undoRedo/commands/ChangeLink.h"

#include <QComboBox>
#include <QCompleter>
#include <QFormLayout>
#include <QHeaderView>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QSignalBlocker>
#include <QStringListModel>
#include <QTreeWidget>

namespace lirka::proc::gui
{
using lirka::aux::ParameterLink;
using lirka::aux::ParameterPtr;
using undoRedo::commands::ChangeLink;

namespace
{
using LinkFactory = lirka::aux::FactoryManager<lirka::aux::ParameterLinkPtr>;

// Remembers what a tree row stands for. The row keeps its group alive, while the link is a plain
// pointer that is only compared, so it does no harm when the link is gone.
struct Row : QTreeWidgetItem
{
  Row(const GroupPtr& group, const ParameterLink* link) : group(group), link(link) {}
  const GroupPtr group;
  const ParameterLink* const link; // null in the row of a group
};

/// An empty text names the group itself, so "(not set)" is a text as well. Users who click there write in its place.
class EndEdit : public QLineEdit
{
  void mousePressEvent(QMouseEvent* event) override
  {
    // The base class places the cursor and drops any selection, so the text can be selected only
    // afterwards.
    QLineEdit::mousePressEvent(event);
    if (text() == "(not set)")
      selectAll();
  }
};

/// Empty when the parameter is the group's own.
QString elementText(const ElementPtr& element, const ParameterPtr& parameter, const std::string& path)
{
  // A missing element has two meanings. With a parameter the end belongs to the group, and the
  // text is empty; without one the end is not set, and the path is shown as it is.
  return !element && parameter ? "" : QString::fromStdString(path);
}

// Element "field" and parameter "size" give "field.size"; for a parameter of the group itself just
// "size" is left.
QString endText(const QString& element, const std::string& parameter)
{
  return (element.isEmpty() ? "" : element + ".") + QString::fromStdString(parameter);
}

void showTexts(QTreeWidgetItem* row, const proc::Group::ParameterLinkInfo& info)
{
  const ParameterLink& link = *info.link;
  const QString source = elementText(info.sourceElement, link.getSource(), info.getSourceElementPath());
  const QString target = elementText(info.targetElement, link.getTarget(), info.getTargetElementPath());
  row->setText(0, endText(source, info.getSourceParameterPath()));
  row->setText(1, endText(target, info.getTargetParameterPath()));
}

void offer(const QStringList& words, const QLineEdit* edit)
{
  // The cast holds because addEdits makes each completer from a list of strings, which gives it a
  // model of this type.
  static_cast<QStringListModel*>(edit->completer()->model())->setStringList(words);
}
}

AdvancedParameterLinker::AdvancedParameterLinker(const GroupPtr& group, QWidget* parent)
  : QDialog(parent),
    mGroup(group),
    mpLinkTree(new QTreeWidget),
    mpLinkTypeSelector(new QComboBox),
    mpAddButton(new QPushButton("+")),
    mpRemoveButton(new QPushButton("-")),
    mpLinkParameters(new lirka::proc::aux::gui::Configurable)
{
  // Qt puts its mark for unsaved changes in place of "[*]" once the window is set as modified.
  setWindowTitle("Parameter linking[*]");
  resize(900, 500);
  auto* const layout = new QHBoxLayout(this);
  layout->addLayout(buildTree(), 3);
  layout->addLayout(buildEditors(), 2);
  follow(group);
  // Filling the tree also updates the text fields and buttons, so both halves of the dialog must
  // exist by now.
  fillTree();
}

QLayout* AdvancedParameterLinker::buildTree()
{
  mpLinkTree->setHeaderLabels({"source", "target"});
  mpLinkTree->header()->setSectionResizeMode(QHeaderView::Stretch);
  for (const std::string& type : lirka::aux::Singleton<LinkFactory>::getInstance()->listTypes())
    mpLinkTypeSelector->addItem(QString::fromStdString(type));
  for (QPushButton* button : {mpAddButton, mpRemoveButton}) // Return ends the editing of a text.
    button->setAutoDefault(false);
  auto* const buttons = new QHBoxLayout;
  buttons->addWidget(mpLinkTypeSelector, 1);
  buttons->addWidget(mpAddButton);
  buttons->addWidget(mpRemoveButton);
  connect(mpLinkTree, &QTreeWidget::itemSelectionChanged, this, &AdvancedParameterLinker::itemSelectionChanged);
  connect(mpAddButton, &QPushButton::clicked, this, &AdvancedParameterLinker::addLinkClicked);
  connect(mpRemoveButton, &QPushButton::clicked, this, &AdvancedParameterLinker::removeLinkClicked);
  auto* const layout = new QVBoxLayout;
  layout->addWidget(mpLinkTree);
  layout->addLayout(buttons);
  return layout;
}

QLayout* AdvancedParameterLinker::buildEditors()
{
  auto* const form = new QFormLayout;
  mSource = addEdits(form, "source");
  mTarget = addEdits(form, "target");
  auto* const layout = new QVBoxLayout;
  layout->addLayout(form);
  layout->addWidget(mpLinkParameters, 1);
  // A change is only noted here. However many follow, they become one undo step when applySettings
  // runs.
  connect(mpLinkParameters, &lirka::proc::aux::gui::Configurable::settingsChanged, this, [this] {
    mSettings.haveChanged = true;
    setWindowModified(true);
  });
  connect(this, &QDialog::finished, this, &AdvancedParameterLinker::applySettings);
  return layout;
}

/// On the way to "field 2" the text also names "field", so what users type counts when they have finished.
AdvancedParameterLinker::EndEdits AdvancedParameterLinker::addEdits(QFormLayout* form, const QString& name)
{
  const EndEdits edits{new EndEdit, new EndEdit};
  form->addRow(name + " element", edits.element);
  form->addRow(name + " parameter", edits.parameter);
  for (QLineEdit* const edit : {edits.element, edits.parameter})
  {
    edit->setCompleter(new QCompleter(QStringList(), edit));
    // The signal also comes when a field merely loses the focus, so only a text that was typed
    // counts.
    connect(edit, &QLineEdit::editingFinished, this, [this, edit] {
      if (edit->isModified())
        linkInfoChanged();
    });
    connect(edit, &QLineEdit::textChanged, this, [this, edit] {
      // Typing marks the field as modified, whereas a text set by the completer clears that mark.
      // A chosen completion thus takes effect at once and typed text waits until it is finished.
      if (!edit->isModified()) // a completion that was chosen
        linkInfoChanged();
    });
  }
  connect(edits.element, &QLineEdit::textEdited, this, [this, edits] {
    if (const LinkInfo* const info = getCurrentLinkInfo())
      readEnd(edits, info->group.lock()); // lets the Tab key reach the parameter
  });
  return edits;
}

// Watches the group and, by recursion, the groups in it. An added link is passed on so that the
// rebuilt tree selects it; after a removal nothing is selected.
void AdvancedParameterLinker::follow(const GroupPtr& group)
{
  mRelay.keep(group->connectToParameterLinkAddedSignal(
    mRelay.each([this](const LinkInfo& added) { fillTree(added.link.get()); })));
  mRelay.keep(group->connectToParameterLinkRemovedSignal(mRelay.latest([this] { fillTree(); })));
  for (const GroupPtr& inner : group->findAll<proc::Group>())
    follow(inner);
}

// The tree

void AdvancedParameterLinker::fillTree(const ParameterLink* selected)
{
  // Clearing and selecting would report selections of a half-built tree. With the signals blocked,
  // the single call at the end updates the editors.
  const QSignalBlocker blocker(mpLinkTree);
  mpLinkTree->clear();
  addGroup(mpLinkTree->invisibleRootItem(), mGroup);
  for (QTreeWidgetItemIterator row(mpLinkTree); selected && *row; ++row)
    if (static_cast<const Row*>(*row)->link == selected)
      mpLinkTree->setCurrentItem(*row);
  itemSelectionChanged();
}

void AdvancedParameterLinker::addGroup(QTreeWidgetItem* parent, const GroupPtr& group)
{
  auto* const row = new Row(group, nullptr);
  row->setText(0, QString::fromStdString(group->getName()));
  row->setIcon(0, QIcon(":/group.svg"));
  // The row must be in the tree before it can be spanned or expanded, since both are settings of
  // the view.
  parent->addChild(row);
  row->setFirstColumnSpanned(true);
  row->setExpanded(true);
  for (const LinkInfo& info : group->getParameterLinks())
  {
    auto* const linkRow = new Row(group, info.link.get());
    linkRow->setIcon(0, QIcon(":/lirka/auxiliaries/gui/link.svg"));
    showTexts(linkRow, info);
    row->addChild(linkRow);
  }
  for (const GroupPtr& inner : group->findAll<proc::Group>())
    addGroup(row, inner);
}

// Searches the group's list anew at each call, so a row whose link has been removed gives null, as
// do a group's row and an empty selection. The result points into that list and must not be kept
// beyond a change of it.
AdvancedParameterLinker::LinkInfo* AdvancedParameterLinker::getCurrentLinkInfo() const
{
  const QList<QTreeWidgetItem*> selected = mpLinkTree->selectedItems();
  const Row* const row = selected.isEmpty() ? nullptr : static_cast<const Row*>(selected.first());
  if (row)
    for (LinkInfo& info : row->group->getParameterLinks())
      if (info.link.get() == row->link)
        return &info;
  return nullptr;
}

// Without a selection, new links go to the outermost group.
GroupPtr AdvancedParameterLinker::getCurrentGroup() const
{
  const QList<QTreeWidgetItem*> selected = mpLinkTree->selectedItems();
  return selected.isEmpty() ? mGroup : static_cast<const Row*>(selected.first())->group;
}

void AdvancedParameterLinker::itemSelectionChanged()
{
  // The pending settings still belong to the link selected before, and showLink below would
  // overwrite them.
  applySettings();
  const LinkInfo* const info = getCurrentLinkInfo();
  const bool isOwn = !getCurrentGroup()->isDefinedElsewhere(); // else no file would keep the change
  mpAddButton->setEnabled(isOwn);
  mpAddButton->setToolTip(isOwn ? "" : "Only the file that the group follows can link what is in it");
  mpRemoveButton->setEnabled(info && isOwn);
  for (QLineEdit* edit : {mSource.element, mSource.parameter, mTarget.element, mTarget.parameter})
  {
    // Clearing a field would otherwise look like a chosen completion and start linkInfoChanged.
    const QSignalBlocker blocker(edit);
    edit->clear();
    edit->setEnabled(info);
    edit->setReadOnly(!isOwn);
  }
  if (info)
    showLink(*info);
  else
    mpLinkParameters->clear();
}

void AdvancedParameterLinker::showLink(const LinkInfo& info)
{
  const GroupPtr group = info.group.lock();
  QStringList names;
  for (const auto& [name, element] : group->getElements())
    names.append(QString::fromStdString(name));
  // Both texts are set before readEnd, which takes the element and the parameter from them and
  // offers the names that fit.
  const auto showEnd = [&](const EndEdits& edits, const QString& element, const std::string& parameter) {
    const QSignalBlocker elementBlocker(edits.element), parameterBlocker(edits.parameter);
    edits.element->setText(element);
    edits.parameter->setText(QString::fromStdString(parameter));
    offer(names, edits.element);
    readEnd(edits, group);
  };
  showEnd(mSource, elementText(info.sourceElement, info.link->getSource(), info.getSourceElementPath()),
          info.getSourceParameterPath());
  showEnd(mTarget, elementText(info.targetElement, info.link->getTarget(), info.getTargetElementPath()),
          info.getTargetParameterPath());
  mpLinkParameters->display(info.link, group->isDefinedElsewhere());
  // The settings as they are now become the state that an undo returns to.
  mSettings = {group, info.link, ChangeLink::settingsOf(*info.link)};
}

// Editing

/// Also offers the parameters of the element, if there is one.
AdvancedParameterLinker::End AdvancedParameterLinker::readEnd(const EndEdits& edits, const GroupPtr& group)
{
  // Both members stay null when the text names no element, and the parameter field is then
  // disabled. An empty text stands for the group itself. The element may also be found while the
  // parameter is still unknown.
  End end;
  try
  {
    const std::string path = edits.element->text().toStdString();
    end.element = path.empty() ? group : group->getElement(GroupPath(path));
    QStringList names;
    for (const ParameterPtr& parameter : end.element->getParameters())
      names.append(QString::fromStdString(parameter->getName()));
    offer(names, edits.parameter);
    end.parameter = findParameter(end.element, edits.parameter->text().toStdString());
  }
  catch (const lirka::aux::InvalidNameException&) // no such element
  {}
  edits.parameter->setEnabled(end.element != nullptr);
  return end;
}

namespace
{
template<class T> bool isEmptyList(const ParameterPtr& parameter)
{
  // A parameter that is no list of this type gives a null pointer and counts as not empty.
  const auto* list = dynamic_cast<const lirka::aux::VectorParameter<T>*>(parameter.get());
  return list && lirka::aux::lockedValue(list).empty();
}

/// Lists that users add to a group have no entries, and only the parameter that follows them knows how many it needs.
void fillNewList(const ElementPtr& owner, const ParameterPtr& list, const ParameterPtr& follower)
{
  // Only empty lists of these two number types that belong to a group take over the follower's
  // entries; a list with entries keeps them.
  const bool isEmpty = isEmptyList<double>(list) || isEmptyList<unsigned int>(list);
  if (isEmpty && dynamic_cast<const proc::Group*>(owner.get()) && list->canCopyFrom(follower))
    list->copyValueFrom(follower);
}
}

/// A link that has ends keeps them until the texts name two others.
void AdvancedParameterLinker::linkInfoChanged()
{
  // Settings changed earlier become an undo step of their own, before the one for the new ends.
  applySettings();
  LinkInfo* const info = getCurrentLinkInfo();
  if (!info)
    return;
  // The texts count as read from here on, so leaving a field later does not handle them again.
  for (QLineEdit* edit : {mSource.element, mSource.parameter, mTarget.element, mTarget.parameter})
    edit->setModified(false);
  const GroupPtr group = info->group.lock();
  const End source = readEnd(mSource, group), target = readEnd(mTarget, group);
  const bool isComplete = source.parameter && target.parameter;
  // An incomplete end changes nothing in a link that has ends. A new link goes on, so that its row
  // can already show the element that was found.
  if (!isComplete && info->link->getSource())
    return;
  // Unchanged ends push no command, so finishing a field with the same names leaves the undo stack
  // as it is.
  if (isComplete && (source.parameter != info->link->getSource() || target.parameter != info->link->getTarget()))
    linkParameters(*info, source, target);
  if (source.element)
    info->sourceElement = source.element == group ? nullptr : source.element;
  if (target.element)
    info->targetElement = target.element == group ? nullptr : target.element;
  showTexts(mpLinkTree->selectedItems().first(), *info);
  setWindowModified(true);
}

void AdvancedParameterLinker::linkParameters(const LinkInfo& info, const End& source, const End& target)
{
  // The list is filled before the command links it, so that its number of entries fits the target
  // from the start.
  fillNewList(source.element, source.parameter, target.parameter);
  const auto pathOf = [](const EndEdits& edits) {
    return ChangeLink::End{edits.element->text().toStdString(), edits.parameter->text().toStdString()};
  };
  const GroupPtr group = info.group.lock();
  undoRedo::push(std::make_unique<ChangeLink>(nullptr, group, info.link, pathOf(mSource), pathOf(mTarget)));
}

// Pushes pending settings as one undo step, and does nothing if there are none or if the link has
// no ends yet.
void AdvancedParameterLinker::applySettings()
try
{
  // The mark is cleared before anything else, so a failing command is not tried again at the next
  // selection. It is also tested first, which keeps the link from being used before one was shown.
  if (std::exchange(mSettings.haveChanged, false) && mSettings.link->getSource())
    undoRedo::push(
      std::make_unique<ChangeLink>(nullptr, mSettings.group, mSettings.link,
                                   std::exchange(mSettings.former, ChangeLink::settingsOf(*mSettings.link))));
}
catch (const lirka::aux::InvalidNameException& error) // An equation may name a variable that no link knows.
{
  QMessageBox::critical(this, "The link cannot compute", QString::fromStdString(error.getMessage()));
}

void AdvancedParameterLinker::addLinkClicked()
{
  // The index is -1 when no type of link is registered.
  if (mpLinkTypeSelector->currentIndex() < 0)
    return;
  // The link starts without ends. The group's signal then rebuilds the tree with the new row
  // selected, ready for the texts.
  getCurrentGroup()->addParameterLink(
    nullptr, nullptr,
    lirka::aux::Singleton<LinkFactory>::getInstance()->allocate(mpLinkTypeSelector->currentText().toStdString()));
  setWindowModified(true);
}

void AdvancedParameterLinker::removeLinkClicked()
{
  const LinkInfo* const info = getCurrentLinkInfo();
  if (!info)
    return;
  // Removing the link rebuilds the tree, and that calls applySettings, which would otherwise push
  // a change for the removed link.
  mSettings.haveChanged = false; // They shall change nothing any more.
  undoRedo::push(std::make_unique<ChangeLink>(nullptr, info->group.lock(), info->link));
  setWindowModified(true);
}
}
