/*
 * Ties an editable box to the parameter that names an action. Text from the box goes straight into
 * the parameter, while changes of the parameter's value or of its list of actions come back into
 * the box. The editor registers itself for its parameter type while the program loads.
 */
#include "processing/experiment/ActionParameter.h"

#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/experiment/gui/nameBox.h"

#include <QComboBox>

namespace lirka::proc::experiment::gui
{
/// Offers what the chosen step can do.
class ActionParameter : public aux::gui::Parameter
{
public:
  ActionParameter() : mBox(aux::gui::addControl(this, makeNameBox(this)))
  {
    connect(mBox, &QComboBox::editTextChanged, this,
            [this](const QString& action) { edit().setAction(action.toStdString()); });
  }

private:
  experiment::ActionParameter& edit() const { return static_cast<experiment::ActionParameter&>(*getParameter()); }
  void parameterChanged() override
  {
    updateActions();
    connect(&edit(), &experiment::ActionParameter::actionListChanged, this, &ActionParameter::updateActions);
  }
  void valueChanged() override
  {
    const QString action = QString::fromStdString(edit().getAction());
    if (action != mBox->currentText()) // else the cursor would jump while the user writes
      mBox->setEditText(action);
  }
  // The names are filled in with the box's signals blocked, so a new list does not write the
  // action back into the parameter.
  void updateActions() { offerNames(*mBox, edit().getListOfActions(), edit().getAction()); }

  QComboBox* const mBox;
};

namespace
{
[[maybe_unused]] const bool isRegistered = aux::gui::registerEditor<experiment::ActionParameter, ActionParameter>();
}
}
