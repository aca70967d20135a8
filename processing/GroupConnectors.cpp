// A group's connectors: each a slot of the group, a source or sink inside, and an entry in "connectors", by one name.
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/exceptions.h"
#include "processing/expectSlot.h"
#include "processing/sinks/GroupSink.h"
#include "processing/sources/GroupSource.h"

namespace lirka::proc
{
// Gives a reference to the table's value, so iterators and texts taken from it last only as long
// as their entry. Whoever adds or erases connectors while walking through it needs a copy first.
const std::map<std::string, bool>& Group::getConnectorMap() const { return mConnectors->getValue(); }

bool Group::hasConnector(const std::string& name) const { return getConnectorMap().count(name) > 0; }

void Group::addConnector(const std::string& name, bool isInput)
{
  validateNameStringFormat(name);
  const auto refuse = [&](const std::string& reason) {
    LIRKA_THROW(aux::DuplicateNameException,
                "Cannot add a connector with the name \"" + name + "\" to group \"" + getFullPath() + "\"" + reason);
  };
  if (hasConnector(name))
    refuse(" because there is already a connector with this name.");
  // A connector puts an element of its own name into the group, so the name must be free among the
  // elements, too.
  if (nameExists(name))
    refuse("because there is an element with the same name inside the group.");
  addConnectorInternal(name, isInput);
}

// Makes whatever the entry still lacks. If the slot is there already, only the table and the
// candidates for getFreeConnector() are brought up to date, so processConnectors() can go through
// entries that partly have their slots.
void Group::addConnectorInternal(const std::string& name, bool isInput)
{
  mConnectors->set(name, isInput, false);
  mPerhapsFreeConnectors.insert(name);
  if (isInput && !hasInputSlot(name))
  {
    const auto source = boost::make_shared<sources::GroupSource>();
    // Data goes inwards here: the source's output stands behind the group's input slot. For an
    // output the roles are swapped, and the group's shared output slot stands behind the sink's
    // input.
    declareInput(name, false)->setSlotBehind(source->getOutputSlot("output"));
    add(source, name);
  }
  else if (!isInput && !hasOutputSlot(name))
  {
    const auto sink = boost::make_shared<sinks::GroupSink>();
    sink->getInputSlot("input")->setSlotBehind(declareSharedOutput(name, sink->getEmptyData()));
    add(sink, name);
  }
}

void Group::processConnectors()
{
  Errors errors;
  // Walks through a copy, because both the setting and the erasing of entries change the table.
  for (const auto& [name, isInput] : std::map<std::string, bool>(getConnectorMap()))
    try
    {
      addConnectorInternal(name, isInput);
    }
    catch (const aux::ExceptionBase& error)
    {
      errors.push_back(error.getMessage());
      mConnectors->erase(name); // Without its slot it would make every search for a free connector fail.
    }
  // Thrown after the last entry, so one bad connector does not keep the others from being made.
  if (!errors.empty())
    LIRKA_RAISE(ArchitectureLoadingException(errors));
}

std::string Group::getNewConnectorName(bool isInput) const
{
  const std::string base = isInput ? "input" : "output";
  std::string name = base;
  // Counting starts at 2: with "input" and "input 2" taken, the result is "input 3". Connectors
  // need no check of their own, as the source or sink of each is an element of that name.
  for (unsigned int i = 2; contains(name); ++i)
    name = base + " " + std::to_string(i);
  return name;
}

bool Group::isConnectorUsed(const std::string& name, bool isInput)
{
  const DataSlotPtr outside = getSlot(isInput ? DataRole::INPUT : DataRole::OUTPUT, name);
  return !outside->getDataConnections().empty() || !outside->getOtherSide()->getDataConnections().empty();
}

std::string Group::getFreeConnector(unsigned int role)
{
  for (auto name = mPerhapsFreeConnectors.begin(); name != mPerhapsFreeConnectors.end();)
  {
    // Candidates are mere hints. A name without an entry, as a rename leaves behind, is struck off
    // here, and so is one that is in use or kept for later.
    const auto connector = getConnectorMap().find(*name);
    const bool isFree = connector != getConnectorMap().end() && !isConnectorUsed(*name, connector->second);
    // A free connector of the other kind stays a candidate for a later call. Asked for an output
    // with "input" and "output" both free, the loop passes over "input" and returns "output".
    const bool isForOthers = isFree && connector->second != (role == DataRole::INPUT);
    if (isFree && !isForOthers && !isConnectorKeptForLater(*this, *name))
      return *name;
    name = isForOthers ? std::next(name) : mPerhapsFreeConnectors.erase(name);
  }
  return "";
}

ExternalDataPtr Group::getOrAddConnector(unsigned int role)
{
  const bool isInput = role == DataRole::INPUT;
  std::string name = getFreeConnector(role);
  if (name.empty())
  {
    name = getUniqueIdentifier(isInput ? "external input" : "external output");
    addConnector(name, isInput);
  }
  // Either way the slot returned is one that a connection can end at: for an output that is the
  // inner side, the sink's input.
  return isInput ? getInputSlot(name) : boost::static_pointer_cast<ExternalData>(getOutputSlot(name)->getOtherSide());
}

void Group::pruneUnusedConnectors()
{
  std::map<std::string, bool> unused;
  // Collected first, as removeConnector() erases from the table that this loop walks through.
  for (const auto& connector : getConnectorMap())
    if (!isConnectorUsed(connector.first, connector.second) && !isConnectorKeptForLater(*this, connector.first))
      unused.insert(connector);
  for (const auto& [name, isInput] : unused)
    removeConnector(name, isInput);
}

void Group::removeConnector(const std::string& name, bool isInput)
{
  const auto it = getConnectorMap().find(name);
  if (it == getConnectorMap().end())
    LIRKA_THROW(aux::NotFoundException, "Could not find the requested connector " + name + ".");
  const bool input = isInput;
  LIRKA_ASSERT(it->second == input);
  const std::string removedName = name; // may be the table's own text
  const ElementPtr inner = getElement(removedName);
  remove(inner, false); // cuts the connections inside
  if (input)
    removeInputSlot(removedName); // cuts those outside
  else
    removeOutputSlot(removedName);
  mConnectors->erase(removedName);
}

void Group::removeAllConnectors()
{
  // Starts from the beginning each time, as a removal ends the iterator. The loop comes to an end
  // because removeConnector() either erases the entry or throws.
  while (!getConnectorMap().empty())
    removeConnector(getConnectorMap().begin()->first, getConnectorMap().begin()->second);
}

// Changes nothing in the group and fills the error when it refuses. The unchanged name is accepted
// before the search for duplicates, which would find the connector itself.
bool Group::canRenameConnector(const std::string& oldName, const std::string& newName, bool isInput,
                               std::string& error) const
{
  const auto connector = getConnectorMap().find(oldName);
  if (connector == getConnectorMap().end() || connector->second != isInput)
    error = "There is no connector of name " + oldName + " in group " + getName() + ".";
  else if (newName == oldName)
    return true;
  else if (hasConnector(newName))
    error = "There is already a connector of name " + newName + " in group " + getName() + ", cannot rename.";
  else
    return isNameFree(newName, error);
  return false;
}

bool Group::isNameFree(const std::string& name, std::string& error) const
{
  try
  {
    validateNameStringFormat(name);
  }
  catch (const aux::ValidationFailedException& refusal)
  {
    error = refusal.getMessage();
    return false;
  }
  if (!nameExists(name))
    return true;
  error = "There is already an element of name " + name + " in group " + getName() + ", cannot rename.";
  return false;
}

void Group::renameConnector(const std::string& oldName, const std::string& newName, bool isInput)
{
  const auto connector = getConnectorMap().find(oldName);
  if (connector == getConnectorMap().end() || connector->second != isInput)
    LIRKA_THROW(aux::NotFoundException, "There is no connector of name " + oldName + " in group " + getName());
  if (newName == oldName)
    return;
  // Both checks come before the first change, so a refused name leaves the connector as it was.
  validateNameStringFormat(newName);
  if (nameExists(newName))
    LIRKA_THROW(aux::DuplicateNameException,
                "There is already an element of name " + newName + " in group " + getName() + ".");
  const std::string formerName = oldName; // may be the table's own text
  const auto inner = getElementAs<Step>(formerName);
  const Recordings recordings = takeOwnRecordings(*this, getFullPath());
  mConnectors->erase(formerName);
  mConnectors->set(newName, isInput, false);
  mPerhapsFreeConnectors.insert(newName);
  if (isInput)
    renameInput(formerName, newName);
  else
    renameOutput(formerName, newName);
  resumeRecordings(recordings);
  inner->setName(newName);
}
}
