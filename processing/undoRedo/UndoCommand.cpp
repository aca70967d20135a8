#include "processing/undoRedo/UndoCommand.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/NamedConfigurable.h"
#include "processing/gui/View.h"

#include <QApplication>
#include <QMainWindow>
#include <exception>

namespace lirka::proc::undoRedo
{
namespace
{
int runningCommands = 0;

template<class Action> void run(const Action& action)
{
  ++runningCommands;
  const lirka::aux::CallOnScopeExit end([] { --runningCommands; });
  action();
}

bool isMainWindow(const QObject* object) { return object->inherits("lirka::proc::gui::Ide"); }

gui::Scene* sceneOf(const QObject* mainWindow)
{
  const auto* const view = mainWindow->findChild<const gui::View*>();
  return view ? view->getScene() : nullptr;
}
}

UndoCommand::UndoCommand(gui::Scene* scene) : mScene(scene) {}

bool UndoCommand::isRunning() { return runningCommands > 0; }

void UndoCommand::redo()
{
  run([this] { redoAction(); });
}

void UndoCommand::undo()
{
  run([this] { undoAction(); });
}

int UndoCommand::id() const
{
  UndoStack* const stack = UndoStack::current();
  return stack ? stack->idIndex(getMacroIdentifier(false)) : -1;
}

gui::Scene* UndoCommand::scene() const
{
  if (mScene)
    return mScene;
  for (const QWidget* window : QApplication::topLevelWidgets())
    if (isMainWindow(window))
      return sceneOf(window);
  return nullptr;
}

gui::Scene* UndoCommand::sceneIfUndoable(const lirka::aux::Parameter* parameter, const QObject* editor)
{
  if (!dynamic_cast<const lirka::aux::NamedConfigurable*>(parameter->getOwner()))
    return nullptr;
  for (; editor; editor = editor->parent())
  {
    if (editor->inherits("lirka::proc::gui::ExperimentDialog"))
      return nullptr;
    if (isMainWindow(editor))
      return sceneOf(editor);
  }
  return nullptr;
}
}
