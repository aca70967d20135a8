#include "auxiliaries/ObjectParameter.h"

#include "auxiliaries/ObjectListParameter.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/undoRedo/commands/ChangeObjectListParameterValue.h"
#include "processing/undoRedo/commands/ChangeObjectParameterValue.h"

#include <QComboBox>
#include <QPushButton>

namespace lirka::proc::aux::gui
{
/// Chooses the class of the object that a parameter holds. The pane shows the object's own parameters.
class ObjectParameter : public Parameter
{
public:
  ObjectParameter() : mBox(addControl(this, new QComboBox))
  {
    connect(mBox, QOverload<int>::of(&QComboBox::activated), this, [this] {
      if (const std::string type = mBox->currentData().toString().toStdString(); type != edit().getTypeId())
        undoRedo::commands::changeType(edit(), type, this);
    });
  }

private:
  lirka::aux::ObjectParameter& edit() const { return static_cast<lirka::aux::ObjectParameter&>(*getParameter()); }
  void parameterChanged() override
  {
    offerTypes(*mBox, edit());
    valueChanged();
  }
  void valueChanged() override { mBox->setCurrentIndex(mBox->findData(QString::fromStdString(edit().getTypeId()))); }

  QComboBox* const mBox;
};

/// Adds objects to a list. The pane shows the objects, each with a button that removes it.
class ObjectListParameter : public Parameter
{
public:
  ObjectListParameter() : mBox(addControl(this, new QComboBox)), mAdd(addControl(this, new QPushButton("+")))
  {
    mAdd->setMaximumWidth(30);
    connect(mAdd, &QPushButton::clicked, this,
            [this] { undoRedo::commands::addObject(edit(), mBox->currentData().toString().toStdString(), this); });
  }

private:
  lirka::aux::ObjectListParameter& edit() const
  {
    return static_cast<lirka::aux::ObjectListParameter&>(*getParameter());
  }
  void parameterChanged() override
  {
    offerTypes(*mBox, edit());
    if (const size_t count = edit().size(); count > 0) // Who adds one after the other wants more of the same class.
    {
      const std::string last = edit().getTypeOfObject(edit().getConfigurableChild(count - 1));
      mBox->setCurrentIndex(std::max(0, mBox->findData(QString::fromStdString(last))));
    }
    mAdd->setEnabled(mBox->count() > 0);
  }

  QComboBox* const mBox;
  QPushButton* const mAdd;
};

namespace
{
[[maybe_unused]] const bool areRegistered =
  registerEditorOfDerived<lirka::aux::ObjectListParameter, ObjectListParameter>()
  && registerEditorOfDerived<lirka::aux::ObjectParameter, ObjectParameter>();
}
}
