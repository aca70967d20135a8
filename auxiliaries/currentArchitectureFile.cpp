#include "auxiliaries/currentArchitectureFile.h"

#include "auxiliaries/Log.h"

#include <QFileInfo>
#include <mutex>
#include <set>
#include <utility>
#include <vector>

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

/// Looks for a file by the end of its path, the longest first, from a folder upwards: libraries often lie in a folder
/// beside the architecture.
template<class Condition> QString findNamesake(const QString& path, const QDir& start, const Condition& fits)
{
  const QString architecture = QString::fromStdString(getCurrentArchitectureFileName());
  for (QStringList rest = path.split('/', Qt::SkipEmptyParts); !rest.isEmpty(); rest.removeFirst())
  {
    QDir folder = start;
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
  const QDir start = getCurrentArchitectureDirectory();
  const bool isModel = followed.endsWith(".json"); // Pictures and tables often share a mere name.
  const QString copy = findNamesake(followed, start, [&](const QDir& folder, const QFileInfo& file) {
    const bool isOther = folder.isRoot() || followed.startsWith(folder.path() + '/');
    return !isOther && (isModel || file.dir() != folder) && differ(file.filePath(), followed);
  });
  if (!copy.isEmpty())
    warnOnce("The architecture follows \"" + followed.toStdString() + "\", which differs from \"" + copy.toStdString()
             + "\".");
}

/// Empty when nothing in or above the folder takes the place of a missing file.
std::string findMissingFile(const Path& named, const QDir& start)
{
  const QString absolute = QString::fromStdString(named.absolute().toString());
  return findNamesake(absolute, start, [](const auto&...) { return true; }).toStdString();
}

Path tellOfOther(const Path& named, const QDir& start, const std::string& found)
{
  // As its architecture says, wherever the program was started
  const bool isBesideIt =
    named.isRelative() && start.filePath(QString::fromStdString(named.toString(false))).toStdString() == found;
  if (!isBesideIt)
    warnOnce("The file \"" + named.toString() + "\" cannot be read. Reading \"" + found + "\".");
  return found;
}

/// Homes of others may be closed.
bool isReadable(const Path& file) { return QFileInfo(QString::fromStdString(file.absolute().toString())).isReadable(); }

/// Where the other architectures lie of which this thread reads parts, the innermost last.
thread_local std::vector<QDir> foldersOfOthers;
}

Path findFileOfArchitecture(const Path& named)
{
  if (getCurrentArchitectureFileName().empty())
    return named;
  if (isReadable(named))
  {
    tellOfCopy(QString::fromStdString(named.absolute().toString()));
    return named;
  }
  const std::string found = findMissingFile(named, getCurrentArchitectureDirectory());
  return found.empty() ? named : tellOfOther(named, getCurrentArchitectureDirectory(), found);
}

ReadingOther::ReadingOther(const Path& file)
{
  foldersOfOthers.push_back(QFileInfo(QString::fromStdString(file.absolute().toString())).dir());
}

ReadingOther::~ReadingOther() { foldersOfOthers.pop_back(); }

FoundFile findFileToRead(const Path& named)
{
  const bool isOfOther = !foldersOfOthers.empty() && !isReadable(named);
  const std::string found = isOfOther ? findMissingFile(named, foldersOfOthers.back()) : "";
  if (found.empty())
    return {findFileOfArchitecture(named), true};
  const bool isOpen = !getCurrentArchitectureFileName().empty();
  const bool isFoundAgain = isOpen && findMissingFile(named, getCurrentArchitectureDirectory()) == found;
  return {tellOfOther(named, foldersOfOthers.back(), found), isFoundAgain};
}
}
