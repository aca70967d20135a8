#include "auxiliaries/FileLog.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"

#include <fstream>
#include <mutex>

namespace lirka::aux
{
struct FileLog::File
{
  std::mutex mutex;
  std::ofstream stream;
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
  mFile->stream.open(name, std::ios::app);
  if (!mFile->stream)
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
  const std::lock_guard<std::mutex> locker(mFile->mutex);
  mFile->stream << tag << (title.empty() ? "" : "(" + title + ") ") << message << std::endl;
}
}
