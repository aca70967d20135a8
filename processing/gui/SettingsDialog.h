#pragma once

#include <QDialog>

class QBoxLayout;

namespace lirka::proc::gui
{
/// Edits the settings of the editor and the global ones, which take every change at once. Accepting writes their files,
/// rejecting reads them back.
class SettingsDialog : public QDialog
{
public:
  explicit SettingsDialog(QWidget* parent);

private:
  static QWidget* makeAuxiliariesPage();
  static QWidget* makeUserInterfacePage();
  static void changesAccepted();
  static void changesRejected();
};
}
