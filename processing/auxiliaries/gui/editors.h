#pragma once

#include "processing/gui/classes.h"

#include <QHBoxLayout>
#include <QWidget>
#include <boost/smart_ptr/intrusive_ptr.hpp>

class QAbstractSpinBox;
class QComboBox;
class QPushButton;

namespace lirka::aux
{
class ObjectHoldingParameter;
class ObjectListParameter;
}

namespace lirka::proc::aux::gui
{
/// Gives an editor its control, which ignores accidental input.
template<class Control> Control* addControl(QWidget* editor, Control* control);
/// Takes one away again, to which the user may just be moving on from a number that says how many there are.
void removeControl(const QWidget* editor, QWidget* control);

/// Short names of the classes that a parameter can hold, with their identifiers.
void offerTypes(QComboBox& box, const lirka::aux::ObjectHoldingParameter& parameter);

/// Takes an object out of a list.
QPushButton* makeRemoveButton(const boost::intrusive_ptr<lirka::aux::ObjectListParameter>& list, size_t index);

/// Lets nothing change a control but what users mean for it, as Return would in a number that they have not touched.
/// Ctrl+Z takes back edits of the architecture there, too, and Space pauses it.
/// A number counts once it is written to its end: at Return, or when users go on elsewhere, save, start or close.
void ignoreAccidentalInput(QWidget* control);

template<class Control> Control* addControl(QWidget* editor, Control* control)
{
  if (!editor->layout())
    (new QHBoxLayout(editor))->setContentsMargins(0, 0, 0, 0);
  editor->layout()->addWidget(control);
  ignoreAccidentalInput(control);
  return control;
}
}
