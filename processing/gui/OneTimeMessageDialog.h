#pragma once

#include "processing/gui/Settings.h"

#include <QDialog>

class QLabel;
class QPushButton;
class QTextEdit;

namespace lirka::proc::gui
{
/// Shows news for users, one at a time.
class OneTimeMessageDialog : public QDialog
{
public:
  /// With the flag, accepting the dialog marks all of them as read.
  OneTimeMessageDialog(const Settings::OneTimeMessages& messages, bool marksAsRead, QWidget* parent);

private:
  void showMessage(size_t index);

  const Settings::OneTimeMessages mMessages;
  size_t mIndex = 0;
  QLabel* const mpTitleLabel;
  QTextEdit* const mpMessageText;
  QPushButton* const mpPreviousButton;
  QLabel* const mpPlaceLabel;
  QPushButton* const mpNextButton;
};
}
