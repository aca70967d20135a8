/*
 * Checks how the dialog merges files from several root folders into one tree and which path it
 * returns. The fixture makes one temporary folder the working directory and names another in
 * LIRKA_RESOURCE_PATH, and tests fill both with empty files before they open a dialog. Some build
 * the dialog and read its tree, others call the blocking openResource and let a timer play the
 * user.
 */
#include "auxiliaries/gui/ResourceDialog.h"

#include <QApplication>
#include <QDir>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTimer>
#include <QTreeWidget>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
class ResourceDialogTest : public testing::Test
{
protected:
  ResourceDialogTest()
  {
    QDir::setCurrent(first.path());
    qputenv("LIRKA_RESOURCE_PATH", second.path().toLocal8Bit());
  }
  // This body runs before the members delete their folders, so the process does not stay in a
  // directory that is gone.
  ~ResourceDialogTest() override
  {
    QDir::setCurrent("/");
    qunsetenv("LIRKA_RESOURCE_PATH");
  }

  static void put(const QTemporaryDir& root, const QString& name)
  {
    QDir(root.path()).mkpath(QFileInfo(name).path());
    // Opening for writing creates the file, and the temporary QFile closes it at once.
    QFile(root.filePath(name)).open(QIODevice::WriteOnly);
  }
  /// What the user gets who chooses this file, by its names from the root on.
  static Path choose(const QStringList& names)
  {
    // openResource blocks in an event loop of its own, so the user's part is scheduled beforehand
    // and runs inside that loop. The reference to names stays valid because choose has not
    // returned by then.
    QTimer::singleShot(0, [&] {
      QWidget& dialog = *QApplication::activeModalWidget();
      QTreeWidget& tree = *dialog.findChild<QTreeWidget*>();
      tree.itemActivated(find(tree, names), 0);
      // Activating a folder leaves the dialog open, and openResource would never return. Closing
      // it counts as choosing nothing.
      if (dialog.isVisible())
        dialog.close();
    });
    return gui::ResourceDialog::openResource(nullptr, {".json"});
  }
  // Goes down one level per name. A name that is not found is skipped silently, and an empty list
  // gives the invisible root.
  static QTreeWidgetItem* find(const QTreeWidget& tree, const QStringList& names)
  {
    QTreeWidgetItem* item = tree.invisibleRootItem();
    for (const QString& name : names)
      for (int i = 0; i < item->childCount(); ++i)
        if (item->child(i)->text(0) == name)
        {
          item = item->child(i);
          break;
        }
    return item;
  }
  static QStringList childrenOf(const QTreeWidgetItem& item)
  {
    QStringList names;
    for (int i = 0; i < item.childCount(); ++i)
      names << item.child(i)->text(0);
    return names;
  }

  const QTemporaryDir first, second;
};
}

TEST_F(ResourceDialogTest, showsAllFoldersAsOne)
{
  put(first, "mine/b.json");
  put(first, "mine/notes.txt");
  put(first, "mine/LICENSE");
  put(first, "mine/empty/deeper/notes.txt");
  put(second, "mine/a.json");
  put(second, "mine/b.json");
  put(second, "mine/z/c.json");
  // The link leads back to its own root, so a search that followed it would not end.
  QFile::link(first.path(), first.filePath("mine/loop"));
  const gui::ResourceDialog dialog(nullptr, {".json"});
  const QTreeWidgetItem& mine = *find(*dialog.findChild<QTreeWidget*>(), {"mine"});
  // Folders come before files, b.json appears once although both roots have it, and folders
  // without a matching file are left out.
  EXPECT_EQ(QStringList({"z", "a.json", "b.json"}), childrenOf(mine));
  EXPECT_FALSE(mine.flags() & Qt::ItemIsSelectable);
  mine.child(1)->setSelected(true);
  EXPECT_EQ("mine/a.json", dialog.findChild<QLineEdit*>()->text());
}

TEST_F(ResourceDialogTest, doesNotSearchTheWholeHomeFolder)
{
  QFile(QDir::home().filePath("letter.json")).open(QIODevice::WriteOnly);
  // The working directory is normally a root, as the other tests show, but the home folder must be
  // an exception.
  QDir::setCurrent(QDir::homePath());
  const gui::ResourceDialog dialog;
  EXPECT_FALSE(childrenOf(*find(*dialog.findChild<QTreeWidget*>(), {})).contains("letter.json"));
}

TEST_F(ResourceDialogTest, returnsPathsThatLeadToTheFile)
{
  put(first, "mine/b.json");
  EXPECT_EQ(first.filePath("mine/b.json").toStdString(), choose({"mine", "b.json"}).toString());
  const Path robot = choose({"robots", "epuck", "description.json"});
  EXPECT_EQ("resource://robots/epuck/description.json", robot.toString(true));
  EXPECT_TRUE(robot.exists());
  EXPECT_TRUE(choose({"robots"}).empty()) << "Folders cannot be chosen.";
}
