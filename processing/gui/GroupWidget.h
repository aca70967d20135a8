#pragma once

#include "processing/gui/classes.h"

#include <QWidget>

namespace lirka::proc::gui
{
/// Shows what a group holds in a scene of its own. What users arrange there they find again in the scene of the
/// architecture, which alone is saved, and the other way round.
class GroupWidget : public QWidget
{
  Q_OBJECT

public:
  /// Shows an empty group.
  explicit GroupWidget(QWidget* parent);
  /// Shows the group of another item.
  GroupWidget(Group* group, QWidget* parent);
  ~GroupWidget() override;

  const boost::shared_ptr<Group>& getGroup() const { return mGroup; }
  /// Keeps the size that the group has in the architecture, until its item there goes.
  void followBorder();

protected:
  void showEvent(QShowEvent* event) override;
  void hideEvent(QHideEvent* event) override;

private:
  void passOn(Scene* architecture);
  void followDisplay(const Scene& architecture);
  /// Lets the items of one scene lie as those of the other do.
  void follow(const Scene* leading, const Scene* following);

  View* const mView;
  const boost::shared_ptr<Group> mGroup;
  bool mIsFollowing = false;
};
}
