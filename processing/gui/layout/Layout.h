#pragma once

namespace lirka::proc::gui
{
class Group;
}

namespace lirka::proc::gui::layout
{
/// Finds places for the elements of a group. The group must be set.
class Layout
{
public:
  virtual ~Layout() = default;
  virtual void setGroup(Group* group) { mpGroup = group; }
  virtual void arrange() = 0;

protected:
  Group* mpGroup = nullptr;
};
}
