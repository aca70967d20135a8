#include "auxiliaries/gui/PluginManagerDialog.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/PluginProxy.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/gui/PluginInfoDialog.h"
#include "auxiliaries/gui/Settings.h"
#include "ui_PluginManagerDialog.h"

#include <QToolTip>

namespace lirka::aux::gui
{
namespace
{
enum Column
{
  STARTUP,
  LOADED,
  NAME,
  PATH
};

aux::Settings& settings() { return *Singleton<aux::Settings>::getInstance(); }

QLabel* createLabel(const std::string& text)
{
  auto* const label = new QLabel(QString::fromStdString(text));
  label->setTextFormat(Qt::PlainText);
  return label;
}

bool isDeclared(const std::string& name)
{
  return PluginProxy::canFindPlugin(name) && PluginProxy::getPlugin(name)->isDeclared();
}

/// One that is missing does not keep the others out.
template<class Use> void forEachPlugin(const std::vector<std::string>& names, const Use& use)
{
  FirstFailure failure;
  for (const std::string& name : names)
    failure.attempt([&] { use(PluginProxy::getPlugin(name)); });
  failure.rethrow();
}
}

PluginManagerDialog::PluginManagerDialog(QWidget* parent)
  : QDialog(parent),
    mForm(std::make_unique<Ui::PluginManagerDialog>())
{
  mForm->setupUi(this);
  QHeaderView& header = *mForm->mpPluginList->horizontalHeader();
  header.setSectionResizeMode(STARTUP, QHeaderView::ResizeToContents);
  header.setSectionResizeMode(LOADED, QHeaderView::ResizeToContents);
  header.resizeSection(NAME, 250);
  for (const std::string& name : std::set<std::string>(settings().getKnownPlugins()))
    addPlugin(name);
  for (const std::string& path : settings().getPluginSearchPaths())
    addPluginSearchPath(path);
  connectButtons();
  followSettings();
}

PluginManagerDialog::~PluginManagerDialog() = default;

void PluginManagerDialog::connectButtons()
{
  using Reaction = void (PluginManagerDialog::*)();
  const std::pair<QPushButton*, Reaction> reactions[] = {
    {mForm->mpAddPluginBtn, &PluginManagerDialog::addPluginClicked},
    {mForm->mpDeleteButton, &PluginManagerDialog::removeSelectedPlugins},
    {mForm->mpLoadSelectedPluginsBtn, &PluginManagerDialog::loadSelectedPlugins},
    {mForm->mpSelectedPluginInfo, &PluginManagerDialog::openInfoDialog},
    {mForm->mpAddPathBtn, &PluginManagerDialog::addSearchPathClicked},
    {mForm->mpRemoveSearchPathBtn, &PluginManagerDialog::removeSearchPathClicked},
    {mForm->mpHelpBtn, &PluginManagerDialog::showSearchPathHelp}};
  for (const auto& [button, react] : reactions)
    connect(button, &QPushButton::clicked, this, react);
  connect(mForm->mpUpButton, &QPushButton::clicked, this, [this] { moveSelectedSearchPath(-1); });
  connect(mForm->mpDownBtn, &QPushButton::clicked, this, [this] { moveSelectedSearchPath(1); });
  connect(mForm->mpPluginList, &QTableWidget::itemSelectionChanged, this,
          &PluginManagerDialog::toggleSelectedPluginsButtons);
  connect(mForm->mpSearchPathList, &QListWidget::currentRowChanged, this,
          &PluginManagerDialog::selectedSearchPathChanged);
}

void PluginManagerDialog::followSettings()
{
  const auto keep = [this](const Connection& connection) { mScopedConnections.emplace_back(connection); };
  keep(settings().connectToPluginAddedSignal([this](const std::string& name) { addPlugin(name); }));
  keep(settings().connectToPluginRemovedSignal([this](const std::string& name) { removePlugin(name); }));
  keep(PluginProxy::connectToPluginDeclaredSignal([this](const std::string& name) { pluginDeclared(name); }));
  keep(settings().connectToPluginSearchPathAddedSignal([this](const std::string& path) { addPluginSearchPath(path); }));
  keep(settings().connectToPluginSearchPathIndexRemovedSignal(
    [this](uint64_t index) { removePluginSearchPathIndex(index); }));
  keep(settings().connectToSearchPathsSwappedSignal(
    [this](unsigned int first, unsigned int second) { swapSearchPaths(first, second); }));
  keep(settings().connectToPluginSearchPathsChangedSignal([this] { updatePluginPaths(); }));
}

void PluginManagerDialog::addPlugin(const std::string& name)
{
  auto* const isLoadedAtStart = new QCheckBox;
  isLoadedAtStart->setChecked(settings().isPluginLoadedOnStartup(name));
  connect(isLoadedAtStart, &QCheckBox::toggled, this,
          [name](bool load) { load ? settings().addPluginToLoad(name) : settings().removePluginToLoad(name); });
  auto* const isLoaded = new QCheckBox;
  isLoaded->setEnabled(false);
  isLoaded->setChecked(isDeclared(name));
  QTableWidget& table = *mForm->mpPluginList;
  const int row = table.rowCount();
  table.insertRow(row);
  table.setCellWidget(row, STARTUP, isLoadedAtStart);
  table.setCellWidget(row, LOADED, isLoaded);
  table.setCellWidget(row, NAME, createLabel(name));
  table.setCellWidget(row, PATH, createLabel(""));
  updatePluginPath(row);
}

void PluginManagerDialog::removePlugin(const std::string& name)
{
  if (const auto row = findRow(name))
    mForm->mpPluginList->removeRow(*row);
}

void PluginManagerDialog::pluginDeclared(const std::string& name)
{
  if (const auto row = findRow(name)) // Other parts of the program load plug-ins that the settings do not know.
    dynamic_cast<QCheckBox&>(*mForm->mpPluginList->cellWidget(*row, LOADED)).setChecked(true);
}

void PluginManagerDialog::updatePluginPaths()
{
  for (int row = 0; row < mForm->mpPluginList->rowCount(); ++row)
    updatePluginPath(row);
}

void PluginManagerDialog::updatePluginPath(int row)
{
  auto& label = dynamic_cast<QLabel&>(*mForm->mpPluginList->cellWidget(row, PATH));
  try
  {
    label.setText(QString::fromStdString(PluginProxy::findPlugin(getPluginNameFromRow(row))));
    label.setToolTip(label.text());
  }
  catch (const PluginNotFoundException& error)
  {
    label.setText("(not found)");
    label.setToolTip(QString::fromStdString(error.exceptionInfo()));
  }
}

std::optional<int> PluginManagerDialog::findRow(const std::string& name) const
{
  for (int row = 0; row < mForm->mpPluginList->rowCount(); ++row)
    if (getPluginNameFromRow(row) == name)
      return row;
  return std::nullopt;
}

std::string PluginManagerDialog::getPluginNameFromRow(int row) const
{
  return dynamic_cast<const QLabel&>(*mForm->mpPluginList->cellWidget(row, NAME)).text().toStdString();
}

std::vector<std::string> PluginManagerDialog::getSelectedPlugins() const
{
  std::vector<std::string> names;
  for (const QTableWidgetSelectionRange& range : mForm->mpPluginList->selectedRanges())
    for (int row = range.topRow(); row <= range.bottomRow(); ++row)
      names.push_back(getPluginNameFromRow(row));
  return names;
}

void PluginManagerDialog::toggleSelectedPluginsButtons()
{
  const int ranges = mForm->mpPluginList->selectedRanges().size();
  mForm->mpDeleteButton->setEnabled(ranges > 0);
  mForm->mpLoadSelectedPluginsBtn->setEnabled(ranges > 0);
  mForm->mpSelectedPluginInfo->setEnabled(ranges == 1);
}

void PluginManagerDialog::loadSelectedPlugins()
{
  forEachPlugin(getSelectedPlugins(), [](const PluginProxyPtr& plugin) {
    if (!plugin->isDeclared())
      plugin->declare();
    else // Who has just built it anew would go on with the former one.
      QToolTip::showText(QCursor::pos(),
                         "It is loaded already. A new build is loaded once you start the program again.");
  });
}

void PluginManagerDialog::openInfoDialog()
{
  forEachPlugin(getSelectedPlugins(), [this](const PluginProxyPtr& plugin) { PluginInfoDialog(this, plugin).exec(); });
}

void PluginManagerDialog::removeSelectedPlugins()
{
  for (const std::string& name : getSelectedPlugins())
    settings().removePlugin(name);
}

void PluginManagerDialog::addPluginClicked()
{
  const std::string file =
    QFileDialog::getOpenFileName(this, "Select a plugin to add.", "/", "Plugins (*.so)").toStdString();
  if (file.empty())
    return;
  Singleton<Settings>::getInstance()->setLastPluginDialogLocation(Path(file).getDirectory().toString());
  const PluginProxyPtr plugin = PluginProxy::getPlugin(file);
  settings().addPlugin(plugin);
  try
  {
    plugin->declare();
  }
  catch (const PluginException& error)
  {
    QMessageBox::critical(this, "Error adding plugin",
                          QString::fromStdString("The plugin could not be added: " + error.exceptionInfo()));
  }
}

void PluginManagerDialog::addPluginSearchPath(const std::string& path)
{
  mForm->mpSearchPathList->addItem(QString::fromStdString(path));
  selectedSearchPathChanged();
}

void PluginManagerDialog::removePluginSearchPathIndex(size_t index) { delete mForm->mpSearchPathList->takeItem(index); }

void PluginManagerDialog::swapSearchPaths(unsigned int first, unsigned int second)
{
  QListWidget& list = *mForm->mpSearchPathList;
  const QString path = list.item(first)->text();
  list.item(first)->setText(list.item(second)->text());
  list.item(second)->setText(path);
  const auto current = static_cast<unsigned int>(list.currentRow());
  if (current == first || current == second)
    list.setCurrentRow(current == first ? second : first);
}

void PluginManagerDialog::addSearchPathClicked()
{
  const QString path = QFileDialog::getExistingDirectory(this, "select search path to add");
  if (!path.isEmpty())
    settings().addPluginSearchPath(path.toStdString());
}

void PluginManagerDialog::removeSearchPathClicked()
{
  for (const QListWidgetItem* const item : mForm->mpSearchPathList->selectedItems())
    settings().removePluginSearchPath(static_cast<uint64_t>(mForm->mpSearchPathList->row(item)));
}

void PluginManagerDialog::moveSelectedSearchPath(int distance)
{
  const int row = mForm->mpSearchPathList->currentRow(), target = row + distance;
  if (row >= 0 && target >= 0 && target < mForm->mpSearchPathList->count())
    settings().swapPluginSearchPaths(row, target);
}

void PluginManagerDialog::selectedSearchPathChanged()
{
  const int row = mForm->mpSearchPathList->currentRow();
  mForm->mpUpButton->setEnabled(row > 0);
  mForm->mpDownBtn->setEnabled(row >= 0 && row < mForm->mpSearchPathList->count() - 1);
}

void PluginManagerDialog::showSearchPathHelp()
{
  const QPushButton& button = *mForm->mpHelpBtn;
  QToolTip::showText(button.mapToGlobal({button.width(), button.height()}), button.toolTip());
}
}

#include "moc_PluginManagerDialog.cpp"
