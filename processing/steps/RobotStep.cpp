/*
 * Keeps a step's slots in line with the component that users choose. A choice runs from the
 * parameter through turnTo() to followComponent() of the derived class, and is remembered as
 * followed only when that has not thrown. Derived classes replace their outputs with setOutputs(),
 * which keeps the connections of outputs that vanish and restores those that fit again.
 */
#include "processing/steps/RobotStep.h"

#include "auxiliaries/MatData.h"
#include "devices/Component.h"
#include "processing/DataRole.h"

namespace lirka::proc::steps
{
RobotStep::RobotStep() : Step(true), mComponent(new dev::ComponentParameter(this, "component"))
{
  onChangeOf({mComponent}, [this] {
    if (!exceptionWrappedCall([this] { turnTo(getComponent()); }, "The component cannot be used", STATE_FAULT))
      return;
    // After a failure nothing is followed, so getComponentToUse() does not report a component as
    // gone that was never taken up.
    setFollowed(nullptr);
    if (mComponent->isSlotEmpty()) // Those behind would go on with what its former component measured last.
      setOutputs({});
  });
}

void RobotStep::turnTo(const dev::ComponentPtr& component)
{
  // Any change of any robot chooses the components anew. That must not set one in motion whose step has failed.
  if (!component || !follows(component))
    resetState();
  // This may throw, so the component counts as followed only afterwards. Until then follows()
  // still answers for the former one.
  followComponent(component);
  setFollowed(component);
}

// The mutex is needed because other robot steps ask follows() of this one while they restore their
// lines.
void RobotStep::setFollowed(const dev::ComponentPtr& component)
{
  const std::lock_guard<std::mutex> guard(mFollowedMutex);
  mFollowed = component;
}

dev::ComponentPtr RobotStep::getFollowed() const
{
  const std::lock_guard<std::mutex> guard(mFollowedMutex);
  return mFollowed.lock();
}

bool RobotStep::follows(const dev::ComponentPtr& component) const
{
  const std::lock_guard<std::mutex> guard(mFollowedMutex);
  return !mFollowed.owner_before(component) && !component.owner_before(mFollowed); // One that is gone is not none.
}

dev::ComponentPtr RobotStep::getComponent() const { return mComponent->getValue(); }

dev::ComponentPtr RobotStep::findComponent() const
try
{
  return getComponent();
}
catch (const aux::ExceptionBase&)
{
  return {};
}

void RobotStep::expectSlot(unsigned int role, const std::string& name)
{
  // Slots are made up only while a component is named but cannot be had; one that is there decides
  // on its slots itself.
  if (hasSlot(role, name) || hasComponent() || !mComponent->isNamed())
    return;
  if (role == DataRole::OUTPUT && !mComponent->isSlotEmpty())
    mOutputs[name] = declareMatrixOutput(name);
  else if (role == DataRole::INPUT)
    declareInput(name, false);
}

void RobotStep::setOutputs(const NamedMatrices& outputs)
{
  if (outputs.empty() && mOutputs.empty())
    return;
  // New outputs are declared first, and the swap below leaves the former ones in here. Going from
  // A and B to B and C, B keeps its data object, C is added, and A is found to be left over and
  // removed.
  std::map<std::string, aux::MatDataPtr> present;
  for (const auto& [name, matrix] : outputs)
    present[name] = mOutputs.count(name) ? mOutputs[name] : declareMatrixOutput(name, matrix);
  changeData([&] {
    mOutputs.swap(present);
    for (const auto& [name, matrix] : outputs)
      show(name, matrix);
  });
  for (const auto& former : present)
    if (!mOutputs.count(former.first))
      removeForNow(DataRole::OUTPUT, former.first);
  // Comes last, since kept lines may be waiting for the outputs just added.
  restoreSlots();
}

void RobotStep::show(const std::string& output, const cv::Mat& matrix)
{
  if (const auto data = mOutputs.find(output); data != mOutputs.end())
    data->second->setData(matrix);
}

namespace
{
/// Empty when there is nothing.
std::string findObstacle(const dev::Component& component, bool needsCommands)
{
  // Only the first obstacle is told, so the more basic ones are tested first.
  if (!component.isCommunicating())
    return " is not connected, yet. Open the Robot Manager to connect.";
  if (!component.isReadyForMeasurements())
    return " is not ready to receive measurements, yet.";
  if (!component.isAnswering())
    return " does not answer. The log tells why.";
  return needsCommands && !component.isReadyForCommands() ? " is not ready to send commands, yet." : "";
}
}

dev::ComponentPtr RobotStep::getComponentToUse()
{
  const dev::ComponentPtr component = getComponent();
  // No component although one was followed: it has vanished without a new choice being made.
  if (!component && !follows(nullptr))
    setState(STATE_CAUTION,
             "The component is gone, perhaps with its whole robot. Choose another one, or set the robot up again.");
  return component;
}

// The component must not be null. A former caution is cleared as soon as no obstacle is left.
void RobotStep::testStates(const dev::ComponentPtr& component, bool needsCommands)
{
  const std::string obstacle = findObstacle(*component, needsCommands);
  if (obstacle.empty())
    resetState();
  else
    setState(STATE_CAUTION, component->prettifyName() + obstacle);
}

void RobotStep::reset()
{
  // A slot that cannot give its component counts as having none here, so it does not make the
  // reset throw.
  if (const dev::ComponentPtr component = findComponent())
    component->clearAll();
}
}
