/*
 * Operates the dialog through its buttons, check boxes and lists and compares its table with the
 * Settings singleton, which it follows while it is open. The plug-ins are copies of one test
 * library in a temporary folder, made known by add() under chosen names. Settings outlive a test,
 * so what one test leaves in them is there for the next. open() has to come before any use of the
 * table, the paths or the buttons.
 */
#include "auxiliaries/gui/PluginManagerDialog.h"

#include "auxiliaries/PluginProxy.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/gui/PluginInfoDialog.h"
#include "auxiliaries/systemFunctions.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QListWidget>
#include <QMouseEvent>
#include <QPushButton>
#include <QTableWidget>
#include <QTemporaryDir>
#include <QToolTip>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
Settings& settings() { return *Singleton<Settings>::getInstance(); }

class PluginManagerDialogTest : public testing::Test
{
protected:
  /// Plug-ins have to be found once to become known.
  static void add(const std::string& name, const QTemporaryDir& folder)
  {
    // The plug-in is later known by the name between "lib" and ".so".
    const QString file = folder.filePath(QString::fromStdString("lib" + name + ".so"));
    QFile::copy(QString::fromStdString(getProgramDirectory() + "/../Lirka_Tests/libtestPlugin.so"), file);
    settings().addPlugin(PluginProxy::getPlugin(file.toStdString()));
  }

  template<class Widget> Widget& cell(int row, int column) const
  {
    // Throws std::bad_cast if the column holds another kind of widget.
    return dynamic_cast<Widget&>(*table->cellWidget(row, column));
  }
  std::string text(int row, int column) const { return cell<QLabel>(row, column).text().toStdString(); }
  QPushButton& button(const char* name) const { return *dialog->findChild<QPushButton*>(name); }
  void open()
  {
    dialog = std::make_unique<gui::PluginManagerDialog>();
    table = dialog->findChild<QTableWidget*>();
    paths = dialog->findChild<QListWidget*>();
    dialog->show();
  }

  std::unique_ptr<gui::PluginManagerDialog> dialog;
  // Belongs to the dialog and is null until open().
  QTableWidget* table = nullptr;
  QListWidget* paths = nullptr;
};
}

TEST_F(PluginManagerDialogTest, loadsPluginsAndChoosesThoseOfEveryStart)
{
  const QTemporaryDir folder;
  add("second", folder);
  add("first", folder);
  open();
  // Rows are sorted by name, not by the order of add(). The test needs settings without other
  // plug-ins.
  ASSERT_EQ(2, table->rowCount());
  EXPECT_EQ("first", text(0, 2));
  EXPECT_EQ("second", text(1, 2));

  cell<QCheckBox>(1, 0).click();
  EXPECT_EQ(std::set<std::string>{"second"}, settings().pluginsToLoad());
  cell<QCheckBox>(1, 0).click();
  EXPECT_TRUE(settings().pluginsToLoad().empty());

  EXPECT_FALSE(button("mpLoadSelectedPluginsBtn").isEnabled());
  QMouseEvent press(QEvent::MouseButtonPress, {2, 2}, Qt::LeftButton, Qt::LeftButton, {});
  // Sent to the label, since a widget in a cell receives the mouse events instead of the table.
  QApplication::sendEvent(table->cellWidget(0, 2), &press);
  EXPECT_TRUE(button("mpSelectedPluginInfo").isEnabled());
  button("mpLoadSelectedPluginsBtn").click();
  EXPECT_TRUE(cell<QCheckBox>(0, 1).isChecked());
  EXPECT_FALSE(cell<QCheckBox>(1, 1).isChecked());
  EXPECT_EQ("", QToolTip::text());
  // The plug-in is loaded by now, and the click just brings up a tool tip.
  button("mpLoadSelectedPluginsBtn").click();
  EXPECT_NE("", QToolTip::text()) << "Users would believe that this loads what they have built since.";

  settings().removePlugin("first");
  EXPECT_EQ("second", text(0, 2));
  settings().removePlugin("second");
  EXPECT_EQ(0, table->rowCount());
}

TEST_F(PluginManagerDialogTest, loadsTheOthersWhenOneIsMissing)
{
  const QTemporaryDir folder;
  add("absent", folder);
  add("present", folder);
  // Deleted after it became known, so the table still has its row but loading fails.
  QFile::remove(folder.filePath("libabsent.so"));
  open();
  table->selectAll();
  // click() calls the slot directly, so its exception arrives here. It must not keep "present",
  // further down the table, from loading.
  EXPECT_THROW(button("mpLoadSelectedPluginsBtn").click(), PluginException);
  // No more, since other tests may have declared its classes.
  EXPECT_TRUE(PluginProxy::getPlugin("present")->getDeclaration());
  settings().removePlugin("absent");
  settings().removePlugin("present");
}

TEST_F(PluginManagerDialogTest, followsTheSearchPaths)
{
  const QTemporaryDir folder;
  add("movable", folder);
  const std::string path = folder.path().toStdString();
  settings().removePluginSearchPath(path);
  open();
  EXPECT_EQ("(not found)", text(0, 3));
  // Gives the folder a row above it, with which it can change places.
  settings().addPluginSearchPath("/nowhere");
  settings().addPluginSearchPath(path);
  EXPECT_EQ(path + "/libmovable.so", text(0, 3));

  const int last = paths->count() - 1;
  // No path is selected yet.
  EXPECT_FALSE(button("mpUpButton").isEnabled());
  paths->setCurrentRow(last);
  button("mpUpButton").click();
  EXPECT_EQ(path, settings().getPluginSearchPaths()[last - 1]);
  EXPECT_EQ(path, paths->item(last - 1)->text().toStdString());
  EXPECT_EQ(last - 1, paths->currentRow());
  button("mpRemoveSearchPathBtn").click();
  // There were last + 1 rows.
  EXPECT_EQ(last, paths->count());
  EXPECT_EQ("(not found)", text(0, 3));
}

TEST_F(PluginManagerDialogTest, showsTheClassesOfAPlugin)
{
  const QTemporaryDir folder;
  add("colourful", folder);
  gui::PluginInfoDialog info(nullptr, PluginProxy::getPlugin("colourful"));
  QTabWidget& pages = *info.findChild<QTabWidget*>();
  // Pages appear when the button is clicked, not when the dialog is made.
  EXPECT_EQ(0, pages.count());
  QPushButton& read = *info.findChild<QPushButton*>("mpReadInfoBtn");
  read.click();
  EXPECT_FALSE(read.isEnabled());
  EXPECT_EQ("general", pages.tabText(0));
  EXPECT_EQ("test.plugin.Colour", dynamic_cast<QListWidget&>(*pages.widget(0)).item(0)->text());
}
