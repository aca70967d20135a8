#include "auxiliaries/FileLog.h"

#include "auxiliaries/GrowingFile.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"

#include <mutex>
#include <utility>

namespace lirka::aux
{
struct FileLog::File
{
  std::mutex mutex;
  GrowingFile file;
  bool hasFailed = false;
};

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
  if (!mFile->file.isOpen() || mFile->file.append(tag + (title.empty() ? "" : "(" + title + ") ") + message + "\n"))
    return;
  const bool isReported = std::exchange(mFile->hasFailed, true);
  const std::string failure = mFile->file.describeFailure();
  locker.unlock(); // The report comes back here.
  if (!isReported)
    Singleton<Log>::getInstance()->error("Messages are lost, since they cannot be written into " + failure,
                                         __PRETTY_FUNCTION__);
}
}
