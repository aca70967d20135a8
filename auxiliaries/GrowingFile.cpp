/*
 * Appends text to a file without buffering, undoes an append that fails half-way, and can cut an
 * unfinished last line left by an earlier run.
 */
#include "auxiliaries/GrowingFile.h"

#include <algorithm>

namespace lirka::aux
{
namespace
{
/// Where the last line end is followed by nothing but half a line. Rows may be long, files even longer.
qint64 endOfWholeLines(QFile& file)
{
  constexpr qint64 BLOCK = 1 << 16;
  // Searches backwards in blocks. With 70000 bytes and the last line end at 5000, the first block
  // begins at 4464 and finds it at 536, which gives 5001. Without any line end the result is 0,
  // and dropHalfLine() empties the file.
  for (qint64 end = file.size(); end > 0; end -= std::min(end, BLOCK))
  {
    const qint64 begin = std::max<qint64>(0, end - BLOCK);
    file.seek(begin);
    if (const int lineEnd = file.read(end - begin).lastIndexOf('\n'); lineEnd >= 0)
      return begin + lineEnd + 1;
  }
  return 0;
}
}

bool GrowingFile::open(const std::string& path)
{
  close();
  mFile.setFileName(QFile::decodeName(path.c_str()));
  const bool isOpen = mFile.open(QIODevice::WriteOnly | QIODevice::Append | QIODevice::Unbuffered);
  mReason = mFile.errorString();
  return isOpen;
}

bool GrowingFile::append(const std::string& text)
{
  const qint64 oldSize = mFile.size();
  for (size_t written = 0; written < text.size();)
  {
    const qint64 count = mFile.write(text.data() + written, static_cast<qint64>(text.size() - written));
    if (count <= 0)
    {
      // Taken before resize(), which may replace the error.
      mReason = mFile.errorString();
      mFile.resize(oldSize); // Half a line would spoil those behind it.
      return false;
    }
    written += static_cast<size_t>(count);
  }
  return true;
}

void GrowingFile::dropHalfLine()
{
  // A second handle is needed because mFile is open for writing only.
  QFile written(mFile.fileName());
  if (!written.open(QIODevice::ReadOnly))
    return;
  const qint64 end = endOfWholeLines(written);
  if (end < written.size())
    mFile.resize(end);
}

std::string GrowingFile::describeFailure() const
{
  return "\"" + mFile.fileName().toStdString() + "\": " + mReason.toStdString() + ".";
}
}
