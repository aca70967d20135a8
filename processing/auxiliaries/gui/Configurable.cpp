/*
 * Builds a tree of rows for a list of root objects, and builds it again whenever their structure
 * changes. Each display() ends in rebuild(), which empties the tree and lets the append()
 * functions call each other down through parameters, child objects and object lists. On the way,
 * follow() ties each parameter's row to its signals. Nothing is patched in place when objects come
 * or go: rebuild() notes open rows, keyboard focus and scroll position first and puts them back
 * afterwards. The connections live in mContext and mRelay, which are replaced before the old rows
 * are deleted.
 */
#include "processing/auxiliaries/gui/Configurable.h"

#include "auxiliaries/LastingValue.h"
#include "auxiliaries/ObjectListParameter.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/Step.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/auxiliaries/gui/parameterSignals.h"
#include "processing/undoRedo/UndoStack.h"

#include <QAbstractSpinBox>
#include <QHeaderView>
#include <QPushButton>
#include <QScrollBar>
#include <QTreeWidget>
#include <optional>
#include <set>

namespace lirka::proc::aux::gui
{
namespace
{
const QString ADVANCED = "advanced";

std::string headingFor(const lirka::aux::Configurable& configurable)
{
  const std::string type = lirka::aux::objectTypeToString(configurable);
  const std::string name = lirka::aux::replaceAll(type, "(anonymous namespace)::", ""); // as in plug-ins
  // A step "lirka::proc::steps::Blur" becomes "Blur", and another object "lirka::aux::Blur"
  // becomes "lirka.aux.Blur". Without any colon rfind() gives npos, and npos + 1 is 0, so the
  // whole name stays.
  return dynamic_cast<const Step*>(&configurable) ? name.substr(name.rfind(':') + 1)
                                                  : lirka::aux::replaceAll(name, "::", ".");
}

/// Parameters that change what fits together have a colour of their own, and so have those that follow others.
QColor colorOf(const lirka::aux::Parameter& parameter)
{
  static const std::set<std::string> sizes = {"dimensionality",
                                              "sizes",
                                              "size",
                                              "size x",
                                              "size y",
                                              "size z",
                                              "dimension",
                                              "order",
                                              "output dimensionality",
                                              "output dimension sizes",
                                              "output sizes",
                                              "output size",
                                              "number of bins",
                                              "bins",
                                              "VectorDimension",
                                              "number of vector entries",
                                              "bank size"};
  // A link outweighs the size colour. An invalid QColor stands for the ordinary text colour, which
  // follow() turns into an empty brush.
  if (parameter.isLinked())
    return QColor(204, 163, 0);
  return sizes.count(parameter.getName()) ? QColor(0, 0, 128) : QColor();
}

/// Boxes take the number in them when they are hidden. Here users are still writing it, and what it belongs to may have
/// ended.
void dropUnfinishedNumbers(const QTreeWidget& tree)
{
  // The signals stay blocked for good, so this suits boxes that are about to be deleted, as in
  // rebuild().
  for (QAbstractSpinBox* const box : tree.findChildren<QAbstractSpinBox*>())
    box->blockSignals(true);
}

/// The same row after a rebuild. Steps of one class have the same heading.
QString pathOf(QTreeWidgetItem& row)
{
  // A row "sigma" below the first root "Blur" has the path "0/Blur/sigma". The leading index keeps
  // two roots of one class apart. Siblings with the same text share a path.
  const QString parent =
    row.parent() ? pathOf(*row.parent()) : QString::number(row.treeWidget()->indexOfTopLevelItem(&row));
  return parent + "/" + row.text(0);
}

/// Where users have opened the advanced parameters.
std::set<QString> openedAdvanced(QTreeWidget& tree)
{
  std::set<QString> paths;
  for (QTreeWidgetItemIterator row(&tree); *row; ++row)
    if ((*row)->text(0) == ADVANCED && (*row)->isExpanded())
      paths.insert(pathOf(**row));
  return paths;
}

/// The control of a row that has the keyboard.
struct Focus
{
  QString path;
  // The index among all widgets inside the row's editor. It finds the same control again as long
  // as the new editor is built alike.
  int control;
  bool isSelected; ///< What users type replaces its text.
};

std::optional<Focus> findFocus(QTreeWidget& tree)
{
  // The window remembers its focus widget even while another window is active. If there is none,
  // or if it lies outside the editors, indexOf() gives -1 and no row matches.
  QWidget* const focused = tree.window()->focusWidget();
  for (QTreeWidgetItemIterator row(&tree); *row; ++row)
    if (const QWidget* const editor = tree.itemWidget(*row, 1))
      if (const int control = editor->findChildren<QWidget*>().indexOf(focused); control >= 0)
        return Focus{pathOf(**row), control, !focused->inputMethodQuery(Qt::ImCurrentSelection).toString().isEmpty()};
  return std::nullopt;
}

// Does nothing if the row is gone, or if its editor now has fewer controls, as value() then gives
// null. The reason for the focus matters: a line edit that gets it by the Tab key selects its
// whole text, so that typing replaces it as before.
void restore(const Focus& focus, QTreeWidget& tree)
{
  for (QTreeWidgetItemIterator row(&tree); *row; ++row)
    if (const QWidget* const editor = tree.itemWidget(*row, 1); editor && pathOf(**row) == focus.path)
      if (QWidget* const control = editor->findChildren<QWidget*>().value(focus.control))
        return control->setFocus(focus.isSelected ? Qt::TabFocusReason : Qt::OtherFocusReason);
}

/// By itself the Tab key would go from the other parameters up into the advanced ones, in the order of the object.
void leadKeyboardFromRowToRow(QTreeWidget& tree)
{
  QWidget* last = nullptr;
  for (QTreeWidgetItemIterator row(&tree); *row; ++row)
    if (QWidget* const editor = tree.itemWidget(*row, 1))
      for (QWidget* const control :
           QList<QWidget*>{editor} + editor->findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly))
        if (control->focusPolicy() != Qt::NoFocus)
        {
          // Qt sets the order in pairs, so each control is tied to the one before it: a to b, then
          // b to c. Widgets deeper inside a control, such as the line edit of a spin box, are not
          // visited.
          QWidget::setTabOrder(last, control);
          last = control;
        }
}
}

Configurable::Configurable(QWidget* parent) : QWidget(parent), mTree(new QTreeWidget)
{
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(mTree);
  mTree->setColumnCount(2);
  mTree->setHeaderLabels({"Property", "Value"});
  mTree->setRootIsDecorated(false);
  mTree->setAlternatingRowColors(true);
  mTree->setSelectionMode(QAbstractItemView::NoSelection);
  mTree->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
  mTree->header()->resizeSection(0, mNameWidth);
  mTree->header()->setSectionResizeMode(1, QHeaderView::Stretch);
}

Configurable::~Configurable() = default;

void Configurable::display(const lirka::aux::ConfigurablePtr& configurable, bool readOnly)
{
  exchange({configurable}, readOnly);
}

void Configurable::display(const std::vector<lirka::aux::ConfigurablePtr>& configurables, bool readOnly)
{
  exchange(configurables, readOnly);
}

void Configurable::exchange(const std::vector<lirka::aux::ConfigurablePtr>& configurables, bool readOnly)
{
  mRoots = configurables;
  mIsReadOnly = readOnly;
  // Must come before rebuild(), which would otherwise bring back the scroll position of the
  // previous objects. Opened advanced rows do carry over where the paths agree, as for another
  // step of the same class.
  mTree->verticalScrollBar()->setValue(0);
  rebuild();
}

void Configurable::clear() { exchange({}, false); }

/// An editor that has caused the change must end first.
void Configurable::rebuildLater()
{
  // Qt drops queued calls when their context object dies. The first rebuild() replaces mContext,
  // so five changes in a row lead to one rebuild and not to five.
  QMetaObject::invokeMethod(
    mContext.get(), [this] { rebuild(); }, Qt::QueuedConnection);
}

void Configurable::rebuild()
{
  // These three read the old rows, so they must run before clear().
  const int scroll = mTree->verticalScrollBar()->value();
  const std::set<QString> opened = openedAdvanced(*mTree);
  const std::optional<Focus> focus = findFocus(*mTree);
  // The connections hold bare pointers to rows. They have to end before clear() deletes those
  // rows, or a late signal would write to a deleted one.
  mContext = std::make_unique<QObject>();
  mRelay = std::make_unique<proc::gui::Relay>();
  dropUnfinishedNumbers(*mTree);
  mTree->clear();
  for (const lirka::aux::ConfigurablePtr& root : mRoots)
  {
    QTreeWidgetItem* const heading =
      addHeading(mTree->invisibleRootItem(), QString::fromStdString(headingFor(*root)), true);
    heading->setFirstColumnSpanned(true);
    append(root, heading);
    const auto showAgain = mRelay->latest([this] { rebuildLater(); });
    mRelay->keep(root->connectToTreeChangedSignal(showAgain));
    mRelay->keep(root->connectToParameterAddedSignal(showAgain));
    mRelay->keep(root->connectToParameterRemovedSignal(showAgain));
  }
  // The set holds nothing but paths of advanced rows. Other rows with children open themselves
  // when they are made.
  for (QTreeWidgetItemIterator row(mTree); *row; ++row)
    if (opened.count(pathOf(**row)))
      (*row)->setExpanded(true);
  makeRoomForNames();
  leadKeyboardFromRowToRow(*mTree);
  if (focus)
    restore(*focus, *mTree);
  // A scroll bar clamps its value to its range, so the rows must be back before this.
  mTree->verticalScrollBar()->setValue(scroll);
}

void Configurable::makeRoomForNames()
{
  constexpr int MOST = 210; // leaves enough for the values in the editor's window
  // A width other than the one set here means that the user has dragged the column, and then it is
  // left alone.
  if (mTree->columnWidth(0) != mNameWidth)
    return;
  // QTreeView makes this function protected, while it is public in the base class.
  const int needed = static_cast<const QAbstractItemView*>(mTree)->sizeHintForColumn(0);
  // From 150, a need of 180 gives 180, a need of 260 gives 210, and a need of 100 changes nothing.
  // The column never shrinks here.
  mNameWidth = std::max(mNameWidth, std::min(needed, MOST));
  mTree->setColumnWidth(0, mNameWidth);
}

QTreeWidgetItem* Configurable::addHeading(QTreeWidgetItem* row, const QString& text, bool isRoot) const
{
  auto* const heading = new QTreeWidgetItem(row, {text});
  QFont font = mTree->font();
  font.setPointSize(font.pointSize() + (isRoot ? 2 : 1));
  font.setBold(!isRoot);
  heading->setFont(0, font);
  heading->setExpanded(true);
  if (!isRoot)
    for (const int column : {0, 1})
    {
      heading->setBackground(column, mTree->palette().dark());
      heading->setForeground(column, mTree->palette().light());
    }
  return heading;
}

void Configurable::append(const lirka::aux::ConfigurablePtr& configurable, QTreeWidgetItem* row)
{
  // Made first so that it stands above the other rows, and deleted below if nothing went into it,
  // for instance because all advanced parameters are hidden.
  auto* const advanced = new QTreeWidgetItem(row, {ADVANCED});
  for (const lirka::aux::ParameterPtr& parameter : configurable->getParameters())
    append(parameter, parameter->isAdvanced() ? advanced : row);
  for (const auto& [name, child] : configurable->configurableChildren())
  {
    QTreeWidgetItem* const heading = addHeading(child->isAdvanced() ? advanced : row, QString::fromStdString(name));
    heading->setFirstColumnSpanned(true);
    append(child, heading);
  }
  if (advanced->childCount() == 0)
    delete advanced;
}

void Configurable::append(const lirka::aux::ParameterPtr& parameter, QTreeWidgetItem* parent)
{
  // This also leaves out the objects inside a hidden parameter.
  if (parameter->isHidden())
    return;
  auto* const row = new QTreeWidgetItem(parent);
  QWidget* const editor = makeEditorFor(parameter, mIsReadOnly, mTree);
  mTree->setItemWidget(row, 1, editor);
  if (const auto* const resizing = qobject_cast<Parameter*>(editor)) // Queued, since its own layout comes first.
    connect(resizing, &Parameter::heightChanged, mTree, &QTreeWidget::doItemsLayout, Qt::QueuedConnection);
  follow(parameter, row);
  // A single object needs no heading: its parameters go directly below this row. Objects in a list
  // get one each, with a button.
  if (parameter->hasSingleConfigurableChild())
    append(parameter->getSingleConfigurableChild(), row);
  else if (parameter->canHaveConfigurableChildren())
    appendObjects(parameter, row);
  row->setExpanded(true);
}

void Configurable::appendObjects(const lirka::aux::ParameterPtr& parameter, QTreeWidgetItem* row)
{
  const auto list = boost::dynamic_pointer_cast<lirka::aux::ObjectListParameter>(parameter);
  // For a parameter that is no object list the cast gives null, and the loop ends at once.
  for (size_t i = 0; list && i < list->size(); ++i)
  {
    const lirka::aux::ConfigurablePtr object = list->getConfigurableChild(i);
    const std::string type = list->getTypeOfObject(object);
    // The third object, of type "filters.Gauss", is headed "[2] Gauss". A type without a dot is
    // shown whole.
    QTreeWidgetItem* const heading =
      addHeading(row, QString("[%1] %2").arg(i).arg(QString::fromStdString(type.substr(type.rfind('.') + 1))));
    // The button is made for the index i, which fits only while the list keeps its order. The
    // rebuild that follow() requests on a changed value makes new ones.
    QPushButton* const remove = makeRemoveButton(list, i);
    remove->setEnabled(!mIsReadOnly);
    mTree->setItemWidget(heading, 1, remove);
    append(object, heading);
  }
}

void Configurable::follow(const lirka::aux::ParameterPtr& parameter, QTreeWidgetItem* row)
{
  const lirka::aux::Parameter* const shown = parameter.get();
  // Captures bare pointers, so it must not outlive the row. It runs once now and then again on
  // each signal that can alter name, font or colour.
  const auto showState = [shown, row] {
    row->setText(0, QString::fromStdString(shown->getName()));
    row->setToolTip(0, row->text(0));
    QFont font = row->font(0);
    font.setBold(shown->isChanged());
    font.setItalic(shown->isLinked());
    row->setFont(0, font);
    const QColor color = colorOf(*shown);
    row->setForeground(0, color.isValid() ? color : QBrush());
  };
  showState();
  mRelay->keep(shown->connectToNameChangedSignal(mRelay->latest(showState)));
  const bool holdsObjects = parameter->canHaveConfigurableChildren() || parameter->hasSingleConfigurableChild();
  ParameterSignals& changes = signalsOf(*parameter);
  mRelay->keep(changes.changedFlagChanged.connect(mRelay->latest(showState)));
  if (const auto* const edits = undoRedo::UndoStack::current()) // by which links come and go
    connect(edits, &QUndoStack::indexChanged, mContext.get(), showState);
  const auto announce = mRelay->latest([this] { Q_EMIT settingsChanged(); });
  mRelay->keep(changes.valueChanged.connect([shown, announce] {
    // Files know nothing of what lasts for a trial, nor of its return.
    if (!lirka::aux::LastingValue::isTakenBack(shown) && !lirka::aux::Configurable::CopyingScope::exists())
      announce();
  }));
  // A new value can bring other objects, whose rows have to be made anew. Parameters without
  // objects keep their rows.
  if (holdsObjects)
    mRelay->keep(changes.valueChanged.connect(mRelay->latest([this] { rebuildLater(); })));
}
}

#include "processing/auxiliaries/gui/moc_Configurable.cpp"
