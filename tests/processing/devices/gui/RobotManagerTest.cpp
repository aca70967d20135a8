/*
 * Drives the window that shows a card for each robot, through the widgets that users would touch,
 * and compares it with what the robot manager holds. The manager is a singleton that outlives each
 * test, so the fixture first removes the robots that the former test left and then builds the
 * window, while the templates stay registered for the whole suite. Message boxes block whoever
 * opens them, so answer() has to be called before the action that brings one up. Changes that
 * reach the cards through events are awaited with waitWithEvents().
 */
#include "processing/devices/gui/RobotManager.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "devices/ComponentParameter.h"
#include "devices/RobotManager.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/PropertyPane.h"
#include "processing/devices/gui/RobotCard.h"
#include "processing/devices/gui/RobotCardIconHolder.h"
#include "processing/devices/gui/RobotParts.h"
#include "tests/LogRecorder.h"
#include "tests/devices/RobotFiles.h"
#include "tests/waitWithEvents.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDoubleSpinBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QTabWidget>
#include <QTimer>
#include <QTreeWidget>
#include <QWheelEvent>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka;
using proc::dev::gui::RobotCard;
using Names = std::vector<std::string>;

namespace
{
/// Starts each test with nothing but a blank robot; "toy" is a kind of robot with an arm and a motor, "bodiless" has
/// the arm only.
class RobotManagerTest : public testing::Test
{
protected:
  // Static, so that SetUpTestSuite() can use it before there is any fixture.
  static boost::shared_ptr<dev::RobotManager> getManager() { return aux::Singleton<dev::RobotManager>::getInstance(); }

  // Runs once, since the constructor clears robots but no templates. "other" alone calls its
  // configuration "serial", so a robot that was at "simulator" finds none of that name there.
  static void SetUpTestSuite()
  {
    const LogRecorder log;
    addTemplate("toy", "{'arm': 'x', 'motor': 'x'}");
    addTemplate("bodiless", "{'arm': 'x'}");
    addTemplate("other", "{'arm': 'x'}", "serial");
  }
  static void addTemplate(const std::string& name, const std::string& instantiations,
                          const std::string& configuration = "simulator")
  {
    // Lasts until the program ends, because robots load the files that the templates refer to long
    // after this call.
    static const robots::Files files;
    dev::RobotManager::Template kind;
    // The slots "arm" and "motor" are the same for all kinds; the instantiations decide which of
    // them get a component, both for "toy" and the arm alone for "bodiless".
    kind.addConfiguration(
      configuration, files.writeRobot(name,
                                      "{'component slots': {'arm': {'available components': {'x': {'test.Arm': {}}}}, "
                                      "'motor': {'available components': {'x': {'test.Motor': {}}}}}}",
                                      instantiations));
    getManager()->addRobotTemplate(name, kind);
  }

  RobotManagerTest()
  {
    // The window has to come after this loop, so that it meets a manager without robots and adds
    // the blank one itself.
    for (const std::string& name : manager->getRobotNames())
      manager->removeRobot(name);
    window = std::make_unique<proc::dev::gui::RobotManager>();
  }

  RobotCard& card(const std::string& name) const
  {
    // Asks for isHidden() and not for isVisible(), since in a window that was never shown no card
    // is visible. The exception spares callers a check for null.
    for (RobotCard* const card : window->findChildren<RobotCard*>())
      if (card->getRobotName() == name && !card->isHidden())
        return *card;
    throw std::runtime_error("no card of " + name);
  }
  Names cards() const
  {
    Names names;
    for (const RobotCard* const card : window->findChildren<RobotCard*>())
      if (!card->isHidden())
        names.push_back(card->getRobotName());
    // Sorted, so that tests need not know in which order the window creates its cards.
    std::sort(names.begin(), names.end());
    return names;
  }

  static void drop(const std::string& kind, const RobotCard& card)
  {
    // Emits what the icon holder would emit after a real drop, so no drag with mouse events is
    // needed.
    Q_EMIT card.findChild<proc::dev::gui::RobotCardIconHolder*>()->robotDropped(QString::fromStdString(kind));
  }
  /// Makes a toy of the blank robot.
  RobotCard& build(const std::string& name)
  {
    // Takes the last name in the order of the alphabet, so a test may only use names that come
    // before "new robot"; otherwise the next call would rebuild a finished robot.
    RobotCard& built = card(cards().back()); // behind "a" and "b"
    drop("toy", built);
    built.findChild<QComboBox*>()->setCurrentText("simulator");
    rename(built, name);
    return built;
  }
  static void rename(const RobotCard& card, const std::string& name)
  {
    auto* const edit = card.findChild<QLineEdit*>();
    // Setting the text by code does not count as finished editing, hence the signal that Return or
    // leaving the field would cause.
    edit->setText(QString::fromStdString(name));
    Q_EMIT edit->editingFinished();
  }
  static QPushButton& button(const RobotCard& card, int size)
  {
    // The buttons of a card are told apart by their width alone: 64 for the one that connects, 24
    // for the one that removes the robot.
    for (QPushButton* const button : card.findChildren<QPushButton*>())
      if (button->width() == size)
        return *button;
    throw std::runtime_error("no such button");
  }
  static QPushButton& connectButton(const RobotCard& card) { return button(card, 64); }
  /// Presses a button of the message that comes next.
  void answer(QMessageBox::StandardButton button)
  {
    // The timer fires as soon as an event loop runs, which is that of the message box itself. The
    // text is kept before the click, since the box may be gone afterwards.
    QTimer::singleShot(0, [this, button] {
      auto* const box = dynamic_cast<QMessageBox*>(QApplication::activeModalWidget());
      ASSERT_TRUE(box);
      message = box->text();
      box->button(button)->click();
    });
  }

  // Members are destroyed in reverse order, so the window goes before the manager is released and
  // while the log still records.
  const LogRecorder log;
  const boost::shared_ptr<dev::RobotManager> manager = getManager();
  std::unique_ptr<proc::dev::gui::RobotManager> window;
  QString message;
};
}

TEST_F(RobotManagerTest, thereIsAlwaysABlankRobot)
{
  EXPECT_EQ(Names{"new robot"}, cards());
  build("a");
  // build() drops the template before it renames the robot, so "new robot" is still taken when the
  // next blank one needs a name. After a second build() that name is free and is used again.
  EXPECT_EQ((Names{"a", "new robot 2"}), cards());
  // A second window over the same manager must find the blank robot and not add another.
  window = std::make_unique<proc::dev::gui::RobotManager>();
  EXPECT_EQ((Names{"a", "new robot 2"}), cards());
  EXPECT_EQ("simulator", card("a").findChild<QComboBox*>()->currentText());
}

TEST_F(RobotManagerTest, cardsAreShownWholeInLargeFonts)
{
  const QFont former = QApplication::font();
  const aux::CallOnScopeExit restore([&] { QApplication::setFont(former); });
  QApplication::setFont(QFont(former.family(), 2 * former.pointSize()));
  // Built anew, so that its smallest size is worked out with the doubled font.
  window = std::make_unique<proc::dev::gui::RobotManager>();
  window->resize(window->minimumSizeHint());
  window->show();
  const QLineEdit& name = *card("new robot").findChild<QLineEdit*>();
  // The visible region is cut by all widgets around the field, so it equals the whole field only
  // if none of them clips it.
  EXPECT_TRUE(waitWithEvents([&] { return name.visibleRegion().boundingRect() == name.rect(); }));
}

TEST_F(RobotManagerTest, robotsBecomeWhatIsDroppedOnThem)
{
  const RobotCard& a = build("a");
  const std::vector<dev::ComponentPtr> parts = manager->getRobot("a")->getPresentComponents();
  EXPECT_EQ(2, parts.size());
  drop("toy", a);
  // Compares pointers: dropping the kind that a robot already has must keep the very same
  // components and not load equal ones.
  EXPECT_EQ(parts, manager->getRobot("a")->getPresentComponents()) << "with the settings that users have given them";
  drop("bodiless", a);
  // Both kinds have a configuration of this name, so it stays chosen and is loaded from the new
  // template, which leaves one component of two.
  EXPECT_EQ("simulator", a.findChild<QComboBox*>()->currentText());
  EXPECT_EQ(1, manager->getRobot("a")->getPresentComponents().size());
  drop("other", a);
  EXPECT_EQ(0, manager->getRobot("a")->getPresentComponents().size()) << "until users choose a configuration";
  aux::ConfigurationNode file;
  manager->writeRobotConfigurations(file);
  EXPECT_EQ("other", file.get("robots.robot.template name", ""));
  EXPECT_EQ("", file.get("robots.robot.loaded template configuration", "none"));
}

TEST_F(RobotManagerTest, robotsStayAsTheyAreWhileUsersScroll)
{
  auto* const configurations = build("a").findChild<QComboBox*>();
  // One notch of the wheel, by which a combo box would usually go to another entry.
  QWheelEvent wheel(QPointF(5, 5), configurations->mapToGlobal(QPoint(5, 5)), QPoint(), QPoint(0, 120), Qt::NoButton,
                    Qt::NoModifier, Qt::NoScrollPhase, false);
  QApplication::sendEvent(configurations, &wheel);
  EXPECT_EQ("simulator", configurations->currentText());
}

TEST_F(RobotManagerTest, cardsShowRobotsOfArchitecturesThatAreOpenedMeanwhile)
{
  aux::ConfigurationNode robot, robots;
  robot.put("name", "a");
  robot.put("template name", "toy");
  robot.put("loaded template configuration", "simulator");
  robots.push_back({"robot", robot});
  manager->readRobotConfigurations(robots);
  // The robot came from the manager and not through the window, so its card is filled in while
  // events are processed.
  EXPECT_TRUE(waitWithEvents([&] { return card("a").findChild<QComboBox*>()->currentText() == "simulator"; }));
  EXPECT_TRUE(connectButton(card("a")).isEnabled());
}

TEST_F(RobotManagerTest, cardsOfRobotsFromUsersOwnFilesAreNotBlank)
{
  const robots::Files files;
  aux::ConfigurationNode robot, robots;
  robot.put("name", "a");
  // The robot names a file of its own and no template, which must not make its card look like the
  // blank one.
  robot.put("configuration", files.writeRobot("own", "{'component slots': {}}", "{}").toString(true));
  robot.put("automatic connect", true);
  robots.push_back({"robot", robot});
  manager->readRobotConfigurations(robots);
  EXPECT_TRUE(waitWithEvents([&] { return card("a").findChild<QCheckBox*>()->isChecked(); })) << "connects on play";
  EXPECT_TRUE(card("a").findChild<QLineEdit*>()->isEnabled());
  EXPECT_TRUE(button(card("a"), 24).isEnabled());
  EXPECT_EQ((Names{"a", "new robot"}), cards());

  // The name alone must not make a robot blank either: beside "a" and this one the window needs a
  // third card.
  robots.front().second.put("name", "new robot"); // Users would drop a template onto their own one.
  manager->readRobotConfigurations(robots);
  EXPECT_TRUE(waitWithEvents([&] { return cards().size() == 3; }));
}

TEST_F(RobotManagerTest, cardsConnectAndFollowTheirRobots)
{
  build("a");
  // Builds the cards for a robot that exists already, so that they have to take its state from the
  // manager.
  window = std::make_unique<proc::dev::gui::RobotManager>();
  const RobotCard& a = card("a");
  EXPECT_FALSE(connectButton(card("new robot 2")).isEnabled());
  connectButton(a).click();
  EXPECT_TRUE(manager->getRobot("a")->areAllComponentsCommunicating());
  EXPECT_EQ("Fully connected", connectButton(a).toolTip());
  EXPECT_FALSE(a.findChild<QComboBox*>()->isEnabled());

  // Components may stop in threads of their own, where no widget may be touched, so the card
  // learns of it through events.
  std::thread([&] { manager->getRobot("a")->getComponent("arm")->stopCommunication(); }).join();
  EXPECT_TRUE(waitWithEvents([&] { return connectButton(a).toolTip() == "Partially connected"; }));
  // With one of two components still connected, a click disconnects the rest and does not connect
  // the lost one again.
  connectButton(a).click();
  EXPECT_EQ("Not connected", connectButton(a).toolTip());
  EXPECT_FALSE(manager->getRobot("a")->areSomeComponentsCommunicating());
}

TEST_F(RobotManagerTest, cardsTellWhyTheyCannotConnect)
{
  const RobotCard& a = build("a");
  const robots::Files files;
  // The motor needs the channel "line", whose device cannot be opened, so connecting fails with a
  // message from that channel.
  manager->loadRobotConfiguration(
    "a", files.writeRobot("unplugged",
                          "{'component slots': {'motor': {'available components': {'x': {'test.Motor': "
                          "{'requires channel': 'line'}}}}}, "
                          "'available channels': {'line': {'test.Line': {'device path': 'unplugged'}}}}",
                          "{'motor': 'x'}"));
  connectButton(a).click();
  QCoreApplication::processEvents();
  EXPECT_TRUE(connectButton(a).toolTip().contains("The line is unplugged."));
  // Users may plug the device in and try again.
  EXPECT_TRUE(connectButton(a).isEnabled());
  ASSERT_EQ(1, log.errors().size());
  // Position 0 means that the message begins with these words.
  EXPECT_EQ(0, log.errors()[0].find("Connecting failed: "));
}

TEST_F(RobotManagerTest, refusedNamesLeaveTheCardWithItsRobot)
{
  build("a");
  RobotCard& b = build("b");
  // "a" belongs to another robot, and a dot separates the robot from its component in paths such
  // as "a.arm".
  for (const std::string name : {"a", "x.y"})
  {
    answer(QMessageBox::Ok);
    rename(b, name);
    EXPECT_TRUE(message.contains(QString::fromStdString(name)));
    EXPECT_EQ("b", b.findChild<QLineEdit*>()->text());
  }
  // The same button is pressed twice: after No the robot has to be there still, after Yes it has
  // to be gone from the manager and the window.
  answer(QMessageBox::No);
  button(b, 24).click();
  EXPECT_EQ((Names{"a", "b", "new robot"}), manager->getRobotNames());
  answer(QMessageBox::Yes);
  button(b, 24).click();
  EXPECT_EQ((Names{"a", "new robot"}), manager->getRobotNames());
  EXPECT_EQ(manager->getRobotNames(), cards());
}

TEST_F(RobotManagerTest, editorsOfStepsFollowTheNamesOfRobots)
{
  build("a");
  aux::Configurable step;
  const boost::intrusive_ptr<dev::ComponentParameter> part(new dev::ComponentParameter(&step, "component"));
  part->setValue("a.arm");
  QWidget parent;
  const auto* const shown = proc::aux::gui::makeEditorFor(part, false, &parent)->findChild<QLineEdit*>();
  EXPECT_EQ("a.arm", shown->text().toStdString());
  // The editor follows at once, without any events being processed in between.
  manager->renameRobot("a", "b");
  EXPECT_EQ("b.arm", shown->text().toStdString());
  manager->removeRobot("b");
  EXPECT_EQ("", shown->text().toStdString());
  EXPECT_EQ("b.arm", shown->placeholderText().toStdString()) << "Users would not know what the step waits for.";
}

TEST_F(RobotManagerTest, stepsMissNoRobotThatTheSameFileIsYetToName)
{
  build("b");
  aux::Configurable step;
  const boost::intrusive_ptr<dev::ComponentParameter> part(new dev::ComponentParameter(&step, "component"));
  part->setValue("b.arm");
  aux::ConfigurationNode robots;
  // "a" is read first, at which time no "b" exists although the step refers to it. That must not
  // lead to a warning, since "b" follows in the same file.
  for (const std::string name : {"a", "b"})
  {
    aux::ConfigurationNode& robot = robots.push_back({"robot", {}})->second;
    robot.put("name", name);
    robot.put("template name", "toy");
    robot.put("loaded template configuration", "simulator");
  }
  manager->removeRobotsOfArchitecture();
  manager->readRobotConfigurations(robots);
  // The robot "b" is a new one, so the parameter has to let go of the component that it held
  // before and take the one that is there now.
  EXPECT_TRUE(waitWithEvents([&] { return part->getValue() == manager->getRobot("b")->getComponent("arm"); }));
  EXPECT_EQ(Names{}, log.warnings());
}

TEST_F(RobotManagerTest, returnEndsAnEntryAndPressesNoButton)
{
  build("a");
  QDialog dialog;
  // Inside a dialog, because it is the dialog that answers Return by clicking a default button,
  // once the key has come up to it unhandled.
  window->setParent(&dialog);
  dialog.show();
  std::vector<QString> pressed;
  for (const QPushButton* const button : dialog.findChildren<QPushButton*>())
  {
    // Cuts the button off from what it would do, so that a click is only noted.
    button->disconnect();
    QObject::connect(button, &QPushButton::clicked, [&, button] { pressed.push_back(button->text()); });
  }
  for (const int tab : {0, 1})
  {
    auto* const tabs = window->findChild<QTabWidget*>();
    tabs->setCurrentIndex(tab);
    QKeyEvent key(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QApplication::sendEvent(tabs->currentWidget(), &key);
  }
  EXPECT_TRUE(pressed.empty()) << pressed.front().toStdString();
  // The dialog would delete its child at the end of the test, and the smart pointer of the fixture
  // would do so a second time.
  window->setParent(nullptr);
}

TEST_F(RobotManagerTest, partsAreThoseOfTheSelectedRobot)
{
  build("a");
  auto* const parts = window->findChild<proc::dev::gui::RobotParts*>();
  auto* const selector = parts->findChild<QComboBox*>();
  auto* const tree = parts->findChild<QTreeWidget*>("parts");
  const auto* const pane = parts->findChild<proc::aux::gui::PropertyPane*>();
  // The slots hang below the first item of the tree, with or without a component in them.
  const auto shownSlots = [&] { return tree->topLevelItem(0)->childCount(); };
  selector->setCurrentText("new robot 2");
  EXPECT_EQ(0, shownSlots());
  // Another robot than the selected one changes here, and the tree must not turn to it.
  manager->loadRobotTemplateConfiguration("a", "simulator");
  EXPECT_EQ(0, shownSlots()) << "of the selected robot";

  selector->setCurrentText("a");
  ASSERT_EQ(2, shownSlots());
  QTreeWidgetItem* const motor = tree->topLevelItem(0)->child(1);
  EXPECT_EQ("motor", motor->text(0));
  EXPECT_EQ("test.Motor", motor->text(1));
  tree->setCurrentItem(motor);
  const QList<QLabel*> labels = pane->findChildren<QLabel*>();
  EXPECT_TRUE(std::any_of(labels.begin(), labels.end(), [](const QLabel* label) { return label->text() == "gain"; }));
  // Counts the signals, since one entry by the user has to be told exactly once.
  int changes = 0;
  QObject::connect(window.get(), &proc::dev::gui::RobotManager::robotsChanged, [&] { ++changes; });
  pane->findChild<QDoubleSpinBox*>()->setValue(2);
  EXPECT_EQ(1, changes) << "The architecture keeps it.";

  const robots::Files files;
  const auto stored = [&] {
    aux::ConfigurationNode file;
    manager->writeRobotConfigurations(file);
    return file;
  };
  const aux::ConfigurationNode before = stored();
  // Both files fail before the robot is touched: one lacks a required entry, the other is no
  // configuration at all. Components and stored settings must therefore equal those from before.
  for (const auto& [text, complaint] :
       {std::pair("{'component instantiations': {}}", "No \"description file\""), std::pair("a letter", "letter.txt")})
  {
    answer(QMessageBox::Ok);
    parts->loadConfiguration(files.write("letter.txt", text));
    EXPECT_TRUE(message.contains(complaint)) << message.toStdString();
    EXPECT_EQ(2, shownSlots()) << "The robot stays as it is.";
    EXPECT_EQ(before, stored());
  }
  answer(QMessageBox::Ok);
  // This file can be read but fails while it is being loaded, when the former components have
  // already gone.
  parts->loadConfiguration(
    files.writeRobot("broken", "{'component slots': {}, 'available channels': {'x': {}}}", "{}"));
  EXPECT_EQ(0, shownSlots()) << "The robot has lost them.";
  // A robot with a file of its own belongs to no template, so there are no configurations left to
  // choose from.
  parts->loadConfiguration(files.writeRobot("own", "{'component slots': {}}", "{}"));
  EXPECT_TRUE(waitWithEvents([&] { return card("a").findChild<QComboBox*>()->count() == 0; })) << "It is no toy now.";

  manager->renameRobot("a", "b");
  EXPECT_EQ("b", selector->currentText());
  const auto remove = [&](QMessageBox::StandardButton reply) {
    answer(reply);
    // Finds the button by its text, as the parts have several.
    for (QPushButton* const button : parts->findChildren<QPushButton*>())
      if (button->text() == "remove")
        button->click();
  };
  remove(QMessageBox::No);
  EXPECT_EQ("b", selector->currentText());
  remove(QMessageBox::Yes);
  // The selection passes to the robot that is left, which has no slots, and the pane no longer
  // shows the motor's parameters.
  EXPECT_EQ("new robot 2", selector->currentText());
  EXPECT_EQ(0, shownSlots());
  EXPECT_EQ(1, pane->rowCount());
}
