#include "processing/undoRedo/UndoStack.h"

#include "processing/undoRedo/UndoCommand.h"

#include <QPointer>

namespace lirka::proc::undoRedo
{
namespace
{
QPointer<UndoStack> theStack;

UndoStack* stackUnlessEditing() { return UndoCommand::isRunning() ? nullptr : UndoStack::current(); }
}

UndoStack::UndoStack(QObject* parent) : QUndoStack(parent)
{
  setUndoLimit(3000);
  theStack = this;
}

UndoStack::~UndoStack() = default;

UndoStack* UndoStack::current() { return theStack; }

int UndoStack::idIndex(const std::string& identifier)
{
  return mIds.emplace(identifier, static_cast<int>(mIds.size()) + 1).first->second;
}

void push(std::unique_ptr<UndoCommand> command)
{
  UndoStack* const stack = stackUnlessEditing();
  if (!stack)
    return command->redo();
  stack->push(command.get()); // which runs it first
  command.release();
}

Macro::Macro(const QString& text) : mStack(stackUnlessEditing())
{
  if (mStack)
    mStack->beginMacro(text);
}

/// The toolkit would keep it when none of its edits has changed anything.
Macro::~Macro()
{
  if (!mStack)
    return;
  const int former = mStack->index();
  mStack->endMacro();
  const QUndoCommand* const macro = mStack->command(former);
  if (mStack->index() == former || macro->childCount() > 0) // The first is so within another one.
    return;
  const_cast<QUndoCommand*>(macro)->setObsolete(true);
  mStack->undo(); // which drops it
}
}
