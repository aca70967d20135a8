#pragma once

#include <atomic>

namespace lirka::proc::gui
{
/// Whether fields tell their icons when they become active. Lies outside the editor's settings, which write it, since
/// running fields read it in every step.
std::atomic<bool>& useDynamicFieldIcons();
}
