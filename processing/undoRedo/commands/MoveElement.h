#pragma once

#include "processing/gui/classes.h"
#include "processing/undoRedo/UndoCommand.h"

#include <QPointF>
#include <set>
#include <vector>

namespace lirka::proc::undoRedo::commands
{
/// Moves items to other places, and their elements, which may come from several groups, perhaps to another group.
class MoveElement : public UndoCommand
{
public:
  /// The items, where they were before users dragged them to where they are now, and the group that they were dropped
  /// on, which may be null.
  MoveElement(const std::vector<std::pair<gui::GraphicsBase*, QPointF>>& items, const GroupPtr& target,
              gui::Scene* scene);

private:
  struct Moved
  {
    std::string path;
    std::string name;           // which another one in the new group may have, too
    std::string source, target; // the paths of the groups
    QPointF before;
    QPointF after;
    std::set<std::string> linesWithDraggedNodes;
    bool wasSelected = false; // when it last went to another group, which draws it anew
  };

  void redoAction() override;
  void undoAction() override;
  void afterRewiring() override;
  std::vector<std::string> listRewired() const override;
  std::vector<std::string> listPlaced() const override;
  lirka::aux::ConfigurationNode describeLines() const override;
  static void place(const Moved& moved, gui::Element& item, const QPointF& position);
  void putAll(QPointF Moved::*place) const;
  bool changesGroups() const;
  void moveTo(std::string Moved::*group);
  void moveTo(const std::string& groupPath, const std::vector<Moved*>& chosen) const;

  std::vector<Moved> mMoved;
};
}
