/*
 * Adds a checkable entry to the menu. When users trigger it, its new state reaches the caller's
 * function by way of PlotInterface::choose.
 */
#include "auxiliaries/gui/addOption.h"

#include "auxiliaries/gui/PlotInterface.h"

namespace lirka::aux::gui
{
QAction* addOption(QMenu& menu, const QString& text, bool isOn, const std::function<void(bool)>& react)
{
  QAction* const action = menu.addAction(text);
  action->setCheckable(true);
  action->setChecked(isOn);
  QObject::connect(action, &QAction::triggered, &menu,
                   [&menu, react](bool isOn) { PlotInterface::choose(&menu, [&] { react(isOn); }); });
  return action;
}
}
