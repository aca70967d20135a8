#pragma once

#include <QString>

#include <string>

namespace lirka::aux::gui
{
/// Shows the text as it stands, lines and all, where Qt would take some texts for HTML and others not.
inline QString plainToolTip(const std::string& text)
{
  return text.empty() ? QString()
                      : "<p style='white-space:pre-wrap'>" + QString::fromStdString(text).toHtmlEscaped() + "</p>";
}
}
