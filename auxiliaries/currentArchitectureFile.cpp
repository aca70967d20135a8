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

namespace
{
QByteArray contentOf(const QString& name)
{
  QFile file(name);
  return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

/// Copied architectures still follow the files of the original, which surprises whoever changes the copied ones.
void tellOfCopy(const QString& followed, const std::string& architecture)
{
  QDir folder = getCurrentArchitectureDirectory();
  do
    for (QStringList rest = followed.split('/', Qt::SkipEmptyParts); rest.size() > 1; rest.removeFirst())
      if (const QString copy = folder.absoluteFilePath(rest.join('/'));
          QFileInfo(copy).isFile() && copy.toStdString() != architecture && contentOf(copy) != contentOf(followed))
        return Singleton<Log>::getInstance()->warning("The architecture follows \"" + followed.toStdString()
                                                        + "\", which differs from \"" + copy.toStdString() + "\".",
                                                      "lirka::aux::findFileOfArchitecture()");
  while (folder.cdUp() && !followed.startsWith(folder.path() + '/'));
}
}

Path findFileOfArchitecture(const Path& named)
{
  const std::string architecture = getCurrentArchitectureFileName();
  const QString absolute = QString::fromStdString(named.absolute().toString());
  if (architecture.empty())
    return named;
  if (QFileInfo(absolute).isReadable()) // Homes of others may be closed.
  {
    tellOfCopy(absolute, architecture);
    return named;
  }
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
