/*
 * Declares an editor that keeps its rows in one list widget and reaches the actions through the
 * parameter it was given, so the widget's only field of its own is that list.
 */
#pragma once

#include "auxiliaries/ObjectListParameterTemplate.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/experiment/action/Action.h"

class QListWidget;

namespace lirka::proc::experiment::gui
{
/// Edits the actions of a sequence, which can be dragged into another order.
class ActionListParameter : public aux::gui::Parameter
{
  Q_OBJECT

public:
  explicit ActionListParameter(QWidget* parent = nullptr);

private:
  using ActionList = aux::ObjectListParameterTemplate<action::Action>;
  class ActionListWidget;

  // The cast is unchecked, so a parameter that holds a list of actions must be set before the
  // first call.
  ActionList& edit() const { return static_cast<ActionList&>(*getParameter()); }
  void parameterChanged() override { updateList(); }
  void updateList();
  void updateLater();
  void updateHeights();
  QWidget* makeRow(size_t index);
  void addAction();
  void remove(size_t index);
  void changeType(size_t index, const std::string& type);
  void move(size_t from, size_t to);

  QListWidget* const mList;
};
}
