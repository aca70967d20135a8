/*
 * Edits a path in up to three rows that depend on each other: the element decides which properties
 * are offered, and both decide which value can be edited. Changes run downwards from stepChanged
 * over propertyChanged to updateValue. The boxes are filled without signals, so each stage calls
 * the next one itself.
 */
#include "processing/experiment/StepPropertyParameter.h"

#include "auxiliaries/contains.h"
#include "processing/DataRole.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/experiment/gui/followInTabOrder.h"
#include "processing/experiment/gui/nameBox.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <algorithm>

namespace lirka::proc::experiment::gui
{
/// Chooses an element, one of its parameters or data slots, and the value for the parameter.
class StepPropertyParameter : public aux::gui::Parameter
{
public:
  StepPropertyParameter()
    : mLayout(new QFormLayout(this)),
      mElement(makeNameBox(this)),
      mProperty(makeNameBox(this)),
      mValue(makePlaceholder())
  {
    mLayout->setContentsMargins(0, 0, 0, 0);
    mLayout->addRow("Element", mElement);
    mLayout->addRow("Property", mProperty);
    mLayout->addRow("Value", mValue);
    connect(mElement, &QComboBox::editTextChanged, this, &StepPropertyParameter::stepChanged);
    connect(mProperty, &QComboBox::editTextChanged, this, &StepPropertyParameter::propertyChanged);
  }

private:
  experiment::StepPropertyParameter& edit() const
  {
    return static_cast<experiment::StepPropertyParameter&>(*getParameter());
  }

  void parameterChanged() override
  {
    // The look-up comes first because the lists below are taken from the element it finds.
    edit().lookUp();
    offerConnectables(*mElement, edit().getElementPath());
    offerNames(*mProperty, listProperties(), edit().getParameterPath());
    updateValue();
  }

  void stepChanged()
  {
    edit().setElementPath(mElement->currentText().toStdString());
    if (!edit().getStep()) // The user is still writing.
      return;
    // A property that the new element has as well stays chosen. With "size" chosen, an element
    // that offers "size" keeps it, and one without it leaves the box empty.
    const std::vector<std::string> properties = listProperties();
    const std::string former = edit().getParameterPath();
    const bool hasFormer = lirka::aux::contains(properties, former);
    offerNames(*mProperty, properties, hasFormer ? former : "");
    // The box was filled silently, so the parameter learns of the kept or emptied property only
    // here.
    propertyChanged();
  }

  void propertyChanged()
  {
    edit().setParameterPath(mProperty->currentText().toStdString());
    updateValue();
  }

  std::vector<std::string> listProperties() const
  {
    switch (edit().getType())
    {
    case experiment::StepPropertyParameter::OUTPUT: return edit().getListOfData(DataRole::OUTPUT);
    case experiment::StepPropertyParameter::BUFFER: return edit().getListOfData(DataRole::BUFFER);
    default: return edit().getListOfParameters();
    }
  }

  // Brings the last row in line with the type and the chosen property. Just PARAMETER_VALUE gets
  // an editor for the value; the other types leave before mValue is touched.
  void updateValue()
  {
    const auto type = edit().getType();
    // Three rows are more than 2, so the first call removes the row; after that two are left and
    // the condition fails.
    if (type == experiment::StepPropertyParameter::PARAMETER && mLayout->rowCount() > VALUE_ROW)
      mLayout->removeRow(VALUE_ROW);
    const aux::ParameterPtr copy = edit().getParameterCopy();
    // An unchanged copy keeps its editor, and with it the user's cursor. Two null pointers are
    // equal too, so the placeholder is not made anew.
    if (type != experiment::StepPropertyParameter::PARAMETER_VALUE || copy == mShown)
      return;
    mShown = copy;
    QWidget* const former = mValue;
    mValue = copy ? aux::gui::makeEditorFor(copy, false, this) : makePlaceholder();
    // The layout hands back the item that held the former widget, and the caller owns it. Deleting
    // the item leaves the widget alone.
    delete mLayout->replaceWidget(former, mValue);
    followInTabOrder(*mProperty, *mValue);
    former->hide();
    former->deleteLater();
  }

  QWidget* makePlaceholder() { return new QLabel("(select an element and parameter first)", this); }

  // Rows count from 0: element, property, value.
  static constexpr int VALUE_ROW = 2;

  QFormLayout* const mLayout;
  QComboBox* const mElement;
  QComboBox* const mProperty;
  QWidget* mValue;
  aux::ParameterPtr mShown; // whose editor is there
};

namespace
{
[[maybe_unused]] const bool isRegistered =
  aux::gui::registerEditor<experiment::StepPropertyParameter, StepPropertyParameter>();
}
}
