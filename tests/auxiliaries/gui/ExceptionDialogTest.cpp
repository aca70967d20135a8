/*
 * Feeds a dialog with standard, unknown and own exceptions and reads back the message and the
 * details from its widgets. The widgets are found by object name or type, so the tests depend on
 * the names given in the dialog. Each test starts with a new dialog.
 */
#include "auxiliaries/gui/ExceptionDialog.h"

#include "auxiliaries/Exceptions.h"

#include <QLabel>
#include <QPushButton>
#include <QTextBrowser>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
class ExceptionDialogTest : public testing::Test
{
protected:
  std::string message() const { return dialog.findChild<QLabel*>("mpExceptionInfo")->text().toStdString(); }
  std::string details() const { return dialog.findChild<QTextBrowser*>()->toPlainText().toStdString(); }

  gui::ExceptionDialog dialog;
};
}

TEST_F(ExceptionDialogTest, showsWhatIsKnownOfAnException)
{
  // The angle brackets must come back unchanged in both the check of the message and the label's
  // own text, not as escaped markup.
  dialog.displayStdException(std::out_of_range("no <b>"));
  EXPECT_EQ("no <b>", message());
  EXPECT_EQ("The type of the exception is: std::out_of_range", details());
  // The additional text stays for all exceptions displayed afterwards, set off by an empty line.
  dialog.setAdditionalString("The file is unharmed.");
  dialog.displayUnknownException();
  EXPECT_EQ("Unknown exception.\n\nThe file is unharmed.", message());
  try
  {
    LIRKA_THROW(RangeException, "5 is too much.");
  }
  catch (const ExceptionBase& exception)
  {
    dialog.displayLirkaException(exception);
    EXPECT_EQ("5 is too much.\n\nThe file is unharmed.", message());
    EXPECT_EQ(exception.exceptionInfo(), details());
  }
}

TEST_F(ExceptionDialogTest, showsDetailsOnRequest)
{
  // A child widget counts as visible only while its window is shown, so without this the later
  // check could not succeed.
  dialog.show();
  EXPECT_FALSE(dialog.findChild<QTextBrowser*>()->isVisible());
  // A click calls the connected slots at once, so the result can be checked without running an
  // event loop.
  dialog.findChild<QPushButton*>("mpDetailsButton")->click();
  EXPECT_TRUE(dialog.findChild<QTextBrowser*>()->isVisible());
  dialog.findChild<QPushButton*>("mpOkButton")->click();
  EXPECT_EQ(QDialog::Accepted, dialog.result());
}
