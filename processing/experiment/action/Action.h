#pragma once

#include "auxiliaries/Configurable.h"
#include "processing/experiment/pointers.h"
#include "processing/experiment/registerPart.h"

#include <functional>

namespace lirka::proc::experiment::action
{
/// Something that an experiment does when the condition of a sequence holds. A concrete class overrides run(); its
/// source ends with a call of registerPart<Action, MyAction>().
class Action : public aux::Configurable
{
public:
  Action() = default;
  explicit Action(const ExperimentPtr& experiment) : mExperiment(experiment) {}

  void setExperiment(const ExperimentPtr& experiment) { mExperiment = experiment; }

  /// Runs in the experiment's thread, which meanwhile watches no condition.
  virtual void run() = 0;
  virtual void preExperiment() {}
  /// After each trial, and once more at the end of the experiment, in the thread of the architecture.
  virtual void postExperiment() {}
  /// After the end of a trial that has given all parameters back the values that they had before the experiment.
  virtual void architectureReloaded() {}
  /// Adds what is not set up, and returns whether the action can work.
  virtual bool checkValidity(Messages&, Messages&) const { return true; }
  /// Such actions run in the thread of the architecture instead, all that follow each other at once: it may be busy
  /// drawing before each of them.
  virtual bool onlyChangesParameters() const { return false; }

protected:
  /// Null before the experiment has started.
  ExperimentPtr getExperiment() const { return mExperiment.lock(); }
  /// Calls a function that changes the parameter. What is linked to it has followed when this returns.
  void change(const aux::ParameterPtr& parameter, const std::function<void()>& function) const;

private:
  ExperimentWeakPtr mExperiment;
};
}

extern template class lirka::aux::FactoryManager<lirka::proc::experiment::action::ActionPtr>;
