#pragma once

#include <string>
#include <vector>

class QComboBox;
class QWidget;

namespace lirka::proc::experiment::gui
{
/// Offers names and takes any other text.
QComboBox* makeNameBox(QWidget* parent);
/// Both are no edits of the user.
void offerNames(QComboBox& box, const std::vector<std::string>& names, const std::string& chosen);
void offerConnectables(QComboBox& box, const std::string& chosen);
}
