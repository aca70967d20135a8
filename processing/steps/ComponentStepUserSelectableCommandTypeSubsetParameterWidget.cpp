#include "auxiliaries/lockedValue.h"
#include "devices/Component.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/steps/ComponentStepUserSelectableCommandTypeSubsetParameter.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"

#include <QComboBox>

namespace lirka::proc::details
{
using SubsetParameter = ComponentStepUserSelectableCommandTypeSubsetParameter;

/// Offers what the component calls sets of its command types.
class ComponentStepUserSelectableCommandTypeSubsetParameterWidget : public aux::gui::Parameter
{
public:
  ComponentStepUserSelectableCommandTypeSubsetParameterWidget() : mBox(aux::gui::addControl(this, new QComboBox))
  {
    connect(mBox, qOverload<int>(&QComboBox::activated), this, [this] { choose(); });
  }

private:
  SubsetParameter& edit() const { return static_cast<SubsetParameter&>(*getParameter()); }

  void parameterChanged() override
  {
    connect(&edit(), &SubsetParameter::componentChanged, this, [this] { offerSubsets(); });
    offerSubsets();
    Parameter::parameterChanged();
  }
  void offerSubsets()
  {
    mBox->clear();
    mBox->addItem("all", "");
    if (const dev::ComponentPtr component = edit().getComponent())
      for (const std::string& subset : component->listUserSelectableCommandTypeSubsets())
        mBox->addItem(QString::fromStdString(subset), QString::fromStdString(subset));
    valueChanged();
  }
  void propertiesChanged() override { mBox->setEnabled(!edit().isConstant()); }
  void valueChanged() override
  {
    const int chosen = mBox->findData(QString::fromStdString(lirka::aux::lockedValue(&edit())));
    mBox->setCurrentIndex(std::max(0, chosen));
  }
  void choose()
  {
    const std::string old = lirka::aux::lockedValue(&edit()), subset = mBox->currentData().toString().toStdString();
    if (old != subset)
      undoRedo::commands::changeValue<std::string, lirka::aux::StringParameter>(edit(), old, subset, this);
  }

  QComboBox* const mBox;
};

namespace
{
[[maybe_unused]] const bool isRegistered =
  aux::gui::registerEditor<SubsetParameter, ComponentStepUserSelectableCommandTypeSubsetParameterWidget>();
}
}
