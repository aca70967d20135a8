#pragma once

#include "processing/Connectable.h"

class QLabel;

namespace lirka::proc::gui
{
/// For the name of the element that a pane shows.
QLabel* makeHeadline();

/// Calls a pane when the element that it shows gets another name, such as by Ctrl+Z.
template<class Pane>
void followName(const ConnectablePtr& former, const ConnectablePtr& present, Pane* pane, void (Pane::*show)())
{
  const auto nameOf = [](const ConnectablePtr& connectable) { return connectable->getParameter("name").get(); };
  if (former)
    QObject::disconnect(nameOf(former), nullptr, pane, nullptr);
  if (present)
    QObject::connect(nameOf(present), &lirka::aux::Parameter::valueChanged, pane, show);
}
}
