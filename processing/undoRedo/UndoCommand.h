#pragma once

#include "processing/undoRedo/Receivers.h"
#include "processing/undoRedo/UndoStack.h"
#include "processing/undoRedo/Wiring.h"

#include <QPointer>
#include <QRectF>
#include <QUndoCommand>
#include <boost/property_tree/ptree.hpp>
#include <functional>

namespace lirka::aux
{
class Parameter;
}

namespace lirka::proc::gui
{
class Scene;
}

namespace lirka::proc::undoRedo
{
/// Base of all edits. Other edits replace elements and items, so a command keeps their full paths and names, never
/// pointers, and finds them anew each time it runs.
class UndoCommand : public QUndoCommand
{
public:
  explicit UndoCommand(gui::Scene* scene);

  void redo() final;
  void undo() final;
  int id() const override;
  /// Successive commands with the same one may merge. Initially, it is made of the paths from before the change.
  virtual std::string getMacroIdentifier(bool) const { return ""; }

  /// Whether an edit is under way: what it changes is no edit of its own.
  static bool isRunning();
  /// The scene in whose history a change belongs that a widget makes to a parameter; null when it belongs in none.
  static gui::Scene* sceneIfUndoable(const lirka::aux::Parameter* parameter, const QObject* editor);

protected:
  /// That of the main window when its own has been closed. Null without one.
  gui::Scene* scene() const;
  /// Until it has run for the first time
  bool isNew() const { return mIsNew; }
  /// For those that know others by their name only. Call it when elements have come back, or have come together.
  void letElementsFindOthers() const;
  /// The drag nodes of all lines
  virtual lirka::aux::ConfigurationNode describeLines() const;
  /// For a newer edit that merges with this one, to be taken back at once.
  void takeOver(const UndoCommand& newer);

private:
  using Action = void (UndoCommand::*)();
  struct Connections
  {
    bool hasDefaultThread = true;
    Wiring wiring;
    Receivers receivers;                 // that have adapted to the edit
    lirka::aux::ConfigurationNode lines; // The drag nodes of those that the edit has taken away
    std::vector<std::string> idle{};     // elements that nothing drives while there is no default thread
  };

  virtual void redoAction() = 0;
  virtual void undoAction() = 0;
  /// Runs the edit and puts back what others were before another one.
  virtual void runWhole(const std::function<void()>& edit) { edit(); }
  /// Called when others are as they were, by which links may have changed what the edit itself had set.
  virtual void insist() {}
  /// Called last, once everything is connected as it should be.
  virtual void afterRewiring() {}
  /// The full paths of the elements whose wiring the edit changes, as far as they exist at the moment.
  virtual std::vector<std::string> listRewired() const { return {}; }
  /// Whether new lines stand for former ones, and are deactivated like these, rather than drawn by users.
  virtual bool leadsLinesElsewhere() const { return true; }
  /// The full paths of the elements that the edit has put somewhere or made larger.
  virtual std::vector<std::string> listPlaced() const { return {}; }
  /// The full paths of the elements whose own parameters the edit changes or takes away.
  virtual std::vector<std::string> listChanged() const { return {}; }
  bool isDue(bool isToBeDone);
  void runOrDrop(const std::function<void()>& action);
  void widenGroups();
  void changeBorder(const std::string& groupPath, const QRectF& from, const QRectF& to) const;
  /// Runs an action, keeps how the wiring was before, and puts back what another action changed.
  void runRewiring(Action action, Connections& before, const Connections& after);
  Receivers runAmongReceivers(const GroupPtr& root, const std::vector<std::string>& rewired, Action action,
                              const Connections& after);

  struct Border
  {
    std::string groupPath;
    QRectF former, present;
  };

  Connections mUndone, mDone;
  std::vector<Border> mBorders; // that the edit has widened
  bool mIsNew = true;
  bool mIsDone = false;
  const QPointer<gui::Scene> mScene;
};
}
