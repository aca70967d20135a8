#include "auxiliaries/DirectoryParameter.h"

#include "auxiliaries/currentArchitectureFile.h"

namespace lirka::aux
{
DirectoryParameter::DirectoryParameter(Configurable* owner, const std::string& name)
  : PathParameter(owner, name, false, QDir())
{}

DirectoryParameter::DirectoryParameter(Configurable* owner, const std::string& name, const std::string& defaultPath)
  : PathParameter(owner, name, true, QDir(QString::fromStdString(defaultPath)))
{}

QDir DirectoryParameter::getCurrentArchitectureFileDirectory() const { return getCurrentArchitectureDirectory(); }
}
