/*
 * Tells whether a file has changed on disk by an MD5 digest over its bytes and those of the
 * ".data" file beside it. The constructor takes the digest, and mayReplace() compares it with a
 * fresh one.
 */
#include "processing/gui/KnownContent.h"

#include <QCryptographicHash>
#include <QFile>
#include <QMessageBox>

namespace lirka::proc::gui
{
KnownContent::KnownContent(const QString& fileName)
{
  QFile file(fileName), data(fileName + ".data");
  QCryptographicHash digest(QCryptographicHash::Md5);
  // Leaves the digest empty, which mayReplace() takes as nothing to lose.
  if (!file.open(QIODevice::ReadOnly) || !digest.addData(&file))
    return;
  // Optional: without it, the digest covers the main file alone.
  if (data.open(QIODevice::ReadOnly))
    digest.addData(&data);
  mDigest = digest.result();
}

bool KnownContent::mayReplace(QWidget* window, const QString& fileName) const
{
  // A default-constructed object has an empty digest, so a readable file then leads to the
  // question.
  const QByteArray present = KnownContent(fileName).mDigest;
  return present.isEmpty() || present == mDigest
         || QMessageBox::question(window, "Replace changed file?",
                                  "Another program has changed the file since you opened or saved it here:\n" + fileName
                                    + "\nReplace it? \"Save as...\" keeps both.")
              == QMessageBox::Yes;
}
}
