#pragma once

#include "auxiliaries/LogInterface.h"

#include <memory>

namespace lirka::aux
{
class Path;

/// Appends each message to a text file as one line, whichever thread it comes from.
class FileLog : public LogInterface
{
public:
  /// Lines begin with the level of their message when writesLevels is set.
  /// A file that cannot be opened or written is reported to the log once. Without it messages are lost; those for which
  /// the disk has no room follow with the next one that finds some, or at the end.
  FileLog(const Path& file, bool writesLevels);
  FileLog(FileLog&& other);
  FileLog& operator=(FileLog&& other);
  ~FileLog() override;

  void message(LOG_LEVEL level, const std::string& message, const std::string& title) override;

private:
  struct File;
  std::unique_ptr<File> mFile;
  bool mWritesLevels;
};
}
