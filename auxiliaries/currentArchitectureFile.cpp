#include "auxiliaries/currentArchitectureFile.h"

#include <QFileInfo>
#include <mutex>

namespace lirka::aux
{
namespace
{
struct FileName
{
  std::mutex mutex;
  std::string text;
};

/// Never destroyed: the settings write their paths at the very end of the process.
FileName& fileName()
{
  static FileName& name = *new FileName;
  return name;
}
}

std::string getCurrentArchitectureFileName()
{
  const std::lock_guard<std::mutex> guard(fileName().mutex);
  return fileName().text;
}

void setCurrentArchitectureFileName(const std::string& absolutePath)
{
  const std::lock_guard<std::mutex> guard(fileName().mutex);
  fileName().text = absolutePath;
}

QDir getCurrentArchitectureDirectory()
{
  const std::string name = getCurrentArchitectureFileName();
  return name.empty() ? QDir() : QDir(QFileInfo(QString::fromStdString(name)).absolutePath());
}
}
