#include "auxiliaries/EnumParameter.h"

#include "auxiliaries/lockedValue.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"

#include <QComboBox>
#include <QStandardItemModel>

namespace lirka::proc::aux::gui
{
/// Offers all values of an enumeration; disabled ones are grey.
class EnumParameter : public Parameter
{
public:
  EnumParameter() : mBox(addControl(this, new QComboBox))
  {
    connect(mBox, QOverload<int>::of(&QComboBox::activated), this, &EnumParameter::chosen);
  }

private:
  lirka::aux::EnumParameter& edit() const { return static_cast<lirka::aux::EnumParameter&>(*getParameter()); }

  void propertiesChanged() override
  {
    mBox->clear();
    for (const lirka::aux::Enum& value : edit().getEnumDeclaration()->list())
    {
      mBox->addItem(QString::fromStdString(value.prettyString()), QString::fromStdString(value.name()));
      const int row = mBox->count() - 1;
      if (!value.explanatoryString().empty())
        mBox->setItemData(row, QString::fromStdString(value.explanatoryString()), Qt::ToolTipRole);
      static_cast<QStandardItemModel*>(mBox->model())->item(row)->setEnabled(edit().isEnabled(value));
    }
    mBox->setEnabled(!getParameter()->isConstant());
    valueChanged();
  }
  void valueChanged() override
  {
    mBox->setCurrentIndex(mBox->findData(QString::fromStdString(lirka::aux::lockedValue(&edit()).name())));
  }
  void chosen()
  {
    const std::string old = lirka::aux::lockedValue(&edit()).name(),
                      name = mBox->currentData().toString().toStdString();
    if (old != name)
      undoRedo::commands::changeValue<std::string, lirka::aux::EnumParameter>(edit(), old, name, this);
  }

  QComboBox* const mBox;
};

namespace
{
[[maybe_unused]] const bool isRegistered = registerEditor<lirka::aux::EnumParameter, EnumParameter>();
}
}
