#pragma once

#include <set>
#include <string>
#include <vector>

namespace lirka::aux
{
class Configurable;

/// Collects, while it exists, what objects find in the configurations that this thread reads, and do not know: mostly
/// misspelt names. Of several the last one gets it.
class UnreadKeys
{
public:
  UnreadKeys();
  ~UnreadKeys();
  UnreadKeys(const UnreadKeys&) = delete;

  struct Entry
  {
    const Configurable* owner;
    std::string ownerType;
    std::string key;
  };
  const std::vector<Entry>& get() const { return mEntries; }
  /// For people: a sentence for each entry, but for keys of the reader that are there for somebody else.
  std::vector<std::string> describe(const Configurable& reader, const std::string& name,
                                    const std::set<std::string>& keysOfOthers) const;

  static bool areWanted();
  static void add(const Configurable& owner, const std::string& key);

private:
  UnreadKeys* const mPrevious;
  std::vector<Entry> mEntries;
};
}
