#include "auxiliaries/FileParameter.h"

#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/currentArchitectureFile.h"

#include <QFileInfo>

namespace lirka::aux
{
FileParameter::FileParameter() : FileParameter(nullptr, "", READ) { mHasOwnMode = false; }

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
  const bool isRelative = getPathMode() == PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY;
  Value value{QDir(QString::fromStdString(path)), {}};
  const bool isChosen = value.path.path() != "."; // which stands for no file
  if (isRelative)
    QDir::setCurrent(getCurrentArchitectureDirectory().absolutePath());
  if (isRelative && isChosen)
    value.start = QDir::currentPath();
  if (mMode == READ && isChosen)
    replaceMissing(value);
  mValue.exchange(value);
}

void FileParameter::replaceMissing(Value& value) const
{
  const QString text = value.path.path();
  const FoundFile found = findFileToRead(QFileInfo(text).absoluteFilePath().toStdString());
  const QString file = QString::fromStdString(found.path.toString());
  if (QFileInfo(text).isReadable() || !QFileInfo(file).isReadable())
    return;
  value.path.setPath(file);
  if (getPathMode() == PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY || !found.isFoundAgain)
    return;
  value.stored = text;
  value.folder = getCurrentArchitectureDirectory().absolutePath();
}

std::string FileParameter::pathToWrite() const
{
  return getPath(true) == "." ? "." : PathParameter::pathToWrite(); // "No file" must not become a directory.
}

/// Where the architecture was opened through a link, ".." leads elsewhere from the link than from the real directory.
/// The latter is the working directory when the path is read.
QString FileParameter::relativeToArchitecture(const QString& absolutePath) const
{
  const QDir named = getCurrentArchitectureDirectory();
  const QDir real(named.exists() ? named.canonicalPath() : named.path());
  const QString fromNamed = named.relativeFilePath(absolutePath);
  const QString fromReal = real.relativeFilePath(absolutePath);
  const auto folderOf = [](const QString& file) { return QFileInfo(file).dir().canonicalPath(); };
  const bool leadsThere = folderOf(real.filePath(fromNamed)) == folderOf(absolutePath);
  return leadsThere && fromNamed.size() < fromReal.size() ? fromNamed : fromReal;
}

void FileParameter::copyValueFrom(ConstParameterPtr other)
{
  const auto* source = dynamic_cast<const FileParameter*>(other.get());
  if (!source)
    ParameterTemplateDetails::throwUncopyable("", *this, *other);
  agreeOnModeWith(*source);
  copyPathFrom(*source);
}

void FileParameter::agreeOnModeWith(const FileParameter& other)
{
  if (!mHasOwnMode && (other.mHasOwnMode || other.getMode() == WRITE))
    mMode = other.getMode();
  else if (!other.mHasOwnMode)
    other.mMode = getMode();
}

bool FileParameter::canCopyFrom(ConstParameterPtr other) const
{
  return dynamic_cast<const FileParameter*>(other.get()) != nullptr;
}
}
