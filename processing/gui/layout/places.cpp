/*
 * Records where items lie and puts them back, for one group by name and for a whole scene by full
 * path. Within a group, callers list the places before a change and hand them to bringNodesAlong()
 * afterwards, which derives the shift of the drag nodes from the difference. An Arrangement holds
 * the look of lines and notes as well, so exchange() applies that look and shifts no nodes.
 */
#include "processing/gui/layout/places.h"

#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/describeItems.h"

namespace lirka::proc::gui::layout
{
Places listPlaces(const Group& group)
{
  Places places;
  for (const auto& [name, element] : group.getGroup()->getElements())
    if (const Element* const item = group.getScene()->getGraphicsItemFor(element))
      places[name] = item->pos();
  return places;
}

namespace
{
/// Null when it has gone.
Element* findItem(const Group& group, const std::string& name)
{
  const proc::Group& elements = *group.getGroup();
  // Checks the name first, since saved places may outlive their elements.
  return elements.contains(name) ? group.getScene()->getGraphicsItemFor(elements.getElement(GroupPath(name))) : nullptr;
}

/// Each end of a line brings its drag nodes half as far as it has moved itself.
void bringNodesAlong(const Element& item, const QPointF& formerPlace)
{
  // If both ends move by (100, 0), the nodes go 50 twice and keep their place between them; if one
  // end moves, they go 50. Lines under another parent than the item are passed over.
  for (QGraphicsItem* child : item.childItems())
    if (auto* const slot = dynamic_cast<DataSlotItem*>(child))
      for (Connection* line : slot->getConnections())
        if (line->groupItem() == item.parentItem() && &line->getStored() == line)
          line->shiftNodes((item.pos() - formerPlace) / 2);
}
}

void bringNodesAlong(const Group& group, const Places& formerPlaces)
{
  for (const auto& [name, place] : formerPlaces)
    if (const Element* const item = findItem(group, name); item && item->pos() != place)
      bringNodesAlong(*item, place);
}

void putBack(const Group& group, const Places& places)
{
  // Taken before the items go back, as otherwise no difference would be left and the nodes would
  // stay behind.
  const Places formerPlaces = listPlaces(group);
  for (const auto& [name, place] : places)
    if (Element* const item = findItem(group, name))
      item->setStoredPos(place);
  bringNodesAlong(group, formerPlaces);
}

Arrangement::Arrangement(const Scene& scene)
{
  for (const QGraphicsItem* item : scene.items())
    if (const auto* const element = dynamic_cast<const Element*>(item))
      places[element->getElement()->getFullPath()] = element->pos();
  // Lines without anchor points are not recorded, so exchange() leaves them alone.
  for (const Connection* line : listLines(scene))
    if (!line->getConnectionAnchorPoints().empty())
      lines.emplace_back(*line, line->getLook());
  for (const StickyNote* note : scene.getStickyNotes())
    notes.push_back(note->getLook());
}

void exchange(Scene& scene, const Arrangement& former, const Arrangement& present)
{
  // Elements and lines need only the present state, and paths that lead to no element are skipped.
  // The notes alone are given both states.
  for (const auto& [path, place] : present.places)
    if (Element* const item = scene.getElementByFullPath(path))
      item->setStoredPos(place);
  for (const NamedLine& line : present.lines)
    exchange(scene, line, line);
  exchange(scene, former.notes, present.notes);
}

std::vector<std::string> listPlacedBy(const Arrangement& arrangement)
{
  std::vector<std::string> paths;
  for (const auto& [path, place] : arrangement.places)
    paths.push_back(path);
  return paths;
}
}
