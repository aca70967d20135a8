/*
 * Each sample becomes one complete row in a reused stream and goes to the file in a single append,
 * led by the header when that differs from the last one written. A header counts as written only
 * when its append has succeeded, so a failed one comes again with the next row.
 */
#include "auxiliaries/RecordingFile.h"

#include "auxiliaries/Data.h"
#include "auxiliaries/Log.h"

#include <iomanip>

namespace lirka::aux
{
// The classic locale keeps a point in decimal numbers, whatever the global locale is, so the time
// cannot clash with the comma after it.
RecordingFile::RecordingFile() { mRow.imbue(std::locale::classic()); }

void RecordingFile::open(const std::string& path, unsigned int mode)
{
  mMode = mode;
  // Forgotten, so that a continued file gets its header again before the first new row.
  mHeader.clear();
  mHasFailed = false;
  if (mFile.open(path))
    mFile.dropHalfLine();
  else
    report();
}

void RecordingFile::close() { mFile.close(); }

void RecordingFile::writeHeader(const Data& data)
{
  const std::string header = headerOf(data);
  if (append(header + "\n"))
    mHeader = header;
}

void RecordingFile::write(const unit::Time& time, const Data& data)
{
  const std::string header = headerOf(data);
  mRow.str("");
  if (header != mHeader)
    mRow << header << "\n";
  // After hours, samples of a few milliseconds' distance still need times of their own.
  mRow << std::setprecision(12) << time.value() << std::setprecision(6) << " s,";
  data.serializeData(mRow, mMode);
  mRow << "\n";
  if (append(mRow.str()))
    mHeader = header;
}

std::string RecordingFile::headerOf(const Data& data) const
{
  std::ostringstream header;
  data.serializeHeader(header, mMode);
  return header.str();
}

bool RecordingFile::append(const std::string& text)
{
  if (!mFile.isOpen())
    return false;
  const bool hasRoom = mFile.append(text);
  if (!hasRoom)
    report();
  return hasRoom;
}

void RecordingFile::report()
{
  if (!mHasFailed)
    Singleton<Log>::getInstance()->error("Cannot record into " + mFile.describeFailure(), "lirka::aux::RecordingFile");
  mHasFailed = true;
}
}
