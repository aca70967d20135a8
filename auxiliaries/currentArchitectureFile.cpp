#include "auxiliaries/currentArchitectureFile.h"

#include "auxiliaries/Log.h"

#include <QFileInfo>
#include <mutex>
#include <set>
#include <utility>

namespace lirka::aux
{
namespace
{
struct FileName
{
  std::mutex mutex;
  std::string text;
  std::set<std::string> warnings; // that users have read about this architecture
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
  if (absolutePath != fileName().text)
    fileName().warnings.clear();
  fileName().text = absolutePath;
}

namespace
{
/// The same architecture stays open, about which users have read the warnings.
std::string exchangeFileName(const std::string& absolutePath)
{
  const std::lock_guard<std::mutex> guard(fileName().mutex);
  return std::exchange(fileName().text, absolutePath);
}
}

WritingForOthers::WritingForOthers(const std::string& file) : mOpened(exchangeFileName(file)) {}
WritingForOthers::~WritingForOthers() { exchangeFileName(mOpened); }

QDir getCurrentArchitectureDirectory()
{
  const std::string name = getCurrentArchitectureFileName();
  return name.empty() ? QDir() : QDir(QFileInfo(QString::fromStdString(name)).absolutePath());
}

namespace
{
/// Experiments read the same names again after each trial.
void warnOnce(const std::string& message)
{
  {
    const std::lock_guard<std::mutex> guard(fileName().mutex);
    if (!fileName().warnings.insert(message).second)
      return;
  }
  Singleton<Log>::getInstance()->warning(message, "lirka::aux::findFileOfArchitecture()");
}

/// Reads no more of long videos than it takes to tell them apart.
bool differ(const QString& one, const QString& other)
{
  constexpr qint64 MOST = 1 << 24;
  QFile first(one), second(other);
  return first.size() != second.size()
         || (first.open(QIODevice::ReadOnly) && second.open(QIODevice::ReadOnly)
             && first.read(MOST) != second.read(MOST));
}

/// Looks for a file by the end of its path, the longest first, from the folder of the open architecture upwards:
/// libraries often lie in a folder beside it.
template<class Condition> QString findNamesake(const QString& path, const Condition& fits)
{
  const QString architecture = QString::fromStdString(getCurrentArchitectureFileName());
  for (QStringList rest = path.split('/', Qt::SkipEmptyParts); !rest.isEmpty(); rest.removeFirst())
  {
    QDir folder = getCurrentArchitectureDirectory();
    do
    {
      const QFileInfo file(folder, rest.join('/'));
      if (file.isReadable() && file.filePath() != architecture && fits(folder, file))
        return file.filePath();
    } while (rest.size() > 1 && folder.cdUp()); // A name alone fits others' files, too.
  }
  return "";
}

/// Copied architectures still follow the files of the original, which surprises whoever changes the copied ones.
void tellOfCopy(const QString& followed)
{
  const QString copy = findNamesake(followed, [&](const QDir& folder, const QFileInfo& file) {
    const bool isBesideIt = folder.isRoot() || followed.startsWith(folder.path() + '/') || file.dir() == folder;
    return !isBesideIt && differ(file.filePath(), followed);
  });
  if (!copy.isEmpty())
    warnOnce("The architecture follows \"" + followed.toStdString() + "\", which differs from \"" + copy.toStdString()
             + "\".");
}
}

Path findFileOfArchitecture(const Path& named)
{
  if (getCurrentArchitectureFileName().empty())
    return named;
  const QString absolute = QString::fromStdString(named.absolute().toString());
  if (QFileInfo(absolute).isReadable()) // Homes of others may be closed.
  {
    tellOfCopy(absolute);
    return named;
  }
  const std::string found = findNamesake(absolute, [](const auto&...) { return true; }).toStdString();
  if (found.empty())
    return named;
  warnOnce("The file \"" + named.toString() + "\" cannot be read. Reading \"" + found + "\".");
  return found;
}
}
