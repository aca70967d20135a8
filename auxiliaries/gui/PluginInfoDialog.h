#pragma once

#include <QDialog>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <memory>

class QListWidget;

namespace Ui
{
class PluginInfoDialog;
}

namespace lirka::aux
{
class PluginProxy;
}

namespace lirka::aux::gui
{
/// Shows where a plug-in lies and which classes it brings. For the latter its library must be loaded, which users ask
/// for.
class PluginInfoDialog : public QDialog
{
  Q_OBJECT

public:
  /// Throws PluginNotFoundException when the plug-in's file is gone.
  PluginInfoDialog(QWidget* parent, boost::shared_ptr<PluginProxy> plugin);
  ~PluginInfoDialog() override;

  const boost::shared_ptr<PluginProxy>& plugin() const { return mPlugin; }

private:
  void readInfo();
  void updateWidgets();
  QListWidget& getCategoryPage(const QString& title);

  const boost::shared_ptr<PluginProxy> mPlugin;
  const std::unique_ptr<Ui::PluginInfoDialog> mForm;
};
}
