#pragma once

#include "auxiliaries/Configurable.h"
#include "processing/gui/Connection.h"

#include <QObject>
#include <deque>

namespace lirka::proc::gui
{
/// The thick line that shows elements hidden in connections. Each of them has one input and one output; they stay
/// connected one to the next, and the line runs from what feeds the first to what the last one feeds. Elements of which
/// that is no longer true show themselves again: the scene ends such lines.
class CouplingCollection : public QObject, public Connection
{
  Q_OBJECT

public:
  using Members = std::vector<ConnectablePtr>;

  explicit CouplingCollection(Scene* scene);
  ~CouplingCollection() override;

  void append(const ConnectablePtr& member, bool updateEnds);
  void prepend(const ConnectablePtr& member, bool updateEnds);
  /// The caller deletes the other line, whose elements this one takes.
  void append(const CouplingCollection* other, bool updateEnds);
  /// Whether the elements can still be hidden here.
  bool isIntact() const;

  /// From the source to the target.
  Members getContents() const;
  std::vector<lirka::aux::ConfigurablePtr> getContentsAsConfigurables() const;
  /// Whether only another file can change the elements.
  bool isReadOnly() const;
  bool canShowContentsInWindow() const { return containsSingleGroup(); }
  const Connection& getStored() const override;
  bool isDeleteable() const override { return false; }

public Q_SLOTS:
  void unhideContents();
  void showContentsInWindow();

protected:
  void contextMenuEvent(QGraphicsSceneContextMenuEvent* event) override;

private:
  bool containsSingleGroup() const;
  GroupPtr getSingleGroup() const;
  /// That into the first element (0) or out of the last one (1).
  DataConnectionPtr getConnection(unsigned int end) const;
  DataSlotItem* findSourceSlot() const;
  DataSlotItem* findTargetSlot() const;
  void updateSourceAndTargetSlots();
  /// The line into the first element, which begins where this one does. Null while there is none.
  Connection* findFirstLine() const;
  void shareNodes(const Connection* changed);
  /// Null when the element has left the scene.
  Connectable* itemOf(const ConnectablePtr& member) const;
  void hide(const ConnectablePtr& member);

  Scene* const mpScene;
  std::deque<boost::weak_ptr<proc::Connectable>> mComponents;
  bool mIsSharing = false;
};
}
