#pragma once

#include "processing/pointers.h"

#include <functional>

class QObject;
class QString;

namespace lirka::proc::gui
{
/// Some elements have icons that tell of their parameters, such as a gain's whether it makes values larger. Shows the
/// present one now and after each change, in the context's thread, until the context ends. Does nothing for others.
void followIcon(const ConnectablePtr& element, QObject* context, const std::function<void(const QString&)>& show);
}
