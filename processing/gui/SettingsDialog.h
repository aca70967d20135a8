#pragma once

#include <QDialog>
#include <boost/property_tree/ptree_fwd.hpp>

class QBoxLayout;

namespace lirka::proc::gui
{
/// Edits the settings of the editor and the global ones, which take every change at once. Accepting writes their files,
/// rejecting takes the changes back.
class SettingsDialog : public QDialog
{
public:
  explicit SettingsDialog(QWidget* parent);

private:
  static QWidget* makeAuxiliariesPage();
  static QWidget* makeUserInterfacePage();
  static void changesAccepted();
  static void changesRejected(const boost::property_tree::ptree& before);
};
}
