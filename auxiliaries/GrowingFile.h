#pragma once

#include <QFile>
#include <string>

namespace lirka::aux
{
/// A text file to which whole pieces are appended. Each reaches the system at once, so that a crash of the program
/// loses none. A piece for which there is no room leaves nothing behind, and later ones are tried again.
class GrowingFile
{
public:
  /// Continues a file that exists.
  bool open(const std::string& path);
  bool isOpen() const { return mFile.isOpen(); }
  bool append(const std::string& text);
  /// Cuts off what follows the last whole line: a program that was killed may have written half of one.
  void dropHalfLine();
  void close() { mFile.close(); }
  /// For people: the file, and why open() or append() has failed.
  std::string describeFailure() const;

private:
  QFile mFile;
  QString mReason;
};
}
