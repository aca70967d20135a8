/*
 * Completes a file name and confirms replacing what the completed name would hit.
 */
#include "processing/gui/completedFileName.h"

#include <QFileInfo>
#include <QMessageBox>

namespace lirka::proc::gui
{
QString completedFileName(QWidget* window, const QString& chosen, const QString& suffix)
{
  // Covers a cancelled dialog too. The comparison heeds case: "a.JSON" with suffix ".json" becomes
  // "a.JSON.json".
  if (chosen.isEmpty() || chosen.endsWith(suffix))
    return chosen;
  const QString whole = chosen + suffix;
  const QString question = whole + " already exists.\nDo you want to replace it?";
  return !QFileInfo::exists(whole) || QMessageBox::question(window, "Save", question) == QMessageBox::Yes ? whole : "";
}
}
