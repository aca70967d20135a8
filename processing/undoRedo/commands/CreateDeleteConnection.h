#pragma once

#include "processing/gui/classes.h"
#include "processing/undoRedo/UndoCommand.h"

namespace lirka::proc::undoRedo::commands
{
/// Connects two slots, or a trigger with what it triggers, or takes such connections away.
class CreateDeleteConnection : public UndoCommand
{
public:
  CreateDeleteConnection(const gui::Connection* line, bool create, bool withConnector);
  CreateDeleteConnection(gui::GraphicsBase* source, gui::GraphicsBase* target, bool create, bool withConnector);
  /// Deletes lines, of which there is at least one, all at once: each edit looks at the whole architecture.
  explicit CreateDeleteConnection(const std::vector<const gui::Connection*>& lines);

private:
  /// How to find an item again.
  struct End
  {
    explicit End(const gui::GraphicsBase* item);
    gui::GraphicsBase* findIn(const gui::Scene& scene) const;

    std::string path;          // of the element; for the inner side of a connector, that of its group
    std::string slotName = ""; // empty for an element as a whole
    std::string connector = "";
    unsigned int role = 0;
  };

  struct Ends
  {
    End source, target;
  };

  void redoAction() override;
  void undoAction() override;
  std::vector<std::string> listRewired() const override;
  bool leadsLinesElsewhere() const override { return false; }
  /// Lines between groups give them connectors.
  std::vector<std::string> listPlaced() const override { return mCreates ? listRewired() : std::vector<std::string>(); }
  void apply(bool create);
  void connect(gui::GraphicsBase* source, gui::GraphicsBase* target);
  static void disconnect(gui::GraphicsBase* source, gui::GraphicsBase* target);

  std::vector<Ends> mLines;
  const bool mCreates;
  const bool mWithConnector;
  std::string mConnectorPath;            // of the group between the slots
  std::unique_ptr<UndoCommand> mRemoval; // keeps what has become of that group until it comes back
};
}
