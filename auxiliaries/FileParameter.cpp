#include "auxiliaries/FileParameter.h"

#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/currentArchitectureFile.h"

namespace lirka::aux
{
FileParameter::FileParameter() : FileParameter(nullptr, "", READ) {}

FileParameter::FileParameter(Configurable* owner, const std::string& name, Mode mode)
  : PathParameter(owner, name, false, getCurrentArchitectureDirectory()),
    mMode(mode)
{}

FileParameter::FileParameter(Configurable* owner, const std::string& name, Mode mode, const std::string& defaultPath)
  : PathParameter(owner, name, true, QDir(QString::fromStdString(defaultPath))),
    mMode(mode)
{}

void FileParameter::setPathModeConstant(bool isConstant)
{
  mIsPathModeConstant = isConstant;
  emitChangedSignal();
}

void FileParameter::readPath(const std::string& path)
{
  Value value{QDir(QString::fromStdString(path)), {}};
  if (getPathMode() == PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY)
  {
    QDir::setCurrent(getCurrentArchitectureDirectory().absolutePath());
    if (value.path.path() != ".") // which stands for no file
      value.start = QDir::currentPath();
  }
  mValue.exchange(value);
}

std::string FileParameter::pathToWrite() const
{
  const std::string stored = getPath(true);
  return stored == "." ? stored : getPath(false); // "No file" must not become a directory.
}

void FileParameter::copyValueFrom(ConstParameterPtr other)
{
  const auto* source = dynamic_cast<const FileParameter*>(other.get());
  if (!source)
    ParameterTemplateDetails::throwUncopyable("", *this, *other);
  mMode = source->mMode;
  copyPathFrom(*source);
}

bool FileParameter::canCopyFrom(ConstParameterPtr other) const
{
  return dynamic_cast<const FileParameter*>(other.get()) != nullptr;
}
}
