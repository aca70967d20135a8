#pragma once

namespace lirka::aux::gui
{
/// Where there is none, widgets that draw with it show nothing or end the program.
bool hasOpenGL();
}
