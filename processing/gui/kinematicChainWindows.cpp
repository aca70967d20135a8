#include "processing/gui/kinematicChainWindows.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/contains.h"
#include "auxiliaries/gui/windowGeometry.h"
#include "devices/ComponentSlot.h"
#include "devices/KinematicChain.h"
#include "devices/Robot.h"
#include "devices/RobotManager.h"
#include "devices/gui/KinematicChainCommandWidget.h"
#include "devices/gui/KinematicChainWidget.h"
#include "processing/gui/Group.h"
#include "processing/gui/PlotDockWidget.h"
#include "processing/steps/RobotStep.h"

namespace lirka::proc::gui
{
using dev::KinematicChain;
using dev::KinematicChainPtr;
using dev::robotManager;
using dev::gui::KinematicChainWidget;
using lirka::aux::ConfigurationNode;

namespace
{
KinematicChainWidget* makeWidget(const KinematicChainPtr& chain, Scene& scene)
{
  auto* const widget = new KinematicChainWidget(chain);
  QObject::connect(widget->getCommandWidget(), &dev::gui::KinematicChainCommandWidget::initialConfigurationsChanged,
                   &scene, &Scene::emitSceneChanged);
  return widget;
}

/// Lets a window command the chain that its robot has now: each choice of a configuration makes new ones, and users add
/// joints.
class RobotFollower : public QObject
{
public:
  RobotFollower(PlotDockWidget* window, Scene& scene, const KinematicChainPtr& chain, const dev::ComponentSlot& slot)
    : QObject(window),
      mWindow(window),
      mScene(scene),
      mChain(chain),
      mNumberOfJoints(chain->getNumberOfJoints()),
      mRobot(slot.getRobot()),
      mSlotName(slot.getName())
  {
    const auto update = mRelay.latest([this] { showPresentChain(); });
    mRelay.keep(robotManager()->connectToRobotConfigurationChangedSignal(update));
    mRelay.keep(robotManager()->connectToConfigurationChangedSignal(update));
    mRelay.keep(robotManager()->connectToRobotRemovedSignal(update));
    mRelay.keep(robotManager()->connectToRobotNameChangedSignal(mRelay.latest([this] { showName(); })));
    // The window lasts until the next architecture has been read, which may change the robot.
    connect(&scene, &QObject::destroyed, this, [this] { mRelay.dropConnections(); });
  }

private:
  /// Null when the robot has gone or has no such part any more.
  KinematicChainPtr findPresentChain() const
  {
    const dev::RobotPtr robot = mRobot.lock();
    if (!robot || !robotManager()->findRobotName(robot))
      return {};
    for (const dev::ComponentPtr& component : robot->getPresentComponents())
      if (component->getSlot().lock()->getName() == mSlotName)
        return boost::dynamic_pointer_cast<KinematicChain>(component);
    return {};
  }

  void showPresentChain()
  {
    const KinematicChainPtr former = std::exchange(mChain, findPresentChain());
    const unsigned int formerNumber = std::exchange(mNumberOfJoints, mChain ? mChain->getNumberOfJoints() : 0);
    if (former == mChain && formerNumber == mNumberOfJoints)
      return;
    if (!mChain)
    {
      mWindow->close();
      return;
    }
    delete mWindow->widget();
    mWindow->setWidget(makeWidget(mChain, mScene));
  }

  void showName()
  {
    const std::string path = static_cast<const KinematicChainWidget*>(mWindow->widget())->getPath();
    mWindow->setTitleLabelText(QString::fromStdString(path));
  }

  PlotDockWidget* const mWindow;
  Scene& mScene;
  KinematicChainPtr mChain;
  unsigned int mNumberOfJoints;
  const dev::RobotWeakPtr mRobot;
  const std::string mSlotName;
  Relay mRelay;
};

void openKinematicChainWidget(Connectable& item, Scene& scene, const KinematicChainPtr& chain,
                              const QRect& geometry = {})
{
  KinematicChainWidget* const widget = makeWidget(chain, scene);
  QWidget* const window = item.createDockWidget(QString::fromStdString(widget->getPath()), widget);
  if (const dev::ComponentSlotPtr slot = chain->getSlot().lock())
    new RobotFollower(static_cast<PlotDockWidget*>(window), scene, chain, *slot);
  if (geometry.isValid())
    window->setGeometry(geometry);
  window->show();
}

void openKinematicChainWidget(Group& root, const ConfigurationNode& stored)
try
{
  const auto slot = robotManager()->findComponentSlot(stored.get<std::string>("component"));
  const QRect geometry = lirka::aux::gui::readGeometry(stored, QSize());
  if (const auto chain = boost::dynamic_pointer_cast<KinematicChain>(slot->getComponent()))
    openKinematicChainWidget(root, *root.getScene(), chain, geometry);
}
catch (const std::exception&)
{
  if (stored.count(LOST_WINDOW))
    return;
  lirka::aux::Singleton<lirka::aux::Log>::getInstance()->warning(
    "Failed to open Kinematic Chain Widget for \"" + stored.get("component", "")
      + "\". Most probably the robot does not exist anymore. Ignoring.",
    "lirka::proc::gui::Group::readKinematicChainWidgetList(const lirka::aux::ConfigurationNode& node)");
}

/// Those that steps have opened, and those that came back with a file.
std::vector<KinematicChainWidget*> listKinematicChainWidgets(const Group& root)
{
  std::vector<const Connectable*> items{&root};
  for (const Connectable* item : root.getScene()->getConnectableItems())
    items.push_back(item);
  std::vector<KinematicChainWidget*> widgets;
  for (const Connectable* item : items)
    for (const QDockWidget* window : item->getChildWidgets())
      if (auto* const widget = dynamic_cast<KinematicChainWidget*>(window->widget()))
        widgets.push_back(widget);
  return widgets;
}
}

void fillKinematicChainMenu(QMenu* menu, Connectable& item)
{
  const auto step = boost::dynamic_pointer_cast<steps::RobotStep>(item.getConnectable());
  const auto chain = boost::dynamic_pointer_cast<KinematicChain>(step ? step->findComponent() : nullptr);
  if (!chain)
    return;
  menu->addAction("open Kinematic Chain Widget", [&item, chain] {
    Scene& scene = *item.getGuiGroup()->getScene()->getMainScene();
    openKinematicChainWidget(item, scene, chain);
    scene.emitSceneChanged(); // The file keeps the window.
  });
  menu->addSeparator();
  for (const std::string& name : chain->getInitialConfigurationNames())
    menu->addAction("apply " + QString::fromStdString(name), [chain, name] { chain->applyInitialConfiguration(name); });
}

void writeKinematicChainWindows(const Group& root, ConfigurationNode& node, bool onlyVisible)
{
  for (const KinematicChainWidget* widget : listKinematicChainWidgets(root))
  {
    const QWidget* const window = widget->parentWidget();
    const std::string path = widget->getPath();
    if (path.empty() || (onlyVisible && !window->isVisible()))
      continue;
    ConfigurationNode& stored = node.push_back({KINEMATIC_CHAIN_WINDOW, {}})->second;
    stored.put("component", path);
    lirka::aux::gui::writeGeometry(stored, window->geometry(), QSize());
  }
}

bool isWaitingForArm(const Group& root, const ConfigurationNode& stored)
{
  const auto path = stored.get<std::string>("component", "");
  const std::vector<KinematicChainWidget*> widgets = listKinematicChainWidgets(root);
  return lirka::aux::contains(robotManager()->getRobotNames(), path.substr(0, path.find('.')))
         && std::none_of(widgets.begin(), widgets.end(),
                         [&](const KinematicChainWidget* widget) { return widget->getPath() == path; });
}

void followRenamedRobots(ConfigurationNode& windows)
{
  for (auto& [key, stored] : windows)
    if (key == KINEMATIC_CHAIN_WINDOW)
    {
      const auto path = stored.get<std::string>("component", "");
      const std::string robot = path.substr(0, path.find('.'));
      stored.put("component", robotManager()->getPresentRobotName(robot) + path.substr(robot.size()));
    }
}

void toggleKinematicChainWindow(Group& root, bool visible, const ConfigurationNode& stored)
{
  const std::string path = stored.get("component", "");
  bool isOpen = false;
  for (const KinematicChainWidget* widget : listKinematicChainWidgets(root))
    if (widget->getPath() == path)
    {
      isOpen = true;
      widget->parentWidget()->setVisible(!visible);
    }
  if (!isOpen && !visible)
    openKinematicChainWidget(root, stored);
}
}
