// The windows that watch and command robot arms, as users meet them.
#include "processing/gui/kinematicChainWindows.h"
#include "auxiliaries/ObjectListParameterTemplate.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/ComponentParameter.h"
#include "devices/Joint.h"
#include "devices/gui/KinematicChainCommandWidget.h"
#include "devices/gui/KinematicChainWidget.h"
#include "processing/devices/gui/RobotManager.h"
#include "processing/gui/changingIcons.h"
#include "tests/processing/RobotSet.h"
#include "tests/processing/gui/SceneFixture.h"
#include "tests/typeKeys.h"
#include "tests/waitWithEvents.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDockWidget>
#include <QDoubleSpinBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QPushButton>
#include <QTimer>
#include <QTreeWidget>

using namespace lirka;
using dev::gui::KinematicChainWidget;

namespace
{
// Operates the window of a robot arm as a user would, through menu entries, buttons and input
// fields, and checks the outcome on the chain itself, in the scene or in the saved files. The
// fixture puts one step into the scene, ties it to the path r.arm and starts the chain that this
// path names. Most tests open the window from the step's menu and find its widgets by type, text
// or position, so the layout of the window matters to them. The arm communicates in its own time,
// so effects on it are awaited while events are processed, or by waiting for its communication.
class KinematicChainWindowsTest : public proc::SceneFixture
{
protected:
  KinematicChainWindowsTest()
  {
    // The members declared below are initialised before this body runs, so the robot already has
    // its arm when the step is given the path.
    root()->create("lirka.processing.steps.Component", "arm");
    root()
      ->getElementAs<proc::Step>(proc::GroupPath("arm"))
      ->getParameterAs<dev::ComponentParameter>("component")
      ->setValue("r.arm");
    chain->setCurrentInitialConfiguration("zeros");
  }

  // Fills a new menu at each call, so entries that depend on the present state, such as "apply
  // up.right" after saving, can be found. The return type has to stay void, because FAIL() returns
  // without a value; it ends this function but not the test that called it.
  void choose(const QString& text) const
  {
    QMenu menu;
    proc::gui::fillKinematicChainMenu(&menu, *item("arm"));
    for (QAction* action : menu.actions())
      if (action->text() == text)
        return action->trigger();
    FAIL() << text.toStdString();
  }
  static KinematicChainWidget* windowOf(const proc::gui::Connectable& item)
  {
    // A widget that closes through deleteLater() exists until its DeferredDelete event is
    // delivered. Delivering these events here makes a closed window count as gone, and references
    // to it must not be used afterwards.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    const auto windows = item.getChildWidgets();
    return windows.empty() ? nullptr : dynamic_cast<KinematicChainWidget*>(windows.front()->widget());
  }
  // The reference holds only as long as this window does. Tests that reload the robot ask
  // windowOf() again instead.
  KinematicChainWidget& open() const
  {
    choose("open Kinematic Chain Widget");
    return *windowOf(*item("arm"));
  }
  static void press(const QWidget& window, const QString& text)
  {
    for (QPushButton* button : window.findChildren<QPushButton*>())
      if (button->text() == text)
        return button->click();
    FAIL() << text.toStdString();
  }

  // Enters the angle of the first joint and the name of the posture, then saves both as a user
  // would.
  static void save(const QWidget& window, const QString& name, double angle)
  {
    window.findChild<QDoubleSpinBox*>()->setValue(angle);
    // Each spin box has a line edit inside it. Skipping those leaves the field for the name and
    // keeps the name out of the number fields.
    for (QLineEdit* edit : window.findChildren<QLineEdit*>())
      if (!qobject_cast<QAbstractSpinBox*>(edit->parent()))
        edit->setText(name);
    press(window, "Save above values as initial configuration");
  }

  // This has to stand before the chain, which is obtained from it during initialisation.
  // Destruction runs the other way round, so the robot outlasts the pointer.
  test::RobotSet robot{{"arm", "'test.Arm': {'name': 'gripping arm'}"}};
  const boost::shared_ptr<dev::KinematicChain> chain = robot.start<dev::KinematicChain>("arm");
  // Created once the arm has started, so earlier messages do not count in the checks for errors.
  const LogRecorder messages;
};

// Lists the postures in the order shown, for example "up.right, zeros". They are in the last combo
// box of the window; the first one selects the kind of command.
std::string postures(const QWidget& window)
{
  std::string names;
  const QComboBox* const box = window.findChildren<QComboBox*>().back();
  for (int i = 0; i < box->count(); ++i)
    names += (i ? ", " : "") + box->itemText(i).toStdString();
  return names;
}
}

TEST_F(KinematicChainWindowsTest, commandsAndShowsTheJointsUntilItIsClosed)
{
  KinematicChainWidget& window = open();
  auto* const joint = window.findChild<QDoubleSpinBox*>();
  // Polls until some label has exactly this text, because the measured angle reaches the window
  // only after the arm has communicated.
  const auto shows = [&](const QString& text) {
    return waitWithEvents([&] {
      const auto labels = window.findChildren<QLabel*>();
      return std::any_of(labels.begin(), labels.end(), [&](const QLabel* label) { return label->text() == text; });
    });
  };
  joint->setLocale(QLocale::German); // in which the point separates thousands
  // Typing replaces selected text, so the field receives just 0.5 and not a mixture with the
  // number it had.
  joint->selectAll();
  typeKeys(joint, "0.5\r");
  press(window, "send");
  EXPECT_TRUE(shows("0.5"));

  auto* const keepSending = window.findChild<QCheckBox*>();
  keepSending->setChecked(true);
  // No press of "send" follows: with the box checked, the change of value alone has to reach the
  // arm.
  joint->setValue(0.25);
  EXPECT_TRUE(shows("0.25"));
  // The text changes without Enter, so it is not yet committed. Someone typing 1.5 passes through
  // 1, and the arm must not go there on the way.
  joint->findChild<QLineEdit*>()->setText("1"); // as a user begins to write another number
  EXPECT_EQ(0.25, joint->value()) << "which the arm must not follow yet";
  window.parentWidget()->hide();
  EXPECT_FALSE(keepSending->isChecked()) << "nobody sees that it is";
  press(window, "close");
  EXPECT_FALSE(windowOf(*item("arm"))) << "with the frame around it";
}

TEST_F(KinematicChainWindowsTest, sendsTheArmEachTimeHoweverBusyAnArchitectureIsWithIt)
{
  test::StepTester step("lirka.processing.steps.Component");
  cv::Mat command = cv::Mat::zeros(1, 1, CV_32F);
  step.set("component", "r.arm").input("Joint Angles", command)->callOnStart();
  // Atomic because this thread writes it while the other one reads it.
  std::atomic<bool> hasEnded{false};
  std::thread architecture([&] {
    while (!hasEnded)
    {
      // The input is not set again in the loop, which relies on the step sharing the data of this
      // matrix.
      command.at<float>(0) = step.output("Joint Angles").at<float>(0); // It keeps the arm where it is.
      step.advance(0.01);
    }
  });
  const KinematicChainWidget& window = open();
  int arrivals = 0;
  for (int i = 1; i <= 20; ++i)
  {
    // The targets alternate between 1 and 0. A lost command therefore leaves the arm at the
    // previous target, and arrivals falls short of 20.
    window.findChild<QDoubleSpinBox*>()->setValue(i % 2);
    press(window, "send");
    chain->waitForWholeStep();
    chain->waitForWholeStep();
    arrivals += chain->getJointAngle(0) == i % 2;
  }
  // The thread loops until it sees this, so it has to be set before join(). Nothing in between may
  // leave the test early, since destroying a thread that is not joined terminates the program.
  hasEnded = true;
  architecture.join();
  EXPECT_EQ(20, arrivals);
}

TEST_F(KinematicChainWindowsTest, copiesWhereAnArmIsThatTheEditorHasOnlyConnected)
{
  KinematicChainWidget& window = open();
  auto* const joint = window.findChild<QDoubleSpinBox*>();
  joint->setValue(0.5);
  press(window, "send");
  ASSERT_TRUE(waitWithEvents([&] { return chain->getJointAngle(0) == 0.5; }));
  chain->stopCommunication();
  // Three numbers tell the sources apart: the field holds 0.25, the chain reports 0 after its
  // restart, and the arm stands at 0.5. Only the last may be copied.
  joint->setValue(0.25);
  press(window, "send"); // in vain
  chain->startCommunication(true);
  ASSERT_TRUE(waitWithEvents([&] { return chain->getJointAngle(0) == 0; })) << "since nothing is measured yet";
  press(window, "copy");
  EXPECT_EQ(0.5, joint->value());
}

TEST_F(KinematicChainWindowsTest, leavesABrakedArmAloneUntilUsersCommandItAnew)
{
  chain->addInitialConfiguration("up", cv::Mat::ones(1, 1, CV_32F));
  KinematicChainWidget& window = open();
  auto* const joint = window.findChild<QDoubleSpinBox*>();
  auto* const keepSending = window.findChild<QCheckBox*>();
  // The angle is captured once, when the waiting begins, and each poll compares the current one
  // with it.
  const auto goesOn = [&] {
    return waitWithEvents([&, angle = chain->getJointAngle(0)] { return chain->getJointAngle(0) != angle; });
  };
  // The first two waits let a command that is still under way take effect. Only then is the angle
  // noted, and it must be the same five communications later.
  const auto standsStill = [&] {
    chain->waitUntilCommunicated();
    chain->waitUntilCommunicated();
    const float angle = chain->getJointAngle(0);
    for (int step = 0; step < 5; ++step)
      chain->waitUntilCommunicated();
    return chain->getJointAngle(0) == angle;
  };
  // The kind of command is chosen before the number and the sending, so that 0.2 goes out as a
  // velocity and not as an angle.
  const auto turn = [&] {
    window.findChild<QComboBox*>()->setCurrentText("Joint Velocities");
    joint->setValue(0.2);
    keepSending->setChecked(true);
  };
  turn();
  EXPECT_TRUE(goesOn());
  dev::Component::startBrakingAllComponentsSlowly();
  EXPECT_TRUE(waitWithEvents([&] { return !keepSending->isChecked(); }));
  EXPECT_TRUE(standsStill());
  chain->startBrakingNow();
  // The field still holds a velocity, so a single command is enough to keep the angle changing. It
  // moves the arm without lifting the brake, as the check of isBraked() shows.
  press(window, "send");
  EXPECT_TRUE(goesOn());
  EXPECT_TRUE(chain->isBraked()) << "for architectures";

  turn();
  window.findChildren<QComboBox*>().back()->setCurrentText("up");
  EXPECT_FALSE(keepSending->isChecked()) << "Its angles are no velocities.";
  EXPECT_EQ("Joint Angles", window.findChild<QComboBox*>()->currentText());

  // 0.5 differs from the 1 of "up": if the window kept sending, it would pull the arm back from 1
  // to 0.5.
  joint->setValue(0.5);
  keepSending->setChecked(true);
  press(window, "apply");
  EXPECT_FALSE(keepSending->isChecked()) << "It would come back at once.";

  turn();
  EXPECT_TRUE(goesOn());
  window.parentWidget()->hide();
  EXPECT_TRUE(standsStill()) << "Nobody sees why it moves.";
}

TEST_F(KinematicChainWindowsTest, commandsTheArmThatTheRobotHasNow)
{
  open();
  robot.load({{"arm", "'test.Arm': {'name': 'another arm'}"}});
  // The member chain still points to the former arm, so the command has to be looked for on this
  // one.
  const auto present = robot.start<dev::KinematicChain>("arm");
  const KinematicChainWidget* const window = windowOf(*item("arm"));
  ASSERT_TRUE(window);
  window->findChild<QDoubleSpinBox*>()->setValue(0.5);
  press(*window, "send");
  EXPECT_TRUE(waitWithEvents([&] { return present->getJointAngle(0) == 0.5f; }));
  EXPECT_EQ("r.arm", window->getPath());
  const auto manager = aux::Singleton<dev::RobotManager>::getInstance();
  const auto hasTitle = [&](const QString& title) {
    const auto labels = window->parentWidget()->findChildren<QLabel*>();
    return std::any_of(labels.begin(), labels.end(), [&](const QLabel* label) { return label->text() == title; });
  };
  manager->renameRobot("r", "left");
  EXPECT_TRUE(hasTitle("left.arm"));
  // The manager is a singleton that outlives the test, so the robot gets its old name back.
  manager->renameRobot("left", "r");
  // Now the robot has no part called arm, and the window has nothing left to command.
  robot.load({{"other arm", "'test.Arm': {}"}});
  EXPECT_FALSE(windowOf(*item("arm")));
}

TEST_F(KinematicChainWindowsTest, endsWithItsArchitectureWhileTheRobotStays)
{
  open();
  const auto file = rootItem->describeArchitecture();
  item("arm")->closeAllPlots();
  // A window restored from a description belongs to the root item and not to the step, hence the
  // different argument of windowOf() below.
  rootItem->readConfiguration(file);
  ASSERT_TRUE(windowOf(*rootItem));
  view.resetViewport();
  robot.load({{"arm", "'test.Arm': {}"}}); // as the next architecture has it
  EXPECT_TRUE(messages.errors().empty());
}

TEST_F(KinematicChainWindowsTest, hasTheJointsThatUsersAddInTheRobotManager)
{
  open();
  const proc::dev::gui::RobotManager manager;
  auto* const parts = manager.findChild<QTreeWidget*>("parts");
  // Selects the first part of the first robot, so that the manager is showing the arm while its
  // joints change.
  parts->setCurrentItem(parts->topLevelItem(0)->child(0));
  using Joints = aux::ObjectListParameterTemplate<dev::KinematicChain::Joint>;
  chain->getParameterAs<Joints>("joints")->pushBack(boost::make_shared<dev::KinematicChain::Joint>());
  // The window is looked up again at each poll, as the one that was opened may have been replaced
  // to make room for the second joint.
  EXPECT_TRUE(waitWithEvents([&] { return windowOf(*item("arm"))->findChildren<QDoubleSpinBox*>().size() == 2; }));
}

TEST_F(KinematicChainWindowsTest, keepsPostures)
{
  const KinematicChainWidget& window = open();
  // Configuration paths use the point as separator. The name has to survive as one entry and not
  // become "right" inside "up".
  save(window, "up.right", 1);
  int changes = 0;
  // As the context of the connection it ends it when the test does. It is declared after changes
  // and so destroyed first, which keeps the lambda from counting into a dead variable.
  const QObject counter; // The scene lives on.
  QObject::connect(scene(), &proc::gui::Scene::sceneChanged, &counter, [&] { ++changes; });
  save(window, "up.right", 0.75);
  EXPECT_EQ(1, changes) << "The architecture has a copy of its own.";
  EXPECT_EQ("up.right, zeros", postures(window));
  EXPECT_EQ(0.75, window.findChild<QDoubleSpinBox*>()->value()) << "The arm may be following these numbers.";
  auto* const keepSending = window.findChild<QCheckBox*>();
  keepSending->setChecked(true);
  // Saving the same numbers again changes nothing for the arm, so the sending may go on.
  save(window, "up.right", 0.75);
  EXPECT_TRUE(keepSending->isChecked());
  EXPECT_EQ(0.75f, chain->getInitialConfiguration("up.right").at<float>(0));
  choose("apply up.right");
  EXPECT_TRUE(waitWithEvents([&] { return chain->getJointAngle(0) == 0.75f; }));

  // The file is named after the name in the arm's configuration, not after its path r.arm.
  const std::string file = QDir::homePath().toStdString() + "/.lirka/initial_configurations_gripping arm.json";
  // The question box blocks press() in an event loop of its own. The timer has to be started
  // beforehand, so that it fires inside that loop and clicks the button.
  const auto answer = [&](QMessageBox::StandardButton button) {
    QTimer::singleShot(0,
                       [=] { static_cast<QMessageBox*>(QApplication::activeModalWidget())->button(button)->click(); });
    press(window, "delete");
  };
  // Reads the file anew and counts its entries. The posture "zeros" is not among them, so one
  // saved posture gives 1.
  const auto stored = [&] {
    aux::ConfigurationNode node;
    aux::readJsonFile(file, node);
    return node.size();
  };
  auto* const list = window.findChildren<QComboBox*>().back();
  list->setCurrentText("zeros");
  EXPECT_FALSE(keepSending->isChecked()) << "Nobody has sent the arm there.";
  list->setCurrentText("up.right");
  keepSending->setChecked(true);
  answer(QMessageBox::No);
  EXPECT_EQ(1, stored());
  answer(QMessageBox::Yes);
  EXPECT_EQ(0, stored());
  EXPECT_EQ("zeros", postures(window));
  EXPECT_FALSE(keepSending->isChecked()) << "The arm does not go to the next one.";
  EXPECT_TRUE(messages.errors().empty());

  // The temporary stream closes at the end of the statement, so the broken text is on disk before
  // the next posture is saved.
  std::ofstream(file) << "{ my postures";
  save(window, "up.right", 1);
  std::string text;
  std::getline(std::ifstream(file), text);
  EXPECT_EQ("{ my postures", text) << "what cannot be read is not overwritten";
  EXPECT_EQ(1, messages.errors().size());
}

TEST_F(KinematicChainWindowsTest, listsPosturesFromItsOtherWindowsWhenUsersComeBackToIt)
{
  const KinematicChainWidget& window = open();
  chain->addInitialConfiguration("up", cv::Mat::ones(1, 1, CV_32F)); // as "Save above values ..." does in the other one
  // Stands for the mouse coming back into the window, which is when the list is brought up to
  // date.
  QEvent enter(QEvent::Enter);
  QCoreApplication::sendEvent(window.getCommandWidget(), &enter);
  EXPECT_EQ("up, zeros", postures(window));
}

TEST_F(KinematicChainWindowsTest, leavesPosturesThatTheArchitectureHasOtherwiseThanTheUser)
{
  const KinematicChainWidget& window = open();
  save(window, "up", 1);
  // The user's file has 1 for "up" while the chain now has 0.5. Saving "down" must not carry the 1
  // over to the chain.
  chain->addInitialConfiguration("up", cv::Mat(1, 1, CV_32F, 0.5f));
  save(window, "down", 0);
  EXPECT_EQ(0.5f, chain->getInitialConfiguration("up").at<float>(0));
}

TEST_F(KinematicChainWindowsTest, comesBackWithTheFile)
{
  open().parentWidget()->setGeometry(50, 60, 700, 450);
  auto file = rootItem->describeArchitecture();
  item("arm")->closeAllPlots();
  rootItem->readConfiguration(file);
  const KinematicChainWidget* const window = windowOf(*rootItem);
  ASSERT_TRUE(window);
  EXPECT_EQ("r.arm", window->getPath());
  EXPECT_EQ(QPoint(50, 60), window->parentWidget()->geometry().topLeft());

  rootItem->addPlotGroup("arms");
  // Displaying a group whose windows are open hides them; after they have been closed, the same
  // call opens them again.
  rootItem->displayPlotGroup("arms");
  EXPECT_FALSE(window->isVisible());
  rootItem->closeAllPlots();
  rootItem->displayPlotGroup("arms");
  EXPECT_TRUE(windowOf(*rootItem)) << "opened again";

  rootItem->closeAllPlots();
  // No robot is called "gone", so the entry causes a warning and is dropped from the next
  // description. Further down the robot r exists and merely lacks the part, and that entry is
  // kept.
  file.put("ui generic.open plots.KinematicChainWidget.component", "gone.arm");
  rootItem->readConfiguration(file);
  EXPECT_FALSE(windowOf(*rootItem));
  // On a busy machine robots warn as well.
  EXPECT_NE(std::string::npos, aux::join(messages.warnings(), "\n").find("gone.arm"));
  const auto kept = [&] {
    return rootItem->describeArchitecture().get("ui generic.open plots.KinematicChainWidget.component", "");
  };
  EXPECT_EQ("", kept());
  file.put("ui generic.open plots.KinematicChainWidget.component", "r.other arm");
  rootItem->readConfiguration(file);
  EXPECT_EQ("r.other arm", kept()) << "The robot's file may get it back.";
  const size_t warnings = messages.warnings().size();
  // The description still contains the kept entry, so reading it would be an occasion to warn
  // again.
  rootItem->readConfiguration(rootItem->describeArchitecture());
  EXPECT_EQ(warnings, messages.warnings().size()) << "Users have heard of it.";
}

TEST_F(KinematicChainWindowsTest, staysInItsPlotGroupWhenItsRobotGetsAnotherName)
{
  const KinematicChainWidget& window = open();
  rootItem->addPlotGroup("arms");
  const auto manager = aux::Singleton<dev::RobotManager>::getInstance();
  manager->renameRobot("r", "left");
  const auto file = rootItem->describeArchitecture();
  // The group was made when the path was r.arm, so its entry has to follow the new name. Otherwise
  // displaying the group would not find the open window and hide it.
  EXPECT_EQ("left.arm", file.get("ui generic.plot groups.arms.KinematicChainWidget.component", ""));
  rootItem->displayPlotGroup("arms");
  EXPECT_FALSE(window.isVisible());
  manager->renameRobot("left", "r");
}

TEST_F(KinematicChainWindowsTest, theIconOfTheStepIsThatOfItsPartOfTheRobot)
{
  QObject context;
  QString icon;
  // The callback runs at once with the present icon, as the first check needs, and again when the
  // configuration changes.
  proc::gui::followIcon(item("arm")->getConnectable(), &context, [&](const QString& path) { icon = path; });
  EXPECT_EQ(":/lirka/dev/gui/icons/generic_hardware_icon.svg", icon);
  const auto manager = aux::Singleton<dev::RobotManager>::getInstance();
  manager->loadRobotConfiguration("r", aux::Path("resource://robots/twoDArm/simulator_configuration.json"));
  // Announces the newly loaded configuration, on which the icon has to be looked up again.
  manager->emitConfigurationChanged();
  EXPECT_EQ(":/lirka/dev/gui/icons/twoDArm_icon.svg", icon);
}
