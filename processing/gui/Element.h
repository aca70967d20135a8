#pragma once

#include "processing/gui/GraphicsBase.h"

namespace lirka::proc::gui
{
/// The item of an element of an architecture. Its group makes it when the element joins and deletes it when that
/// leaves.
class Element : public GraphicsBase
{
public:
  using GraphicsBase::GraphicsBase;

  const ElementPtr& getElement() const { return mElement; }
  void setElement(const ElementPtr& element) { mElement = element; }
  /// Removes the element from the architecture, and thereby this item.
  virtual void deleteElement();
  /// The item, or the collapsed group or line that hides it: where to look for the element.
  virtual QGraphicsItem* findVisible();

protected:
  /// Only if the settings ask for it, since it takes long to paint.
  void dropShadow();

private:
  ElementPtr mElement;
};
}
