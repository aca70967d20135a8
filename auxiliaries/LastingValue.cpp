/*
 * Keeps one list of the living LastingValue objects for the whole process: the constructor enters
 * an object and the destructor removes it, both under the mutex. The two lookups first read the
 * atomic flag, so they take no lock while the list is empty.
 */
#include "auxiliaries/LastingValue.h"

#include <QMutex>
#include <algorithm>
#include <vector>

namespace lirka::aux
{
namespace
{
struct Registry
{
  std::atomic<bool> isEmpty{true}; // which it mostly is, while files of many thousand parameters are written
  QMutex mutex;
  std::vector<const LastingValue*> values;
};

Registry& registry()
{
  static auto* const registry = new Registry; // Settings are still written while the process ends.
  return *registry;
}
}

LastingValue::LastingValue(const ConstParameterPtr& parameter, const ConstParameterPtr& value, bool yieldsToUsers)
  : mParameter(parameter),
    mValue(value),
    mYieldsToUsers(yieldsToUsers)
{
  const QMutexLocker locker(&registry().mutex);
  registry().values.push_back(this);
  registry().isEmpty = false;
}

LastingValue::~LastingValue()
{
  const QMutexLocker locker(&registry().mutex);
  std::vector<const LastingValue*>& values = registry().values;
  values.erase(std::find(values.begin(), values.end(), this));
  registry().isEmpty = values.empty();
}

ConstParameterPtr LastingValue::of(const ConstParameterPtr& parameter)
{
  if (registry().isEmpty)
    return parameter;
  const QMutexLocker locker(&registry().mutex);
  const std::vector<const LastingValue*>& values = registry().values;
  // Searched from the back: of two values for one parameter the later one counts, and the earlier
  // one again once that is gone.
  const auto newest =
    std::find_if(values.rbegin(), values.rend(), [&](const auto* value) { return value->mParameter == parameter; });
  return newest == values.rend() ? parameter : (*newest)->mValue;
}

bool LastingValue::isTakenBack(const ConstParameterPtr& parameter)
{
  if (registry().isEmpty)
    return false;
  const QMutexLocker locker(&registry().mutex);
  const std::vector<const LastingValue*>& values = registry().values;
  // One living value that does not yield is enough, whether or not it is the newest.
  return std::any_of(values.begin(), values.end(), [&](const LastingValue* value) {
    return value->mParameter == parameter && !value->mYieldsToUsers;
  });
}
}
