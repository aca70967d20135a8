/*
 * Supplies small robot parts and the files that put them together. The classes are registered with
 * the factories under names that begin with "test.", so a description written by Files can name
 * them and the real loading code builds them. Public atomic flags and special device paths let a
 * test bring about failures while communication is running.
 */
#pragma once

#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/systemFunctions.h"
#include "devices/Channel.h"
#include "devices/ComponentDeclaration.h"
#include "devices/Robot.h"
#include "devices/SimulatedKinematicChain.h"
#include "devices/exceptions.h"

#include <QDir>
#include <QTemporaryDir>
#include <fstream>

/// Robots for tests: the classes of their parts, and files as users write them.
namespace robots
{
using namespace lirka;

/// "unplugged" is the line that cannot be opened, and "missing" the one that says so by staying closed.
class Line : public dev::Channel
{
public:
  bool isOpen() const override { return mIsOpen; }
  std::string getDevicePath() const { return mDevicePath->getValue(); }
  std::atomic<bool> isBroken{false};
  std::atomic<int> attemptsToOpen{0};

private:
  // Counts failed attempts too. "unplugged" throws and "missing" stays closed without an
  // exception, while any other path opens the line, the empty one included.
  void openHook() override
  {
    ++attemptsToOpen;
    if (getDevicePath() == "unplugged")
      LIRKA_THROW(dev::SerialCommunicationException, "The line is unplugged.");
    mIsOpen = getDevicePath() != "missing";
  }
  void closeHook() override
  {
    // The line counts as closed even when closing reports an error.
    mIsOpen = false;
    if (isBroken)
      LIRKA_THROW(dev::SerialCommunicationException, "The line is broken.");
  }

  std::atomic<bool> mIsOpen{false};
  boost::intrusive_ptr<aux::StringParameter> mDevicePath{new aux::StringParameter(this, "device path", "")};
};

class Motor : public dev::Component
{
public:
  Motor()
  {
    installCommandType(1, "speed");
    setCommandDimensionality(1, 1);
    // Ignores the speed. Once isBroken is set, the next command fails and not the start of
    // communication.
    registerCommandHook(1, [this](const cv::Mat&) {
      if (isBroken)
        LIRKA_THROW(dev::SerialCommunicationException, "The motor is broken.");
    });
    setStepSize(unit::Time::from_value(0.001));
  }
  ~Motor() override { prepareComponentDestructAbsolutelyRequired(); }
  double getGain() const { return mGain->getValue(); }
  std::atomic<bool> isBroken{false};

private:
  bool applyBrakeSlowlyController() override { return false; }
  bool applyBrakeNowController() override { return false; }

  boost::intrusive_ptr<aux::DoubleParameter> mGain{new aux::DoubleParameter(this, "gain", 1)};
};

// Adds just a type of its own, so that the factory can hold it under a second name. It has no
// members, so the destructor of Motor is enough.
class SimulatedMotor : public Motor
{};

/// Has one joint when its file names none.
class Arm : public dev::SimulatedKinematicChain
{
public:
  ~Arm() override { prepareComponentDestructAbsolutelyRequired(); }
  // A node without joints is completed with those that the arm has at present. The node is const,
  // so a copy is filled in, and the call to the base class is qualified to keep it from calling
  // itself.
  void readConfiguration(const aux::ConfigurationNode& node) override
  {
    aux::ConfigurationNode complete = node, own;
    writeConfiguration(own);
    if (node.count("joints") == 0)
      complete.push_back({"joints", own.get_child("joints")});
    SimulatedKinematicChain::readConfiguration(complete);
  }
};

class Figure : public dev::gl::RobotVisualisation
{
public:
  Figure() : RobotVisualisation(boost::make_shared<aux::LocalCoordinateFrame>(), "figure", 1, 0, 0) {}
  void initializeGl() override { isInitialized = !mRobot.expired(); }
  void draw() override {}
  bool isInitialized = false;
};

// As an inline variable it is initialized once in the whole program, however many test files
// include the header.
inline const bool ARE_REGISTERED = [] {
  const auto components = aux::Singleton<dev::ComponentFactory>::getInstance();
  components->registerType<boost::shared_ptr<Motor>>("test.Motor");
  components->registerType<boost::shared_ptr<SimulatedMotor>>("test.SimulatedMotor");
  components->registerType<boost::shared_ptr<Arm>>("test.Arm");
  components->registerType<boost::shared_ptr<Arm>>("test.OtherArm");
  aux::Singleton<dev::ChannelFactory>::getInstance()->registerType<boost::shared_ptr<Line>>("test.Line");
  aux::Singleton<dev::gl::RobotVisualisationFactory>::getInstance()->registerType<boost::shared_ptr<Figure>>(
    "test.Figure");
  return true;
}();

/// Files in a folder of their own. In their texts, ' stands for ".
class Files
{
public:
  aux::Path write(const std::string& name, std::string text) const
  {
    std::replace(text.begin(), text.end(), '\'', '"');
    const std::string path = mFolder.filePath(QString::fromStdString(name)).toStdString();
    // The temporary stream is closed at the end of the statement, so the file is complete when its
    // path is returned. An existing file of that name is replaced.
    std::ofstream(path) << text;
    return path;
  }

  /// Writes a configuration file and the description that it names.
  aux::Path writeRobot(const std::string& name, const std::string& description, const std::string& instantiations,
                       const std::string& more = "") const
  {
    write(name + "_description.json", description);
    // The description is named relative to the resource folder. canonicalPath() gives an empty
    // string for what does not exist, so it is applied to the folder, and the name is appended
    // afterwards.
    const QDir resources(QDir(QString::fromStdString(aux::locateResource(""))).canonicalPath());
    const QString file = QDir(mFolder.path()).canonicalPath() + "/" + QString::fromStdString(name);
    // more goes in just before the closing brace, so it has to begin with a comma.
    return write(name + ".json", "{'description file': '" + resources.relativeFilePath(file).toStdString()
                                   + "_description.json', 'component instantiations': " + instantiations + more + "}");
  }

private:
  // Deletes the folder in its destructor, so paths are good for as long as this object lives.
  QTemporaryDir mFolder;
};
}
