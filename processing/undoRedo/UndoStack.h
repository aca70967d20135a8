#pragma once

#include <QUndoStack>
#include <map>
#include <memory>
#include <string>

namespace lirka::proc::undoRedo
{
class UndoCommand;

/// The history of all edits, of which there is one in the process while the editor's main window lives.
class UndoStack : public QUndoStack
{
public:
  explicit UndoStack(QObject* parent);
  ~UndoStack() override;

  /// Null without a main window.
  static UndoStack* current();
  /// Equal identifiers get equal numbers, from 1 on, as long as the process runs.
  int idIndex(const std::string& identifier);

private:
  std::map<std::string, int> mIds;
};

/// Runs an edit and keeps it for undo; without a stack, or inside another edit, it only runs. What the edit throws
/// reaches the caller, and nothing is kept then.
void push(std::unique_ptr<UndoCommand> command);

/// Makes all edits until the end of the scope one step for the user, also when one of them throws.
class Macro
{
public:
  explicit Macro(const QString& text);
  Macro(const Macro&) = delete;
  Macro& operator=(const Macro&) = delete;
  ~Macro();

private:
  UndoStack* const mStack;
};
}
