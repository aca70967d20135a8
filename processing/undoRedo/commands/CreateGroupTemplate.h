#pragma once

#include "processing/gui/classes.h"
#include "processing/undoRedo/UndoCommand.h"

#include <QPointF>
#include <memory>

namespace lirka::proc::undoRedo::commands
{
/// Adds a ready-made group to another one.
class CreateGroupTemplate : public UndoCommand
{
public:
  /// With link, the new group goes on referring to the template's file.
  CreateGroupTemplate(const std::string& templateName, const GroupPtr& group, gui::Scene* scene,
                      const QPointF& position, bool link);

private:
  void redoAction() override;
  void undoAction() override;

  const std::string mTemplate;
  const std::string mGroupPath;
  std::string mPath; // of the new group
  const QPointF mPosition;
  const bool mIsLinked;
  std::unique_ptr<UndoCommand> mRemoval; // keeps what has become of the group until it comes back
};
}
