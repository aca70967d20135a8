#pragma once

#include "processing/gui/Connection.h"
#include "processing/gui/StickyNote.h"

#include <map>

namespace lirka::proc::gui::layout
{
/// Where the elements of a group lie, by name.
using Places = std::map<std::string, QPointF>;

Places listPlaces(const Group& group);
/// For elements that have left these places: brings the drag nodes of their lines along.
void bringNodesAlong(const Group& group, const Places& formerPlaces);
/// With the drag nodes. Elements that have gone are left out.
void putBack(const Group& group, const Places& places);

/// Where all lies that users see of an architecture
struct Arrangement
{
  explicit Arrangement(const Scene& scene);
  bool operator==(const Arrangement& other) const
  {
    return places == other.places && lines == other.lines && notes == other.notes;
  }

  Places places; // by full path
  std::vector<NamedLine> lines;
  Notes notes;
};
void exchange(Scene& scene, const Arrangement& former, const Arrangement& present);
std::vector<std::string> listPlacedBy(const Arrangement& arrangement);
}
