#include "processing/gui/layout/moveApart.h"

#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Element.h"

#include <algorithm>
#include <numeric>

namespace lirka::proc::gui::layout
{
namespace
{
/// Between two items. In a crowd it may be a little smaller, since the last pixels would push others to and fro.
constexpr double GAP = 20, MOST_LOSS = 5;

/// Slots stand beside their element, and many of them reach below it.
QRectF areaWithSlots(const Element& item)
{
  QRectF area = item.boundingRect();
  for (const QGraphicsItem* child : item.childItems())
    if (dynamic_cast<const DataSlotItem*>(child))
      area |= child->mapRectToParent(child->boundingRect());
  return item.mapRectToParent(area);
}

std::vector<QRectF> areasWithSlots(const std::vector<Element*>& items)
{
  std::vector<QRectF> areas;
  for (const Element* item : items)
    areas.push_back(areaWithSlots(*item));
  return areas;
}

/// The shortest way that leads the second area out of the first.
QPointF wayOut(const QRectF& first, const QRectF& second, const QRectF& shared)
{
  const QPointF direction = second.center() - first.center();
  if (shared.width() < shared.height())
    return {direction.x() < 0 ? -shared.width() : shared.width(), 0};
  return {0, direction.y() < 0 ? -shared.height() : shared.height()};
}

/// Both make room, so that what stands between two groups does not go to and fro. Returns whether there was need.
bool moveApart(QRectF& first, QRectF& second)
{
  const QRectF shared = first & second;
  if (std::min(shared.width(), shared.height()) <= MOST_LOSS)
    return false;
  const QPointF way = wayOut(first, second, shared) / 2;
  first.translate(-way);
  second.translate(way);
  return true;
}

/// Returns whether any met another.
bool moveAllApart(std::vector<QRectF>& areas, std::vector<size_t>& fromLeft)
{
  bool hasMoved = false;
  std::sort(fromLeft.begin(), fromLeft.end(), [&](size_t i, size_t j) { return areas[i].left() < areas[j].left(); });
  for (auto first = fromLeft.begin(); first != fromLeft.end(); ++first)
    for (auto second = std::next(first); second != fromLeft.end(); ++second)
    {
      if (areas[*second].left() >= areas[*first].right()) // Those behind it lie still further away.
        break;
      hasMoved |= moveApart(areas[*first], areas[*second]);
    }
  return hasMoved;
}

/// Returns whether none meets another any more.
bool settle(std::vector<QRectF>& areas)
{
  constexpr int MOST_ROUNDS = 200;
  std::vector<size_t> fromLeft(areas.size());
  std::iota(fromLeft.begin(), fromLeft.end(), 0);
  for (int round = 0; round < MOST_ROUNDS; ++round)
    if (!moveAllApart(areas, fromLeft))
      return true;
  return false;
}

/// In a crowd, those in the middle would push each other to and fro: it begins again with more room.
std::vector<QRectF> findRoom(const std::vector<QRectF>& former)
{
  constexpr double MORE_ROOM = 1.25, MOST_ROOM = 50;
  std::vector<QRectF> areas = former;
  for (double room = MORE_ROOM; !settle(areas) && room < MOST_ROOM; room *= MORE_ROOM)
  {
    areas = former;
    for (QRectF& area : areas)
      area.moveCenter(area.center() * room);
  }
  return areas;
}
}

void moveApart(const std::vector<Element*>& items)
{
  std::vector<QRectF> former = areasWithSlots(items);
  for (QRectF& area : former)
    area.adjust(-GAP / 2, -GAP / 2, GAP / 2, GAP / 2);
  const std::vector<QRectF> areas = findRoom(former);
  for (size_t i = 0; i < items.size(); ++i)
    if (areas[i] != former[i])
      items[i]->setPos(items[i]->pos() + areas[i].topLeft() - former[i].topLeft());
}

void moveBelow(const std::vector<Element*>& others, const std::vector<Element*>& items)
{
  const std::vector<QRectF> obstacles = areasWithSlots(others);
  const std::vector<QRectF> areas = areasWithSlots(items);
  double way = 0;
  for (bool hasMoved = true; hasMoved;)
  {
    hasMoved = false;
    for (const QRectF& obstacle : obstacles)
      for (const QRectF& area : areas)
        if (area.translated(0, way).intersects(obstacle))
        {
          way = obstacle.bottom() - area.top() + GAP;
          hasMoved = true;
        }
  }
  for (Element* const item : items)
    item->moveBy(0, way);
}
}
