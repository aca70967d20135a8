/*
 * Shows the data of one element's slots in a grid of plots and follows the slots as they are
 * added, renamed or rewired. Each entry names a slot; plotSlot() passes its data to add(), which
 * shares a plot where appendTo() allows it and otherwise opens one. When a plot loses its last
 * data, its settings wait in mSettingsOfEnded until data of that entry returns. One timer joins
 * plots that the file had as one, another reunites plots that were separated while running.
 * Reading and writing files both rely on the order in which plots open, so changes to one side
 * must be matched on the other.
 */
#include "processing/gui/PlotWidget.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/contains.h"
#include "auxiliaries/gui/Glimpse.h"
#include "auxiliaries/gui/PlotInterface.h"
#include "auxiliaries/gui/PlotManager.h"
#include "auxiliaries/gui/windowGeometry.h"
#include "auxiliaries/partOf.h"
#include "processing/Connectable.h"
#include "processing/DataConnection.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"
#include "processing/PlotData.h"
#include "processing/exceptions.h"
#include "processing/expectSlot.h"
#include "processing/gui/Connectable.h"
#include "processing/gui/LabeledPlot.h"
#include "processing/gui/PlotDockWidget.h"
#include "processing/gui/Settings.h"
#include "processing/steps/RobotStep.h"
#include "processing/undoRedo/UndoCommand.h"

#include <QGridLayout>
#include <QSizeGrip>
#include <QTimer>

namespace lirka::proc::gui
{
using lirka::aux::partOf;

namespace
{
// Cells fill row by row, so place 3 is row 1, column 1. Files are read and written with the same
// arithmetic.
constexpr int COLUMNS = 2;
// Stands in the list of places for data that had no plot when the file was written.
constexpr int ANYWHERE = -1;
const char* const ENTRIES = "data_list";
const char* const PLOTS = "plot configurations";
const char* const PLACES = "plots of data";
// Names both the parameter of an entry and the key in the file, so the two must stay alike.
const char* const PLOT_CLASS = "plotDeclaration";
const char* const SETTINGS = "plot configuration";

QSize editorSize()
{
  const QPoint size = lirka::aux::Singleton<Settings>::getInstance()->getIdeSize();
  return QSize(size.x(), size.y());
}

/// What an input collects is told apart by where it comes from.
QString titleOf(const DataSlot& slot, const lirka::aux::Data& data)
{
  const QString text = QString::fromStdString(slot.getText());
  const auto* const input = dynamic_cast<const ExternalData*>(&slot);
  const auto* const source = dynamic_cast<const proc::Connectable*>(data.getOwner());
  // For example, "image" collected from a step named "camera" becomes "image (camera)". Other
  // slots, and data without such an owner, keep the plain text.
  return input && input->isCollection() && source ? text + " (" + QString::fromStdString(source->getName()) + ")"
                                                  : text;
}

/// In the order in which plots of it open
std::vector<lirka::aux::ConstDataPtr> dataIn(const DataSlot& slot)
{
  const auto* const input = dynamic_cast<const ExternalData*>(&slot);
  std::vector<lirka::aux::ConstDataPtr> all;
  // Any slot but an external input counts as holding one data object. Null data is left out, so
  // the result may be empty.
  for (unsigned int i = 0, count = input ? input->getDataCount() : 1; i < count; ++i)
    if (const lirka::aux::ConstDataPtr data = input ? input->getData(i) : slot.getData())
      all.push_back(data);
  return all;
}

// Only an empty matrix counts as missing. Other kinds of data, and data that is not free at the
// moment, count as present.
bool isMissing(const lirka::aux::Data& data)
{
  const auto* const matrix = dynamic_cast<const lirka::aux::MatData*>(&data);
  if (!matrix || !lirka::aux::gui::isFree(data))
    return false;
  const QReadLocker locker(&data.getLock());
  return matrix->isEmpty();
}

/// Whether it comes from a plug-in that is not loaded.
bool isUnknown(const std::string& plotClass)
try
{
  // An empty name means that no kind was stored, which is not the same as an unknown one. A null
  // declaration and the exception both count as unknown.
  return !plotClass.empty()
         && !lirka::aux::Singleton<lirka::aux::gui::PlotManager>::getInstance()->getDeclaration(plotClass);
}
catch (const lirka::aux::NotFoundException&)
{
  return true;
}

/// Whether the entries of all that it shows tell its kind. One would otherwise stand apart in another.
bool opensByItself(const LabeledPlot& plot)
{
  const auto& shown = plot.getShown();
  return std::all_of(shown.begin(), shown.end(), [&](const LabeledPlot::Shown& one) {
    return one.entry->getParameterAs<lirka::aux::StringParameter>(PLOT_CLASS)->getValue() == plot.getPlotClass();
  });
}

/// In the order in which plots of it open with a file, which activates all lines again.
std::vector<lirka::aux::ConstDataPtr> dataAfterOpening(const DataSlot& slot)
{
  // Inputs list the sources in the order of their connections first, whether or not they are
  // active. What dataIn() adds is checked for duplicates, or one data object would take two
  // places.
  std::vector<lirka::aux::ConstDataPtr> all;
  if (slot.getRole() == DataRole::INPUT)
    for (const DataConnectionPtr& connection : slot.getDataConnections())
      if (const OwnedDataPtr source = connection->lockSource(); source && source->getData())
        all.push_back(source->getData());
  for (const lirka::aux::ConstDataPtr& data : dataIn(slot))
    if (!lirka::aux::contains(all, data))
      all.push_back(data);
  return all;
}
}

PlotWidget::PlotWidget(const ConnectablePtr& connectable, const std::vector<PlotDataPtr>& plotData,
                       const lirka::aux::ConfigurationNode& file)
  : mConnectable(connectable),
    mFile(file),
    mGrid(new QGridLayout(this)),
    mSizeGrip(new QSizeGrip(this))
{
  mGrid->setContentsMargins(2, 2, 2, 2);
  mGrid->setSpacing(2);
  mGrid->addWidget(mSizeGrip, 0, 0, -1, -1, Qt::AlignRight | Qt::AlignBottom); // in the corner of however many plots
  std::vector<PlotDataPtr> entries;
  for (const PlotDataPtr& data : plotData)
    entries.push_back(boost::make_shared<PlotData>(*data));
  // Places are keyed by these copies of the entries and must be known before plotSlot() runs,
  // because appendTo() looks them up to decide what shares a plot.
  readPlaces(entries);
  // An entry is dropped only if its slot exists, is no input and has no data. Those whose slot is
  // missing stay.
  for (const PlotDataPtr& entry : entries)
    if (plotSlot(entry))
      mPlotData.push_back(entry);
  hideWaitingPlots();
  mRelay.keep(connectable->connectToSlotAddedSignal(
    mRelay.each([this](unsigned int role, const std::string& name) { slotAdded(role, name); })));
  mRelay.keep(connectable->connectToSlotRenamedSignal(
    mRelay.each([this](unsigned int role, const std::string& from, const std::string& to) {
      // The entries have to take the new name before updateTitles(), which finds their slots by
      // it.
      for (const PlotDataPtr& entry : getEntriesOf(role, from))
        entry->getParameterAs<lirka::aux::StringParameter>("name")->setValue(to);
      updateTitles();
    })));
}

std::vector<PlotDataPtr> PlotWidget::getEntriesOf(unsigned int role, const std::string& slot) const
{
  // The result is a list of its own, so slotAdded() can change the ids it was filtered by while
  // walking it.
  std::vector<PlotDataPtr> entries;
  for (const PlotDataPtr& entry : mPlotData)
    if (entry->getParameterAs<lirka::aux::EnumParameter>("id")->getValue() == role
        && entry->getParameterAs<lirka::aux::StringParameter>("name")->getValue() == slot)
      entries.push_back(entry);
  return entries;
}

/// As when a step turns to another component of a robot: what was plotted under the name is no longer its data.
void PlotWidget::slotAdded(unsigned int role, const std::string& name)
{
  if (role != DataRole::INPUT) // Users can make a field's activation an output. Its plot lists both, and shows one.
  {
    const unsigned int formerRole = role == DataRole::OUTPUT ? DataRole::BUFFER : DataRole::OUTPUT;
    // Collected before any id changes; afterwards the entry that moves to this role would be among
    // them and be switched back.
    const std::vector<PlotDataPtr> waiting = getEntriesOf(role, name);
    // An entry follows only if its former slot is gone, and if it either shows something or has no
    // rival. When a plotted buffer becomes an output, its entry becomes the output's, and the
    // entry that waited there takes the buffer role.
    for (const PlotDataPtr& entry : getEntriesOf(formerRole, name))
      if (!findSlotOf(entry) && (waiting.empty() || !getDataOf(entry).empty()))
      {
        entry->getParameterAs<lirka::aux::EnumParameter>("id")->setValue(role);
        for (const PlotDataPtr& other : waiting)
          other->getParameterAs<lirka::aux::EnumParameter>("id")->setValue(formerRole);
      }
  }
  for (const PlotDataPtr& entry : getEntriesOf(role, name))
  {
    // Removing comes first: it stores the settings of plots that end, and plotSlot() hands them to
    // the plots it opens next.
    for (const ConstDataPtr& data : getDataOf(entry))
      remove(data, entry);
    plotSlot(entry);
  }
}

void PlotWidget::updateTitles()
{
  // Walks a copy of what is shown, since rename() works on the plot that the list comes from.
  // Entries without a slot keep their last title.
  for (const auto& [cell, plot] : mPlots)
    for (const auto& [data, title, entry] : std::vector(plot->getShown()))
      if (const DataSlotPtr slot = findSlotOf(entry))
        plot->rename(data, titleOf(*slot, *data));
}

/// Null when the element has none of this name, now.
DataSlotPtr PlotWidget::findSlotOf(const PlotDataPtr& entry) const
{
  const unsigned int role = entry->getParameterAs<lirka::aux::EnumParameter>("id")->getValue();
  const std::string name = entry->getParameterAs<lirka::aux::StringParameter>("name")->getValue();
  return mConnectable->hasSlot(role, name) ? mConnectable->getSlot(role, name) : nullptr;
}

// Cells are sorted by row first, so the last one has the highest row. An empty grid counts as one
// row.
int PlotWidget::getRowCount() const { return mPlots.empty() ? 1 : mPlots.rbegin()->first.first + 1; }
int PlotWidget::getColumnCount() const { return mPlots.size() > 1 ? COLUMNS : 1; }

bool PlotWidget::plotSlot(const PlotDataPtr& entry)
try
{
  const unsigned int role = entry->getParameterAs<lirka::aux::EnumParameter>("id")->getValue();
  const DataSlotPtr slot =
    mConnectable->getSlot(role, entry->getParameterAs<lirka::aux::StringParameter>("name")->getValue());
  // Inputs go on without data, since a connection may bring some later. For other slots, false
  // tells the constructor to drop the entry.
  if (role != DataRole::INPUT && !slot->getData())
    return false;
  for (const ConstDataPtr& data : dataIn(*slot))
    add(data, titleOf(*slot, *data), entry);
  follow(slot, entry);
  return true;
}
catch (const lirka::aux::ExceptionBase& error) // The slot may come back later, and the file keeps its entry.
{
  // No warning for robot steps, whose slots may only appear with a component, nor for entries that
  // are marked to be ignored when missing.
  const bool waitsForComponent = dynamic_cast<const steps::RobotStep*>(mConnectable.get());
  if (!waitsForComponent && !entry->getParameterAs<lirka::aux::BoolParameter>("ignoreIfMissing")->getValue())
    lirka::aux::Singleton<lirka::aux::Log>::getInstance()->warning(
      "Could not plot data. Exception: " + error.exceptionInfo(), "lirka::proc::gui::PlotWidget::PlotWidget()");
  return true;
}

/// Groups, too, put out other data when they are rewired. Steps compute at the end of an edit: until then, data that
/// comes back is empty and would not fit into the plot that has shown it.
void PlotWidget::follow(const DataSlotPtr& slot, const PlotDataPtr& entry)
{
  // A weak pointer, because the slot's own signal holds this function and would otherwise keep the
  // slot alive. The check for presence matters when the call comes late: the data may have been
  // taken out in between.
  const auto addPresent = [=, slot = boost::weak_ptr<DataSlot>(slot)](const ConstDataPtr& data) {
    if (const auto present = slot.lock(); present && lirka::aux::contains(dataIn(*present), data))
      add(data, titleOf(*present, *data), entry);
  };
  mRelay.keep(slot->connectToDataSetSignal(mRelay.each([=](const lirka::aux::DataPtr& data) {
    // A delay of zero waits for the event loop, and so until the running command has returned.
    // With this widget as context, the call is dropped if the widget is gone by then.
    if (undoRedo::UndoCommand::isRunning())
      QTimer::singleShot(0, this, [=] { addPresent(data); });
    else
      addPresent(data);
  })));
  mRelay.keep(
    slot->connectToDataRemovedSignal(mRelay.each([=](const lirka::aux::DataPtr& data) { remove(data, entry); })));
}

void PlotWidget::add(const ConstDataPtr& data, const QString& title, const PlotDataPtr& entry)
{
  // Makes adding repeatable: signals may report data that is already shown for this entry.
  if (findPlotOf(entry, data))
    return;
  // Titles of collected data contain the name of their source. Several data objects may share one
  // source, hence the unique connection, which Qt supports for member functions but not for
  // lambdas.
  if (const auto* const source = dynamic_cast<const proc::Connectable*>(data->getOwner()))
    connect(source->getParameter("name").get(), &lirka::aux::Parameter::valueChanged, this, &PlotWidget::updateTitles,
            Qt::UniqueConnection);
  const lirka::aux::gui::Glimpse glimpse(data);
  for (const auto& [cell, plot] : mPlots)
    if (appendTo(*plot, data, title, entry))
      return;
  // Starts at row 0, column 0 and takes the first free cell, so gaps left by ended plots are
  // filled before the grid grows.
  std::pair<int, int> cell;
  while (mPlots.count(cell))
    cell = cell.second + 1 < COLUMNS ? std::pair(cell.first, cell.second + 1) : std::pair(cell.first + 1, 0);
  auto* const plot = new LabeledPlot(data, title, entry);
  // Comes before the connections below, so that restoring settings cannot mark the window as
  // changed through settingChosen.
  restoreSettings(*plot, title, entry);
  connect(plot, &LabeledPlot::dataDiffer, this, [=] { separate(plot); });
  connect(plot, &LabeledPlot::settingChosen, this, [this] {
    if (const auto* const window = dynamic_cast<const PlotDockWidget*>(parentWidget()))
      window->tellChanged();
  });
  mPlots[cell] = plot;
  mGrid->addWidget(plot, cell.first, cell.second);
  // A plot added later would otherwise lie above the size grip and cover it.
  plot->stackUnder(mSizeGrip);
  mGrid->setRowStretch(cell.first, 1);
  mGrid->setColumnStretch(cell.second, 1);
}

/// What users have seen apart stays apart, though it could share a plot now.
bool PlotWidget::appendTo(LabeledPlot& plot, const ConstDataPtr& data, const QString& title,
                          const PlotDataPtr& entry) const
{
  // If the file tells the places of both, they alone decide whether sharing is tried: with places
  // 0, 0, 1 the first two share and the third stays apart. Otherwise sharing is tried unless the
  // file had each data object in a plot of its own. Either way append() can still refuse.
  const auto own = mPlaces.find({entry, data}), other = findPlaceOf(plot);
  const bool isKnown = own != mPlaces.end() && other != mPlaces.end();
  return (isKnown ? own->second == other->second : !mIsSeparate) && plot.append(data, title, entry);
}

PlotWidget::Places::const_iterator PlotWidget::findPlaceOf(const LabeledPlot& plot) const
{
  // The first data shown stands for the whole plot, so the plot must not be empty.
  return mPlaces.find({plot.getShown().front().entry, plot.getShown().front().data});
}

void PlotWidget::restoreSettings(LabeledPlot& plot, const QString& title, const PlotDataPtr& entry)
{
  auto& ended = mSettingsOfEnded[entry];
  // A text that stands in for a plot cannot take settings, so they stay stored for a later one.
  if (ended.empty() || !plot.getPlot())
    return;
  // Settings under the same title are preferred, else the first stored ones are used. Extracting
  // them keeps a second plot of the entry from getting the same again.
  const auto own = ended.find(title);
  readPlot(plot, ended.extract(own == ended.end() ? ended.begin() : own).mapped());
}

std::vector<lirka::aux::ConstDataPtr> PlotWidget::getDataOf(const PlotDataPtr& entry) const
{
  std::vector<ConstDataPtr> data;
  for (const auto& [cell, plot] : mPlots)
    for (const LabeledPlot::Shown& shown : plot->getShown())
      if (shown.entry == entry)
        data.push_back(shown.data);
  return data;
}

LabeledPlot* PlotWidget::findPlotOf(const PlotDataPtr& entry, const ConstDataPtr& data) const
{
  // Both have to match, since two entries may show the same data.
  for (const auto& [cell, plot] : mPlots)
    for (const LabeledPlot::Shown& shown : plot->getShown())
      if (shown.entry == entry && shown.data == data)
        return plot;
  return nullptr;
}

void PlotWidget::remove(const ConstDataPtr& data, const PlotDataPtr& entry)
{
  LabeledPlot* const plot = findPlotOf(entry, data);
  if (!plot)
    return;
  // Read before the removal, which may leave nothing shown. The settings are stored under this
  // title.
  const QString title = plot->getShown().front().title;
  plot->remove(data);
  if (!plot->isEmpty())
    return;
  if (plot->getPlot())
  {
    lirka::aux::ConfigurationNode& stored = mSettingsOfEnded[entry][title] = {};
    stored.put(PLOT_CLASS, plot->getPlotClass());
    plot->getPlot()->writeConfiguration(stored.add_child(SETTINGS, {}));
  }
  end(plot);
}

void PlotWidget::end(LabeledPlot* plot)
{
  plot->hide();
  plot->disconnect(this);
  plot->deleteLater(); // It may be telling somebody of its data right now.
  const auto entry =
    std::find_if(mPlots.begin(), mPlots.end(), [=](const auto& other) { return other.second == plot; });
  // An empty row or column must not keep its share of the window: when the right one of two plots
  // ends, the left one gets the full width. The loop gives the stretch back where other plots
  // remain, and so has to run after the erasing.
  mGrid->setRowStretch(entry->first.first, 0);
  mGrid->setColumnStretch(entry->first.second, 0);
  mPlots.erase(entry);
  for (const auto& [cell, other] : mPlots)
  {
    mGrid->setRowStretch(cell.first, 1);
    mGrid->setColumnStretch(cell.second, 1);
  }
}

/// Each new plot goes on with the settings that users have chosen for all of them.
void PlotWidget::separate(LabeledPlot* plot)
{
  // Copied, as the plot is ended before its data is added again.
  const std::vector<LabeledPlot::Shown> shown = plot->getShown();
  const std::string plotClass = plot->getPlotClass();
  // Remembers what belonged together, for reunite() to try again every half second.
  mSeparated.emplace_back();
  for (const auto& [data, title, entry] : shown)
    mSeparated.back().emplace_back(entry, data);
  mReuniting.start(500, this);
  lirka::aux::ConfigurationNode settings;
  if (plot->getPlot())
    plot->getPlot()->writeConfiguration(settings);
  // The plot must leave mPlots first, or add() would find the data in it and return at once.
  end(plot);
  for (const auto& [data, title, entry] : shown)
  {
    const size_t count = mPlots.size();
    add(data, title, entry);
    const LabeledPlot* const own = findPlotOf(entry, data);
    // Only a newly opened plot of the same kind takes the settings. A plot that was there before
    // and accepted the data keeps its own.
    if (mPlots.size() > count && own->getPlot() && own->getPlotClass() == plotClass)
      own->getPlot()->readConfiguration(settings);
  }
}

/// As when a field has another number of dimensions only for a trial, or until users think better of it.
void PlotWidget::reunite()
{
  const auto isOver = [this](const Group& group) {
    std::set<const LabeledPlot*> plots;
    for (const auto& [entry, data] : group)
      plots.insert(findPlotOf(entry, data));
    return plots.size() == 1 || plots.count(nullptr) > 0; // Data that has gone finds its plot anew when it comes back.
  };
  // Runs before the merging, so a group that is reunited below is dropped at the next tick.
  mSeparated.erase(std::remove_if(mSeparated.begin(), mSeparated.end(), isOver), mSeparated.end());
  for (const Group& group : mSeparated)
    for (const auto& [entry, data] : group)
    {
      // Both plots are looked up before append(), after which the data would be found in two.
      // Every group left here has a plot for each of its data, at least at the start of the loop.
      LabeledPlot* const first = findPlotOf(group.front().first, group.front().second);
      LabeledPlot* const own = findPlotOf(entry, data);
      if (own == first || !lirka::aux::gui::isFree(*data) || !first->append(data, own->titleOf(data), entry))
        continue;
      own->remove(data);
      if (own->isEmpty())
        end(own);
    }
  if (mSeparated.empty())
    mReuniting.stop();
}

/// Files list no texts that stand in for plots.
bool PlotWidget::hasMorePlotsThanStored() const
{
  // A file without a list of plots gives nothing to compare with and never counts as exceeded.
  const size_t stored = partOf(mFile, PLOTS).size();
  const auto isPlot = [](const auto& entry) { return entry.second->getPlot() != nullptr; };
  return stored > 0 && std::count_if(mPlots.begin(), mPlots.end(), isPlot) > static_cast<std::ptrdiff_t>(stored);
}

/// The window must not grow for plots that may still share one, as those of a robot that is missing.
void PlotWidget::hideWaitingPlots()
{
  // With two plots stored and three open, the third stays hidden while its first data is missing.
  // Each call decides anew, so it appears once it has data or no longer exceeds the number.
  const bool mayJoin = hasMorePlotsThanStored();
  size_t place = 0;
  for (const auto& [cell, plot] : mPlots)
    plot->setHidden(place++ >= partOf(mFile, PLOTS).size() && mayJoin && isMissing(*plot->getShown().front().data));
}

void PlotWidget::timerEvent(QTimerEvent* event)
{
  if (event->timerId() == mReuniting.timerId())
    return reunite();
  // Walks a copy, because join() takes plots out of the map and may put new ones in.
  for (const auto& [cell, plot] : std::map(mPlots))
    if (lirka::aux::gui::isFree(*plot->getShown().front().data))
      join(cell);
  hideWaitingPlots();
  if (!hasMorePlotsThanStored())
    mJoining.stop();
}

void PlotWidget::join(const std::pair<int, int>& cell)
{
  LabeledPlot* const plot = mPlots.at(cell);
  const auto [data, title, entry] = plot->getShown().front();
  // Only earlier cells are tried, so data gathers towards the front and two plots cannot pass it
  // back and forth. Once the first data is accepted, separate() ends this plot and adds the rest
  // again.
  for (auto first = mPlots.begin(); first->first < cell; ++first)
    if (appendTo(*first->second, data, title, entry))
      return separate(plot); // whose other data follow there
}

// The file

void PlotWidget::writeConfiguration(lirka::aux::ConfigurationNode& node) const
{
  node.put("step", mConnectable->getFullPath());
  const QWidget* const window = parentWidget() ? parentWidget() : this;
  lirka::aux::gui::writeGeometry(node, window->geometry(), editorSize(), mFile);
  // The order matters: describePlots() also notes the current kinds in the entries, which are
  // written below. The places need the number of plots.
  lirka::aux::ConfigurationNode list, plots = describePlots(), places = describePlaces(plots.size());
  // mPlotsMeanwhile describes the plots just after opening. If nothing differs, users have changed
  // nothing, and what the file said can be kept.
  const bool isAsOpened = plots == mPlotsMeanwhile;
  for (const PlotDataPtr& entry : mPlotData)
    entry->writeConfiguration(list.push_back({"", {}})->second);
  if (isAsOpened && mAwaitsPlugin)
    keepMissingKinds(list);
  if (isAsOpened && (mAwaitsPlugin || mJoining.isActive())) // Else what is to share a plot would open apart for good.
  {
    plots = partOf(mFile, PLOTS);
    places = partOf(mFile, PLACES);
  }
  node.add_child(ENTRIES, list);
  if (!plots.empty())
    node.add_child(PLOTS, plots);
  if (!places.empty())
    node.add_child(PLACES, places);
}

/// The default has stood in for them, and users have left it as it was.
void PlotWidget::keepMissingKinds(lirka::aux::ConfigurationNode& entries) const
{
  const auto& stored = partOf(mFile, ENTRIES);
  // Entries are matched by position, which means nothing if their number has changed.
  if (stored.size() != entries.size())
    return;
  auto entry = entries.begin();
  for (const auto& [key, former] : stored)
    (entry++)->second.put(PLOT_CLASS, former.get(PLOT_CLASS, ""));
}

/// An input may get several data objects, each in a plot of its own. Its entry tells the kind of the first.
void PlotWidget::noteKinds(const std::vector<Opening>& inOrder)
{
  // Only the first plot of each entry gets to set the kind; later ones would overwrite it.
  std::set<PlotDataPtr> known;
  for (const Opening& opening : inOrder)
    if (opening.plot && opening.plot->getPlot())
      if (const PlotDataPtr& entry = opening.plot->getShown().front().entry; known.insert(entry).second)
        entry->setPlotDeclaration(opening.plot->getPlotClass());
}

lirka::aux::ConfigurationNode PlotWidget::describePlots() const
{
  lirka::aux::ConfigurationNode plots;
  const std::vector<Opening> inOrder = listAsOpened().plots;
  noteKinds(inOrder);
  for (size_t i = 0; i < inOrder.size(); ++i)
  {
    auto [plot, own] = inOrder[i];
    // The index still counts a text that stands in for a plot, so the plots after it keep their
    // cells.
    if (plot && !plot->getPlot())
      continue;
    lirka::aux::ConfigurationNode& stored = plots.push_back({"", {}})->second;
    // Index 3 becomes row 3, column 1. readPlots() halves the row to get back to 3.
    stored.put("row", 2 * (i / COLUMNS) + 1); // Files count the rows of titles, too.
    stored.put("col", i % COLUMNS);
    if (plot)
    {
      if (!opensByItself(*plot))
        stored.put(PLOT_CLASS, plot->getPlotClass());
      plot->getPlot()->writeConfiguration(own);
    }
    if (!own.empty())
      stored.add_child(SETTINGS, own);
  }
  return plots;
}

/// Nothing where the number of plots tells it.
lirka::aux::ConfigurationNode PlotWidget::describePlaces(size_t plotCount) const
{
  lirka::aux::ConfigurationNode places;
  const std::vector<int> inOrder = listAsOpened().places;
  // With one plot, or as many plots as data, readPlaces() needs no list. Three data objects in two
  // plots may give 0, 0, 1.
  if (plotCount > 1 && plotCount != inOrder.size())
    for (const int place : inOrder)
      places.push_back({"", {}})->second.put_value(place);
  return places;
}

PlotWidget::Arrangement PlotWidget::listAsOpened() const
{
  Arrangement all;
  std::map<const LabeledPlot*, int> known;
  // Numbers the plots by their first appearance; data that shares a plot repeats its number. An
  // ended plot with stored settings takes a number as well, so that its settings are written.
  // Anything else gets ANYWHERE.
  const auto append = [&](const PlotDataPtr& entry, const QString& title, const LabeledPlot* plot) {
    const auto ended = mSettingsOfEnded.find(entry);
    const int next = static_cast<int>(all.plots.size());
    if (plot && known.insert({plot, next}).second)
      all.plots.push_back({plot, {}});
    else if (!plot && ended != mSettingsOfEnded.end() && ended->second.count(title) > 0)
      all.plots.push_back({nullptr, partOf(ended->second.at(title), SETTINGS)});
    else if (!plot)
      return all.places.push_back(ANYWHERE);
    all.places.push_back(plot ? known.at(plot) : next);
  };
  for (const PlotDataPtr& entry : mPlotData)
    if (const DataSlotPtr slot = findSlotOf(entry))
    {
      // Follows the order after opening rather than the present cells, which may differ once plots
      // have ended and gaps were filled.
      for (const ConstDataPtr& data : dataAfterOpening(*slot))
        append(entry, titleOf(*slot, *data), findPlotOf(entry, data));
    }
    else if (const auto shown = getDataOf(entry); !shown.empty()) // It shows the last of it until the slot is back.
      append(entry, "", findPlotOf(entry, shown.front()));
    else
      append(entry, "", nullptr);
  return all;
}

std::string PlotWidget::getStepNameFromConfiguration(const lirka::aux::ConfigurationNode& node)
{
  return node.get<std::string>("step");
}

void PlotWidget::createAndShowFromConfiguration(const lirka::aux::ConfigurationNode& node, Connectable* item,
                                                const std::string& label)
{
  const QRect geometry = lirka::aux::gui::readGeometry(node, editorSize());
  std::vector<PlotDataPtr> entries;
  for (const auto& [key, stored] : node.get_child(ENTRIES))
  {
    entries.push_back(boost::make_shared<PlotData>());
    entries.back()->readConfiguration(stored);
    expectSlot(item->getConnectable(), entries.back()->getParameterAs<lirka::aux::EnumParameter>("id")->getValue(),
               entries.back()->getParameterAs<lirka::aux::StringParameter>("name")->getValue());
  }
  auto* const widget = new PlotWidget(item->getConnectable(), entries, node);
  widget->setWidgetLabel(label);
  item->addPlotWidget(widget, geometry);
  // Needs the plots that the constructor has opened, since it only applies stored settings to
  // them.
  widget->readPlots();
  widget->hideWaitingPlots(); // Some may be of another kind now.
  // Kinds may stand with the entries or with single plots, so both lists are searched.
  for (const char* const part : {ENTRIES, PLOTS})
    for (const auto& [key, stored] : partOf(node, part))
      widget->mAwaitsPlugin |= isUnknown(stored.get(PLOT_CLASS, ""));
  const bool mayJoin = widget->hasMorePlotsThanStored();
  // Taken after readPlots(), so that a later comparison only finds what has changed since opening.
  if (mayJoin || widget->mAwaitsPlugin)
    widget->mPlotsMeanwhile = widget->describePlots();
  if (mayJoin) // Lines that shared one may be pictures until somebody sends them.
    widget->mJoining.start(500, widget);
}

/// Pictures may be lines until somebody sends them, or for good. Users have set up each plot for what it showed.
/// Other data than in the file finds its plots anew.
void PlotWidget::readPlaces(const std::vector<PlotDataPtr>& entries)
{
  std::vector<int> stored;
  for (const auto& [key, place] : partOf(mFile, PLACES))
    stored.push_back(place.get_value(ANYWHERE));
  // One key for each data object in the order of opening, to be matched with the stored places by
  // position.
  std::vector<Places::key_type> opened;
  for (const PlotDataPtr& entry : entries)
    if (const DataSlotPtr slot = findSlotOf(entry))
      for (const ConstDataPtr& data : dataIn(*slot))
        opened.emplace_back(entry, data);
    else if (const size_t next = opened.size(); next < stored.size() && stored[next] == ANYWHERE)
      stored.erase(stored.begin() + static_cast<std::ptrdiff_t>(next)); // It was missing then, too.
  // Without places, an equal number of plots and data means that each had its own plot.
  mIsSeparate = stored.empty() && opened.size() > 1 && partOf(mFile, PLOTS).size() == opened.size();
  // The stored places fit only if their number does. Otherwise none are used, and data shares
  // plots wherever it can.
  if (!mIsSeparate && stored.size() != opened.size())
    return;
  for (size_t i = 0; i < opened.size(); ++i)
    if (const int own = mIsSeparate ? static_cast<int>(i) : stored[i]; own != ANYWHERE)
      mPlaces[opened[i]] = own;
}

void PlotWidget::readPlots()
{
  const auto& plots = partOf(mFile, PLOTS);
  const bool knowsPlaces = !mPlaces.empty() && !mIsSeparate; // Entries that were missing have no plot then.
  // Stored plots can be matched with entries one by one only if their numbers agree, or if the
  // only plot stored belongs to entries that all lack one now.
  const bool hasEachEntryOne =
    !knowsPlaces && (plots.size() == mPlotData.size() || (plots.size() == 1 && mPlots.empty() && !mPlotData.empty()));
  size_t place = 0;
  int missing = 0;
  for (const auto& [key, stored] : plots)
    if (const PlotDataPtr entry = hasEachEntryOne ? mPlotData[place++] : nullptr; entry && !findSlotOf(entry))
    {
      // Kept under an empty title, which listAsOpened() also uses for entries without a slot. The
      // settings thus survive saving and wait for the slot.
      mSettingsOfEnded[entry][""] = stored;
      ++missing;
    }
    else
    {
      // Row 3, column 1 gives place 3. Each missing entry before it has no cell now, so with one
      // missing this is 2.
      const int own = stored.get("row", 1) / 2 * COLUMNS + stored.get("col", 0) - missing;
      for (const auto& [cell, plot] : mPlots)
        if (const auto known = findPlaceOf(*plot);
            own == (known == mPlaces.end() ? cell.first * COLUMNS + cell.second : known->second))
          readPlot(*plot, stored);
    }
}

void PlotWidget::readPlot(LabeledPlot& plot, const lirka::aux::ConfigurationNode& stored)
{
  // The kind has to be right before the settings are read, as they were written by a plot of that
  // kind. Without a stored kind, the plot stays as it has opened.
  if (const auto plotClass = stored.get_optional<std::string>(PLOT_CLASS);
      plotClass && plotClass != plot.getPlotClass())
    plot.open(*plotClass);
  const auto own = stored.find(SETTINGS);
  if (plot.getPlot() && own != stored.not_found())
    plot.getPlot()->readConfiguration(own->second);
}
}
