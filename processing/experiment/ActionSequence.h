#pragma once

#include "auxiliaries/NamedConfigurable.h"
#include "processing/experiment/pointers.h"

namespace lirka::aux
{
template<class T> class ObjectListParameterTemplate;
template<class T> class ObjectParameterTemplate;
}

namespace lirka::proc::experiment
{
/// A condition with the actions that follow when it holds, in their order: at the start of a trial, or once during it.
class ActionSequence : public aux::NamedConfigurable
{
public:
  ActionSequence();
  explicit ActionSequence(const ExperimentPtr& experiment);
  ~ActionSequence() override;

  void addAction(const action::ActionPtr& action);
  std::vector<action::ActionPtr> getActions() const;
  void setCondition(const condition::ConditionPtr& condition);
  condition::ConditionPtr getCondition() const;
  void setExperiment(const ExperimentPtr& experiment) { mExperiment = experiment; }
  const ExperimentWeakPtr& getExperiment() const { return mExperiment; }

  // The experiment calls these: on its start, at the start of each trial, all the time during it, at its end and after
  // the last one.
  void preExperiment();
  void prepareTrial();
  /// Tells whether the actions were carried out.
  bool run();
  void postExperiment();
  bool checkValidity(Messages& errors, Messages& warnings) const;

private:
  bool runActionsIf(bool holds);
  void changeParameters(const std::vector<action::ActionPtr>& changes) const;

  const boost::intrusive_ptr<aux::ObjectListParameterTemplate<action::Action>> mActions;
  const boost::intrusive_ptr<aux::ObjectParameterTemplate<condition::Condition>> mCondition;
  ExperimentWeakPtr mExperiment;
};
}
