/*
 * Writes messages to the global log and checks how the log widget sorts, shades, scrolls, copies
 * and deletes them. The fixture registers a fresh widget with the log for each test and reads the
 * tables behind its tabs. Messages of the test's own thread are in the tables when the call
 * returns, while those of other threads and the scrolling need the event loop first. The log and
 * its settings are shared by the whole process, so tests that lower the maximal number of entries
 * set it to 200 again at their end.
 */
#include "auxiliaries/gui/Log.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/gui/Settings.h"
#include "tests/waitWithEvents.h"

#include <QApplication>
#include <QClipboard>
#include <QDir>
#include <QKeyEvent>
#include <QMenu>
#include <QPixmapCache>
#include <QScrollBar>
#include <QTableWidget>
#include <QTimerEvent>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
// Indices of the tabs, in the order in which the widget holds them.
enum
{
  ALL,
  ERROR,
  WARNING
};

class LogTest : public testing::Test
{
protected:
  LogTest()
  {
    widget.installHandlers(true);
    widget.resize(400, 200);
    widget.show();
  }

  // The cast to a reference throws if the tab holds no table, so a wrong index does not go
  // unnoticed.
  QTableWidget& pane(int index) const { return dynamic_cast<QTableWidget&>(*widget.widget(index)); }
  QStringList messagesIn(int index) const
  {
    QStringList messages;
    for (int row = 0; row < pane(index).rowCount(); ++row)
      messages << pane(index).item(row, 1)->text();
    return messages;
  }
  // Reads the red part of the background as the brightness: 255 for new messages, less for older
  // ones.
  int shadeOf(int row) const { return pane(ALL).item(row, 0)->background().color().red(); }
  // Sends the timer events directly, so that messages age by an exact number of steps without
  // waiting.
  void tick(int times)
  {
    QTimerEvent event(0);
    for (int i = 0; i < times; ++i)
      QCoreApplication::sendEvent(&widget, &event);
  }

  lirka::aux::Log& log = *Singleton<lirka::aux::Log>::getInstance();
  gui::Log widget;
};
}

TEST_F(LogTest, sortsMessagesByTheirLevel)
{
  log.warning("vector<double>", "source", "step");
  log.systemInfo("started", "source");
  // This level is too low for the widget, so the message is missing even in the pane for all
  // messages.
  log.log(LEVEL_MEMORY_DEBUG, "freed", "source");
  EXPECT_EQ(QStringList({"vector<double>", "started"}), messagesIn(ALL));
  EXPECT_EQ(QStringList({"vector<double>"}), messagesIn(WARNING));
  // The angle brackets are escaped, as a tooltip would otherwise take <double> for a tag and
  // swallow it.
  EXPECT_EQ("<p>vector&lt;double&gt;</p>", pane(WARNING).item(0, 1)->toolTip());
  EXPECT_FALSE(pane(ALL).item(0, 0)->icon().isNull());
  EXPECT_TRUE(pane(ALL).item(1, 0)->icon().isNull());
  EXPECT_EQ("all", widget.tabText(ALL));
  EXPECT_EQ("error (0)", widget.tabText(ERROR));
  EXPECT_EQ("warning (1)", widget.tabText(WARNING));
  // Without its handlers the widget gets nothing more, and the one warning from before stays.
  widget.uninstallHandlers();
  log.warning("nobody listens", "source");
  EXPECT_EQ(1, messagesIn(WARNING).size());
}

TEST_F(LogTest, keepsTheLatestMessagesOfOtherThreads)
{
  const auto maximum = Singleton<gui::Settings>::getInstance()->getMaximalNumberOfLogEntriesParameter();
  maximum->setValue(3);
  int printed = 0;
  // Counts the insertions into the error pane, in order to tell messages that were skipped from
  // those inserted and removed again.
  QObject::connect(pane(ERROR).model(), &QAbstractItemModel::rowsInserted, [&] { ++printed; });
  // The thread has ended before the event loop runs, so all five messages wait together. Of these,
  // 1 and 2 exceed the limit of 3 and are dropped without ever being inserted.
  std::thread([this] {
    for (const char* text : {"1", "2", "3", "4", "5"})
      log.error(text, "source");
  }).join();
  EXPECT_TRUE(waitWithEvents([&] { return messagesIn(ERROR) == QStringList({"3", "4", "5"}); }));
  EXPECT_EQ("error (3)", widget.tabText(ERROR));
  EXPECT_EQ(3, printed) << "A step that writes in each cycle would leave no time for anything else.";
  // With room again, the next message joins the three that are there instead of replacing one.
  maximum->setValue(maximum->getUpperLimit());
  log.error("6", "source");
  EXPECT_EQ(4, messagesIn(ERROR).size());
  maximum->setValue(200);
}

TEST_F(LogTest, darkensOldMessages)
{
  log.message("old", "source");
  tick(4);
  // Four ticks take 16 from 255, which is 4 per tick.
  EXPECT_EQ(239, shadeOf(0));
  // At that rate 54 ticks would lead to 39, but the shade stops at 200 so that the text stays
  // readable.
  tick(50);
  EXPECT_EQ(200, shadeOf(0));
  log.message("new", "source");
  EXPECT_EQ(255, shadeOf(1));
  widget.outdateAllMessages();
  EXPECT_EQ(200, shadeOf(1));
}

TEST_F(LogTest, followsNewMessagesUnlessUsersReadOldOnes)
{
  const auto fill = [this] {
    for (int i = 0; i < 20; ++i)
      log.message("a message", "source");
    // The view adapts its scroll bar in the event loop, so its position is read after that.
    QCoreApplication::processEvents();
  };
  const QScrollBar& bar = *pane(ALL).verticalScrollBar();
  fill();
  EXPECT_EQ(bar.maximum(), bar.value());
  // Scrolling up stands for a user who reads old messages; the view must then stay where it is.
  pane(ALL).verticalScrollBar()->setValue(2);
  fill();
  EXPECT_EQ(2, bar.value());
}

TEST_F(LogTest, keepsWhatUsersReadInPlaceWhileNewMessagesPushOutOldOnes)
{
  const auto maximum = Singleton<gui::Settings>::getInstance()->getMaximalNumberOfLogEntriesParameter();
  maximum->setValue(40);
  const auto fill = [this](int first, int end) {
    // Up to two line feeds make rows of different heights, so keeping the place by a number of
    // rows instead of pixels would fail.
    for (int i = first; i < end; ++i)
      log.message(std::to_string(i) + std::string(i % 3, '\n'), "source");
    QCoreApplication::processEvents();
  };
  fill(0, 40);
  // Row 0 is among the first to be removed. The current cell then has to move, which must not
  // scroll the view along.
  pane(ALL).setCurrentCell(0, 0); // as with a click
  pane(ALL).scrollToItem(pane(ALL).item(20, 0), QAbstractItemView::PositionAtTop);
  const QTableWidgetItem& read = *pane(ALL).item(20, 0);
  const int place = pane(ALL).visualItemRect(&read).top();
  // With a limit of 40 these 15 messages push out 0 to 14. The item being read moves from row 20
  // to row 5 but has to stay at the same height in the view.
  fill(40, 55);
  EXPECT_EQ(place, pane(ALL).visualItemRect(&read).top());
  pane(ALL).scrollToBottom();
  fill(55, 60);
  EXPECT_EQ(pane(ALL).verticalScrollBar()->maximum(), pane(ALL).verticalScrollBar()->value());
  maximum->setValue(200);
}

TEST_F(LogTest, letsUsersReadAMessageThatIsTallerThanTheWidget)
{
  // Returns the rectangle of the newest message as it lies in the view once scrolling is done.
  const auto show = [this](const std::string& text) {
    log.error(text, "source");
    QCoreApplication::processEvents();
    return pane(ALL).visualItemRect(pane(ALL).item(pane(ALL).rowCount() - 1, 1));
  };
  const auto maximum = Singleton<gui::Settings>::getInstance()->getMaximalNumberOfLogEntriesParameter();
  maximum->setValue(2);
  show("a fault");
  const QRect tall = show("a fault" + std::string(30, '\n') + "its reason");
  // The message has 31 lines and exceeds the view. Its beginning is shown, not its end, so that
  // users can read from the top.
  EXPECT_EQ(0, tall.top());
  QScrollBar& bar = *pane(ALL).verticalScrollBar();
  const int position = bar.value();
  bar.setValue(bar.maximum());
  // Scrolling on by bar.value() - position moves the message up by as much. Its lower end must
  // then lie within the view, so that the reason in the last line can be reached.
  EXPECT_LE(tall.height() + position - bar.value(), pane(ALL).viewport()->height());
  // Back to where the widget itself had scrolled, so the next message has to be followed again.
  bar.setValue(position);
  EXPECT_LE(show("another one").bottom(), pane(ALL).viewport()->height()) << "It no longer follows.";
  maximum->setValue(200);
}

TEST_F(LogTest, leavesRoomForThePicturesOfOthers)
{
  const int limit = QPixmapCache::cacheLimit();
  QPixmapCache::setCacheLimit(100); // KiB; an icon takes one
  const auto picture = QPixmapCache::insert(QPixmap(16, 16));
  // With an icon of its own for each message, 200 of them would exceed the 100 KiB and push the
  // picture out of the cache.
  for (int i = 0; i < 200; ++i)
    log.error("a fault", "source");
  EXPECT_TRUE(picture.isValid());
  // The cache belongs to the whole process, so its former limit is put back.
  QPixmapCache::setCacheLimit(limit);
}

TEST_F(LogTest, showsWhereLongPathsEnd)
{
  const auto draw = [this](const std::string& step) {
    log.error("a fault", "source", "working_memory_of_places.left_arm." + step);
    QTableWidget& shown = pane(ALL);
    // Takes a picture of the first column in the newest row, where the step is shown.
    return shown.viewport()->grab(shown.visualRect(shown.model()->index(shown.rowCount() - 1, 0))).toImage();
  };
  const QImage first = draw("gain");
  // Equal steps have to look equal, or the difference below would say nothing. The two paths
  // differ in their last part, which would be lost if long paths were cut at the end.
  EXPECT_EQ(first, draw("gain"));
  EXPECT_NE(first, draw("field"));
}

TEST_F(LogTest, letsUsersCopyMessages)
{
  const auto press = [this](Qt::Key key) {
    QKeyEvent shortcut(QEvent::ShortcutOverride, key, Qt::ControlModifier);
    // Cleared because key events start out accepted. Accepting the override is what keeps the menu
    // from taking the key.
    shortcut.ignore();
    QApplication::sendEvent(&pane(ALL), &shortcut);
    EXPECT_TRUE(shortcut.isAccepted()) << "The menu does this with steps.";
    QKeyEvent event(QEvent::KeyPress, key, Qt::ControlModifier);
    QApplication::sendEvent(&pane(ALL), &event);
  };
  log.error("a fault", "source", "field");
  log.error("another one", "source");
  pane(ALL).setCurrentCell(0, 1);
  press(Qt::Key_C);
  EXPECT_EQ("a fault", QGuiApplication::clipboard()->text());
  press(Qt::Key_A);
  press(Qt::Key_C);
  // Step and text are separated by a tab and messages by a line feed. The second message has no
  // step and therefore no tab.
  EXPECT_EQ("field\ta fault\nanother one", QGuiApplication::clipboard()->text());
}

TEST_F(LogTest, deletesMessagesOnRequest)
{
  const auto choose = [this](int index) {
    widget.customContextMenuRequested({9, 9});
    // The latest menu is the one just opened. It is deleted after use, as it would otherwise
    // remain a child of the widget.
    QMenu* const menu = widget.findChildren<QMenu*>().last();
    menu->actions()[index]->trigger();
    delete menu;
  };
  log.error("a fault", "source");
  // The first entry empties the pane in front, here that of all messages, and leaves the error
  // pane alone; the second entry empties that one too.
  choose(0);
  EXPECT_TRUE(messagesIn(ALL).empty());
  EXPECT_EQ("error (1)", widget.tabText(ERROR));
  choose(1);
  EXPECT_EQ("error (0)", widget.tabText(ERROR));
}

namespace
{
void exitOnceAMessageIsShown()
{
  const QString folder = qEnvironmentVariable("XDG_DATA_HOME") + "/.lirka";
  QDir().mkpath(folder);
  QFile(folder + "/auxiliaries_gui").open(QIODevice::WriteOnly); // Nothing has been written when the power failed.
  gui::Log widget;
  widget.installHandlers(true);
  Singleton<lirka::aux::Log>::getInstance()->message("started", "source");
  // Ends the process at once without running destructors and reports by the exit code whether the
  // message has reached the table.
  std::_Exit(dynamic_cast<const QTableWidget&>(*widget.widget(ALL)).rowCount() == 1 ? 0 : 1);
}
}

TEST(LogDeathTest, showsMessagesThoughTheSettingsOfTheUserInterfaceCannotBeRead)
{
  testing::FLAGS_gtest_death_test_style = "threadsafe"; // The settings are read once in each process.
  // The function runs in a process of its own, since it leaves an unreadable settings file and
  // ends the process.
  EXPECT_EXIT(exitOnceAMessageIsShown(), testing::ExitedWithCode(0), "");
}
