/*
 * Turns one group into the tree of a "DFTArchitecture": steps that process become components, and
 * steps that merely weigh, multiply or sum become connections between them. Writer::write() first
 * settles which Gauss inputs to hide, since later passes ask isHidden(), then fills mComponents
 * and mConnections with one pass per kind of step. Chains of convolutions, sums, projections and
 * gains are followed from their head and merged into single entries. Settings that do not fit are
 * gathered on the way, so the warnings come last. Two further checks judge whether a step's
 * neighbours allow this form.
 */
#include "processing/GroupXMLWriter.h"

#include "auxiliaries/Log.h"
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/ElementDeclaration.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"

namespace lirka::proc
{
using aux::ConfigurationNode;

namespace
{
const std::string CONVOLUTION = "lirka.processing.steps.Convolution";
const std::string COORDINATE_TRANSFORM = "lirka.processing.steps.NeuralCoordinateTransform";
const std::string GAUSS_INPUT = "lirka.processing.sources.GaussInput";
const std::string HEBBIAN_CONNECTION = "lirka.dynamics.HebbianConnection";
const std::string MULTIPLICATION = "lirka.processing.ComponentMultiply";
const std::string NEURAL_FIELD = "lirka.dynamics.NeuralField";
const std::string SUM = "lirka.processing.steps.Sum";
const std::string SYNAPTIC_CONNECTION = "lirka.processing.SynapticConnection";

const std::set<std::string>& chainableSteps()
{
  // Copies the ids above on the first call, so nothing may call this before those strings are
  // initialised.
  static const std::set<std::string> ids = {CONVOLUTION, SUM, "lirka.processing.Projection",
                                            "lirka.processing.StaticGain"};
  return ids;
}

/// The classes whose steps the document shows as connections.
const std::set<std::string>& connectionClasses()
{
  // Takes in the chainable classes, so that a class added there also counts as a connection here
  // and is hidden by hiddenClasses().
  static const std::set<std::string> ids = [] {
    std::set<std::string> all = {SYNAPTIC_CONNECTION, HEBBIAN_CONNECTION, MULTIPLICATION};
    all.insert(chainableSteps().begin(), chainableSteps().end());
    return all;
  }();
  return ids;
}

/// The classes whose steps the document shows otherwise than as components.
const std::set<std::string>& hiddenClasses()
{
  static const std::set<std::string> ids = [] {
    std::set<std::string> all = {"lirka.processing.sinks.GroupSink", "lirka.processing.sources.GroupSource"};
    all.insert(connectionClasses().begin(), connectionClasses().end());
    return all;
  }();
  return ids;
}

bool isA(const ConstElementPtr& element, const std::string& classId) { return getElementTypeId(element) == classId; }

// Null for a null slot, for a slot without a parent and for a parent that is not a Connectable.
// Callers have to expect this.
ConnectablePtr ownerOf(const DataSlotPtr& slot)
{
  if (!slot || !slot->getParentPtr())
    return nullptr;
  return boost::dynamic_pointer_cast<Connectable>(slot->getParentPtr()->shared_from_this());
}

// Drops null entries, so the result may be shorter than the input. Repeated connectables stay
// repeated.
std::vector<std::string> pathsOf(const std::vector<ConnectablePtr>& connectables)
{
  std::vector<std::string> paths;
  for (const ConnectablePtr& connectable : connectables)
    if (connectable)
      paths.push_back(connectable->getFullPath());
  return paths;
}

using Neighbours = std::vector<ConnectablePtr> (*)(ConstDataSlotPtr);

// Keeps null owners, and lists a neighbour twice if two connections lead to it. A step without
// slots of this role has no neighbours there.
std::vector<ConnectablePtr> neighboursOf(const ConstConnectablePtr& step, unsigned int role, Neighbours neighboursAt)
{
  std::vector<ConnectablePtr> all;
  if (!step->hasSlotForRole(role))
    return all;
  for (const auto& [name, slot] : step->getDataSlots(role))
    for (const ConnectablePtr& neighbour : neighboursAt(slot))
      all.push_back(neighbour);
  return all;
}
}

// Gives one entry for each connection, null where the source has no owning Connectable.
std::vector<ConnectablePtr> GroupXMLFileFormatV1::Writer::sourcesOf(ConstDataSlotPtr input)
{
  std::vector<ConnectablePtr> sources;
  for (const DataConnectionPtr& connection : input->copyOfDataConnections())
    sources.push_back(ownerOf(connection->getSource()));
  return sources;
}

std::vector<ConnectablePtr> GroupXMLFileFormatV1::Writer::targetsOf(ConstDataSlotPtr output)
{
  std::vector<ConnectablePtr> targets;
  for (const DataConnectionPtr& connection : output->copyOfDataConnections())
    targets.push_back(ownerOf(connection->getTarget()));
  return targets;
}

void GroupXMLFileFormatV1::write(ConstGroupPtr group, ConfigurationNode& node)
{
  // A linked group still gets its entry, but an empty one.
  node.push_back({"DFTArchitecture", group->isLinked() ? ConfigurationNode() : Writer(group).write()});
}

GroupXMLFileFormatV1::Writer::Writer(ConstGroupPtr group) : mGroup(group) {}

ConfigurationNode GroupXMLFileFormatV1::Writer::write()
{
  // Has to come first: a Gauss input that writeSteps() has already written could not be taken
  // back.
  hideFactorsOfMultiplications();
  writeSteps();
  const auto steps = mGroup->findAll<Step>();
  for (const StepPtr& step : steps)
    if (isA(step, SYNAPTIC_CONNECTION))
      writeSynapticConnection(step);
  for (const StepPtr& step : steps)
    if (isA(step, HEBBIAN_CONNECTION))
      writeHebbianConnection(step);
    else if (isA(step, MULTIPLICATION))
      writeMultiplication(step);
  for (const StepPtr& step : steps)
    if (isChainable(step))
      writeChainsFrom(step);
  writeDataConnections();
  // The losses are complete only now, since components, connections and chains all report theirs
  // through noteLosses().
  warnOfLosses();
  warnOfOtherSlots();

  ConfigurationNode architecture;
  if (!mComponents.empty())
    architecture.push_back({"Components", mComponents});
  if (!mConnections.empty())
    architecture.push_back({"Connections", mConnections});
  return architecture;
}

// What is not a component

void GroupXMLFileFormatV1::Writer::hideFactorsOfMultiplications()
{
  for (const StepPtr& step : mGroup->findAll<Step>())
  {
    if (!isA(step, MULTIPLICATION))
      continue;
    for (const ConnectablePtr& connectable : sourcesOf(step->getInputSlot("operands")))
    {
      LIRKA_ASSERT(connectable != nullptr);
      if (!isA(connectable, GAUSS_INPUT))
        continue;
      // A Gauss input disappears only if all its targets are multiplications; one that also feeds
      // a neural field stays a component. The list is not empty here, because the input was
      // reached through one of its own connections.
      const auto targets = targetsOf(connectable->getOutputSlot("Gauss input"));
      if (std::all_of(targets.begin(), targets.end(),
                      [](const ConnectablePtr& target) { return target && isA(target, MULTIPLICATION); }))
        mHiddenPaths.insert(connectable->getFullPath());
    }
  }
}

bool GroupXMLFileFormatV1::Writer::isHidden(ConstConnectablePtr step) const
{
  return mHiddenPaths.count(step->getFullPath()) != 0 || hiddenClasses().count(getElementTypeId(step)) != 0;
}

// One hidden end is enough. An end without an owning Connectable counts as hidden too, since there
// is no step to name.
bool GroupXMLFileFormatV1::Writer::isHidden(const DataConnection& connection) const
{
  const ConnectablePtr source = ownerOf(boost::const_pointer_cast<OwnedData>(connection.getSource()));
  const ConnectablePtr target = ownerOf(boost::const_pointer_cast<ExternalData>(connection.getTarget()));
  return !source || !target || isHidden(source) || isHidden(target);
}

// Tells whether a reader who connects first slots would restore this connection. Both ends have to
// pass.
bool GroupXMLFileFormatV1::Writer::comesBack(const DataConnection& connection) const
{
  const auto isKept = [&](const DataSlotPtr& slot) {
    const ConnectablePtr owner = ownerOf(slot);
    // The slots of a Hebbian connection are told apart by name when it is written, so any input
    // passes, but "learned output" is the only output that does.
    if (owner && isA(owner, HEBBIAN_CONNECTION))
      return slot->getRole() == DataRole::INPUT || slot->getName() == "learned output";
    // An end that is no component passes. At a component, the slot must be the first of its role:
    // a connection from a second output fails.
    const bool isComponent = boost::dynamic_pointer_cast<Step>(owner) && !isHidden(owner);
    return !isComponent || firstSlot(owner, slot->getRole(), "slots") == slot;
  };
  return isKept(boost::const_pointer_cast<OwnedData>(connection.getSource()))
         && isKept(boost::const_pointer_cast<ExternalData>(connection.getTarget()));
}

// Accepts null, so owners from targetsOf() can be passed unchecked.
bool GroupXMLFileFormatV1::Writer::isChainable(ConstElementPtr element)
{
  return element && chainableSteps().count(getElementTypeId(element)) != 0;
}

// Components

void GroupXMLFileFormatV1::Writer::writeSteps()
{
  // Remembered until after the loop, so that many groups cause one warning.
  bool hasGroups = false;
  for (const auto& [name, element] : mGroup->getElements())
  {
    if (const auto step = boost::dynamic_pointer_cast<Step>(element))
      writeComponent(name, step);
    else if (boost::dynamic_pointer_cast<Group>(element))
      hasGroups = true;
  }
  if (hasGroups)
    aux::Singleton<aux::Log>::getInstance()->warning(
      "Groups are not xml-exportable. Groups and all steps within are not considered for the XML export.",
      "lirka::proc::GroupXMLFileFormatV1::writeSteps()");
}

void GroupXMLFileFormatV1::Writer::writeComponent(const std::string& name, StepPtr step)
{
  if (isHidden(step))
    return;
  LIRKA_ASSERT(step->isXMLExportable());
  ConfigurationNode component;
  component.put("<xmlattr>.name", name);
  step->writeConfigurationXML(component);
  noteLosses(step, component);
  // Several components may share a tag. Using put() here would replace the earlier one.
  mComponents.push_back({bimapNameLookupXML(stepNameLookupTableXML(), getElementTypeId(step), true), component});
}

// Steps that are connections

void GroupXMLFileFormatV1::Writer::writeAll(const std::string& kind, ConstConnectablePtr step, const Ends& ends)
{
  // The settings are written once and serve all pairs: 2 sources and 3 targets give 6 entries.
  // Each push_back() stores a copy, so put() may overwrite Source and Target for the next pair.
  // Without a source or a target, no entry is added.
  ConfigurationNode connection;
  step->writeConfigurationXML(connection);
  noteLosses(step, connection);
  for (const std::string& source : ends.sources)
    for (const std::string& target : ends.targets)
    {
      connection.put("Source", source);
      connection.put("Target", target);
      if (!ends.reward.empty())
        connection.put("RewardSignal", ends.reward);
      mConnections.push_back({kind, connection});
    }
}

void GroupXMLFileFormatV1::Writer::writeSynapticConnection(ConstConnectablePtr step)
{
  writeAll("SynapticConnection", step,
           {pathsOf(neighboursOf(step, DataRole::INPUT, &Writer::sourcesOf)),
            pathsOf(neighboursOf(step, DataRole::OUTPUT, &Writer::targetsOf)), ""});
}

void GroupXMLFileFormatV1::Writer::writeHebbianConnection(ConstConnectablePtr step)
{
  const ConstOwnedDataPtr learnedOutputSlot = step->getOutputSlot("learned output");
  const ConstExternalDataPtr targetFieldSlot = step->getInputSlot("target field");
  LIRKA_ASSERT(learnedOutputSlot->getDataConnections().size() <= 1
               && targetFieldSlot->getDataConnections().size() <= 1);
  Ends ends;
  ends.targets = pathsOf(targetsOf(learnedOutputSlot));
  // A connected learned output names the target. Otherwise it is the step that feeds "target
  // field".
  if (ends.targets.empty())
    ends.targets = pathsOf(sourcesOf(targetFieldSlot));
  ends.sources = pathsOf(sourcesOf(step->getInputSlot("source node")));
  const ConstExternalDataPtr rewardSignalSlot = step->getInputSlot("reward signal");
  // If the source of the reward has no owning Connectable, the loop finds no path, the reward
  // stays empty and writeAll() leaves out RewardSignal.
  if (!rewardSignalSlot->getDataConnections().empty())
  {
    LIRKA_ASSERT(rewardSignalSlot->getDataConnections().size() == 1);
    for (const std::string& reward : pathsOf(sourcesOf(rewardSignalSlot)))
      ends.reward = reward;
  }
  writeAll("HebbianConnection", step, ends);
}

// Shares the tag of Hebbian connections. Only neural fields become sources: with a field and a
// Gauss input as operands, the entry names the field alone.
void GroupXMLFileFormatV1::Writer::writeMultiplication(ConstConnectablePtr step)
{
  Ends ends;
  ends.targets = pathsOf(neighboursOf(step, DataRole::OUTPUT, &Writer::targetsOf));
  for (const ConnectablePtr& source : neighboursOf(step, DataRole::INPUT, &Writer::sourcesOf))
    if (source && isA(source, NEURAL_FIELD))
      ends.sources.push_back(source->getFullPath());
  writeAll("HebbianConnection", step, ends);
}

// Chains of steps that together are a connection

void GroupXMLFileFormatV1::Writer::writeChainsFrom(StepPtr step)
{
  LIRKA_ASSERT(step->isXMLExportable());
  // Each source that is not chainable starts a chain here. If a field and a convolution both feed
  // a sum, the sum writes the field's chain, and the convolution's own chain passes through the
  // sum later.
  for (const ConnectablePtr& source : sourcesOf(firstSlot(step, DataRole::INPUT, "inputSlots")))
  {
    LIRKA_ASSERT(source != nullptr);
    if (isChainable(source))
      continue; // This chain is written from its head.
    ConfigurationNode connection;
    connection.put("Source", source->getFullPath());
    writeChain(step, connection);
  }
}

// Follows a chain downstream while each step adds its settings to the node. The node is passed by
// value, so branches do not mix: a field, a convolution and a sum that feeds two fields give two
// entries, both with the convolution's settings. A chain without a final target writes nothing. A
// loop of chainable steps would never end here; isFoldable() rejects those.
void GroupXMLFileFormatV1::Writer::writeChain(ConstConnectablePtr step, ConfigurationNode connection)
{
  if (isA(step, CONVOLUTION) && connection.count("DimensionMapping") != 0)
    aux::Singleton<aux::Log>::getInstance()->warning(
      "In XML, \"" + step->getFullPath()
        + "\" comes before the projection that leads to it: a connection convolves first.",
      "lirka::proc::GroupXMLFileFormatV1::writeChain()");
  // A sum needs no settings: its inputs become separate entries with the same target.
  if (!isA(step, SUM))
    step->writeConfigurationXML(connection);
  noteLosses(step, connection);
  for (const ConnectablePtr& target : targetsOf(firstSlot(step, DataRole::OUTPUT, "outputSlots")))
  {
    if (isChainable(target))
    {
      writeChain(target, connection);
      continue;
    }
    if (!target)
      continue;
    // A copy, so that the node carries no Target into the branches still to come.
    ConfigurationNode complete = connection;
    complete.put("Target", target->getFullPath());
    mConnections.push_back({"SynapticConnection", complete});
  }
}

// Checks all that lies downstream. Convolution, sum, convolution fails at the third step, as its
// class has passed already. A sum that feeds two convolutions side by side is fine, because each
// branch gets its own copy of the set. Sums count by path, not by class, so different ones may
// follow each other. A loop meets a known kind again and fails, which also ends the recursion.
bool GroupXMLFileFormatV1::Writer::isFoldable(ConstConnectablePtr step, std::set<std::string> passed)
{
  const std::string kind = isA(step, SUM) ? "sum " + step->getFullPath() : getElementTypeId(step);
  if (!passed.insert(kind).second)
    return false;
  const auto targets = targetsOf(firstSlot(step, DataRole::OUTPUT, "outputSlots"));
  return std::all_of(targets.begin(), targets.end(),
                     [&](const ConnectablePtr& target) { return !isChainable(target) || isFoldable(target, passed); });
}

bool GroupXMLFileFormatV1::isSynapticConnectionChainExportable(ConstConnectablePtr connectable, std::string& reason)
{
  // A coordinate transform is a component, but depends on its neighbours as well.
  if (!Writer::isChainable(connectable) && !isA(connectable, COORDINATE_TRANSFORM))
    return false;
  const auto sources = Writer::sourcesOf(firstSlot(connectable, DataRole::INPUT, "inputSlots"));
  if (sources.empty())
  {
    reason = "Without an incoming connection, this step cannot be chained to a SynapticConnection.";
    return false;
  }
  for (const ConnectablePtr& source : sources)
  {
    LIRKA_ASSERT(source != nullptr);
    // The test runs at the head of a chain, where a source is not chainable, and covers the steps
    // below it. A step whose sources are all chainable therefore passes here.
    if (!Writer::isChainable(source) && !Writer::isFoldable(connectable, {}))
    {
      reason = "Cannot export chain of steps as SynapticConnection. Do you have more than one of the same type of "
               "step in the chain?";
      return false;
    }
  }
  return true;
}

// Looks at both sides and fails at the first neighbour that is a connection by its class.
// Neighbours without an owner are skipped.
bool GroupXMLFileFormatV1::joinsComponents(const Connectable& connection, std::string& reason)
{
  const auto step = boost::dynamic_pointer_cast<const Connectable>(connection.shared_from_this());
  auto neighbours = neighboursOf(step, DataRole::INPUT, &Writer::sourcesOf);
  for (const ConnectablePtr& target : neighboursOf(step, DataRole::OUTPUT, &Writer::targetsOf))
    neighbours.push_back(target);
  for (const ConnectablePtr& neighbour : neighbours)
    if (neighbour && connectionClasses().count(getElementTypeId(neighbour)) != 0)
    {
      reason = "XML shows this step as a connection, and \"" + neighbour->getFullPath()
               + "\" as well. It cannot join two connections.";
      return false;
    }
  return true;
}

void GroupXMLFileFormatV1::Writer::writeDataConnections()
{
  for (const DataConnectionPtr& connection : mGroup->getDataConnections())
  {
    // What remains runs directly between two components, and its entry needs no settings.
    // Connections at hidden steps are left to the passes above, since an entry here would name a
    // step that is no component.
    if (isHidden(*connection))
      continue;
    ConfigurationNode node;
    node.put("Source", connection->getSource()->getParent());
    node.put("Target", connection->getTarget()->getParent());
    mConnections.push_back({"SynapticConnection", node});
  }
}
}
