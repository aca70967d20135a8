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
  const QFileInfo directory(QString::fromStdString(path));
  const bool isElsewhere = directory.isAbsolute() && !directory.isReadable(); // as one that a colleague has chosen
  setValue(isElsewhere ? findFileOfArchitecture(path).toString() : path, false);
}

QDir DirectoryParameter::getCurrentArchitectureFileDirectory() const { return getCurrentArchitectureDirectory(); }
}
