#pragma once

#include "devices/Component.h"
#include "processing/DataRole.h"
#include "processing/steps/RobotStep.h"

namespace lirka::proc::steps
{
/// Base of steps whose outputs follow from a component of the class C. They have these only while users have chosen
/// such a component.
template<class C> class ComponentFunction : public RobotStep
{
protected:
  using Matrices = std::vector<cv::Mat>;

  explicit ComponentFunction(const std::vector<std::string>& outputs) : mOutputNames(outputs) {}

  void compute(const Arguments&) override
  {
    const dev::ComponentPtr component = getComponentToUse();
    if (!component)
      return;
    component->beginUserSideInteraction(); // There may be no other step that does.
    testStates(component);
    showResultsOf(*component);
  }

  /// The reset of another step may have moved the robot: it has to come first.
  bool beginsWithInputs() const override { return !hasSlotForRole(DataRole::INPUT); }
  void reset() override
  {
    RobotStep::reset();
    const dev::ComponentPtr component = findComponent();
    if (component && beginsWithInputs())
      showResultsOf(*component);
    else if (const auto* robot = dynamic_cast<const C*>(component.get()))
      for (const std::string& name : mOutputNames) // A step that moves the component may compute before this one.
        show(name, getPlaceholder(*robot));
  }

  /// Recordings begin before the first cycle, and a reset may have moved the robot.
  void onStart() override
  {
    if (!hasSlotForRole(DataRole::INPUT))
      callComputeWithoutTriggering();
  }

private:
  void showResultsOf(const dev::Component& component)
  {
    if (const auto* robot = dynamic_cast<const C*>(&component))
    {
      const Matrices results = calculate(*robot);
      for (size_t i = 0; i < results.size(); ++i)
        show(mOutputNames[i], results[i]);
    }
  }

  /// Gives a matrix for each output, in their order. The step is locked as told for compute().
  virtual Matrices calculate(const C& component) = 0;
  /// What each output shows until then.
  virtual cv::Mat getPlaceholder(const C& component) const = 0;

  void followComponent(const dev::ComponentPtr& component) override
  {
    if (follows(component)) // A robot at work must see no placeholders.
      return;
    NamedMatrices outputs;
    if (const auto* robot = dynamic_cast<const C*>(component.get()))
      for (const std::string& name : mOutputNames)
        outputs.emplace_back(name, getPlaceholder(*robot));
    setOutputs(outputs);
  }

  const std::vector<std::string> mOutputNames;
};
}
