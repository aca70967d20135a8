#pragma once

#include "auxiliaries/Parameter.h"
#include "processing/pointers.h"
#include "processing/undoRedo/ForgottenMemory.h"
#include "processing/undoRedo/UndoCommand.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::gui
{
class Element;
}

namespace lirka::proc::undoRedo::commands
{
/// Base of edits of one parameter of an element. Taking one back also puts back what other parameters of the element
/// became by it: a field with other dimensions, say, has other sizes. So does what steps had learned, if the edit
/// replaced that.
class ParameterCommand : public UndoCommand
{
public:
  std::string getMacroIdentifier(bool initial) const override;

protected:
  ParameterCommand(const lirka::aux::Parameter& parameter, gui::Scene* scene);

  virtual void apply(lirka::aux::Parameter& parameter) = 0;
  virtual void revert(lirka::aux::Parameter& parameter) = 0;
  /// Gives the element another path.
  bool renames() const { return mParameterPath == "name"; }
  /// Whether a newer edit is one of the same parameter, and users want one step for both.
  bool isContinuedBy(const ParameterCommand& newer) const;
  /// The newer edit may have renamed the element, and changed more than this one.
  void follow(const ParameterCommand& newer);

  /// For parameters by which the element may lose slots or objects, and with them lines or links.
  std::vector<std::string> listOwner() const;
  std::vector<std::string> listRewired() const override { return listOwner(); }

private:
  /// Those of a step alone, since its parameters cut no others.
  lirka::aux::ConfigurationNode describeLines() const override;
  void redoAction() override;
  void undoAction() override;
  std::vector<std::string> listChanged() const override;
  void insist() override;
  gui::Element* findOwner() const;
  /// Null when there is none any more, as without an owner.
  lirka::aux::ParameterPtr findParameterOf(const gui::Element* owner) const;
  void noteReached(const gui::Element& owner);
  void restore(proc::Element& element, const ParameterSnapshot& snapshot) const;
  void select(gui::Element& owner) const;

  const std::string mInitialOwnerPath;
  std::string mOwnerPath;
  const std::string mParameterPath;
  ParameterSnapshot mBefore;              // without the edit
  ParameterSnapshot mAfter;               // where undoing changed it
  lirka::aux::ConfigurationNode mReached; // by the parameter itself, when it was last set
  ForgottenMemory mForgotten;
};
}
