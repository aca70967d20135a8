#pragma once

#include "processing/gui/classes.h"
#include "processing/undoRedo/UndoCommand.h"

#include <QPointF>
#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::undoRedo::commands
{
/// Adds an element to a group, or deletes some.
class CreateDeleteElement : public UndoCommand
{
public:
  /// Deletes the items' elements, none of which lies in another.
  CreateDeleteElement(const std::vector<const gui::Element*>& items, gui::Scene* scene);
  /// Creates an element; the position is that in its group.
  CreateDeleteElement(const std::string& classId, const GroupPtr& group, gui::Scene* scene, const QPointF& position);

private:
  struct Entry
  {
    std::string classId;
    std::string groupPath;
    QPointF position;
    std::string path = ""; // empty until the element has been created
    // What was deleted last, with all that it had learned
    lirka::aux::ConfigurationNode element = {}, data = {}, item = {}, plots = {};
    std::vector<std::string> runningThreads = {}; // by their paths
  };

  void redoAction() override { mCreates ? create() : remove(); }
  void undoAction() override { mCreates ? remove() : create(); }
  std::vector<std::string> listRewired() const override;
  std::vector<std::string> listChanged() const override { return listRewired(); }
  std::vector<std::string> listPlaced() const override { return mCreates ? listRewired() : std::vector<std::string>(); }
  void afterRewiring() override;
  void create();
  void create(Entry& entry);
  void remove();
  void keep(Entry& entry, const gui::Element& item) const;
  static void cutConnections(const std::vector<ElementPtr>& elements);
  void describe(const char* verb);

  const bool mCreates;
  std::vector<Entry> mEntries;
};
}
