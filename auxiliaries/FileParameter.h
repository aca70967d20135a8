#pragma once

#include "auxiliaries/PathParameter.h"

namespace lirka::aux
{
/// The path of a file. While none is chosen it holds ".", which getPath(true) tells.
///
/// Reading an architecture-relative path makes the architecture's directory the working directory, so that the
/// relative text, as getPath(true) gives it, can be opened. Once the working directory is another one, that gives the
/// absolute path.
class FileParameter : public PathParameter
{
public:
  /// For editors: whether to ask for an existing file or for one to save to.
  enum Mode
  {
    READ = 0,
    WRITE = 1
  };

  /// One that users add to a group. It takes its mode from what it is linked to.
  FileParameter();
  FileParameter(Configurable* owner, const std::string& name, Mode mode);
  FileParameter(Configurable* owner, const std::string& name, Mode mode, const std::string& defaultPath);

  Mode getMode() const { return mMode; }
  /// For editors: they offer no other path mode then. setPathMode() changes it all the same.
  bool isPathModeConstant() const { return mIsPathModeConstant; }
  void setPathModeConstant(bool isConstant);

  void copyValueFrom(ConstParameterPtr other) override;
  bool canCopyFrom(ConstParameterPtr other) const override;

private:
  void readPath(const std::string& path) override;
  void replaceMissing(Value& value) const;
  std::string pathToWrite() const override;
  QString relativeToArchitecture(const QString& absolutePath) const override;

  /// Of the two, the one that users have added takes the other's mode, whichever leads. Where they have added both, in
  /// groups inside each other, one may know already that a step writes the file.
  void agreeOnModeWith(const FileParameter& other);

  mutable std::atomic<Mode> mMode;
  bool mHasOwnMode = true;
  bool mIsPathModeConstant = false;
};
}
