#pragma once

#include "auxiliaries/ParameterTemplate.h"
#include "processing/undoRedo/commands/ParameterCommand.h"

namespace lirka::proc::undoRedo::commands
{
/// Sets a parameter of the class P to a value that its setValue() takes.
template<class T, class P> class ChangeParameterValue : public ParameterCommand
{
public:
  ChangeParameterValue(const P& parameter, const T& oldValue, const T& newValue, gui::Scene* scene)
    : ParameterCommand(parameter, scene),
      mOldValue(oldValue),
      mNewValue(newValue)
  {}

  /// All texts share one, since each letter typed into a name gives its element another path.
  int id() const override { return std::is_same_v<T, std::string> ? 0 : ParameterCommand::id(); }
  bool mergeWith(const QUndoCommand* other) override
  {
    const auto* const newer = dynamic_cast<const ChangeParameterValue*>(other);
    if (!newer || !isContinuedBy(*newer))
      return false;
    mNewValue = newer->mNewValue;
    follow(*newer);
    return true;
  }

  static void set(P& parameter, const T& value) { parameter.setValue(value, true); }

private:
  /// Slots follow numbers of them, flags and texts. Other numbers change too often for a look at all lines.
  std::vector<std::string> listRewired() const override
  {
    return std::is_integral_v<T> || std::is_same_v<T, std::string> ? listOwner() : std::vector<std::string>();
  }
  void apply(lirka::aux::Parameter& parameter) override
  {
    if (isNew())
      set(dynamic_cast<P&>(parameter), mNewValue);
    else
      restore(parameter, mNewValue);
  }
  void revert(lirka::aux::Parameter& parameter) override { restore(parameter, mOldValue); }

  /// What a text was before is not judged anew: a port, say, refuses its own former name. Only the names of elements
  /// are, since others may bear them by now.
  void restore(lirka::aux::Parameter& parameter, const T& value) const
  {
    if constexpr (std::is_same_v<P, lirka::aux::StringParameter>)
      if (!renames())
      {
        parameter.readFromNode(lirka::aux::ConfigurationNode(value));
        return parameter.emitChangedSignal();
      }
    P& target = dynamic_cast<P&>(parameter);
    set(target, fit(value, target));
  }

  template<class Value> static const Value& fit(const Value& value, const P&) { return value; }
  /// Each dimension has an entry, and there were others during the trial of an experiment in which users made the edit.
  template<class Entry> std::vector<Entry> fit(std::vector<Entry> list, const P& parameter) const
  {
    const std::vector<Entry> present = lirka::aux::lockedValue(&parameter);
    if (mOldValue.size() != mNewValue.size())
      return list;
    if (list.size() < present.size())
      list.insert(list.end(), present.begin() + list.size(), present.end());
    list.resize(present.size());
    return list;
  }

  const T mOldValue;
  T mNewValue;
};

/// The one way from a control to a parameter: as an edit that can be undone where the editor's history keeps those of
/// this parameter, and directly everywhere else.
template<class T, class P> void changeValue(P& parameter, const T& oldValue, const T& newValue, const QObject* editor)
{
  if (gui::Scene* const scene = UndoCommand::sceneIfUndoable(&parameter, editor))
    push(std::make_unique<ChangeParameterValue<T, P>>(parameter, oldValue, newValue, scene));
  else
    ChangeParameterValue<T, P>::set(parameter, newValue);
}
}
