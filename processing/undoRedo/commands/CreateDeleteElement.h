#pragma once

#include "processing/gui/classes.h"
#include "processing/undoRedo/UndoCommand.h"

#include <QPointF>
#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::undoRedo::commands
{
/// Adds an element to a group, or deletes one.
class CreateDeleteElement : public UndoCommand
{
public:
  /// Deletes the item's element.
  CreateDeleteElement(const gui::Element* item, gui::Scene* scene);
  /// Creates an element; the position is that in its group.
  CreateDeleteElement(const std::string& classId, const GroupPtr& group, gui::Scene* scene, const QPointF& position);

private:
  void redoAction() override;
  void undoAction() override;
  void create();
  void remove();

  const bool mCreates;
  const std::string mClassId;
  std::string mGroupPath;
  std::string mPath; // empty until the element has been created
  QPointF mPosition;
  lirka::aux::ConfigurationNode mElement; // what was deleted last
  lirka::aux::ConfigurationNode mItem;
};
}
