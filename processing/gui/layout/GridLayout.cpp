/*
 * Fills a nearly square grid row by row in the order of the element map, with a small random shift
 * for each item.
 */
#include "processing/gui/layout/GridLayout.h"

#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"

#include <cmath>

namespace lirka::proc::gui::layout
{
void GridLayout::arrange()
{
  LIRKA_ASSERT(this->mpGroup != nullptr);
  const proc::Group::ElementMap elements = mpGroup->getGroup()->getElements();
  const int columns = static_cast<int>(std::ceil(std::sqrt(elements.size())));
  int i = 0;
  for (const auto& [name, element] : elements)
  {
    const int column = i % columns, row = i / columns;
    // Shifts range from -15 to 14. Of 10 elements in 4 columns, the one with index 5 lands near
    // (200, 110).
    const int y = row * 110 + std::rand() % 30 - 15, x = column * 200 + std::rand() % 30 - 15;
    if (gui::Element* const item = mpGroup->getScene()->getGraphicsItemFor(element))
      item->setPos(x, y);
    ++i;
  }
}
}
