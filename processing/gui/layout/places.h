#pragma once

#include <QPointF>
#include <map>
#include <string>

namespace lirka::proc::gui
{
class Group;
}

namespace lirka::proc::gui::layout
{
/// Where the elements of a group lie, by name.
using Places = std::map<std::string, QPointF>;

Places listPlaces(const Group& group);
/// For elements that have left these places: brings the drag nodes of their lines along.
void bringNodesAlong(const Group& group, const Places& formerPlaces);
/// With the drag nodes. Elements that have gone are left out.
void putBack(const Group& group, const Places& places);
}
