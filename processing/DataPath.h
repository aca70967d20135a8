#pragma once

#include "processing/GroupPath.h"

namespace lirka::proc
{
/// Names one data slot anywhere in an architecture: "outer.step[OUTPUT].output".
class DataPath
{
public:
  explicit DataPath(const std::string& text) { parseFromString(text); }
  DataPath(const GroupPath& pathToElement, unsigned int role, const std::string& dataName);
  virtual ~DataPath() = default;

  void setDataPath(const GroupPath& pathToElement, unsigned int role, const std::string& dataName);
  /// Refuses nothing: a text that names no role gives the undefined one.
  void parseFromString(const std::string& text);
  std::string toString() const;

  GroupPath getPathToElement() const { return mPathToElement; }
  unsigned int getDataRole() const { return mDataRole; }
  std::string getDataName() const { return mDataName; }

private:
  GroupPath mPathToElement;
  unsigned int mDataRole = 0;
  std::string mDataName;
};
}
