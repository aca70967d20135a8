/*
 * Reads directory paths and replaces an absolute one that cannot be read here by what the search
 * for files of the architecture finds.
 */
#include "auxiliaries/DirectoryParameter.h"

#include "auxiliaries/currentArchitectureFile.h"

#include <QFileInfo>

namespace lirka::aux
{
DirectoryParameter::DirectoryParameter(Configurable* owner, const std::string& name)
  : PathParameter(owner, name, false, QDir())
{}

DirectoryParameter::DirectoryParameter(Configurable* owner, const std::string& name, const std::string& defaultPath)
  : PathParameter(owner, name, true, QDir(QString::fromStdString(defaultPath)))
{}

void DirectoryParameter::readPath(const std::string& path)
{
  const QString text = QString::fromStdString(path);
  const bool isElsewhere = QDir::isAbsolutePath(text) && !QFileInfo(text).isReadable(); // as a colleague's
  setValue(isElsewhere ? findFileOfArchitecture(path).toString() : path);
  // Comes after setValue(), so that the text as it was read remains stored, together with the
  // architecture's directory at that time, although the value in use is another path.
  if (isElsewhere)
    mValue.change([&](Value& value) {
      value.stored = text;
      value.folder = getCurrentArchitectureDirectory().absolutePath();
    });
}

QDir DirectoryParameter::getCurrentArchitectureFileDirectory() const { return getCurrentArchitectureDirectory(); }
}
