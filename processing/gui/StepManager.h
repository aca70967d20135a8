#pragma once

#include <QWidget>

class QComboBox;
class QTableWidget;
class QTableWidgetItem;

namespace lirka::aux
{
class PluginDeclaration;
}

namespace lirka::proc::gui
{
/// Chooses which elements the palette shows, one by one or by presets. The settings take every change at once.
class StepManager : public QWidget
{
public:
  explicit StepManager(QWidget* parent = nullptr);

private:
  void showPreset();
  void fillTable();
  void addHeading(const std::string& category);
  void addRow(const lirka::aux::PluginDeclaration& declaration);
  void showVisibility();
  void toggle(const QTableWidgetItem* item);
  void applyPreset();

  QComboBox* const mpComboBox;
  QTableWidget* const mpTable;
};
}
