#include "auxiliaries/gui/PluginInfoDialog.h"

#include "auxiliaries/PluginProxy.h"
#include "auxiliaries/Settings.h"
#include "ui_PluginInfoDialog.h"

#include <QListWidget>

namespace lirka::aux::gui
{
PluginInfoDialog::PluginInfoDialog(QWidget* parent, boost::shared_ptr<PluginProxy> plugin)
  : QDialog(parent),
    mPlugin(std::move(plugin)),
    mForm(std::make_unique<Ui::PluginInfoDialog>())
{
  mForm->setupUi(this);
  setWindowTitle(QString::fromStdString(mPlugin->getPluginName()));
  updateWidgets();
  connect(mForm->mpReadInfoBtn, &QPushButton::clicked, this, &PluginInfoDialog::readInfo);
}

PluginInfoDialog::~PluginInfoDialog() = default;

void PluginInfoDialog::readInfo()
{
  mPlugin->load();
  updateWidgets();
}

void PluginInfoDialog::updateWidgets()
{
  const std::string name = mPlugin->getPluginName();
  mForm->mpPluginPath->setText(QString::fromStdString(PluginProxy::findPlugin(name)));
  mForm->mpLoadOnStartup->setChecked(Singleton<aux::Settings>::getInstance()->isPluginLoadedOnStartup(name));
  const PluginDeclarationListPtr declarations = mPlugin->getDeclaration();
  mForm->mpReadInfoBtn->setEnabled(!declarations);
  for (uint64_t i = 0; declarations && i < declarations->size(); ++i)
  {
    const std::string type = declarations->at(i)->getPluginType();
    getCategoryPage(type.empty() ? "general" : QString::fromStdString(type))
      .addItem(QString::fromStdString(declarations->at(i)->getClassName()));
  }
}

QListWidget& PluginInfoDialog::getCategoryPage(const QString& title)
{
  QTabWidget& pages = *mForm->mpDeclarationsTab;
  int index = 0;
  while (index < pages.count() && pages.tabText(index) != title)
    ++index;
  if (index == pages.count())
    pages.addTab(new QListWidget, title);
  return dynamic_cast<QListWidget&>(*pages.widget(index));
}
}

#include "moc_PluginInfoDialog.cpp"
