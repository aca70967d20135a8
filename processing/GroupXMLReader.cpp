/*
 * Rebuilds the steps and connections of an XML document inside a group. Comments are dropped, then
 * steps are created and configured, then connections are made between elements looked up by name,
 * so the steps have to come first. The document names only the elements at both ends, and their
 * first output and input slots are filled in. A connection with weights or learning becomes a step
 * between the two, while a plain one joins the slots directly where the group allows it. Failures
 * of single entries are collected in the caller's list, and reading goes on.
 */
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/VectorParameter.h"
#include "processing/DataRole.h"
#include "processing/DataSlot.h"
#include "processing/ElementDeclaration.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/GroupXMLFileFormatV1.h"
#include "processing/ProjectionMappingParameter.h"
#include "processing/Step.h"
#include "processing/matrixSnapshot.h"
#include "processing/sinks/GroupSink.h"
#include "processing/sources/GroupSource.h"

namespace lirka::proc
{
using aux::ConfigurationNode;

namespace
{
/// What people note in a document stands among the values.
void dropComments(ConfigurationNode& node)
{
  // Erases every child with this key, then does the same below. Loops over components, dimensions,
  // kernels and mappings take each child for an entry and would stumble over a comment.
  node.erase("<xmlcomment>");
  for (auto& entry : node)
    dropComments(entry.second);
}
}

/// Reads the steps of one architecture element into a group, then joins them.
class GroupXMLFileFormatV1::Reader
{
public:
  Reader(GroupPtr group, Errors& errors) : mGroup(group), mErrors(errors) {}

  void readSteps(const ConfigurationNode& components);
  void readConnections(const ConfigurationNode& connections);

private:
  /// An element of the document's name, and how its first slot of a role is addressed.
  struct End
  {
    ConnectablePtr connectable;
    std::string address;
  };

  void readStep(const std::string& kind, const ConfigurationNode& node);
  void readConnection(const std::string& kind, const ConfigurationNode& node);
  StepPtr createStep(const std::string& name, const std::string& classId);
  StepPtr allocateStep(const std::string& classId);
  /// What goes wrong costs the entry only, and is told with what it was about.
  void guard(const std::string& entry, const boost::function<void()>& action);
  void connect(const std::string& kind, const ConfigurationNode& node, const End& source, const End& target);
  void connectPlainly(const End& source, const End& target);
  void learn(const ConfigurationNode& node, const std::string& step, const End& source, const End& target);

  const GroupPtr mGroup;
  Errors& mErrors;
};

void GroupXMLFileFormatV1::read(GroupPtr group, const ConfigurationNode& node, Errors& errors)
{
  const ConfigurationNode& root = node;
  const auto dftArchitectureIterator = root.find("DFTArchitecture");
  // This stands outside every guard, so a document without the element is not noted as a collected
  // error. Components and Connections may be missing.
  LIRKA_ASSERT(dftArchitectureIterator != root.not_found());
  ConfigurationNode architecture = dftArchitectureIterator->second;
  dropComments(architecture);
  Reader reader(group, errors);
  if (const auto components = architecture.get_child_optional("Components"))
    reader.readSteps(*components);
  if (const auto connections = architecture.get_child_optional("Connections"))
    reader.readConnections(*connections);
}

void GroupXMLFileFormatV1::Reader::guard(const std::string& entry, const boost::function<void()>& action)
{
  // Nothing is undone: a step that was added before its parameters failed to read stays in the
  // group, and so do slots already connected. Only standard exceptions are caught, and others end
  // the reading.
  try
  {
    action();
  }
  catch (const std::exception& exception)
  {
    mErrors.push_back(entry + ": " + exception.what());
  }
}

void GroupXMLFileFormatV1::Reader::readSteps(const ConfigurationNode& components)
{
  // The label is built outside the try block, so the name is read with a default instead of
  // throwing when the attribute is missing.
  for (const auto& component : components)
    guard("Could not read \"" + component.second.get("<xmlattr>.name", "") + "\" (" + component.first + ")",
          [&] { readStep(component.first, component.second); });
}

void GroupXMLFileFormatV1::Reader::readStep(const std::string& kind, const ConfigurationNode& node)
{
  // An element name without a row passes through unchanged and is tried as a class identifier.
  const std::string classId = bimapNameLookupXML(stepNameLookupTableXML(), kind, false);
  if (const StepPtr step = createStep(node.get<std::string>("<xmlattr>.name"), classId))
    step->readConfigurationXML(node);
}

StepPtr GroupXMLFileFormatV1::Reader::createStep(const std::string& name, const std::string& classId)
{
  // An element whose name the group already has is reused instead of added again, and classId
  // plays no part then.
  const bool exists = !name.empty() && mGroup->nameExists(GroupPath(name));
  const StepPtr step = exists ? mGroup->getElementAs<Step>(GroupPath(name)) : allocateStep(classId);
  // Group sources and sinks get nothing from the document. Null makes readStep skip them.
  if (!step || boost::dynamic_pointer_cast<sinks::GroupSink>(step)
      || boost::dynamic_pointer_cast<sources::GroupSource>(step))
    return nullptr;
  if (!exists)
    mGroup->add(step, name);
  step->resetChangedStates(false);
  return step;
}

StepPtr GroupXMLFileFormatV1::Reader::allocateStep(const std::string& classId)
{
  const ElementPtr element = aux::Singleton<ElementFactory>::getInstance()->allocate(classId);
  element->postConstructor();
  return boost::dynamic_pointer_cast<Step>(element);
}

namespace
{
bool isWeighted(const ConfigurationNode& connection)
{
  for (const char* weight : {"KernelWeights", "PointWiseWeights", "ScalarWeight", "DimensionMapping"})
    if (connection.count(weight) != 0)
      return true;
  return false;
}
}

void GroupXMLFileFormatV1::Reader::readConnections(const ConfigurationNode& connections)
{
  for (const auto& connection : connections)
    guard("Exception occurred while connecting \"" + connection.second.get("Source", "") + "\" to \""
            + connection.second.get("Target", "") + "\"",
          [&] { readConnection(connection.first, connection.second); });
}

void GroupXMLFileFormatV1::Reader::readConnection(const std::string& kind, const ConfigurationNode& node)
{
  const auto source = node.get<std::string>("Source");
  const auto target = node.get<std::string>("Target");
  const auto sourceConnectable = mGroup->getElementAs<Connectable>(GroupPath(source));
  const auto targetConnectable = mGroup->getElementAs<Connectable>(GroupPath(target));
  LIRKA_ASSERT(sourceConnectable != nullptr);
  LIRKA_ASSERT(targetConnectable != nullptr);
  const std::string output = firstSlot(sourceConnectable, DataRole::OUTPUT, "sourceSlots")->getName();
  const std::string input = firstSlot(targetConnectable, DataRole::INPUT, "targetSlots")->getName();
  connect(kind, node, {sourceConnectable, source + "." + output}, {targetConnectable, target + "." + input});
}

namespace
{
/// Fields show a matrix of the size that they take; null for steps that show none.
aux::ConstMatDataPtr shownBy(const ConnectablePtr& step)
{
  // The role is checked first, since taking the front of an empty slot list is undefined.
  return step->hasSlotForRole(DataRole::OUTPUT)
           ? snapshotOf(step->getOrderedDataSlots(DataRole::OUTPUT).front()->getData())
           : nullptr;
}

bool dropsAny(const ProjectionMapping& mapping)
{
  for (unsigned int i = 0; i < mapping.getNumberOfMappings(); ++i)
    if (mapping.isDropped(i))
      return true;
  return false;
}

/// A document tells where the dimensions of the source go, but not which others the target has, as for a ridge in a
/// plane.
void addFreeDimensions(const StepPtr& connection, const aux::MatData& target)
{
  const ProjectionMapping mapping =
    connection->getParameterAs<ProjectionMappingParameter>("projection.dimension mapping")->getCopy();
  const unsigned int dimensionality = target.getDimensionality();
  // A mapping that drops a dimension is left as it is, and so is one that needs more dimensions
  // than the target shows. The lower bound of 1 also turns away a target without dimensions. For a
  // mapping from 0 to 0 and a target of 50 by 40, the output gets two dimensions with those sizes.
  if (dropsAny(mapping) || dimensionality < std::max(mapping.getOutputDimensionality(), 1u))
    return;
  const auto* const sizes = target.getData().size.p;
  // The dimensionality goes before the sizes, in the same order as in readDimensionsParameter.
  connection->getParameterAs<aux::UIntParameter>("projection.output dimensionality")->setValue(dimensionality);
  connection->getParameterAs<aux::UIntVectorParameter>("projection.output dimension sizes")
    ->setValue(std::vector<unsigned int>(sizes, sizes + dimensionality));
}
}

void GroupXMLFileFormatV1::Reader::connectPlainly(const End& source, const End& target)
{
  // If "A" feeds "B" twice, the first entry connects them directly and the second goes through a
  // new sum.
  if (source.connectable != target.connectable && !mGroup->isConnected(source.address, target.address))
    return mGroup->connectSlots(source.address, target.address);
  // Nothing can feed itself directly, or another step twice. The document leaves out the sum that stood between.
  const std::string sum = mGroup->getUniqueIdentifier("Sum");
  createStep(sum, "lirka.processing.steps.Sum");
  mGroup->connectSlots(source.address, sum + ".terms");
  mGroup->connectSlots(sum + ".sum", target.address);
}

void GroupXMLFileFormatV1::Reader::connect(const std::string& kind, const ConfigurationNode& node, const End& source,
                                           const End& target)
{
  const bool weighted = isWeighted(node);
  // Weights decide before the element name does: a "HebbianConnection" with one of the weight
  // children becomes a synaptic connection.
  if (!weighted && kind != "HebbianConnection")
    return connectPlainly(source, target);
  // The unique name makes createStep allocate a new step, where a name in use would hand back the
  // old one.
  const std::string name = mGroup->getUniqueIdentifier(weighted ? "Synaptic Connection" : "Hebbian Connection");
  const StepPtr conConnectable =
    createStep(name, weighted ? "lirka.processing.SynapticConnection" : "lirka.dynamics.HebbianConnection");
  LIRKA_ASSERT(conConnectable != nullptr);
  const std::string input = firstSlot(conConnectable, DataRole::INPUT, "conInputSlots")->getName();
  const std::string output = firstSlot(conConnectable, DataRole::OUTPUT, "conOutputSlots")->getName();
  // Taken before the new step is joined to the target, so the sizes are those that the target
  // shows without it.
  const aux::ConstMatDataPtr shown = shownBy(target.connectable);
  if (weighted)
  {
    mGroup->connectSlots(source.address, name + "." + input);
    mGroup->connectSlots(name + "." + output, target.address);
  }
  else
    learn(node, name, source, target);
  conConnectable->readConfigurationXML(node);
  // Has to follow readConfigurationXML, as it starts from the mapping read there. Without a matrix
  // to go by, the output dimensionality stays as read.
  if (weighted && node.count("DimensionMapping") != 0 && shown)
    addFreeDimensions(conConnectable, *shown);
}

void GroupXMLFileFormatV1::Reader::learn(const ConfigurationNode& node, const std::string& step, const End& source,
                                         const End& target)
{
  // Learning needs a loop: the source and the target's output go into the step, and the learned
  // result goes to the target's input.
  const auto targetOutput = firstSlot(target.connectable, DataRole::OUTPUT, "targetOutputSlots");
  mGroup->connectSlots(source.address, step + ".source node");
  mGroup->connectSlots(step + ".learned output", target.address);
  // The target's End holds the address of its input only, so that of its output is put together
  // here.
  mGroup->connectSlots(node.get<std::string>("Target") + "." + targetOutput->getName(), step + ".target field");
  // The reward signal is optional, and without one its slot stays unconnected.
  const auto reward = node.get_optional<std::string>("RewardSignal");
  if (!reward)
    return;
  const auto rewardSignalConnectable = mGroup->getElementAs<Connectable>(GroupPath(*reward));
  LIRKA_ASSERT(rewardSignalConnectable != nullptr);
  const auto output = firstSlot(rewardSignalConnectable, DataRole::OUTPUT, "rewardSignalOutputSlots");
  mGroup->connectSlots(*reward + "." + output->getName(), step + ".reward signal");
}
}
