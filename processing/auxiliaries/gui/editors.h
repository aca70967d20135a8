#pragma once

#include "processing/gui/classes.h"

#include <QHBoxLayout>
#include <QWidget>

class QAbstractSpinBox;
class QComboBox;

namespace lirka::aux
{
class ObjectHoldingParameter;
}

namespace lirka::proc::aux::gui
{
/// Gives an editor its control. The wheel scrolls the pane unless the control has been chosen before.
template<class Control> Control* addControl(QWidget* editor, Control* control);

/// Short names of the classes that a parameter can hold, with their identifiers.
void offerTypes(QComboBox& box, const lirka::aux::ObjectHoldingParameter& parameter);

/// Lets the wheel pass over a control that has no focus, so that scrolling a pane changes nothing in it.
void ignoreWheelWithoutFocus(QWidget* control);

template<class Control> Control* addControl(QWidget* editor, Control* control)
{
  if (!editor->layout())
    (new QHBoxLayout(editor))->setContentsMargins(0, 0, 0, 0);
  editor->layout()->addWidget(control);
  ignoreWheelWithoutFocus(control);
  return control;
}
}
