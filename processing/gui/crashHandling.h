#pragma once

namespace lirka::proc::gui
{
/// From now on a fault that ends the process brakes all robots first, leaves a report and closes recordings.
void handleCrashes();
}
