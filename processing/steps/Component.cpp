#include "processing/steps/Component.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/contains.h"
#include "devices/SimulatedKinematicChain.h"
#include "devices/SimulatedVehicle.h"
#include "processing/DataRole.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/gui/IdeApplication.h"
#include "processing/matrices.h"
#include "processing/matrixSnapshot.h"
#include "processing/steps/ComponentStepUserSelectableCommandTypeSubsetParameter.h"

#include <iostream>

namespace lirka::proc::steps
{
Component::Component()
  : mSubset(new SubsetParameter(this, "Command Subset", "")),
    mStepSize(new aux::DoubleParameter(this, "communication step size [ms]", 10, 0.01, 100)),
    mAppliesInitialConfiguration(new aux::BoolParameter(this, "init/reset to current config", false)),
    mMeasurementsTime(registerTimeMeasurement("step measurements time")),
    mCommandsTime(registerTimeMeasurement("step commands time"))
{
  onChangeOf({mComponent}, &Component::componentChanged);
  onChangeOf({mSubset}, &Component::selectSubset);
  onChangeOf({mStepSize}, &Component::applyStepSize);
  mSubset->setConstant(true);
  followKind(nullptr);
  registerActions();
}

namespace
{
/// Does nothing outside the editor.
void openRobotManager()
{
  if (const auto* const editor = qobject_cast<gui::IdeApplication*>(QCoreApplication::instance()))
    editor->showRobotManager();
}
}

void Component::registerActions()
{
  const auto offer = [this](const std::string& name, const boost::function<void(dev::Component&)>& act) {
    const auto actOnComponent = [this, act] {
      if (const dev::ComponentPtr component = getComponent())
        act(*component);
    };
    registerFunction(name, actOnComponent, false); // A device may take its time, for which no other step must wait.
  };
  offer("brake slowly", &dev::Component::startBrakingSlowly);
  offer("brake hard", &dev::Component::startBrakingNow);
  offer("disconnect", [](dev::Component& component) {
    component.stopCommunication();
    component.clearUserSideCommand(); // It may be somewhere else when it is connected again.
  });
  offer("connect", [](dev::Component& component) { component.startCommunication(false); });
  registerFunction("open Robot Manager", &openRobotManager, false);
}

// Starting and stopping

void Component::onStart()
{
  mComponent->setConstant(true);
  mHasToldOfRivals = false;
  mReunion = 0; // People may have moved the robot by hand meanwhile.
  const dev::ComponentPtr component = getComponent();
  if (!component)
    return;
  component->clearUserSideCommand();
  if (!mHasInitialConfiguration && applyCurrentInitialConfiguration())
    component->waitForWholeStep();
  component->beginUserSideInteraction(); // which need not wait again then
  // A reset may have moved it, and recordings begin before the first computation.
  changeData([&] { showMeasurementsOf(*component); });
  const auto log = aux::Singleton<aux::Log>::getInstance();
  const char* const source = "virtual void lirka::proc::steps::Component::onStart()";
  const bool wasForAMendedFault = component->countBrakes() == mBrake && getState() != STATE_FAULT;
  if (!component->isCommunicating())
    log->message(component->prettifyName() + " is not connected, yet. Open the Robot Manager to connect.", source);
  else if (component->isBraked() && !wasForAMendedFault) // which ends when the step computes
    log->warning(component->prettifyName() + " is braked. A reset of the simulation lets it go.", source);
}

void Component::onStop()
{
  mComponent->setConstant(false);
  mReunion = 0; // Single steps may follow once people have moved the robot by hand.
  if (const dev::ComponentPtr component = findComponent())
    component->clearUserSideCommand();
}

void Component::reset()
{
  RobotStep::reset();
  const dev::ComponentPtr component = findComponent();
  if (applyCurrentInitialConfiguration()) // Other steps with the same arm are reset as well, which ends what drives it.
    component->waitForWholeStep();
  if (const auto vehicle = boost::dynamic_pointer_cast<dev::SimulatedVehicle>(component))
    vehicle->standStill(); // as real ones do once the architecture has stopped
  if (component)
    showMeasurementsOf(*component);
}

void Component::readConfiguration(const aux::ConfigurationNode& node)
{
  RobotStep::readConfiguration(node);
  applyCurrentInitialConfiguration();
}

bool Component::applyCurrentInitialConfiguration()
{
  const auto chain = boost::dynamic_pointer_cast<dev::SimulatedKinematicChain>(findComponent());
  if (!chain || !aux::lockedValue(mAppliesInitialConfiguration))
    return false;
  const std::vector<std::string> names = chain->getInitialConfigurationNames();
  if (names.empty())
  {
    std::cout << "Reset: Tried to reset " << getName() << " but no initial configurations were registered" << std::endl;
    return false;
  }
  if (!chain->hasInitialConfiguration(chain->getCurrentInitialConfigurationName()))
  {
    std::cout << "Reset " << getName()
              << " : Choose the first initial configuration, because no current configuration was selected!"
              << std::endl;
    chain->setCurrentInitialConfiguration(names.front());
    mHasInitialConfiguration = true;
  }
  if (!chain->isCommunicating())
    return false;
  chain->applyInitialConfiguration(chain->getCurrentInitialConfigurationName());
  mHasInitialConfiguration = true;
  return true;
}

// Following the component

namespace
{
/// Empty while there is nothing, as from a camera without a picture.
cv::Mat measurementOf(const dev::Component& component, dev::Component::Type type)
try
{
  const auto data = boost::dynamic_pointer_cast<const aux::MatData>(component.getMeasurementData(type));
  if (!data)
    return cv::Mat();
  const QReadLocker locker(&data->getLock());
  return data->getData().clone();
}
catch (const dev::Component::DimensionalityNotSetException&)
{
  return cv::Mat();
}

std::vector<std::pair<std::string, cv::Mat>> measurementsOf(const dev::Component& component)
{
  std::vector<std::pair<std::string, cv::Mat>> measurements;
  for (const dev::Component::Type type : component.getInstalledMeasurementTypes())
    if (const cv::Mat measurement = measurementOf(component, type); !measurement.empty())
      measurements.emplace_back(component.getNameForMeasurementType(type), measurement);
  return measurements;
}

std::vector<std::string> listCommands(const dev::Component& component, const std::string& subset)
{
  const std::set<dev::Component::Type> all = component.getInstalledCommandTypes();
  std::vector<std::string> names;
  for (const dev::Component::Type type : subset.empty()
                                           ? std::vector(all.begin(), all.end())
                                           : component.getCommandsInUserSelectableCommandTypeSubset(subset))
    names.push_back(component.getNameForCommandType(type));
  return names;
}
}

void Component::followComponent(const dev::ComponentPtr& component)
{
  const dev::ComponentPtr former = getFollowed();
  if (former && former != component) // It would go on with its last command.
  {
    const std::lock_guard computing(getComputeMutex()); // which may be sending it one
    former->clearUserSideCommand();
    mReunion = 0;
    mHasInitialConfiguration = false;
  }
  if (!component) // The slots stay, and with them their connections.
    return;
  setOutputs(measurementsOf(*component));
  if (!aux::contains(component->listUserSelectableCommandTypeSubsets(), aux::lockedValue(mSubset)))
    mSubset->setValue("");
  selectSubset();
  mSubset->setConstant(!component->hasUserSelectableCommandTypeSubsets());
  mSubset->setComponent(component);
  followKind(component);
  applyStepSize();
}

void Component::followKind(const dev::ComponentPtr& component)
{
  const bool isSimulatedChain = boost::dynamic_pointer_cast<dev::SimulatedKinematicChain>(component) != nullptr;
  if (!isSimulatedChain)
    mAppliesInitialConfiguration->setValue(false);
  mAppliesInitialConfiguration->setConstant(!isSimulatedChain);
}

void Component::applyStepSize()
{
  if (const dev::ComponentPtr component = findComponent())
    component->setCommunicationStepSize(unit::Time::from_value(0.001 * aux::lockedValue(mStepSize)));
}

void Component::selectSubset()
{
  const dev::ComponentPtr component = findComponent();
  if (!component)
    return;
  const std::string subset = aux::lockedValue(mSubset);
  component->setActiveUserSelectableCommandTypeSubset(subset);
  rebuildInputs(listCommands(*component, subset));
}

void Component::rebuildInputs(const std::vector<std::string>& commands)
{
  if (hasSlotForRole(DataRole::INPUT))
    for (const auto& input : SlotMap(getDataSlots(DataRole::INPUT)))
      if (!aux::contains(commands, input.first))
        removeForNow(DataRole::INPUT, input.first);
  for (const std::string& command : commands)
    if (hasInputSlot(command)) // The same name may stand for a command of another size.
      redetermineInputValidity(command);
    else
      declareInput(command, false);
  restoreSlots();
}

void Component::inputConnectionChanged(const std::string&)
{
  if (const dev::ComponentPtr component = findComponent())
    component->clearUserSideCommand(); // which may have been of the type that is cut off now
}

DataSlot::VALIDITY Component::determineInputValidity(ConstDataSlotPtr slot, aux::ConstDataPtr data) const
try
{
  const dev::ComponentPtr component = findComponent();
  if (!component)
    return DataSlot::VALIDITY_WARNING;
  const unsigned int size =
    component->getCommandDimensionality(component->getCommandTypeForName(slot->getName())).front();
  const aux::ConstMatDataPtr command = snapshotOf(data);
  if (command && hasShape(command->getData(), {size}))
    return DataSlot::VALIDITY_VALID;
  slot->setValidityInfo("The robot expects a vector of " + std::to_string(size) + " 32-bit floats.");
  return DataSlot::VALIDITY_ERROR;
}
catch (const dev::Component::TypeNotFoundException&) // The slot is still that of another component.
{
  return DataSlot::VALIDITY_WARNING;
}

// Computing

void Component::compute(const Arguments&)
{
  const dev::ComponentPtr component = getComponentToUse();
  if (!component || !follows(component))
    return;
  if (const dev::ComponentPtr braked = mBraked.lock(); braked && braked->countBrakes() == mBrake)
    braked->clearController(); // unless a user has braked it as well
  mBraked.reset();
  try
  {
    exchangeDataWith(component);
  }
  catch (...)
  {
    if (!component->isBraked())
    {
      mBrake = component->countBrakes() + 1;
      mBraked = component;
      component->startBrakingNow(); // It would go on with its last command, and nobody would tell it anything else.
    }
    throw;
  }
}

void Component::exchangeDataWith(const dev::ComponentPtr& component)
{
  if (!mHasInitialConfiguration)
    applyCurrentInitialConfiguration();
  const bool wasHidden = component->getSuppressUserSideInteraction(); // from the steps before this one as well
  component->beginUserSideInteraction();
  testStates(component, true);
  showDurationsOf(*component);
  const unsigned int reunion = component->countReunions();
  const bool isOnItsWay = component->isMovedByOthers();
  showMeasurementsOf(*component);
  if (mReunion != reunion) // The commands still follow from where the robot was before.
  {
    if (!isOnItsWay && !wasHidden && getState() != STATE_CAUTION) // else those behind this step do not hear of it
      mReunion = reunion;
    return;
  }
  sendCommandsTo(*component);
}

void Component::showMeasurementsOf(const dev::Component& component)
{
  for (const auto& [name, measurement] : measurementsOf(component))
    show(name, measurement);
}

void Component::showDurationsOf(dev::Component& component)
{
  if (component.hasLastStepMeasurementsDuration())
    setTimeMeasurement(mMeasurementsTime, component.retrieveLastStepMeasurementsDuration());
  if (component.hasLastStepCommandsDuration())
    setTimeMeasurement(mCommandsTime, component.retrieveLastStepCommandsDuration());
}

void Component::sendCommandsTo(dev::Component& component)
{
  const auto hold = component.holdCommands();
  if (!hasSlotForRole(DataRole::INPUT) || component.isBraked() || component.countReunions() != mReunion)
    return;
  bool hasSent = false; // else the robot may be that of others
  for (const auto& input : getDataSlots(DataRole::INPUT))
    if (const aux::ConstMatDataPtr command = getMatrixInput(input.first))
    {
      takeOver(component);
      component.setUserSideCommandBuffer(component.getCommandTypeForName(input.first), asColumn(command->getData()));
      hasSent = true;
    }
  if (hasSent && !isStarted()) // After a single step nobody lets go of the robot.
    component.forgetCommandSoon();
}

void Component::takeOver(dev::Component& component)
{
  if (!component.getCommander())
    component.clearUserSideCommand(); // Those by hand may be of another type.
  const void* const former = component.exchangeCommander(this);
  if (former && former != this && !mHasToldOfRivals.exchange(true))
    aux::Singleton<aux::Log>::getInstance()->warning(
      component.prettifyName() + " gets commands from several steps, which it obeys in turn. One is \"" + getFullPath()
        + "\".",
      "lirka::proc::steps::Component::takeOver()");
}

namespace
{
[[maybe_unused]] const bool declared = declareElement<Component>({"lirka.processing.steps.Component", "Robotics",
                                                                  ":/lirka/dev/gui/icons/generic_hardware_icon.svg",
                                                                  "Start here! The interface to your robot."});
}
}

#include "moc_Component.cpp"
