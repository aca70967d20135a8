#include "auxiliaries/GrowingFile.h"

namespace lirka::aux
{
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
      mReason = mFile.errorString();
      mFile.resize(oldSize); // Half a line would spoil those behind it.
      return false;
    }
    written += static_cast<size_t>(count);
  }
  return true;
}

std::string GrowingFile::describeFailure() const
{
  return "\"" + mFile.fileName().toStdString() + "\": " + mReason.toStdString() + ".";
}
}
