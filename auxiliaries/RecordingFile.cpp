#include "auxiliaries/RecordingFile.h"

#include "auxiliaries/Data.h"
#include "auxiliaries/Log.h"

#include <iomanip>

namespace lirka::aux
{
RecordingFile::RecordingFile() { mRow.imbue(std::locale::classic()); }

void RecordingFile::open(const std::string& path, unsigned int mode)
{
  close();
  mMode = mode;
  mHeader.clear();
  mHasFailed = false;
  mFile.setFileName(QString::fromLocal8Bit(path.c_str()));
  // Each row reaches the system at once: a crash of the program loses none.
  if (!mFile.open(QIODevice::WriteOnly | QIODevice::Append | QIODevice::Unbuffered))
    report(mFile.errorString().toStdString());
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
  const qint64 oldSize = mFile.size();
  for (size_t written = 0; written < text.size();)
  {
    const qint64 count = mFile.write(text.data() + written, static_cast<qint64>(text.size() - written));
    if (count <= 0)
    {
      report(mFile.errorString().toStdString());
      // Half a row would spoil those behind it.
      mFile.resize(oldSize);
      return false;
    }
    written += static_cast<size_t>(count);
  }
  return true;
}

void RecordingFile::report(const std::string& reason)
{
  if (!mHasFailed)
    Singleton<Log>::getInstance()->error(
      "Cannot record into \"" + mFile.fileName().toStdString() + "\": " + reason + ".", "lirka::aux::RecordingFile");
  mHasFailed = true;
}
}
