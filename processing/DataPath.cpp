#include "processing/DataPath.h"

#include "processing/DataRole.h"

namespace lirka::proc
{
DataPath::DataPath(const GroupPath& pathToElement, unsigned int role, const std::string& dataName)
  : mPathToElement(pathToElement),
    mDataRole(role),
    mDataName(dataName)
{}

void DataPath::setDataPath(const GroupPath& pathToElement, unsigned int role, const std::string& dataName)
{
  *this = DataPath(pathToElement, role, dataName);
}

void DataPath::parseFromString(const std::string& text)
{
  std::string head, element, role;
  aux::splitLast(text, ".", head, mDataName);
  aux::splitLast(head, "[", element, role);
  if (!role.empty() && role.back() == ']')
    role.pop_back();
  mDataRole = DataRole::type().get(role).id();
  mPathToElement = GroupPath(element);
}

std::string DataPath::toString() const
{
  return mPathToElement.toString() + "[" + DataRole::type().get(mDataRole).name() + "]." + mDataName;
}
}
