#include "auxiliaries/currentArchitectureFile.h"

#include "auxiliaries/Log.h"

#include <QFileInfo>
#include <mutex>

namespace lirka::aux
{
namespace
{
struct FileName
{
  std::mutex mutex;
  std::string text;
};

/// Never destroyed: the settings write their paths at the very end of the process.
FileName& fileName()
{
  static FileName& name = *new FileName;
  return name;
}
}

std::string getCurrentArchitectureFileName()
{
  const std::lock_guard<std::mutex> guard(fileName().mutex);
  return fileName().text;
}

void setCurrentArchitectureFileName(const std::string& absolutePath)
{
  const std::lock_guard<std::mutex> guard(fileName().mutex);
  fileName().text = absolutePath;
}

QDir getCurrentArchitectureDirectory()
{
  const std::string name = getCurrentArchitectureFileName();
  return name.empty() ? QDir() : QDir(QFileInfo(QString::fromStdString(name)).absolutePath());
}

Path findFileOfArchitecture(const Path& named)
{
  const std::string architecture = getCurrentArchitectureFileName();
  const QString absolute = QString::fromStdString(named.absolute().toString());
  if (QFileInfo(absolute).isReadable() || architecture.empty()) // Homes of others may be closed.
    return named;
  std::string found;
  const auto isThere = [&](const QString& rest) {
    QDir folder = getCurrentArchitectureDirectory();
    do
    {
      found = folder.absoluteFilePath(rest).toStdString();
      const QFileInfo file(QString::fromStdString(found));
      if (file.isFile() && file.isReadable() && found != architecture)
        return true;
      // Libraries often lie in a folder beside that of the architectures. A name alone fits others' files, too.
    } while (rest.contains('/') && folder.cdUp());
    return false;
  };
  QStringList rest = absolute.split('/', Qt::SkipEmptyParts);
  while (!rest.isEmpty() && !isThere(rest.join('/')))
    rest.removeFirst();
  if (rest.isEmpty())
    return named;
  const std::string message = "The file \"" + named.toString() + "\" cannot be read. Reading \"" + found + "\".";
  Singleton<Log>::getInstance()->warning(message, "lirka::aux::findFileOfArchitecture()");
  return found;
}
}
