#pragma once

#include <QString>

#include <string>

namespace lirka::aux::gui
{
/// Shows the text as it stands, where Qt would take an "&" in it for the mark of the entry's key.
inline QString plainMenuText(const std::string& text) { return QString::fromStdString(text).replace("&", "&&"); }
}
