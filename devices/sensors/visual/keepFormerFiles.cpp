/*
 * Frees a file name, or the pattern of a series, by renaming the files that bear it. filesNamed()
 * finds them, and rename() gives each the lowest number that is free. The first file that cannot
 * be renamed ends the work with false, though those before it keep their new names.
 */
#include "devices/sensors/visual/keepFormerFiles.h"

#include "auxiliaries/Log.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

namespace lirka::dev::sensors::visual
{
namespace
{
QFileInfoList filesNamed(const QFileInfo& name)
{
  QString pattern = QRegularExpression::escape(name.fileName());
  // "picture%03d.png" then matches "picture007.png" as well as the literal name. It does not match
  // "picture007_1.png", so files that were already renamed stay as they are.
  pattern.replace(QRegularExpression("(\\\\%\\d*d)"), "(\\1|\\d+)"); // Only series of pictures are numbered.
  const QRegularExpression isFormer(QRegularExpression::anchoredPattern(pattern));
  QFileInfoList files;
  for (const QFileInfo& file : name.dir().entryInfoList(QDir::Files | QDir::Hidden))
    if (isFormer.match(file.fileName()).hasMatch())
      files.push_back(file);
  return files;
}

QString withNumber(const QFileInfo& file, int number)
{
  const QString suffix = file.suffix().isEmpty() ? "" : "." + file.suffix();
  // Only the last suffix is set apart: "a.b.avi" with number 2 becomes "a.b_2.avi".
  return file.dir().filePath(file.completeBaseName() + "_" + QString::number(number) + suffix);
}

/// Returns the new name; nothing when the file keeps its own.
QString rename(const QFileInfo& file)
{
  int number = 1;
  while (QFileInfo::exists(withNumber(file, number)))
    ++number;
  const QString newName = withNumber(file, number);
  return QFile::rename(file.filePath(), newName) ? newName : QString();
}
}

bool keepFormerFiles(const std::string& path)
{
  const QFileInfoList files = filesNamed(QFileInfo(QString::fromStdString(path)));
  QString newName;
  for (const QFileInfo& file : files)
    if ((newName = rename(file)).isEmpty())
      return false;
  if (files.empty())
    return true;
  // One message for all: a series may have thousands of pictures.
  const QString others =
    files.size() > 1 ? " " + QString::number(files.size() - 1) + " others have such names, too." : "";
  // After the loop, newName belongs to the last file, which is why the message names that one.
  aux::Singleton<aux::Log>::getInstance()->message(
    ("The former \"" + files.back().filePath() + "\" is \"" + newName + "\" now." + others).toStdString(),
    "lirka::dev::sensors::visual::keepFormerFiles()");
  return true;
}
}
