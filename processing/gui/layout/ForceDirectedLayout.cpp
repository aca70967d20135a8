#include "processing/gui/layout/ForceDirectedLayout.h"

#include "processing/DataConnection.h"
#include "processing/ExternalData.h"
#include "processing/gui/Connection.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/layout/ForceSimulation.h"
#include "processing/gui/layout/moveApart.h"

#include <cmath>
#include <set>

namespace lirka::proc::gui::layout
{
namespace
{
/// Only elements with connections are points of it.
class ConnectionGraph
{
public:
  explicit ConnectionGraph(const proc::Group& group)
  {
    for (const auto& [name, element] : group.getElements())
      if (const auto connectable = boost::dynamic_pointer_cast<proc::Connectable>(element);
          connectable && connectable->hasSlotForRole(DataRole::OUTPUT))
        for (const DataSlotPtr& slot : connectable->getOrderedDataSlots(DataRole::OUTPUT))
          for (const DataConnectionPtr& connection : slot->getDataConnections())
            if (const ExternalDataPtr target = connection->lockTarget(); target && target->getParent() != name)
              addEdge(target->getParent(), name);
  }
  const std::vector<std::string>& getNames() const { return mNames; }
  const std::vector<ForceSimulation::Edge>& getEdges() const { return mEdges; }

private:
  void addEdge(const std::string& target, const std::string& source)
  {
    const size_t end = getVertex(target);
    mEdges.push_back({getVertex(source), end});
  }
  size_t getVertex(const std::string& name)
  {
    const auto [entry, isNew] = mVertices.try_emplace(name, mNames.size());
    if (isNew)
      mNames.push_back(name);
    return entry->second;
  }

  std::vector<std::string> mNames;
  std::vector<ForceSimulation::Edge> mEdges;
  std::map<std::string, size_t> mVertices;
};

/// What stays where users have put it. Elements without a place lie at the origin.
std::vector<Element*> findOthers(const Group& group, const std::vector<Element*>& arranged)
{
  const std::set<Element*> known(arranged.begin(), arranged.end());
  std::vector<Element*> others;
  for (const auto& [name, element] : group.getGroup()->getElements())
    if (Element* const item = group.getScene()->getGraphicsItemFor(element))
      if (!known.count(item) && item->isVisible() && !item->pos().isNull())
        others.push_back(item);
  return others;
}

std::map<std::string, QPointF> listPlaces(const Group& group)
{
  std::map<std::string, QPointF> places;
  for (const auto& [name, element] : group.getGroup()->getElements())
    if (const Element* const item = group.getScene()->getGraphicsItemFor(element))
      places[name] = item->pos();
  return places;
}

/// Each end of a line brings its drag nodes half as far as it has moved itself.
void bringNodesAlong(const Element& item, const QPointF& formerPlace)
{
  for (QGraphicsItem* child : item.childItems())
    if (auto* const slot = dynamic_cast<DataSlotItem*>(child))
      for (Connection* line : slot->getConnections())
        if (line->groupItem() == item.parentItem())
          line->shiftNodes((item.pos() - formerPlace) / 2);
}

void bringNodesAlong(const Group& group, const std::map<std::string, QPointF>& formerPlaces)
{
  for (const auto& [name, place] : formerPlaces)
    if (const Element* const item = group.getScene()->getGraphicsItemFor(group.getGroup()->getElement(GroupPath(name)));
        item && item->pos() != place)
      bringNodesAlong(*item, place);
}
}

void ForceDirectedLayout::setGroup(Group* group)
{
  Layout::setGroup(group);
  mSavedPositions = listPlaces(*group);
}

void ForceDirectedLayout::reset()
{
  LIRKA_ASSERT(this->mpGroup != nullptr);
  const std::map<std::string, QPointF> formerPlaces = listPlaces(*mpGroup);
  for (const auto& [name, position] : mSavedPositions)
    if (mpGroup->getGroup()->contains(name))
      if (gui::Element* const item =
            mpGroup->getScene()->getGraphicsItemFor(mpGroup->getGroup()->getElement(GroupPath(name))))
        item->setPos(position);
  bringNodesAlong(*mpGroup, formerPlaces);
}

void ForceDirectedLayout::arrange()
{
  LIRKA_ASSERT(this->mpGroup != nullptr);
  const std::map<std::string, QPointF> formerPlaces = listPlaces(*mpGroup);
  arrangeConnected();
  bringNodesAlong(*mpGroup, formerPlaces);
  mArrangedPositions = listPlaces(*mpGroup);
}

bool ForceDirectedLayout::isAsArranged() const { return mArrangedPositions == listPlaces(*mpGroup); }

void ForceDirectedLayout::arrangeConnected()
{
  const ConnectionGraph connections(*mpGroup->getGroup());
  const std::vector<std::string>& names = connections.getNames();
  if (names.empty())
    return;
  const double size = std::ceil(std::sqrt(mpGroup->getGroup()->getElements().size()));
  ForceSimulation simulation(names.size(), {-125 * size, -60 * size, 250 * size, 120 * size}, mAttractionForceFactor);
  const std::vector<QPointF>& places = simulation.run(connections.getEdges());
  std::vector<gui::Element*> items;
  for (size_t i = 0; i < names.size(); ++i)
    if (gui::Element* const item =
          mpGroup->getScene()->getGraphicsItemFor(mpGroup->getGroup()->getElement(GroupPath(names[i]))))
    {
      item->setPos(places[i]);
      items.push_back(item);
    }
  moveGroupsApart(items);
  moveBelow(findOthers(*mpGroup, items), items);
}
}
