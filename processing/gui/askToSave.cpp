/*
 * Turns three answers into one decision: Save passes on what the callback returns, so a failed
 * save stops the caller, and closing the box counts as Cancel.
 */
#include "processing/gui/askToSave.h"

#include <QMessageBox>

namespace lirka::proc::gui
{
bool askToSave(QWidget* window, const QString& question, const std::function<bool()>& save)
{
  const auto answer = QMessageBox::question(window, "Save changes?", question,
                                            QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel);
  return answer == QMessageBox::Save ? save() : answer == QMessageBox::Discard;
}
}
