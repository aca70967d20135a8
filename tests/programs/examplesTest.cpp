/*
 * Loads the example configurations and checks what they show: decisions, memory, recordings,
 * moving robots and processes that talk to each other. Most tests drive a group step by step until
 * the clock or a condition says stop, whereas the last two let it run by itself and poll its
 * output. The clock, the recorder and the robot manager are shared singletons, so tests that use a
 * recorder or robots stop the one and remove the others at their end.
 */
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/systemFunctions.h"
#include "devices/Component.h"
#include "devices/ComponentSlot.h"
#include "devices/RobotManager.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/sources/Boost.h"
#include "processing/sources/GaussInput.h"
#include "processing/tcp/TCPSocket.h"
#include "tests/processing/StepTester.h"
#include "tests/waitFor.h"

#include <QProcess>
#include <QTemporaryDir>
#include <QThread>
#include <fstream>
#include <opencv2/core.hpp>

using namespace lirka;
using namespace lirka::proc;

namespace
{
std::string pathOf(const std::string& example) { return std::getenv("LIRKA_SOURCE_DIR") + ("/examples/" + example); }

GroupPtr load(const std::string& file)
{
  const auto group = boost::make_shared<Group>();
  group->postConstructor();
  group->readJson(file);
  return group;
}

boost::shared_ptr<dev::RobotManager> readRobotsOf(const std::string& example)
{
  aux::ConfigurationNode file;
  aux::readJsonFile(pathOf(example), file);
  // The manager is shared, so the robots stay in it until the test removes them by name.
  const auto robots = aux::Singleton<dev::RobotManager>::getInstance();
  robots->readRobotConfigurations(file.get_child("ui generic.robots"));
  return robots;
}

cv::Mat outputOf(const GroupPtr& group, const std::string& step, const std::string& output)
{
  const auto data =
    boost::dynamic_pointer_cast<const aux::MatData>(group->getElementAs<Step>(GroupPath(step))->getOutput(output));
  // In the tests where the group runs by itself the output may be written meanwhile. The lock is
  // held until the clone is made, since a plain cv::Mat copy would share its pixels with the
  // output.
  const QReadLocker locker(&data->getLock());
  return data->getData().clone();
}

// The time is a reading of the shared clock, not a span from now: after a call with 0.9, one with
// 5.9 adds 5 seconds. The clock has to advance with the steps for this to end.
void stepUntil(const GroupPtr& group, double seconds)
{
  while (aux::Singleton<aux::GlobalClock>::getInstance()->getTime().value() < seconds)
    group->stepTriggers();
}

/// Waits until the present recording holds a number for this time.
double awaitRecorded(const std::string& data, const std::string& time)
{
  for (;; QThread::msleep(1))
  {
    std::ifstream file(aux::Singleton<aux::Recorder>::getInstance()->getOutputDirectory() + "/" + data + ".csv");
    // Reaching the end of the file within a row means that its line break is not written yet, so
    // the number may be cut short; such a row waits for the next round, which opens the file anew.
    for (std::string row; std::getline(file, row) && !file.eof();)
      if (row.rfind(time + ",", 0) == 0)
        return std::stod(row.substr(time.size() + 1));
  }
}

/// The row with the highest value, or -1 while there is no peak.
int peakIn(const cv::Mat& column)
{
  double height = 0;
  int position[2] = {};
  cv::minMaxIdx(column, nullptr, &height, nullptr, position);
  // The column has to rise above 0.9 to count as having a peak; lower activation gives -1.
  return column.cols == 1 && height > 0.9 ? position[0] : -1;
}

/// The tests of several working copies may run at once.
std::string withFreePort(const std::string& example, const QTemporaryDir& folder, const std::string& port)
{
  std::ifstream original(pathOf(example));
  const std::string text{std::istreambuf_iterator<char>(original), {}};
  const std::string copy = folder.filePath(QString::fromStdString(example)).toStdString();
  // The quotes limit the replacement to the port written as a text of its own. The stream is a
  // temporary, so the file is closed before anyone loads it.
  std::ofstream(copy) << aux::replaceAll(text, "\"50000\"", "\"" + port + "\"");
  return copy;
}

std::string findFreePort()
{
  // Starts between 49152 and 59151 depending on the process, so tests that run at once seldom try
  // the same port first.
  unsigned int port = 49152 + static_cast<unsigned int>(getpid()) % 10000;
  while (!tcp::TCPSocket::listenOn(port).isOpen())
    ++port;
  return std::to_string(port);
}
}

TEST(Examples, theFieldDecidesForOneInput)
{
  for (const double weak : {7., 8., 9.})
  {
    const GroupPtr group = load(pathOf("competition.json"));
    group->getElementAs<sources::GaussInput>(GroupPath("weak input"))->setAmplitude(weak);
    group->setLoopMode(aux::LoopMode::FakeDT);
    for (int i = 0; i < 500; ++i)
      group->stepTriggers();
    const cv::Mat output = outputOf(group, "decision", "sigmoided activation");
    const bool isThere = output.at<float>(36, 36) > 0.9;
    EXPECT_EQ(!isThere, output.at<float>(12, 12) > 0.9) << weak;
    // At 8 either place may win, as long as just one does. With 7 the peak has to be at 12, with 9
    // at 36.
    EXPECT_TRUE(weak == 8 || isThere == (weak > 8)) << weak;
    EXPECT_LT(cv::countNonZero(output > 0.5), 200) << "there should be one peak";
  }
}

TEST(Examples, thePeakStaysWithoutItsInputUntilTheBoostErasesIt)
{
  for (const bool isErased : {true, false})
  {
    const GroupPtr group = load(pathOf("memory.json"));
    group->getElementAs<sources::Boost>(GroupPath("eraser"))->setActive(isErased);
    group->setLoopMode(aux::LoopMode::FakeDT);
    const auto peakAfter = [&](double seconds) {
      stepUntil(group, seconds);
      return peakIn(outputOf(group, "memory", "sigmoided activation"));
    };
    // The three times are while the input is there, after it has gone, and after the boost had its
    // chance. The memory may drift by up to 5 rows without input.
    EXPECT_NEAR(25, peakAfter(0.9), 2);
    EXPECT_GT(cv::countNonZero(outputOf(group, "input", "mixture")), 0);
    EXPECT_NEAR(25, peakAfter(5.9), 5);
    EXPECT_EQ(0, cv::countNonZero(outputOf(group, "input", "mixture")));
    // The run with the inactive boost shows that the peak does not simply fade by itself.
    EXPECT_EQ(isErased, peakAfter(7) == -1);
  }
}

TEST(Examples, thePositionOfTheMovingPeakIsRecorded)
{
  const GroupPtr group = load(pathOf("following.json"));
  group->setLoopMode(aux::LoopMode::FakeDT);
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  // Recording starts before the first step, so that the rows awaited below get written.
  recorder->start();
  stepUntil(group, 5);
  // The file may lag behind the steps, hence the waiting; the steps themselves have already been
  // made.
  EXPECT_NEAR(40, awaitRecorded("position[OUTPUT].output", "5 s"), 3);
  stepUntil(group, 15);
  EXPECT_NEAR(10, awaitRecorded("position[OUTPUT].output", "15 s"), 3);
  recorder->stop();
}

TEST(Examples, theArmReachesWhereTheFieldDecides)
{
  const auto robots = readRobotsOf("reaching.json");
  const GroupPtr group = load(pathOf("reaching.json"));
  group->setLoopMode(aux::LoopMode::FakeDT);
  // Comes after both the robots and the group are there, as it joins the one to the other.
  robots->connectRobotsAutomatically();
  const auto reaches = [&](const cv::Vec3f& place) {
    return waitFor([&] {
      // The group moves on only through these calls, so waiting is what drives the arm.
      group->stepTriggers();
      return cv::norm(outputOf(group, "hand", "Cartesian position"), cv::Mat(place)) < 0.01;
    });
  };
  EXPECT_TRUE(reaches({0.35f, 0.18f, 0}));
  // Without the left input the field has to change its decision, and the arm goes to the place
  // mirrored in y.
  group->getElementAs<Step>(GroupPath("left"))->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(0);
  EXPECT_TRUE(reaches({0.35f, -0.18f, 0}));
  robots->removeRobot("twoDArm");
}

TEST(Examples, theFieldTurnsTheVehicleTowardsItsTarget)
{
  const auto robots = readRobotsOf("vehicle.json");
  const GroupPtr group = load(pathOf("vehicle.json"));
  group->setLoopMode(aux::LoopMode::FakeDT);
  robots->connectRobotsAutomatically();
  const dev::ComponentPtr base = robots->findComponentSlot("youbot.base")->getComponent();
  base->setCommunicationStepSize(unit::Time::from_value(0.001));
  const auto clock = aux::Singleton<aux::GlobalClock>::getInstance();
  // The 8 seconds below count from here, after loading and connecting.
  clock->reset();
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  recorder->start();
  while (clock->getTime().value() < 8)
  {
    group->stepTriggers();
    // The first wait may end with an exchange that was already under way when the step set its
    // command; after the second, a whole exchange has followed it.
    base->waitUntilCommunicated();
    base->waitUntilCommunicated();
  }
  // The heading may be off by one degree. The distance below works out to 5 * 0.0475 * 1.5708 /
  // 1.5, about 0.249, with 0.08 allowed either way.
  EXPECT_NEAR(90, outputOf(group, "degrees", "output").at<float>(0), 1);
  // The speed through the turning rate gives the radius of the turn; the field takes a moment to decide.
  EXPECT_NEAR(5 * 0.0475 * CV_PI / 2 / 1.5, awaitRecorded("position[OUTPUT].integration_result", "8 s"), 0.08);
  recorder->stop();
  robots->removeRobot("youbot");
}

TEST(Examples, thePeakWandersInTheOtherProcessToo)
{
  const QTemporaryDir folder;
  const std::string port = findFreePort();
  QProcess sender;
  // The other process gets a copy of its example with the same port as the receiver here.
  sender.start(QString::fromStdString(aux::getProgramDirectory() + "/processingCL"),
               {"--run", "--load", QString::fromStdString(withFreePort("sender.json", folder, port))});
  const GroupPtr receiver = load(withFreePort("receiver.json", folder, port));
  receiver->applyLoopMode();
  receiver->startTriggers(true);
  std::set<int> places;
  // Gives up after 60000 looks a millisecond apart. A missing peak is the place -1 and counts
  // once, so ten places are at least nine different rows.
  for (int i = 0; i < 60000 && places.size() < 10; ++i)
  {
    places.insert(peakIn(outputOf(receiver, "copy", "sigmoided activation")));
    QThread::msleep(1);
  }
  EXPECT_GE(places.size(), 10u);
  receiver->stopTriggers(true);
  sender.closeWriteChannel(); // The runner ends with its input.
  EXPECT_TRUE(sender.waitForFinished(60000));
  EXPECT_EQ(0, sender.exitCode());
}

TEST(Examples, thePeakStandsWhereAnotherProgramSaysSo)
{
  const QTemporaryDir folder;
  const std::string port = findFreePort();
  const GroupPtr receiver = load(withFreePort("receiver.json", folder, port));
  receiver->applyLoopMode();
  receiver->startTriggers(true);
  QProcess user;
  ASSERT_TRUE(waitFor([&] {
    user.start("python3", {QString::fromStdString(pathOf("stimulus.py")), QString::fromStdString(port)});
    // The peak has to end up at 30, the last number given; the word after it must neither move the
    // peak nor make the program fail.
    user.write("10\n30,0\nthere\n");
    user.closeWriteChannel();
    user.waitForFinished();
    return user.exitCode() == 0; // The receiver may not listen yet.
  }));
  EXPECT_TRUE(waitFor([&] { return peakIn(outputOf(receiver, "copy", "sigmoided activation")) == 30; }));

  user.start("python3", {QString::fromStdString(pathOf("stimulus.py")), QString::fromStdString(port)});
  // Types the number again in each round until the peak stands there, with up to 100 milliseconds
  // for an answer in between.
  const auto typeUntilItIsThere = [&](int place) {
    return waitFor([&] {
      user.write((std::to_string(place) + "\n").c_str()); // The receiver may not listen yet.
      user.waitForReadyRead(100);
      return peakIn(outputOf(receiver, "copy", "sigmoided activation")) == place;
    });
  };
  EXPECT_TRUE(typeUntilItIsThere(15));
  // The user's program keeps running over the reset, so its numbers have to reach the receiver
  // again afterwards.
  receiver->callReset();
  EXPECT_TRUE(typeUntilItIsThere(35)) << user.readAllStandardError().toStdString();
  receiver->stopTriggers(true);
  user.closeWriteChannel();
  EXPECT_TRUE(user.waitForFinished());
}
