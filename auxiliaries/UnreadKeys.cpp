/*
 * Keeps a stack of collectors for each thread, linked through mPrevious: the constructor puts the
 * new one on top, the destructor brings back the one before, and add() writes to the top one only.
 * Collectors must therefore end in reverse order, on the thread that made them.
 */
#include "auxiliaries/UnreadKeys.h"

#include "auxiliaries/Configurable.h"
#include "auxiliaries/stringFunctions.h"

namespace lirka::aux
{
namespace
{
thread_local UnreadKeys* current = nullptr;
}

UnreadKeys::UnreadKeys() : mPrevious(current) { current = this; }

UnreadKeys::~UnreadKeys() { current = mPrevious; }

std::vector<std::string> UnreadKeys::describe(const Configurable& reader, const std::string& name,
                                              const std::set<std::string>& keysOfOthers) const
{
  std::vector<std::string> texts;
  for (const auto& [owner, type, key] : mEntries)
    if (owner != &reader)
      texts.push_back("The " + type + " of \"" + name + "\" does not know \"" + key + "\". It is ignored.");
    else if (!keysOfOthers.count(key))
      texts.push_back("\"" + name + "\" does not know \"" + key + "\". It is ignored.");
  return texts;
}

bool UnreadKeys::areWanted() { return current; }

void UnreadKeys::add(const Configurable& owner, const std::string& key)
{
  // Without a collector the key is dropped.
  if (current)
    current->mEntries.push_back({&owner, objectTypeToString(owner), key});
}
}
