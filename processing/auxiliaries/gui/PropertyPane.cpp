/*
 * Builds a table of names and editors for an object and rebuilds it when the structure changes.
 * display() empties the table and walks the object depth first: append() handles an object,
 * addPropertyRow() a parameter, and appendObjects() descends into what that parameter holds. The
 * connections of the current rows hang on mContext and mRelay, which resetContents() replaces.
 * Changes of structure go through redrawLater() to redraw(), which finds the object by the weak
 * pointer mDisplayed.
 */
#include "processing/auxiliaries/gui/PropertyPane.h"

#include "auxiliaries/ObjectListParameter.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/auxiliaries/gui/parameterSignals.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QPushButton>
#include <QScrollBar>

namespace lirka::proc::aux::gui
{
namespace
{
QLabel* makeLabel(const std::string& text)
{
  auto* const label = new QLabel(QString::fromStdString(text));
  label->setContentsMargins(4, 0, 4, 0);
  label->setToolTip(label->text()); // for names that are too long for their column
  return label;
}

void setBold(QWidget* widget, bool isBold)
{
  QFont font = widget->font();
  font.setBold(isBold);
  widget->setFont(font);
}
}

PropertyPane::PropertyPane(QWidget* parent) : QTableWidget(1, 2, parent), mpAdvanced(new QCheckBox)
{
  setHorizontalHeaderLabels({"Property", "Value"});
  setSelectionMode(QAbstractItemView::NoSelection);
  setTabKeyNavigation(false);
  setAlternatingRowColors(true);
  setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
  horizontalHeader()->setStretchLastSection(true);
  verticalHeader()->hide();
  setSpan(0, 0, 1, 2);
  setCellWidget(0, 0, mpAdvanced);
  connect(mpAdvanced, &QCheckBox::toggled, this, &PropertyPane::redraw);
  resetContents();
}

PropertyPane::~PropertyPane() = default;

// The box emits toggled just when its state changes, so the rows are not rebuilt if it has the
// wanted state already.
void PropertyPane::showAdvanced(bool show) { mpAdvanced->setChecked(show); }
bool PropertyPane::showAdvanced() const { return mpAdvanced->isChecked(); }

std::string PropertyPane::getInstanceTypeId(const lirka::aux::ConfigurablePtr& configurable) const
{
  return lirka::aux::objectTypeToString(*configurable);
}

void PropertyPane::display(const lirka::aux::ConfigurablePtr& configurable)
{
  resetContents();
  // Comes after resetContents(), which clears this pointer.
  mDisplayed = configurable;
  const int row = addRow();
  setSpan(row, 0, 1, 2);
  setCellWidget(row, 0, makeLabel(getInstanceTypeId(configurable)));
  mpAdvanced->setText(QString("show advanced (%1)").arg(configurable->countAdvanced()));
  // The empty name leaves out the heading, as the row above already shows the type.
  append("", configurable);
  resizeRowsToContents();
}

void PropertyPane::resetContents()
{
  mContext = std::make_unique<QObject>();
  // Has to go before the rows do: its slots hold plain pointers to the name labels, which
  // setRowCount() deletes.
  mRelay = std::make_unique<proc::gui::Relay>();
  mDisplayed.reset();
  mpAdvanced->setText("show advanced");
  // Row 0 with the check box stays for good; everything below it goes, together with its widgets.
  setRowCount(1);
  resizeRowToContents(0);
}

void PropertyPane::redraw()
{
  // This strong pointer keeps the object alive during display(), which resets the weak one on its
  // way.
  const lirka::aux::ConfigurablePtr displayed = mDisplayed.lock();
  if (!displayed)
    return;
  // Rebuilding shrinks the table to one row for a moment, and the scroll position would be lost
  // with that.
  const int scroll = verticalScrollBar()->value();
  display(displayed);
  verticalScrollBar()->setValue(scroll);
}

/// An editor that has caused the change must end first.
void PropertyPane::redrawLater()
{
  // Queued on mContext, so a call still pending when the content is replaced is dropped. If three
  // calls are waiting, the first one redraws and thereby discards the other two.
  QMetaObject::invokeMethod(
    mContext.get(), [this] { redraw(); }, Qt::QueuedConnection);
}

// Rows

void PropertyPane::append(const std::string& name, const lirka::aux::ConfigurablePtr& configurable)
{
  if (!name.empty())
    addHeadingRow(name);
  append(configurable->getParameters());
  mRelay->keep(configurable->connectToTreeChangedSignal(mRelay->latest([this] { redrawLater(); })));
  // An advanced child is left out with its whole subtree, even if that contains parameters that
  // are not advanced.
  for (const auto& [childName, child] : configurable->configurableChildren())
    if (!child->isAdvanced() || showAdvanced())
      append(childName, child);
}

void PropertyPane::append(const lirka::aux::Configurable::Parameters& parameters)
{
  for (const lirka::aux::ParameterPtr& parameter : parameters)
    if (!parameter->isHidden() && (!parameter->isAdvanced() || showAdvanced()))
      addPropertyRow(parameter);
}

int PropertyPane::addRow()
{
  const int row = rowCount();
  insertRow(row);
  return row;
}

void PropertyPane::addHeadingRow(const std::string& text)
{
  auto* const heading = new QLabel(QString::fromStdString(text));
  QFont font = heading->font();
  font.setPointSize(font.pointSize() + 1);
  font.setBold(true);
  heading->setFont(font);
  heading->setAlignment(Qt::AlignCenter);
  heading->setAutoFillBackground(true);
  heading->setBackgroundRole(QPalette::Dark);
  heading->setForegroundRole(QPalette::Light);
  const int row = addRow();
  setSpan(row, 0, 1, 2);
  setCellWidget(row, 0, heading);
}

void PropertyPane::addPropertyRow(const lirka::aux::ParameterPtr& parameter)
{
  const std::string name = parameter->getName();
  // Such a parameter gets a heading and, below it, an ordinary row with its own editor; its
  // objects follow after that.
  if (parameter->hasSingleConfigurableChild() || parameter->canHaveConfigurableChildren())
    addHeadingRow(name);
  const int row = addRow();
  auto* const label = makeLabel(name);
  setBold(label, true); // as it is once the parameter has changed
  // The column grows to the widest name but a name can claim half of the pane at most. In a pane
  // 300 wide, a name of 200 widens a column of 100 to 150.
  setColumnWidth(0, std::max(columnWidth(0), std::min(label->sizeHint().width(), width() / 2)));
  setCellWidget(row, 0, label);
  QWidget* const editor = makeEditorFor(parameter, false, this);
  setCellWidget(row, 1, editor);
  // The fallback label is no Parameter, so the cast gives null and nothing is connected. The
  // captured row number stays right because rows are added at the end until mContext is replaced.
  if (const auto* const resizing = qobject_cast<Parameter*>(editor)) // Queued, since its own layout comes first.
    connect(
      resizing, &Parameter::heightChanged, mContext.get(), [this, row] { resizeRowToContents(row); },
      Qt::QueuedConnection);
  follow(parameter, label);
  appendObjects(parameter);
}

void PropertyPane::follow(const lirka::aux::ParameterPtr& parameter, QLabel* name)
{
  // Bold marks a parameter whose changed flag is set. It is called once directly, since the signal
  // reports later changes only.
  const auto showState = [name, parameter] { setBold(name, parameter->isChanged()); };
  showState();
  const bool holdsObjects = parameter->hasSingleConfigurableChild() || parameter->canHaveConfigurableChildren();
  ParameterSignals& changes = signalsOf(*parameter);
  mRelay->keep(changes.changedFlagChanged.connect(mRelay->latest(showState)));
  mRelay->keep(changes.valueChanged.connect(mRelay->latest([this, holdsObjects] {
    Q_EMIT settingsChanged();
    if (!holdsObjects)
      return;
    Q_EMIT objectsChanged();
    redrawLater();
  })));
}

void PropertyPane::appendObjects(const lirka::aux::ParameterPtr& parameter)
{
  // No further heading here, since addPropertyRow() has already put the parameter's name above.
  if (parameter->hasSingleConfigurableChild())
    return append(parameter->getSingleConfigurableChild()->getParameters());
  const auto list = boost::dynamic_pointer_cast<lirka::aux::ObjectListParameter>(parameter);
  // For a parameter that is not a list the cast gives null, which ends the loop before its first
  // round. A list named "items" with two objects gets the headings "items[0]" and "items[1]".
  for (size_t i = 0; list && i < list->size(); ++i)
  {
    addHeadingRow(list->getName() + "[" + std::to_string(i) + "]");
    // The heading just added is the last row, and its label serves as the container for the
    // button.
    auto* const layout = new QHBoxLayout(cellWidget(rowCount() - 1, 0));
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(makeRemoveButton(list, i), 0, Qt::AlignRight); // first, since the Tab key goes in this order
    append("", list->getConfigurableChild(i));
  }
}
}

#include "processing/auxiliaries/gui/moc_PropertyPane.cpp"
