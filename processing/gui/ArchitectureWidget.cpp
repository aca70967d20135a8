/*
 * Builds a grid of plots, labels and buttons from a configuration tree. Templates are read first,
 * then entries, then the window size; an entry becomes either a cell or a template, whose own
 * entries go through addEntry again with an offset and inherited attributes. Each plot is
 * remembered with its entry and data, so that plotReplacedData can later find the data again and
 * rebuild just the plots whose data objects differ. Misplaced cells and bad templates are logged
 * and left out, whereas a plot without data throws and ends the reading.
 */
#include "processing/gui/ArchitectureWidget.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/gui/MultiPlotInterface.h"
#include "auxiliaries/gui/PlotManager.h"
#include "auxiliaries/partOf.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/DataPath.h"
#include "processing/DataRole.h"
#include "processing/Group.h"
#include "processing/Step.h"
#include "processing/gui/showException.h"

#include <QGridLayout>
#include <QMessageBox>
#include <QPushButton>

namespace lirka::proc::gui
{
using lirka::aux::ConfigurationNode;
using lirka::aux::partOf;
using lirka::aux::gui::MultiPlotInterface;
using lirka::aux::gui::PlotInterface;
using lirka::aux::gui::PlotManager;

namespace
{
constexpr int MAXIMUM_CELLS = 1000; // in a row or column: the layout takes memory for each

void warn(const std::string& message)
{
  lirka::aux::Singleton<lirka::aux::Log>::getInstance()->warning(message, "lirka::proc::gui::ArchitectureWidget");
}
void reportError(const std::string& message)
{
  lirka::aux::Singleton<lirka::aux::Log>::getInstance()->error(message, "lirka::proc::gui::ArchitectureWidget");
}

/// Throws for a value of another kind, which the tree's own get() would hide.
template<class T> T valueOf(const ConfigurationNode& node, const char* key, const T& valueWhenMissing)
{
  // Looks only at direct children and takes the key literally, so a dot in it would not lead to a
  // deeper level.
  const auto child = node.find(key);
  return child == node.not_found() ? valueWhenMissing : child->second.get_value<T>();
}

QLabel* makeMessage(const std::string& text)
{
  auto* const label = new QLabel(QString::fromStdString(text));
  label->setWordWrap(true);
  return label;
}

// The new cell takes over the plot through its layout. Only the plot has a stretch, so the title
// keeps its own height.
QWidget* addTitle(QWidget* plot, const std::string& title)
{
  auto* const cell = new QWidget;
  auto* const layout = new QVBoxLayout(cell);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(new QLabel(QString::fromStdString(title)), 0, Qt::AlignHCenter);
  layout->addWidget(plot, 1);
  return cell;
}

bool isSpan(int span) { return span == -1 || (span >= 1 && span <= MAXIMUM_CELLS); } // -1: up to the edge
// Takes a long long so that a sum of two ints can be tested before it is narrowed to the layout's
// int.
bool isPlace(long long place) { return place >= 0 && place < MAXIMUM_CELLS; }
}

ArchitectureWidget::ArchitectureWidget(const GroupPtr& group, QWidget* parent)
  : QWidget(parent),
    mGroup(group),
    mpLayout(new QGridLayout(this))
{}

void ArchitectureWidget::readConfiguration(const ConfigurationNode& node)
{
  if (node.count("entries") == 0)
    return warn("Could not entries for architecture widget.");
  // Has to precede the entries, which look up templates by name while they are read.
  readTemplates(partOf(node, "templates"));
  for (const auto& [key, entry] : partOf(node, "entries"))
    addEntry(entry, 0, 0, {});
  readConfig(partOf(node, "configuration"));
}

void ArchitectureWidget::readTemplates(const ConfigurationNode& templates)
{
  // emplace leaves an existing template as it is, so the first of two with the same name counts.
  for (const auto& [name, entries] : templates)
    if (!mTemplates.emplace(name, entries).second)
      reportError("Could not read template: there is already a template named \"" + name + "\".");
}

void ArchitectureWidget::readConfig(const ConfigurationNode& configuration)
{
  const ConfigurationNode& size = partOf(configuration, "default size");
  // A width or height alone has no effect.
  if (size.count("width") > 0 && size.count("height") > 0)
    resize(valueOf(size, "width", 0), valueOf(size, "height", 0));
}

// Cells

void ArchitectureWidget::addEntry(const ConfigurationNode& entry, int rowOffset, int columnOffset,
                                  const BaseCellAttributes& base)
{
  // Widened before adding: a row of 2147483647 inside a template placed at row 1 would overflow an
  // int, but here gives 2147483648, which isPlace rejects.
  const long long row = valueOf(entry, "row", 0) + static_cast<long long>(rowOffset);
  const long long column = valueOf(entry, "column", 0) + static_cast<long long>(columnOffset);
  // Each attribute falls back to the base on its own, so an entry may set its row span and still
  // inherit its stretches.
  const BaseCellAttributes cell{
    valueOf(entry, "row span", base.rowSpan), valueOf(entry, "column span", base.columnSpan),
    valueOf(entry, "row stretch", base.rowStretch), valueOf(entry, "column stretch", base.columnStretch)};
  // Comes before the first call to the layout, which would otherwise make room for any row or
  // column it is given.
  if (!isPlace(row) || !isPlace(column) || !isSpan(cell.rowSpan) || !isSpan(cell.columnSpan))
    return reportError("Could not read cell " + std::to_string(row) + ", " + std::to_string(column) + ", which spans "
                       + std::to_string(cell.rowSpan) + " x " + std::to_string(cell.columnSpan)
                       + " cells: rows and columns go from 0 to 999, spans from 1 to 1000, or are -1.");
  // A stretch belongs to the whole row or column, so the cell read last decides. One that gives no
  // stretch still sets the inherited value, 1 outside templates.
  mpLayout->setRowStretch(row, cell.rowStretch);
  mpLayout->setColumnStretch(column, cell.columnStretch);
  const std::string type = valueOf<std::string>(entry, "type", "plot");
  if (type == "template")
    return addTemplate(row, column, entry, cell);
  QWidget* const widget = readCell(type, entry, row, column);
  mpLayout->addWidget(widget, row, column, cell.rowSpan, cell.columnSpan);
  if (const std::string& style = partOf(entry, "style sheet").data(); !style.empty())
    widget->setStyleSheet(QString::fromStdString(style));
}

// Entries of a template count from its cell: placed at row 2, column 1, its entry at row 1, column
// 0 lands at row 3, column 1. The cell's spans and stretches become the defaults of these entries.
void ArchitectureWidget::addTemplate(int row, int column, const ConfigurationNode& cell, const BaseCellAttributes& base)
{
  const std::string& name = partOf(cell, "template name").data();
  if (name.empty())
    return reportError("Could not read template: template name is empty.");
  const auto found = mTemplates.find(name);
  if (found == mTemplates.end())
    return reportError("Could not read template: template \"" + name + "\" not found.");
  // The set holds the templates now being expanded, so A within B within A is caught before it
  // recurses forever. Using A twice side by side is allowed, because its name is taken out again
  // after each use.
  if (!mExpandedTemplates.insert(name).second)
    return reportError("Could not read template: template \"" + name + "\" contains itself.");
  // Also runs when an entry throws, so the name doesn't stay behind and block a later use.
  const lirka::aux::CallOnScopeExit leave([&] { mExpandedTemplates.erase(name); });
  // A copy, since the substitutions differ from one use of the template to the next.
  ConfigurationNode entries = found->second;
  applySubstitutions(entries, partOf(cell, "substitutions"));
  for (const auto& [key, entry] : entries)
    addEntry(entry, row, column, base);
}

void ArchitectureWidget::applySubstitutions(ConfigurationNode& node, const ConfigurationNode& substitutions)
{
  for (auto& [key, child] : node)
  {
    // Every replacement works on the result of those before it: with "a" to "b" and then "b" to
    // "c", the value "a" ends as "c". Only values change, not keys.
    for (const auto& [text, replacement] : substitutions)
      child.data() = lirka::aux::replaceAll(child.data(), text, replacement.data());
    applySubstitutions(child, substitutions);
  }
}

QWidget* ArchitectureWidget::readCell(const std::string& type, const ConfigurationNode& entry, int row, int column)
{
  if (type == "plot")
  {
    QWidget* const plot = readPlot(entry, row, column);
    // The entry is kept as it stands after substitution, so the plot can be rebuilt without its
    // template.
    mPlots.push_back({plot, entry, row, column, findAllData(entry)});
    return plot;
  }
  if (type == "label")
    return new QLabel(QString::fromStdString(partOf(entry, "text").data()));
  if (type == "step action")
    return readStepAction(entry);
  // The message takes the cell's place, so users see where the file is wrong and the other cells
  // still appear.
  return makeMessage("Unknown cell type: \"" + type + "\".");
}

// Plots

ArchitectureWidget::DataItem ArchitectureWidget::readDataNode(const ConfigurationNode& item)
{
  // A plain value is both path and title. Otherwise the first child counts: {"Speed": "p"} gives
  // the path "p" and the title "Speed".
  if (item.empty())
    return {item.data(), item.data()};
  const auto& [title, path] = item.front();
  return {path.data(), title};
}

lirka::aux::ConstDataPtr ArchitectureWidget::findData(const std::string& text) const
{
  const DataPath path(text);
  // Only warns and lets the search go on, so a single text may cause several warnings.
  const auto check = [&](bool isThere, const std::string& part) {
    if (!isThere)
      warn("When opening architecture widget: No " + part + " found in data string \"" + text + "\".");
  };
  check(path.getDataRole() != lirka::aux::Enum::UNDEFINED, "role");
  check(!path.getDataName().empty(), "data name");
  check(!path.getPathToElement().toString().empty(), "step name");
  const auto connectable = mGroup->getElementAs<Connectable>(path.getPathToElement());
  if (connectable)
    return connectable->getData(path.getDataRole(), path.getDataName());
  // Cuts off the part after the last dot; a text without a dot is shown whole.
  warn("When opening architecture widget: No element found with the path \"" + text.substr(0, text.rfind('.')) + "\".");
  return nullptr;
}

std::vector<lirka::aux::ConstDataPtr> ArchitectureWidget::findAllData(const ConfigurationNode& entry) const
try
{
  const ConfigurationNode& data = partOf(entry, "data");
  // Elements of a JSON array have empty keys in a property tree. So ["p", "q"] is a list, while
  // {"Speed": "p"} is one item with a title.
  const bool isList = !data.empty() && data.front().first.empty();
  if (!isList)
    return {findData(readDataNode(data).path)};
  std::vector<lirka::aux::ConstDataPtr> found;
  for (const auto& [key, item] : data)
    found.push_back(findData(readDataNode(item).path));
  return found;
}
catch (const lirka::aux::ExceptionBase&) // An element has been deleted or has got another name.
{
  return {};
}

void ArchitectureWidget::plotReplacedData()
{
  for (Plot& plot : mPlots)
  {
    const std::vector<lirka::aux::ConstDataPtr> data = findAllData(plot.entry);
    // Compares pointers, not values: new values in the same data object don't call for a new plot.
    // If a lookup has failed or any item is null, the old plot stays, since readPlot would throw
    // for missing data.
    if (data.empty() || data == plot.data || std::count(data.begin(), data.end(), nullptr) > 0)
      continue;
    QWidget* const former = plot.widget;
    plot.widget = readPlot(plot.entry, plot.row, plot.column);
    plot.data = data;
    // The style sheet was set in addEntry, not in readPlot, so it has to be carried over.
    plot.widget->setStyleSheet(former->styleSheet());
    // The new widget takes over the cell with its spans. replaceWidget hands back the former
    // layout item, which the caller has to delete; the former widget is not deleted with it.
    delete mpLayout->replaceWidget(former, plot.widget);
    // Out of the layout it is still a child of this window, and would stay visible until its
    // deletion.
    former->hide();
    former->deleteLater(); // Its menu may be open.
  }
}

QWidget* ArchitectureWidget::readPlot(const ConfigurationNode& entry, int row, int column) const
{
  // Missing data throws, here and below, while a plot that can't be created yields a message in
  // its cell.
  if (entry.count("data") == 0)
    LIRKA_THROW(lirka::aux::NotFoundException, "Could not read plot: no data specified.");
  const ConfigurationNode& data = partOf(entry, "data");
  const bool isList = !data.empty() && data.front().first.empty();
  const ConfigurationNode& firstNode = isList ? data.front().second : data;
  const DataItem first = readDataNode(firstNode);
  const lirka::aux::ConstDataPtr firstData = findData(first.path);
  if (!firstData)
    LIRKA_THROW(lirka::aux::NullPointerException, "Could not read plot: data is not set.");

  const std::string plotClass = valueOf<std::string>(entry, "plot type", "default");
  std::unique_ptr<PlotInterface> plot;
  try
  {
    const auto manager = lirka::aux::Singleton<PlotManager>::getInstance();
    // "default" lets the first data item choose the kind of plot; any other name is looked up as
    // given.
    plot.reset(
      (plotClass == "default" ? manager->getDefaultDeclarationFor(firstData) : manager->getDeclaration(plotClass))
        ->createPlot());
  }
  catch (const lirka::aux::ExceptionBase& error)
  {
    reportError("Cannot open plot: " + error.getMessage());
    return makeMessage("Could not find plot declaration for \"" + plotClass + "\".");
  }
  plot->plotWhenPossible(firstData, first.title);
  if (entry.count("plot configuration") > 0)
    plot->readConfiguration(partOf(entry, "plot configuration"));
  // A list of one item is treated like a single item and may get a title above the plot.
  const bool hasLegend = isList && data.size() > 1;
  if (hasLegend)
  {
    // Until it is released below, the plot belongs to the unique_ptr, which deletes it if an item
    // without data makes this throw.
    appendData(*plot, data, row, column);
    connect(plot.get(), &PlotInterface::dataChanged, this, [row, column] {
      reportError("Cell " + std::to_string(row) + ", " + std::to_string(column)
                  + " shows only a part of its data while they do not fit into one plot.");
    });
  }
  // The first node has a child only if the file gives a title; a plain path is not worth a
  // heading.
  const bool isNamed = !firstNode.empty();
  return isNamed && !hasLegend ? addTitle(plot.release(), first.title) : plot.release();
}

void ArchitectureWidget::appendData(PlotInterface& plot, const ConfigurationNode& list, int row, int column) const
{
  auto* const multiPlot = dynamic_cast<MultiPlotInterface*>(&plot);
  if (!multiPlot)
    return reportError("Cannot add more data to cell " + std::to_string(row) + ", " + std::to_string(column)
                       + ": not a multi plot.");
  // Starts at the second item, since readPlot has already plotted the first.
  for (auto entry = std::next(list.begin()); entry != list.end(); ++entry)
  {
    const DataItem item = readDataNode(entry->second);
    const lirka::aux::ConstDataPtr data = findData(item.path);
    if (!data)
      LIRKA_THROW(lirka::aux::NullPointerException, "Could not add data while reading plot: data is not set.");
    // A refused item is only logged, and the rest are still tried, unlike an item without data,
    // which ends the reading.
    if (!multiPlot->appendWhenPossible(data, item.title))
      reportError("Cannot add data \"" + item.path + "\": multiplot refuses.");
  }
}

// Buttons

QWidget* ArchitectureWidget::readStepAction(const ConfigurationNode& entry)
{
  StepActionParameters parameters;
  parameters.confirm = valueOf(entry, "confirm", false);
  // An action is an object with one pair, the step's path and the action's name, as in {"p":
  // "run"}. Entries of any other size are left out with a warning, and the button is made all the
  // same.
  for (const auto& [key, action] : partOf(entry, "actions"))
    if (action.size() == 1)
      parameters.actions.emplace_back(action.front().first, action.front().second.data());
    else
      warn("Invalid entry in step action list.");
  const QString label = QString::fromStdString(valueOf<std::string>(entry, "label", "step action"));
  auto* const button = new QPushButton(label);
  // Copies the label and the parameters, since both are locals that end long before a click.
  // Exceptions are caught inside because Qt doesn't support throwing out of a slot.
  connect(button, &QPushButton::clicked, this, [=] {
    try
    {
      triggerStepAction(label, parameters);
    }
    catch (const std::exception&) // such as after users have renamed the step
    {
      showCurrentException("Could not trigger \"" + label.toStdString() + "\".");
    }
  });
  return button;
}

void ArchitectureWidget::triggerStepAction(const QString& label, const StepActionParameters& parameters)
{
  const GroupPtr group = mGroup; // The dashboard may be closed while the question or an action waits for the user.
  if (parameters.confirm
      && QMessageBox::question(this, "Confirm running action",
                               "Are you sure you want to trigger the action \"" + label + "\"?",
                               QMessageBox::Yes | QMessageBox::No, QMessageBox::No)
           != QMessageBox::Yes)
    return;
  // Actions run in the order of the file. Each step is looked up just before its turn, so if the
  // second is missing, the first has already been run and is not undone.
  for (const auto& [path, action] : parameters.actions)
  {
    const auto step = group->getElementAs<Step>(path);
    if (!step)
      LIRKA_THROW(lirka::aux::NotFoundException,
                  "Could not find a step with the path \"" + path + "\" while trying to run action.");
    if (!step->hasAction(action))
      LIRKA_THROW(lirka::aux::NotFoundException, "Step \"" + path + "\" has no action called \"" + action + "\".");
    step->callAction(action);
  }
}
}
