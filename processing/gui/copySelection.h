#pragma once

#include <string>

namespace lirka::proc::gui
{
class Scene;

/// The selected elements and notes with what joins them, as text for the clipboard. Empty when there are none.
std::string copySelection(const Scene& scene);
}
