/*
 * Edits a boolean parameter with a check box. Clicks become undoable commands, and changes of the
 * parameter come back into the box.
 */
#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/lockedValue.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"

#include <QCheckBox>

namespace lirka::proc::aux::gui
{
class BoolParameter : public Parameter
{
public:
  BoolParameter() : mBox(addControl(this, new QCheckBox))
  {
    // Qt emits clicked() for users but not for setChecked(), so valueChanged() causes no second
    // command. A click always flips the box, hence the old value is !isChecked.
    connect(mBox, &QCheckBox::clicked, this, [this](bool isChecked) {
      undoRedo::commands::changeValue<bool, lirka::aux::ParameterTemplate<bool>>(edit(), !isChecked, isChecked, this);
    });
  }

private:
  lirka::aux::BoolParameter& edit() const { return static_cast<lirka::aux::BoolParameter&>(*getParameter()); }
  void propertiesChanged() override { mBox->setEnabled(!getParameter()->isConstant()); }
  void valueChanged() override { mBox->setChecked(lirka::aux::lockedValue(&edit())); }

  QCheckBox* const mBox;
};

namespace
{
[[maybe_unused]] const bool isRegistered = registerEditor<lirka::aux::BoolParameter, BoolParameter>();
}
}
