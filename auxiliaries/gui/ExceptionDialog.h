#pragma once

#include <QDialog>
#include <exception>
#include <memory>
#include <string>

namespace Ui
{
class ExceptionDialog;
}

namespace lirka::aux
{
class ExceptionBase;
}

namespace lirka::aux::gui
{
/// Tells users what went wrong. Display one exception, then run the dialog.
class ExceptionDialog : public QDialog
{
  Q_OBJECT

public:
  ExceptionDialog();
  ~ExceptionDialog() override;

  void displayLirkaException(const ExceptionBase& exception);
  void displayStdException(const std::exception& exception);
  void displayGenericException(const std::string& message, const std::string& typeName);
  void displayUnknownException();
  /// Stands below the message of exceptions that are displayed from then on.
  void setAdditionalString(const std::string& text) { mAdditionalString = text; }

private:
  void display(const std::string& message, const std::string& details);

  const std::unique_ptr<Ui::ExceptionDialog> mForm;
  std::string mAdditionalString;
};
}
