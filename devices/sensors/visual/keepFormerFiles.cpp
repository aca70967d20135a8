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
  pattern.replace(QRegularExpression("\\\\%\\d*d"), "\\d+");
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
  return file.dir().filePath(file.completeBaseName() + "_" + QString::number(number) + suffix);
}

bool rename(const QFileInfo& file)
{
  int number = 1;
  while (QFileInfo::exists(withNumber(file, number)))
    ++number;
  const QString newName = withNumber(file, number);
  if (!QFile::rename(file.filePath(), newName))
    return false;
  aux::Singleton<aux::Log>::getInstance()->message(
    ("The former \"" + file.filePath() + "\" is \"" + newName + "\" now.").toStdString(),
    "lirka::dev::sensors::visual::keepFormerFiles()");
  return true;
}
}

bool keepFormerFiles(const std::string& path)
{
  const QFileInfoList files = filesNamed(QFileInfo(QString::fromStdString(path)));
  return std::all_of(files.begin(), files.end(), rename);
}
}
