#include "auxiliaries/FileLog.h"

#include "auxiliaries/GrowingFile.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"

#include <mutex>
#include <utility>

namespace lirka::aux
{
constexpr size_t MOST_WAITING = 1 << 24; // bytes: some 100,000 lines

struct FileLog::File
{
  ~File() { catchUp(); }
  bool catchUp();

  std::mutex mutex;
  GrowingFile file;
  std::string waiting; // Results of a night are worth their memory until somebody makes room on the disk.
  bool hasFailed = false;
};

bool FileLog::File::catchUp()
{
  if (file.isOpen() && !waiting.empty() && !file.append(waiting))
    return false;
  waiting.clear();
  return true;
}

namespace
{
/// All of one width, so that the messages stand below each other.
const char* tagOf(LOG_LEVEL level)
{
  switch (level)
  {
  case LEVEL_SYSTEM_INFO: return "system info";
  case LEVEL_MESSAGE: return "message    ";
  case LEVEL_WARNING: return "warning    ";
  case LEVEL_ERROR: return "error      ";
  case LEVEL_DEBUG: return "debug      ";
  case LEVEL_MEMORY_DEBUG: return "memdebug   ";
  }
  return "";
}
}

FileLog::FileLog(const Path& file, bool writesLevels) : mFile(new File()), mWritesLevels(writesLevels)
{
  const std::string name = file.absolute().toString();
  if (!mFile->file.open(name))
    Singleton<Log>::getInstance()->error("Could not open the log file \"" + name + "\". Its messages will be lost.",
                                         __PRETTY_FUNCTION__);
}

FileLog::FileLog(FileLog&& other) = default;
FileLog& FileLog::operator=(FileLog&& other) = default;
FileLog::~FileLog() = default;

void FileLog::message(LOG_LEVEL level, const std::string& message, const std::string& title)
{
  if (!mFile)
    return;
  const std::string tag = mWritesLevels ? "[" + std::string(tagOf(level)) + "] " : "";
  std::unique_lock<std::mutex> locker(mFile->mutex);
  if (mFile->waiting.size() < MOST_WAITING)
    mFile->waiting += tag + (title.empty() ? "" : "(" + title + ") ") + message + "\n";
  if (mFile->catchUp())
    return;
  const bool isReported = std::exchange(mFile->hasFailed, true);
  const std::string failure = mFile->file.describeFailure();
  locker.unlock(); // The report comes back here.
  if (!isReported)
    Singleton<Log>::getInstance()->error("Messages wait for room, since they cannot be written into " + failure,
                                         __PRETTY_FUNCTION__);
}
}
