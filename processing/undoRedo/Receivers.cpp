/*
 * Finds out which steps adapt while an edit runs, and keeps what their parameters were before. The
 * constructor notes the paths of the given elements, takes snapshots of the steps sure to change,
 * then runs the edit while listening to the adapting signal. Of steps still in the architecture
 * only the differences remain; those that have left it keep their whole snapshot. Restoring finds
 * each element again, by pointer if it is still below the root and otherwise by its former path.
 */
#include "processing/undoRedo/Receivers.h"

#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/Step.h"
#include "processing/keepParameterLinks.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>

namespace lirka::proc::undoRedo
{
namespace
{
ElementPtr findElement(const GroupPtr& root, const std::string& path)
{
  return root && root->nameExists(GroupPath(path)) ? root->getElement(GroupPath(path)) : nullptr;
}

using Paths = std::map<const Element*, std::string>;

/// The element, or a group around it, may have moved since the paths were noted. Empty for what has left the
/// architecture, perhaps with a group around it: its name alone may be that of another element.
std::string formerPathOf(const Element& element, const Paths& formerPaths, const Group* root)
{
  if (const auto former = formerPaths.find(&element); former != formerPaths.end())
    return former->second;
  const ConstGroupPtr group = element.getGroup();
  // The recursion ends here: a direct child of the root has its bare name as path, while one
  // without a group yields an empty path.
  if (!group || group.get() == root)
    return group ? element.getName() : "";
  // An inner element needs no note of its own: with its group noted as "a.b", element "c" gives
  // "a.b.c", even if the group is now called otherwise.
  const std::string groupPath = formerPathOf(*group, formerPaths, root);
  return groupPath.empty() ? "" : groupPath + "." + element.getName();
}

/// Each step as it was before it adapted. Those of a running architecture may do so on their triggers' threads.
class Adaptations
{
public:
  struct Entry
  {
    StepPtr step;
    std::string path;
    ParameterSnapshot before;
  };

  Adaptations(const Group* root, Paths formerPaths) : mRoot(root), mFormerPaths(std::move(formerPaths)) {}

  void note(const Connectable& receiver)
  try
  {
    const auto step =
      boost::const_pointer_cast<Step>(boost::dynamic_pointer_cast<const Step>(receiver.weak_from_this().lock()));
    // Only the first snapshot of a step counts, since a later one would already contain what the
    // edit has done. This early check also spares taking it in vain.
    if (!step || isNoted(*step))
      return;
    const std::string path = formerPathOf(*step, mFormerPaths, mRoot);
    if (path.empty())
      return;
    // The snapshot is taken before the mutex is locked, so other threads need not wait for it.
    Entry entry{step, path, ParameterSnapshot(*step)};
    const std::lock_guard<std::mutex> guard(mMutex);
    // Two threads may both have passed the check above with the same step. The insertion decides
    // which one adds its entry.
    if (mSteps.insert(step.get()).second)
      mEntries.push_back(std::move(entry));
  }
  catch (const lirka::aux::ExceptionBase&) // Another thread has taken a parameter away meanwhile.
  {}
  std::vector<Entry> take()
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    // The set of steps stays filled, so a late signal from a step already noted adds nothing.
    return std::exchange(mEntries, {});
  }

private:
  bool isNoted(const Step& step)
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    return mSteps.count(&step) > 0;
  }

  const Group* const mRoot; // only to be compared
  const Paths mFormerPaths;
  std::mutex mMutex;
  std::set<const Step*> mSteps;
  std::vector<Entry> mEntries;
};

bool isPartOf(const GroupPtr& root, const Element& element)
{
  // The search begins at the surrounding group, so the root is no part of itself. With a null root
  // the climb ends at null and the answer is false.
  ConstGroupPtr group = element.getGroup();
  while (group && group != root)
    group = group->getGroup();
  return bool(group);
}

void noteAll(const Element& element, Adaptations& adaptations)
{
  // A group is not noted itself, only what lies in it at any depth.
  if (const auto* const group = dynamic_cast<const Group*>(&element))
    for (const auto& [name, inner] : group->getElements())
      noteAll(*inner, adaptations);
  else if (const auto* const connectable = dynamic_cast<const Connectable*>(&element))
    adaptations.note(*connectable);
}
}

Receivers::Receivers(const GroupPtr& root, const std::vector<std::string>& elementPaths,
                     const std::vector<std::string>& changingPaths, const std::function<void()>& edit)
{
  // Must be filled before the edit, which may rename or move these elements. The pointers serve as
  // keys to recognise them afterwards.
  Paths formerPaths;
  for (const std::string& path : elementPaths)
    if (const ElementPtr element = findElement(root, path))
      formerPaths.emplace(element.get(), path);
  // Late threads may still use it.
  const auto adaptations = boost::make_shared<Adaptations>(root.get(), std::move(formerPaths));
  for (const std::string& path : changingPaths)
    if (const ElementPtr element = findElement(root, path))
      noteAll(*element, *adaptations);
  {
    // The connection ends with this block, even when the edit throws, so what adapts later is not
    // attributed to this edit.
    const boost::signals2::scoped_connection connection =
      Connectable::connectToAdaptingSignal([adaptations](const Connectable& receiver) { adaptations->note(receiver); });
    edit();
  }
  for (Adaptations::Entry& entry : adaptations->take())
  {
    if (isPartOf(root, *entry.step)) // else another one takes its place when it comes back
      entry.before.forgetUnchanged(*entry.step);
    if (!entry.before.isEmpty())
      mEntries.push_back({entry.path, entry.step, entry.before});
  }
}

void Receivers::complete(const Receivers& later)
{
  for (const Entry& entry : later.mEntries)
  {
    // Entries are matched by former path. If this one holds 1 for a parameter and the later one
    // holds 2 for it and 5 for another, the result is 1 and 5.
    const auto isSame = [&](const Entry& present) { return present.path == entry.path; };
    const auto present = std::find_if(mEntries.begin(), mEntries.end(), isSame);
    if (present == mEntries.end())
      mEntries.push_back(entry);
    else
      present->before.complete(entry.before);
  }
}

void Receivers::forget(const std::vector<std::string>& paths)
{
  const auto isForgotten = [&](const Entry& entry) {
    return std::find(paths.begin(), paths.end(), entry.path) != paths.end();
  };
  mEntries.erase(std::remove_if(mEntries.begin(), mEntries.end(), isForgotten), mEntries.end());
}

std::vector<std::string> Receivers::listPaths() const
{
  std::vector<std::string> paths;
  for (const Entry& entry : mEntries)
    paths.push_back(entry.path);
  return paths;
}

ElementPtr Receivers::Entry::find(const GroupPtr& root) const
{
  // The weak pointer may still lead to an element that has been taken out but is kept alive
  // elsewhere. Then whatever now stands at the former path is used, or null if nothing does.
  const ElementPtr known = element.lock();
  return known && isPartOf(root, *known) ? known : findElement(root, path);
}

void Receivers::restore(const GroupPtr& root) const
{
  // All entries are restored within a single call of keepParameterLinks, and without entries that
  // call is spared. Elements that cannot be found are skipped.
  if (!mEntries.empty())
    keepParameterLinks(root, [&] {
      for (const Entry& entry : mEntries)
        if (const ElementPtr element = entry.find(root))
          entry.before.restore(*element);
    });
}

std::vector<std::unique_ptr<lirka::aux::LastingValue>> Receivers::keepInFiles(const GroupPtr& root) const
{
  std::vector<std::unique_ptr<lirka::aux::LastingValue>> all;
  for (const Entry& entry : mEntries)
    if (const ElementPtr element = entry.find(root))
      for (auto& value : entry.before.keepInFiles(*element))
        all.push_back(std::move(value));
  return all;
}
}
