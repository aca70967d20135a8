#pragma once

#include "processing/auxiliaries/gui/PropertyPane.h"

namespace lirka::proc::gui
{
/// The pane for elements of architectures: it shows the identifier under which an element's class is registered.
class PropertyPane : public lirka::proc::aux::gui::PropertyPane
{
public:
  using lirka::proc::aux::gui::PropertyPane::PropertyPane;

protected:
  std::string getInstanceTypeId(const lirka::aux::ConfigurablePtr& configurable) const override;
};
}
