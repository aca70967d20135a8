/*
 * Creates one element or deletes several, where each direction serves as the undo of the other.
 * remove() stores the configuration, data, item state, plots and running threads of each element
 * in its entry, then cuts the connections of all of them and deletes the items. create() builds
 * the elements anew from these entries. Plots and threads depend on the connections, so they wait
 * in the entry until afterRewiring().
 */
#include "processing/undoRedo/commands/CreateDeleteElement.h"

#include "auxiliaries/PathParameter.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "processing/DataConnection.h"
#include "processing/ElementDeclaration.h"
#include "processing/ExternalData.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/missingSteps.h"

namespace lirka::proc::undoRedo::commands
{
CreateDeleteElement::CreateDeleteElement(const std::vector<const gui::Element*>& items, gui::Scene* scene)
  : UndoCommand(scene),
    mCreates(false)
{
  // Only what is needed to find and place the elements is noted here. remove() fills in the rest
  // right before it deletes, so that undo brings back the state of that moment.
  for (const gui::Element* item : items)
    mEntries.push_back({getElementTypeId(item->getElement()), gui::Scene::groupPathOf(item->getElement()->getGroup()),
                        item->pos(), item->getElement()->getFullPath()});
  describe("Deleted");
}

// The path stays empty until create() has run, as only the finished element can tell it. The text,
// which names the path, is set then too.
CreateDeleteElement::CreateDeleteElement(const std::string& classId, const GroupPtr& group, gui::Scene* scene,
                                         const QPointF& position)
  : UndoCommand(scene),
    mCreates(true),
    mEntries{{classId, gui::Scene::groupPathOf(group), position}}
{}

void CreateDeleteElement::describe(const char* verb)
{
  // One entry gives "Deleted element: " and its path, three entries give "Deleted 3 elements".
  setText(mEntries.size() == 1 ? QString("%1 element: %2").arg(verb, QString::fromStdString(mEntries[0].path))
                               : QString("%1 %2 elements").arg(verb).arg(mEntries.size()));
}

std::vector<std::string> CreateDeleteElement::listRewired() const
{
  std::vector<std::string> paths;
  for (const Entry& entry : mEntries)
    if (!entry.path.empty())
      paths.push_back(entry.path);
  return paths;
}

void CreateDeleteElement::create()
{
  for (Entry& entry : mEntries)
    create(entry);
  if (mCreates)
    describe("Created");
  else
    letElementsFindOthers();
}

namespace
{
/// The default thread comes back by itself, with the first element that needs it.
ElementPtr findPresent(const gui::Scene& scene, const std::string& path, const std::string& classId)
{
  const gui::Element* const item = scene.getElementByFullPath(path);
  // The class has to match as well, since another kind of element may have taken the path. In that
  // case the result is null and create() makes a new element.
  return item && getElementTypeId(item->getElement()) == classId ? item->getElement() : nullptr;
}
}

void CreateDeleteElement::create(Entry& entry)
{
  gui::Scene* const scene = this->scene();
  gui::Group* const group = scene->getGroupItemAt(entry.groupPath);
  if (!group)
    return;
  const ElementPtr present = entry.path.empty() ? nullptr : findPresent(*scene, entry.path, entry.classId);
  const ElementPtr element = present ? present : scene->createElement(group->getGroup(), entry.classId, entry.position);
  // A failure makes the command obsolete only if it stands for a creation. When the undo of a
  // deletion fails for one entry, the others still get their turn.
  if (!element)
    return setObsolete(mCreates);
  // Nothing is stored before the first deletion, so a newly created element is left as
  // createElement() made it.
  if (!entry.element.empty())
    gui::readWithMissingSteps(element, entry.element);
  if (const auto connectable = boost::dynamic_pointer_cast<Connectable>(element); connectable && !entry.data.empty())
    connectable->readData(entry.data);
  if (gui::Element* const item = scene->getGraphicsItemFor(element); item && !entry.item.empty())
    item->readConfiguration(entry.item);
  // Read from the element again, in case it has got another name than before. remove() and
  // afterRewiring() find it by this path.
  entry.path = element->getFullPath();
}

void CreateDeleteElement::remove()
{
  std::vector<ElementPtr> elements;
  // An entry whose element is gone is passed over and keeps what it held. The others are all
  // described before the first connection is cut.
  for (Entry& entry : mEntries)
    if (const gui::Element* const item = entry.path.empty() ? nullptr : scene()->getElementByFullPath(entry.path))
    {
      keep(entry, *item);
      elements.push_back(item->getElement());
    }
  cutConnections(elements);
  for (const ElementPtr& element : elements)
    scene()->getGraphicsItemFor(element)->deleteElement();
}

namespace
{
/// Those that run by themselves
std::vector<std::string> listRunningThreads(const ElementPtr& element)
{
  // A group yields the threads that listLoopedTriggers() finds for it, a thread yields itself, and
  // any other element none. Those that stand still are left out, so that undo does not start them.
  std::vector<LoopedTriggerPtr> threads;
  if (const auto group = boost::dynamic_pointer_cast<const Group>(element))
    threads = group->listLoopedTriggers(true);
  else if (const auto thread = boost::dynamic_pointer_cast<LoopedTrigger>(element))
    threads = {thread};
  std::vector<std::string> paths;
  for (const LoopedTriggerPtr& thread : threads)
    if (thread->isRunning())
      paths.push_back(thread->getFullPath());
  return paths;
}

void startThreads(const gui::Scene& scene, const std::vector<std::string>& paths)
{
  if (!scene.getRootGroup()->getGroup()->isAnyTriggerRunning()) // Users have paused the architecture meanwhile.
    return;
  for (const std::string& path : paths)
    if (const gui::Element* const item = scene.getElementByFullPath(path))
      if (const auto thread = boost::dynamic_pointer_cast<LoopedTrigger>(item->getElement()))
        thread->start();
}
}

/// Plots of inputs find their data now, and threads the steps that they drive.
void CreateDeleteElement::afterRewiring()
{
  for (Entry& entry : mEntries)
  {
    // An entry without a present element, as after remove(), keeps its plots and threads for a
    // later call.
    if (entry.path.empty() || !scene()->getElementByFullPath(entry.path))
      continue;
    // The exchange empties what is stored, so that a further call neither reopens the plots nor
    // starts the threads a second time.
    if (!entry.plots.empty())
      scene()->getRootGroup()->reopenPlots(std::exchange(entry.plots, {}));
    startThreads(*scene(), std::exchange(entry.runningThreads, {}));
  }
}

void CreateDeleteElement::keep(Entry& entry, const gui::Element& item) const
{
  // The entry may still hold the state from an earlier deletion, of which nothing may remain.
  for (lirka::aux::ConfigurationNode* node : {&entry.element, &entry.data, &entry.item})
    node->clear();
  gui::writeWithMissingSteps(item.getElement(), entry.element);
  // Users may save the architecture elsewhere before they want it back.
  lirka::aux::makePathsAbsolute(entry.element, lirka::aux::getCurrentArchitectureDirectory());
  if (const auto connectable = boost::dynamic_pointer_cast<const Connectable>(item.getElement()))
    connectable->writeData(entry.data);
  item.writeConfiguration(entry.item);
  entry.plots = scene()->getRootGroup()->describePlotsOf(item);
  entry.position = item.pos();
  entry.runningThreads = listRunningThreads(item.getElement());
}

/// All at once, since every cut lets the steps behind it compute anew.
void CreateDeleteElement::cutConnections(const std::vector<ElementPtr>& elements)
{
  // Sorted by group, so that each group is asked once to disconnect its whole list. If A feeds B
  // and both are to go, their connection matches at both ends but is listed once.
  std::map<GroupPtr, std::set<const Element*>> groups;
  for (const ElementPtr& element : elements)
    groups[element->getGroup()].insert(element.get());
  for (const auto& [group, members] : groups)
  {
    std::list<DataConnectionPtr> connections;
    for (const DataConnectionPtr& connection : group->getDataConnections())
      if (members.count(connection->getSource()->getParentPtr())
          || members.count(connection->getTarget()->getParentPtr()))
        connections.push_back(connection);
    group->disconnectSlots(connections);
  }
}
}
