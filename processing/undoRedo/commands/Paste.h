#pragma once

#include "processing/gui/StickyNote.h"
#include "processing/undoRedo/UndoCommand.h"

#include <QPointF>
#include <boost/property_tree/ptree.hpp>
#include <memory>

namespace lirka::proc::undoRedo::commands
{
/// Puts what was copied into a group, around a place in the scene.
class Paste : public UndoCommand
{
public:
  /// Throws the parser's exception for text that is no copy.
  Paste(const std::string& text, const GroupPtr& group, const QPointF& position, gui::Scene* scene);

private:
  using Node = lirka::aux::ConfigurationNode;

  void redoAction() override;
  void undoAction() override;
  std::vector<std::string> listPlaced() const override;
  GroupPtr group() const;
  std::string pathOf(const std::string& copied) const;
  void pasteAll();
  void pasteElements();
  /// Where the copied elements and notes lay in their scene
  std::vector<QRectF> listCopied() const;
  /// Where those lie that are there already
  std::vector<QPointF> listPresent() const;
  QPointF findDistance() const;
  /// By the names of their steps
  std::map<std::string, Node> findLooks() const;
  void pasteNotes();
  void paste(const std::string& classId, Node element, Node look);
  void restoreOrder() const;
  void connect() const;
  void selectPasted() const;
  /// "element.slot" as it is called here.
  std::string renamed(const std::string& slot) const;

  Node mCopied;
  const std::string mGroupPath;
  const QPointF mPosition;
  QPointF mDistance;
  std::map<std::string, std::string> mNames; // from the copied to the pasted ones
  gui::Notes mNotes;
  std::unique_ptr<UndoCommand> mRemoval; // keeps what has become of the elements until they come back
};
}
