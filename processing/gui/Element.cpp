/*
 * Removes an element through its group, finds the item that stands for a hidden one, and adds
 * optional shadows.
 */
#include "processing/gui/Element.h"

#include "processing/Group.h"
#include "processing/gui/Settings.h"

#include <QGraphicsDropShadowEffect>

namespace lirka::proc::gui
{
void Element::deleteElement()
{
  hide();
  const ElementPtr element = mElement; // outlives this item
  // This may delete the item, so nothing after it may use a member.
  element->getGroup()->remove(element, false);
}

QGraphicsItem* Element::findVisible()
{
  // Climbs from parent to parent until one is visible. Where no parent is an Element, the search
  // ends with that item, even if it is hidden.
  auto* const group = isVisible() ? nullptr : dynamic_cast<Element*>(parentItem());
  return group ? group->findVisible() : this;
}

void Element::dropShadow()
{
  if (!lirka::aux::Singleton<Settings>::getInstance()->useGraphicsItemShadowEffects())
    return;
  auto* const shadow = new QGraphicsDropShadowEffect;
  shadow->setBlurRadius(5);
  shadow->setOffset(3, 3);
  setGraphicsEffect(shadow);
}
}
