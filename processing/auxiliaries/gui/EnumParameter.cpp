/*
 * Edits an enumeration parameter with a combo box. The declaration fills the list, and each item
 * carries the value's name as its data, by which the current value is found and a choice is read.
 * Choices become undoable commands.
 */
#include "auxiliaries/EnumParameter.h"

#include "auxiliaries/lockedValue.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"

#include <QComboBox>
#include <QStandardItemModel>

namespace lirka::proc::aux::gui
{
namespace
{
/// Asks what can be chosen each time that it opens.
class Choices : public QComboBox
{
public:
  // The callback runs when the list opens and not here, so it may use the editor's mBox, which is
  // still being initialised at this point.
  explicit Choices(const std::function<void()>& update) : mUpdate(update) {}
  void showPopup() override
  {
    mUpdate();
    QComboBox::showPopup();
  }

private:
  const std::function<void()> mUpdate;
};
}

/// Offers all values of an enumeration; disabled ones are grey.
class EnumParameter : public Parameter
{
public:
  EnumParameter() : mBox(addControl(this, new Choices([this] { greyOutDisabled(); })))
  {
    // activated() comes from users alone, so filling the box or setting its index creates no
    // command.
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
      if (!value.explanatoryString().empty())
        mBox->setItemData(mBox->count() - 1, QString::fromStdString(value.explanatoryString()), Qt::ToolTipRole);
    }
    greyOutDisabled();
    mBox->setEnabled(!getParameter()->isConstant());
    // Clearing and filling have moved the current index, so the parameter's value must be selected
    // again.
    valueChanged();
  }
  /// Other parameters of the element may decide about them, and tell nobody.
  void greyOutDisabled()
  {
    int row = 0;
    // Rows and values match by position, since propertiesChanged() adds one item per value in the
    // same order. The cast relies on the model that QComboBox has by default.
    for (const lirka::aux::Enum& value : edit().getEnumDeclaration()->list())
      static_cast<QStandardItemModel*>(mBox->model())->item(row++)->setEnabled(edit().isEnabled(value));
  }
  void valueChanged() override
  {
    // An unknown name gives -1, which leaves the box without a selection.
    mBox->setCurrentIndex(mBox->findData(QString::fromStdString(lirka::aux::lockedValue(&edit()).name())));
  }
  void chosen()
  {
    const std::string old = lirka::aux::lockedValue(&edit()).name(),
                      name = mBox->currentData().toString().toStdString();
    // Users can pick the current item again, which also emits activated(). That should leave no
    // step to undo.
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
