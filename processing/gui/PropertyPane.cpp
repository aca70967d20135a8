/*
 * Finds the type identifier that the pane shows for an element, and gives a message instead for
 * other objects and for unknown types.
 */
#include "processing/gui/PropertyPane.h"

#include "processing/Element.h"
#include "processing/ElementDeclaration.h"

namespace lirka::proc::gui
{
std::string PropertyPane::getInstanceTypeId(const lirka::aux::ConfigurablePtr& configurable) const
try
{
  const auto element = boost::dynamic_pointer_cast<proc::Element>(configurable);
  return element ? getElementTypeId(element) : "Cannot determine type: not an element.";
}
catch (const lirka::aux::UnknownTypeException&)
{
  return "Could not determine type.";
}
}
