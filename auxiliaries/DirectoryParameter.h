#pragma once

#include "auxiliaries/PathParameter.h"

namespace lirka::aux
{
/// The path of a directory. An architecture-relative path is joined to the architecture's directory as it is read.
class DirectoryParameter : public PathParameter
{
public:
  DirectoryParameter(Configurable* owner, const std::string& name);
  DirectoryParameter(Configurable* owner, const std::string& name, const std::string& defaultPath);

  QDir getCurrentArchitectureFileDirectory() const;

private:
  void readPath(const std::string& path) override;
};
}
