#pragma once

#include "processing/gui/classes.h"
#include "processing/undoRedo/UndoCommand.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::undoRedo::commands
{
/// Gives a group a parameter of its own, renames one, or takes one away, which comes back with its value.
class ChangeGroupParameter : public UndoCommand
{
public:
  /// Without a former name, the parameter is a new one of a kind; without a new name, it goes.
  ChangeGroupParameter(const gui::Group& group, const std::string& formerName, const std::string& newName,
                       const std::string& kind = "");

private:
  void redoAction() override { change(mFormerName, mNewName); }
  void undoAction() override { change(mNewName, mFormerName); }
  std::vector<std::string> listRewired() const override { return {mGroupPath}; }
  void change(const std::string& from, const std::string& to);
  void add(proc::Group& group, const std::string& name) const;
  void remove(proc::Group& group, const std::string& name);

  const std::string mGroupPath;
  const std::string mFormerName, mNewName;
  std::string mKind;
  size_t mPlace;
  lirka::aux::ConfigurationNode mValue; // of a parameter that has gone
};
}
