#include "processing/undoRedo/UndoCommand.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/LastingValue.h"
#include "auxiliaries/NamedConfigurable.h"
#include "processing/Announcement.h"
#include "processing/LoopedTrigger.h"
#include "processing/elementNames.h"
#include "processing/gui/Connection.h"
#include "processing/gui/Group.h"
#include "processing/gui/View.h"
#include "processing/gui/describeItems.h"

#include <QApplication>
#include <QMainWindow>
#include <exception>

namespace lirka::proc::undoRedo
{
namespace
{
int runningCommands = 0;

template<class Action> void run(const Action& action)
{
  const Announcement whole; // Inputs that do not fit together until all lines are back are no news.
  ++runningCommands;
  const lirka::aux::CallOnScopeExit end([] { --runningCommands; });
  action();
}

/// Also for the scene of a nested group
GroupPtr rootOf(const gui::Scene* scene)
{
  return scene && scene->getRootGroup() ? Group::rootOf(scene->getRootGroup()->getGroup()) : GroupPtr();
}

bool isMainWindow(const QObject* object) { return object->inherits("lirka::proc::gui::Ide"); }

gui::Scene* sceneOf(const QObject* mainWindow)
{
  const auto* const view = mainWindow->findChild<const gui::View*>();
  return view ? view->getScene() : nullptr;
}
}

UndoCommand::UndoCommand(gui::Scene* scene) : mScene(scene ? scene->getMainScene() : nullptr) {}

bool UndoCommand::isRunning() { return runningCommands > 0; }

/// When one of several edits that are one step for the user fails, the others are asked again with the next try.
bool UndoCommand::isDue(bool isToBeDone) { return !isObsolete() && std::exchange(mIsDone, isToBeDone) != isToBeDone; }

void UndoCommand::redo()
{
  if (!isDue(true))
    return;
  runOrDrop([this] {
    runRewiring(&UndoCommand::redoAction, mUndone, mDone);
    if (std::exchange(mIsNew, false))
      widenGroups();
    else
      for (const Border& border : mBorders)
        changeBorder(border.groupPath, border.former, border.present);
  });
}

void UndoCommand::undo()
{
  if (!isDue(false))
    return;
  runOrDrop([this] {
    for (auto border = mBorders.rbegin(); border != mBorders.rend(); ++border)
      changeBorder(border->groupPath, border->present, border->former);
    runRewiring(&UndoCommand::undoAction, mDone, mUndone);
  });
}

/// Groups hold what lies in them, whichever way it has come there.
void UndoCommand::widenGroups()
{
  std::set<QGraphicsItem*> innermost;
  for (const std::string& path : listPlaced())
    if (gui::Element* const item = scene()->getElementByFullPath(path))
      innermost.insert(dynamic_cast<gui::Group*>(item) ? item : item->parentItem());
  for (QGraphicsItem* item : innermost)
    for (; item; item = item->parentItem())
      if (auto* const group = dynamic_cast<gui::Group*>(item))
        if (const QRectF former = group->getBorder(), present = group->findBorder(); present != former)
        {
          mBorders.push_back({group->getElement()->getFullPath(), former, present});
          group->moveBorder(present);
        }
}

void UndoCommand::changeBorder(const std::string& groupPath, const QRectF& from, const QRectF& to) const
{
  if (gui::Group* const group = scene()->getGroupItemAt(groupPath))
    group->moveBorder(to.translated(group->pos() - from.topLeft())); // It may lie elsewhere by now.
}

namespace
{
/// What still has a line may get other drag nodes before the edit is undone.
void dropPresent(lirka::aux::ConfigurationNode& lines, const gui::Scene& scene)
{
  lirka::aux::ConfigurationNode& entries = lines.get_child("connections");
  for (auto entry = entries.begin(); entry != entries.end();)
  {
    const lirka::aux::ConfigurationNode& line = entry->second;
    const bool isPresent =
      scene.findLine(line.get("group", ""), line.get<std::string>("source slot"), line.get<std::string>("target slot"));
    entry = isPresent ? entries.erase(entry) : std::next(entry);
  }
}

/// A move between groups draws lines anew by itself, with nodes that have followed their source onto the grid.
void clearNodes(const lirka::aux::ConfigurationNode& lines, const gui::Scene& scene)
{
  for (const auto& [key, entry] : lines.get_child("connections"))
    if (gui::Connection* const line = gui::findLine(scene, entry))
      line->setLook({{}, line->isActivated()});
}

/// Their full paths
std::vector<std::string> listIdle(const Group& root)
{
  std::vector<std::string> paths;
  for (const auto& triggerable : root.findAll<Triggerable>())
    if (triggerable->isLooped() && !triggerable->getLoopedTrigger())
      paths.push_back(boost::dynamic_pointer_cast<const Element>(triggerable)->getFullPath());
  return paths;
}

/// It comes by itself with looped elements, even when their own thread drives them again, and takes the idle ones too.
void removeDefaultThread(Group& root, std::vector<std::string> elementsOfEdit, const std::vector<std::string>& idle)
{
  elementsOfEdit.insert(elementsOfEdit.end(), idle.begin(), idle.end());
  const auto thread = root.getElementAs<Trigger>(DEFAULT_THREAD);
  const auto isOfEdit = [&](const TriggerablePtr& listener) {
    const std::string path = boost::dynamic_pointer_cast<Element>(listener)->getFullPath() + ".";
    return std::any_of(elementsOfEdit.begin(), elementsOfEdit.end(),
                       [&](const std::string& other) { return (other + ".").compare(0, path.size(), path) == 0; });
  };
  const Trigger::Listeners listeners = thread->getListeners();
  if (std::all_of(listeners.begin(), listeners.end(), isOfEdit)) // else users have given it to others meanwhile
    root.remove(thread);
}

/// Adds the elements whose parameters follow theirs by links.
void addLinked(const GroupPtr& root, std::vector<std::string>& paths)
{
  for (const std::string& path : std::vector<std::string>(paths))
  {
    const ElementPtr element = root->nameExists(GroupPath(path)) ? root->getElement(GroupPath(path)) : nullptr;
    for (GroupPtr group = element ? element->getGroup() : nullptr; group; group = group->getGroup())
      for (const Group::ParameterLinkInfo& info : group->getParameterLinks())
        for (const auto& [end, other] :
             {std::pair(info.sourceElement, info.targetElement), std::pair(info.targetElement, info.sourceElement)})
          if (end == element && other && group->contains(other))
            paths.push_back(other->getFullPath());
  }
}
}

void UndoCommand::runRewiring(Action action, Connections& before, const Connections& after)
{
  const std::vector<std::string> rewired = listRewired();
  const GroupPtr root = rootOf(scene());
  const bool isRewiring = root && !rewired.empty();
  if (isRewiring)
  {
    std::vector<std::string> reached = listChanged(); // What follows these may lose slots, too, and lines with them.
    const size_t changed = reached.size();
    addLinked(root, reached);
    const bool reachesOthers = reached.size() > changed;
    reached.insert(reached.end(), rewired.begin(), rewired.end());
    before = {true,
              Wiring(root, reachesOthers ? reached : rewired),
              {},
              reachesOthers ? UndoCommand::describeLines() : describeLines()};
  }
  const std::function<void()> restoreDeactivated =
    isRewiring ? gui::keepDeactivated(*scene(), leadsLinesElsewhere()) : [] {};
  const std::function<void()> restoreNodes = isRewiring && mIsNew ? gui::keepNodes(*scene()) : [] {};
  before.hasDefaultThread = root && root->contains(DEFAULT_THREAD);
  before.idle = root && !before.hasDefaultThread ? listIdle(*root) : std::vector<std::string>();
  lirka::aux::ConfigurationNode returning = after.lines;
  if (!returning.empty())
    dropPresent(returning, *scene());
  before.receivers = runAmongReceivers(root, rewired, action, after);
  if (root && !after.hasDefaultThread && root->contains(DEFAULT_THREAD))
    removeDefaultThread(*root, listRewired(), after.idle);
  if (!after.lines.empty())
  {
    clearNodes(returning, *scene());
    gui::restoreLines(*scene(), after.lines);
  }
  if (isRewiring)
  {
    gui::restoreLines(*scene(), before.lines); // for those that have been cut meanwhile
    dropPresent(before.lines, *scene());
  }
  restoreNodes();
  restoreDeactivated();
  afterRewiring();
}

Receivers UndoCommand::runAmongReceivers(const GroupPtr& root, const std::vector<std::string>& rewired, Action action,
                                         const Connections& after)
{
  std::vector<std::string> changing = listChanged();
  if (root)
    addLinked(root, changing);
  for (const std::string& path : after.receivers.listPaths())
    changing.push_back(path);
  return Receivers(root, rewired, changing, [&] {
    runWhole([&] {
      (this->*action)();
      after.wiring.restore(root);
      after.receivers.restore(root);
    });
    if (!after.receivers.listPaths().empty())
      insist();
  });
}

/// An edit that has failed would fail again, and stand before all older ones.
void UndoCommand::runOrDrop(const std::function<void()>& action)
try
{
  run(action);
}
catch (...)
{
  setObsolete(true);
  throw;
}

int UndoCommand::id() const
{
  UndoStack* const stack = UndoStack::current();
  return stack ? stack->idIndex(getMacroIdentifier(false)) : -1;
}

gui::Scene* UndoCommand::scene() const
{
  if (mScene)
    return mScene;
  for (const QWidget* window : QApplication::topLevelWidgets())
    if (isMainWindow(window))
      return sceneOf(window);
  return nullptr;
}

namespace
{
void completeAll(const Group& group)
{
  for (const ElementPtr& element : group.findAll<Element>())
  {
    element->afterArchitectureLoaded();
    if (const auto inner = boost::dynamic_pointer_cast<const Group>(element))
      completeAll(*inner);
  }
}
}

void UndoCommand::takeOver(const UndoCommand& newer)
{
  mUndone.receivers.complete(newer.mUndone.receivers);
  if (!newer.mUndone.lines.empty())
    for (const auto& line : newer.mUndone.lines.get_child("connections")) // which this edit had left
      mUndone.lines.get_child("connections").push_back(line);
}

lirka::aux::ConfigurationNode UndoCommand::describeLines() const
{
  return gui::describeLines(*scene(), gui::Digits::ALL);
}

void UndoCommand::letElementsFindOthers() const { completeAll(*rootOf(scene())); }

gui::Scene* UndoCommand::sceneIfUndoable(const lirka::aux::Parameter* parameter, const QObject* editor)
{
  const auto* const owner = dynamic_cast<const Element*>(parameter->getNamedConfigurableOwner());
  if (!owner || isRunning()) // What a running edit changes is no edit of its own.
    return nullptr;
  if (lirka::aux::LastingValue::isTakenBack(parameter)) // An experiment takes it back after the trial.
    return nullptr;
  for (; editor; editor = editor->parent())
  {
    if (editor->inherits("lirka::proc::gui::ExperimentDialog"))
      return nullptr;
    if (isMainWindow(editor))
    {
      gui::Scene* const scene = sceneOf(editor);
      return scene && scene->getGraphicsItemFor(owner) ? scene : nullptr;
    }
  }
  return nullptr;
}
}
