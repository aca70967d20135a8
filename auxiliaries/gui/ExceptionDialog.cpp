/*
 * Turns exceptions of several kinds into a message and technical details and shows both in a
 * dialog. The public display methods differ in where they get the two texts, and all end in
 * display().
 */
#include "auxiliaries/gui/ExceptionDialog.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/stringFunctions.h"
#include "ui_ExceptionDialog.h"

#include <QStyle>

namespace lirka::aux::gui
{
ExceptionDialog::ExceptionDialog() : mForm(std::make_unique<Ui::ExceptionDialog>())
{
  mForm->setupUi(this);
  mForm->mpDetails->hide();
  mForm->mpIcon->setPixmap(style()->standardIcon(QStyle::SP_MessageBoxCritical).pixmap(64, 64));
}

// Defined here, where Ui::ExceptionDialog is a complete type, which the unique_ptr needs to delete
// it.
ExceptionDialog::~ExceptionDialog() = default;

void ExceptionDialog::displayLirkaException(const ExceptionBase& exception)
{
  display(exception.getMessage(), exception.exceptionInfo());
}

// For a reference, typeid yields the dynamic type, so a std::runtime_error is named as such and
// not as std::exception.
void ExceptionDialog::displayStdException(const std::exception& exception)
{
  displayGenericException(exception.what(), unmangleName(typeid(exception)));
}

void ExceptionDialog::displayGenericException(const std::string& message, const std::string& typeName)
{
  display(message, "The type of the exception is: " + typeName);
}

void ExceptionDialog::displayUnknownException()
{
  display("Unknown exception.", "The type of the exception was unexpected.");
}

void ExceptionDialog::display(const std::string& message, const std::string& details)
{
  const std::string addition = mAdditionalString.empty() ? "" : "\n\n" + mAdditionalString;
  mForm->mpExceptionInfo->setText(QString::fromStdString(message + addition));
  mForm->mpDetails->setPlainText(QString::fromStdString(details));
}
}

#include "moc_ExceptionDialog.cpp"
