#pragma once

#include <QDialog>
#include <boost/signals2/connection.hpp>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace Ui
{
class PluginManagerDialog;
}

namespace lirka::aux::gui
{
/// Shows the plug-ins that the global settings know, and where these look for them. Users load plug-ins here and choose
/// those that are loaded at every start. All changes go to the settings, whose signals the dialog follows.
class PluginManagerDialog : public QDialog
{
  Q_OBJECT

public:
  explicit PluginManagerDialog(QWidget* parent = nullptr);
  ~PluginManagerDialog() override;

private:
  void connectButtons();
  void followSettings();

  void addPlugin(const std::string& name);
  void removePlugin(const std::string& name);
  void pluginDeclared(const std::string& name);
  void updatePluginPaths();
  void updatePluginPath(int row);
  std::optional<int> findRow(const std::string& name) const;
  std::string getPluginNameFromRow(int row) const;

  void addPluginClicked();
  void removeSelectedPlugins();
  void loadSelectedPlugins();
  void openInfoDialog();
  void toggleSelectedPluginsButtons();
  std::vector<std::string> getSelectedPlugins() const;

  void addPluginSearchPath(const std::string& path);
  void removePluginSearchPathIndex(size_t index);
  void swapSearchPaths(unsigned int first, unsigned int second);
  void addSearchPathClicked();
  void removeSearchPathClicked();
  void moveSelectedSearchPath(int distance);
  void selectedSearchPathChanged();
  void showSearchPathHelp();

  const std::unique_ptr<Ui::PluginManagerDialog> mForm;
  std::vector<boost::signals2::scoped_connection> mScopedConnections;
};
}
