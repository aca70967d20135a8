#pragma once

namespace lirka::aux
{
class PluginDeclaration;
}

namespace lirka::proc::gui
{
/// Deletes a script that users have stored as a template, and takes it out of all palettes.
void removePythonTemplate(const lirka::aux::PluginDeclaration& declaration);
}
