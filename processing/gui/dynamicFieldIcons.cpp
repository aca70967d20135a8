#include "processing/gui/dynamicFieldIcons.h"

namespace lirka::proc::gui
{
std::atomic<bool>& useDynamicFieldIcons()
{
  static std::atomic<bool> use{true};
  return use;
}
}
