#include "processing/gui/Element.h"

#include "processing/Group.h"

namespace lirka::proc::gui
{
void Element::deleteElement()
{
  hide();
  const ElementPtr element = mElement; // outlives this item
  element->getGroup()->remove(element, false);
}

Element* Element::findVisible()
{
  auto* const group = isVisible() ? nullptr : dynamic_cast<Element*>(parentItem());
  return group ? group->findVisible() : this;
}
}
