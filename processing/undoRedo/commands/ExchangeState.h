#pragma once

#include "processing/gui/Settings.h"
#include "processing/undoRedo/UndoCommand.h"

namespace lirka::proc::undoRedo::commands
{
/// The full paths of the elements that a state puts somewhere, and for which groups may need more room
template<class State> std::vector<std::string> listPlacedBy(const State&) { return {}; }

/// For what looks the same whatever else users have edited, such as notes, comments and the places of elements: puts
/// one state of it in place of another. Users may have done so already.
///
/// A state names what it belongs to, can be compared, and has a function exchange(gui::Scene&, former, present).
template<class State> class ExchangeState : public UndoCommand
{
public:
  enum Steps
  {
    SINGLE,
    JOINED, // with the next of this kind: users want no step for each letter
    FIRST   // joined with the next, but not with the former one
  };

  ExchangeState(const QString& text, const State& former, const State& present, gui::Scene* scene, Steps steps = SINGLE)
    : UndoCommand(scene),
      mFormer(former),
      mPresent(present),
      mSteps(steps)
  {
    setText(text);
  }

  bool mergeWith(const QUndoCommand* other) override
  {
    const auto* const newer = dynamic_cast<const ExchangeState*>(other);
    if (!newer || mSteps == SINGLE || newer->mSteps == FIRST || newer->text() != text() || !(newer->mFormer == mPresent)
        || !lirka::aux::Singleton<gui::Settings>::getInstance()->getUndoRedoAutoMacro())
      return false;
    mPresent = newer->mPresent;
    setObsolete(mPresent == mFormer);
    return true;
  }

private:
  void redoAction() override { exchange(*scene(), mFormer, mPresent); }
  void undoAction() override { exchange(*scene(), mPresent, mFormer); }
  std::vector<std::string> listPlaced() const override { return listPlacedBy(mPresent); }

  const State mFormer;
  State mPresent;
  const Steps mSteps;
};

/// Runs it as an edit that can be undone, unless both states are the same.
template<class State>
void changeState(const QString& text, const State& former, const State& present, gui::Scene* scene,
                 typename ExchangeState<State>::Steps steps = ExchangeState<State>::SINGLE)
{
  if (!(former == present))
    push(std::make_unique<ExchangeState<State>>(text, former, present, scene, steps));
}
}
