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

bool UnreadKeys::areWanted() { return current; }

void UnreadKeys::add(const Configurable& owner, const std::string& key)
{
  if (current)
    current->mEntries.push_back({&owner, objectTypeToString(owner), key});
}
}
