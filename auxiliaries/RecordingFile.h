#pragma once

#include "auxiliaries/GrowingFile.h"
#include "units/Units.h"

#include <sstream>
#include <string>

namespace lirka::aux
{
class Data;

/// A file of recorded samples: one row for each, and a header line wherever their form changes.
/// A failure is reported once for each opening; later rows are still tried, so that a recording outlives a full disk.
class RecordingFile
{
public:
  RecordingFile();

  /// The mode is an id of SerializationFormat. Continues a file that exists.
  void open(const std::string& path, unsigned int mode);
  void writeHeader(const Data& data);
  void write(const unit::Time& time, const Data& data);
  void close();

private:
  std::string headerOf(const Data& data) const;
  bool append(const std::string& text);
  void report();

  GrowingFile mFile;
  unsigned int mMode = 0;
  std::string mHeader;
  std::ostringstream mRow;
  bool mHasFailed = false;
};
}
