/*
 * Edits a text and sends it to the parameter at each change the user makes. If the parameter
 * refuses the text, edited() leaves it in the line, colours the line red and shows the reason as a
 * tool tip. Both the next input and a differing text from the parameter take this mark away
 * through accept().
 */
#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/gui/plainToolTip.h"
#include "auxiliaries/lockedValue.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"

#include <QLineEdit>
#include <QToolTip>

namespace lirka::proc::aux::gui
{
class StringParameter : public Parameter
{
public:
  StringParameter() : mLine(addControl(this, new QLineEdit))
  {
    // Unlike textChanged, this signal is not emitted by setText(), so valueChanged() needs no
    // signal blocker.
    connect(mLine, &QLineEdit::textEdited, this, &StringParameter::edited);
  }
  void setReadOnly(bool readOnly) override { mLine->setReadOnly(readOnly); }

private:
  lirka::aux::StringParameter& edit() const { return static_cast<lirka::aux::StringParameter&>(*getParameter()); }
  void propertiesChanged() override { mLine->setEnabled(!getParameter()->isConstant()); }
  void valueChanged() override
  {
    const QString text = QString::fromStdString(lirka::aux::lockedValue(&edit()));
    if (text == mLine->text()) // else the cursor would jump while the user writes
      return;
    mLine->setText(text);
    accept();
  }
  /// Takes back what told that the former text was refused. Its reason would hide the parameter below.
  void accept()
  {
    // The style sheet doubles as the flag for a refusal. The tool tip is shared by the whole
    // application, so it is hidden just when this editor has marked a refusal.
    if (styleSheet().isEmpty())
      return;
    setStyleSheet("");
    QToolTip::hideText();
  }
  void edited(const QString& text)
  {
    accept();
    try
    {
      undoRedo::commands::changeValue<std::string, lirka::aux::ParameterTemplate<std::string>>(
        edit(), lirka::aux::lockedValue(&edit()), text.toStdString(), this);
    }
    catch (const lirka::aux::ValidationFailedException& error)
    {
      setStyleSheet("QLineEdit {background-color: red; }");
      QToolTip::showText(mapToGlobal(QPoint(0, height() / 2)), lirka::aux::gui::plainToolTip(error.getMessage()));
    }
  }

  QLineEdit* const mLine;
};

namespace
{
[[maybe_unused]] const bool isRegistered = registerEditor<lirka::aux::StringParameter, StringParameter>();
}
}
