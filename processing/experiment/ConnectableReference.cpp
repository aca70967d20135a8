/*
 * Finds an element by its path in the supervisor's experiment and then follows it through a weak
 * pointer. The stored path serves as a fallback when the element is gone or the architecture is
 * another one.
 */
#include "processing/experiment/ConnectableReference.h"

#include "auxiliaries/stringFunctions.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/Supervisor.h"

#include <cctype>

namespace lirka::proc::experiment
{
namespace
{
ConnectablePtr find(const std::string& path)
{
  const Experiment* experiment = supervisor()->getExperiment();
  const GroupPtr group = experiment ? experiment->getGroup() : GroupPtr();
  const GroupPath names(path);
  // The order matters: the group is null without an experiment, and a path without names is not
  // looked up.
  const bool exists = group && names.getElementCount() > 0 && group->nameExists(names);
  return exists ? group->getElementAs<Connectable>(names) : ConnectablePtr();
}
}

bool ConnectableReference::setPath(const std::string& path)
{
  // Kept even if nothing is found, so that a later lookUp() can try again.
  mPath = path;
  mConnectable = find(path);
  return bool(get());
}

bool ConnectableReference::lookUp()
{
  const ConnectablePtr followed = get();
  const std::string path = getPath();
  // Say "A" was renamed to "B". If "B" still leads to the same element, it goes on being followed;
  // otherwise the stored path is looked up anew.
  if (!followed || find(path) != followed)
    return setPath(mPath);
  // find() has just succeeded, so there is an experiment. In a foreign architecture the stored
  // path stays "A", which the experiment's own one may still use.
  if (supervisor()->getExperiment()->isInOwnArchitecture())
    mPath = path;
  return true;
}

void ConnectableReference::set(const ConnectablePtr& connectable)
{
  // Must come first, since getPath() asks the new element. For null, it returns the stored path,
  // which thus stays.
  mConnectable = connectable;
  mPath = getPath();
}

std::string ConnectableReference::getPath() const
{
  const ConnectablePtr connectable = get();
  return connectable ? connectable->getFullPath() : mPath;
}

bool ConnectableReference::checkValidity(const std::string& kind, std::string& error) const
{
  if (get())
    return true;
  // The kind must not be empty, as its first letter is read: "connectable" gives "Connectable was
  // not found."
  error = mPath.empty() ? "No " + kind + " path selected."
                        : static_cast<char>(std::toupper(kind.front())) + kind.substr(1) + " was not found.";
  return false;
}
}
