#pragma once

#include "auxiliaries/NumericParameter.h"
#include "processing/steps/RobotStep.h"

namespace lirka::proc::details
{
class ComponentStepUserSelectableCommandTypeSubsetParameter;
}

namespace lirka::proc::steps
{
/// The way from an architecture to a component of a robot: an input for each type of command that this obeys, and an
/// output for each type of measurement. The component exchanges both with its device in a loop of its own.
class Component : public RobotStep
{
  Q_OBJECT

public:
  Component();

  void readConfiguration(const aux::ConfigurationNode& node) override;

Q_SIGNALS:
  void componentChanged();

private:
  using SubsetParameter = details::ComponentStepUserSelectableCommandTypeSubsetParameter;

  void registerActions();
  void onStart() override;
  void onStop() override;
  void reset() override;
  void inputConnectionChanged(const std::string& name) override;
  DataSlot::VALIDITY determineInputValidity(ConstDataSlotPtr slot, aux::ConstDataPtr data) const override;

  // Slots and parameters follow the component.
  void followComponent(const dev::ComponentPtr& component) override;
  void selectSubset();
  void rebuildInputs(const std::vector<std::string>& commands);
  void followKind(const dev::ComponentPtr& component);
  void applyStepSize();

  void compute(const Arguments&) override;
  void exchangeDataWith(const dev::ComponentPtr& component);
  void showMeasurementsOf(const dev::Component& component);
  void sendCommandsTo(dev::Component& component);
  /// Warns if another step gives it commands as well, between which it would flutter.
  void takeOver(dev::Component& component);
  void showDurationsOf(dev::Component& component);
  /// Sends a simulated chain to the posture that the user has chosen for it, if it is to begin with that.
  bool applyCurrentInitialConfiguration();

  const boost::intrusive_ptr<SubsetParameter> mSubset;
  const boost::intrusive_ptr<aux::DoubleParameter> mStepSize;
  const boost::intrusive_ptr<aux::BoolParameter> mAppliesInitialConfiguration;
  const unsigned int mMeasurementsTime;
  const unsigned int mCommandsTime;
  std::atomic<bool> mHasInitialConfiguration{false};
  std::atomic<bool> mHasToldOfRivals{false};
  std::atomic<unsigned int> mReunion{0}; // the last one with the robot after which its measurements have been shown
  // What it has braked because of a fault, and by which brake
  dev::ComponentWeakPtr mBraked; // for compute() alone
  std::atomic<unsigned int> mBrake{0};
};
}
