#pragma once

#include "auxiliaries/Parameter.h"
#include "processing/replacedMemory.h"
#include "processing/undoRedo/AbsentLines.h"
#include "processing/undoRedo/ParameterSnapshot.h"
#include "processing/undoRedo/Receivers.h"
#include "processing/undoRedo/Wiring.h"

#include <functional>
#include <vector>

namespace lirka::proc::experiment
{
/// What else changes in an architecture when an experiment sets parameters for a trial, such as with the number of a
/// step's dimensions. For the thread of the architecture.
class SideEffects
{
public:
  /// Runs a change of the parameter.
  void noteThoseOf(const std::function<void()>& change, const aux::ParameterPtr& parameter, const GroupPtr& root);
  /// Call it when the parameters themselves have their own values again.
  void takeBack(const GroupPtr& root);

private:
  /// Of an element that has the parameter, or one linked to it
  struct Adaptation
  {
    ElementPtr element;
    undoRedo::ParameterSnapshot before, after;
  };

  void keep(std::vector<std::unique_ptr<aux::LastingValue>> values);
  void takeBackAdaptations();
  void takeBackMemory();

  std::vector<Adaptation> mAdaptations;
  undoRedo::Receivers mReceivers;           // the steps behind these
  std::vector<undoRedo::Wiring> mCutWiring; // of slots that have gone
  undoRedo::AbsentLines mCutLines;
  Memory mForgotten;
  std::vector<std::unique_ptr<aux::LastingValue>> mLastingValues; // of all parameters that have adapted
};
}
