/*
 * Fills a menu with colour entries that hand their colour to a callback when chosen.
 */
#include "processing/gui/addUserColors.h"

#include "auxiliaries/Exceptions.h"
#include "processing/gui/Settings.h"

#include <QMenu>

namespace lirka::proc::gui
{
void addUserColors(QMenu* menu, const std::function<void(const QColor&)>& choose)
{
  for (const auto& color : lirka::aux::Singleton<Settings>::getInstance()->getUserDefinedColors())
    try
    {
      // Colours without a name are skipped, as an entry would have no text.
      if (color->hasName())
        addColor(menu, color->getName().c_str(), color->toQColor(), choose);
    }
    catch (const lirka::aux::ConversionFailedException&) // One bad definition must not cost the whole menu.
    {}
}

void addColor(QMenu* menu, const char* name, const QColor& color, const std::function<void(const QColor&)>& choose)
{
  QPixmap sample(16, 16);
  sample.fill(color);
  // Captures copies, because the action outlives this call and its arguments.
  menu->addAction(sample, name, [choose, color] { choose(color); });
}
}
