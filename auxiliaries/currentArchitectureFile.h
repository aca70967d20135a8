#pragma once

#include "auxiliaries/Path.h"

#include <QDir>
#include <string>

namespace lirka::aux
{
/// The architecture file that is open, by its absolute path; empty when there is none.
/// Path parameters ask for it while the global settings, which hold such parameters, are created and destroyed.
/// So it lives apart from the settings, which only forward to it. Any thread may call.
std::string getCurrentArchitectureFileName();
void setCurrentArchitectureFileName(const std::string& absolutePath);

/// The directory that holds the open architecture file, or the working directory (".") when there is none.
QDir getCurrentArchitectureDirectory();

/// While one lives, configurations are written for an architecture in another place. By default that is nowhere near,
/// so that nothing leads from there to the files of the open one.
class WritingForOthers
{
public:
  explicit WritingForOthers(const std::string& file = "/elsewhere");
  ~WritingForOthers();
  WritingForOthers(const WritingForOthers&) = delete;

private:
  const std::string mOpened;
};

/// Folders of architectures are moved and shared. What cannot be read is looked for by the end of its path, from the
/// folder of the open file and those above it. Gives back the path itself when nothing takes its place.
Path findFileOfArchitecture(const Path& named);

/// While one lives, this thread reads parts of another architecture's file, such as a library of groups.
class ReadingOther
{
public:
  explicit ReadingOther(const Path& file);
  ~ReadingOther();
  ReadingOther(const ReadingOther&) = delete;
};

struct FoundFile
{
  Path path;
  bool isFoundAgain; // by the same name, when only the open architecture names it
};
/// Looks for what another architecture names near that one first, since whoever wrote it had other folders.
FoundFile findFileToRead(const Path& named);
}
