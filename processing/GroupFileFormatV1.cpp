/*
 * Turns the configuration tree of a group into its elements, connections, parameter links and
 * scripts, and writes them back. read() first decides whether another file defines the group. If
 * so, what was set here is laid over that definition; if not, custom parameters, values,
 * connectors and sections follow in this order, because the later ones look up what the earlier
 * ones made. Nested groups add to the same error list, and readEntry() confines a failure to the
 * entry it occurs in. write() puts the parameters behind the sections, on which reading relies
 * when both share a key.
 */
#include "processing/GroupFileFormatV1.h"

#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/LossWhileReading.h"
#include "auxiliaries/ParameterDeclaration.h"
#include "auxiliaries/ParameterLink.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/UnitParameterTemplate.h"
#include "auxiliaries/UnreadKeys.h"
#include "auxiliaries/partOf.h"
#include "auxiliaries/storedValueOf.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/CppScript.h"
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/ElementDeclaration.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/elementNames.h"
#include "processing/exceptions.h"
#include "processing/expectSlot.h"
#include "processing/keepParameterLinks.h"
#include "processing/sinks/GroupSink.h"
#include "processing/sources/GroupSource.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc
{
using aux::ConfigurationNode;
using Errors = GroupFileFormatV1::Errors;
using ParameterLinkPtr = boost::shared_ptr<aux::ParameterLink>;

namespace
{
/// What an element's entry holds beside its parameters and the objects in it.
const std::set<std::string> KEYS_OF_ELEMENTS = {"comments", "stored data", "listeners"};
/// The same for a group, which an editor adds to.
const std::set<std::string> KEYS_OF_GROUPS = {"meta",       "comments", "stored data", "custom parameters", "ui",
                                              "ui generic", "ui view",  "open plots",  "plot groups"};
// Holds the definition's values as known when the file was written. By them readLocalOverrides()
// tells a value that was set here from one merely taken over.
const char* const LINKED_DEFAULTS = "linked defaults";
/// Marks connections of slots that a robot's component lacked when the file was written.
const char* const WAITS = "waits";

void warn(const std::string& text)
{
  aux::Singleton<aux::Log>::getInstance()->warning(text, "lirka::proc::GroupFileFormatV1::read");
}

/// Tells of what is in the file and would not be written again.
void warnOfLoss(const std::string& text)
{
  aux::LossWhileReading::report();
  warn(text);
}

/// True for a single text too.
bool isList(const ConfigurationNode& node)
{
  // The items of a list have no key and no children. A single text has no items at all, for which
  // all_of() is true; a list of lists does not pass.
  return std::all_of(node.begin(), node.end(),
                     [](const auto& entry) { return entry.first.empty() && entry.second.empty(); });
}

bool isConnector(const ElementPtr& element)
{
  return boost::dynamic_pointer_cast<sinks::GroupSink>(element)
         || boost::dynamic_pointer_cast<sources::GroupSource>(element);
}

/// True for a linked group whose file is missing, which is told by itself. Its values wait as texts that no link takes.
bool lacksDefinition(const ElementPtr& element)
{
  // A null element, such as the missing end of a link, gives false.
  const auto group = boost::dynamic_pointer_cast<Group>(element);
  return group && group->isLinked()
         && std::all_of(group->getElements().begin(), group->getElements().end(),
                        [](const auto& entry) { return isConnector(entry.second); });
}

/// True for what the editor writes of groups in a linked one: where it shows their elements.
bool tellOnlyLooks(const ConfigurationNode& groups)
{
  // Goes down through nested "groups": entries with nothing but "ui" pass at any depth, while a
  // single "steps" somewhere below makes the whole false.
  return std::all_of(groups.begin(), groups.end(), [](const auto& group) {
    return std::all_of(group.second.begin(), group.second.end(), [](const auto& entry) {
      return entry.first == "ui" || entry.first == "ui generic"
             || (entry.first == "groups" && tellOnlyLooks(entry.second));
    });
  });
}

/// Their number often is a parameter of its own, which is easily forgotten in a file that is written by hand.
void warnOfSurplusValues(const Element& element, const ConfigurationNode& node)
{
  for (const aux::ParameterPtr& parameter : element.getParameters())
  {
    const auto entry = node.find(parameter->getName());
    if (entry == node.not_found() || entry->second.empty() || !isList(entry->second))
      continue;
    // Works only after the element has been read, since the parameter itself shows what it took.
    // With three values in the file and room for two, 2 < 3 leads to the warning.
    const size_t held = entry->second.size(), taken = aux::storedValueOf(*parameter).size();
    if (taken < held)
      warn("\"" + element.getName() + "\" takes only " + std::to_string(taken) + " of the " + std::to_string(held)
           + " values that the file holds for \"" + parameter->getName() + "\".");
  }
}

/// Reads an element's configuration and tells what is in it that the element does not know.
void readElement(Element& element, const ConfigurationNode& node)
{
  // Has to stand before the read and be asked after it: describe() gets the element but not the
  // node, so it can tell only of what came up in between.
  const aux::UnreadKeys unread;
  element.readConfiguration(node);
  for (const std::string& text : unread.describe(element, element.getName(), KEYS_OF_ELEMENTS))
    warnOfLoss(text);
  warnOfSurplusValues(element, node);
}

/// Reads one entry of a file. What goes wrong costs this entry only, and is told with what it was about.
template<class Read> bool readEntry(Errors& errors, const std::string& entry, Read read)
{
  // An ArchitectureLoadingException may carry several messages, which are passed on one by one
  // without the entry in front. The result tells whether all went well, which readSteps() needs to
  // skip a step that could not be made.
  try
  {
    read();
    return true;
  }
  catch (const ArchitectureLoadingException& failures)
  {
    errors.insert(errors.end(), failures.getMessages().begin(), failures.getMessages().end());
  }
  catch (const aux::ExceptionBase& error)
  {
    errors.push_back(entry + ": " + error.exceptionInfo());
  }
  catch (const std::exception& error)
  {
    errors.push_back(entry + ": " + error.what());
  }
  return false;
}

std::string textOf(const ConfigurationNode& node, const std::string& key)
{
  // Gives the same for a lacking key and an empty text; has() tells them apart. find() looks among
  // direct children, so a dot in a key has no special meaning.
  const auto child = node.find(key);
  return child == node.not_found() ? "" : child->second.data();
}

bool has(const ConfigurationNode& node, const std::string& key) { return node.find(key) != node.not_found(); }

/// Whether a key links the group to one of another file, rather than holding the value of a custom parameter.
bool links(const ConfigurationNode& node, const std::string& key)
{
  // A custom parameter may be called "linked file". Its value then stands under that very key, and
  // without this look at the declared names it would be taken for a link.
  const auto parameters = node.find("custom parameters");
  const bool isParameter =
    parameters != node.not_found()
    && std::any_of(parameters->second.begin(), parameters->second.end(),
                   [&](const auto& parameter) { return textOf(parameter.second, "name") == key; });
  return has(node, key) && !isParameter;
}

std::string describe(const std::string& kind, const std::string& name, const std::string& classId)
{
  return "Could not read " + kind + " \"" + name + "\" (" + classId + ")";
}

/// Tells of a text that stands in place of a list.
bool isListOf(const std::string& owner, const ConfigurationNode::value_type& entry)
{
  // An empty text passes, because an empty section and an empty text look alike in the tree.
  const std::string& text = entry.second.data();
  if (!text.empty())
    warn("The entry \"" + entry.first + "\" of " + owner + " is ignored: \"" + text + "\" is no list.");
  return text.empty();
}

/// Reads the parts of one group.
class Reader
{
public:
  // Keeps references to both, so the group and the error list must outlive the reader. The group
  // must not be null.
  Reader(const GroupPtr& group, Errors& errors) : mGroup(*group), mErrors(errors) {}

  /// All but the group's own parameters, whose kinds the custom parameters must give first.
  void readSections(const ConfigurationNode& node);
  void readParameters(const ConfigurationNode& node);
  void warnOfOldTiming(const ConfigurationNode& node) const;
  void warnOfUnknownKeys(const ConfigurationNode& node) const;
  void warnOfContentsBesideLink(const ConfigurationNode& node) const;
  void keepUnclaimedValues(const ConfigurationNode& node);
  void readLocalOverrides(ConfigurationNode node, bool isDefinitionRead);
  void keepOverridesOfMissingDefinition(const ConfigurationNode& node);
  void readConnectors();

  void readCustomParameters(const ConfigurationNode& node);

private:
  // Ties a key of the file to the method that reads it, so that the order of reading and the test
  // for section keys come from one table.
  struct Section
  {
    const char* key;
    void (Reader::*read)(const ConfigurationNode&);
  };
  static const std::vector<Section>& sections();
  static bool isSection(const std::string& key);
  bool hasParameter(const std::string& name) const;
  bool knows(const std::string& key) const;

  void readSteps(const ConfigurationNode& node);
  void readGroups(const ConfigurationNode& node);
  void readDataConnections(const ConfigurationNode& node);
  void readTriggers(const ConfigurationNode& node);
  void readRecords(const ConfigurationNode& node);
  void readParameterLinks(const ConfigurationNode& node);
  void readScripts(const ConfigurationNode& node);
  ElementPtr takeOrCreate(const std::string& name, const std::string& classId, bool& isNew);
  void readTrigger(const std::string& classId, const ConfigurationNode& node);
  void convertOldTrigger(const TriggerPtr& trigger, const ConfigurationNode& node);
  void readListeners(const ConfigurationNode& node);
  void readRecord(const std::string& name, const unit::Time& interval);
  void readOldRecord(const std::string& name, const unit::Time& interval);
  void readParameterLink(const ConfigurationNode& node);
  ElementPtr getLinkElement(const ConfigurationNode& node, const std::string& key);
  /// Whether another file gives the element its values.
  bool liesInLinkedGroup(const Element& element) const;
  static aux::ParameterPtr getLinkParameter(const ElementPtr& element, const ConfigurationNode& node,
                                            const std::string& key);

  Group& mGroup;
  Errors& mErrors;
  bool mStatesStep = false; // Whether the file says how the group advances, which its triggers said in older files.
  bool mStatesLoopMode = false;
  // Begins so high that std::min() takes the first old step.
  unit::Time mSmallestOldStep = unit::Time::from_value(std::numeric_limits<float>::max() * 0.001);
};

const std::vector<Reader::Section>& Reader::sections()
{
  // The order matters: steps and groups come before connections, triggers, records and links,
  // which look up elements by name. "networks" and "groups" share a reader, and a second entry
  // adds to a group that is there.
  static const std::vector<Section> all = {{"steps", &Reader::readSteps},
                                           {"networks", &Reader::readGroups},
                                           {"groups", &Reader::readGroups},
                                           {"connections", &Reader::readDataConnections},
                                           {"triggers", &Reader::readTriggers},
                                           {"records", &Reader::readRecords},
                                           {"parameter links", &Reader::readParameterLinks},
                                           {"scripts", &Reader::readScripts}};
  return all;
}

bool Reader::isSection(const std::string& key)
{
  return std::any_of(sections().begin(), sections().end(), [&](const Section& section) { return section.key == key; });
}

bool Reader::hasParameter(const std::string& name) const
{
  return std::any_of(mGroup.getParameters().begin(), mGroup.getParameters().end(),
                     [&](const aux::ParameterPtr& parameter) { return parameter->getName() == name; });
}

void Reader::readSections(const ConfigurationNode& node)
{
  // Has to happen before the loop, as convertOldTrigger() asks for both flags.
  mStatesStep = has(node, "simulation euler step");
  mStatesLoopMode = has(node, "loop mode");
  for (const Section& section : sections())
  {
    // Entries of one key keep their order, and write() puts parameters last. With a custom
    // parameter called "steps", two entries mean the section and then the value. One entry is the
    // value alone, as empty sections are not written. Moving the end back by one is right for
    // both. A pasted part, without a name, has no values to leave out.
    auto [entry, end] = node.equal_range(section.key);
    if (entry != end && has(node, "name") && hasParameter(section.key))
      --end; // The last one is the parameter's.
    if (std::distance(entry, end) > 1)
      warn("The group \"" + mGroup.getName() + "\" has several entries \"" + section.key + "\". All are read.");
    for (; entry != end; ++entry)
      if (isListOf("the group \"" + mGroup.getName() + "\"", *entry))
        (this->*section.read)(entry->second);
  }
}

// The custom parameters must have been added before, or their values would count as unknown.
bool Reader::knows(const std::string& key) const
{
  return isSection(key) || KEYS_OF_GROUPS.count(key) || hasParameter(key);
}

void Reader::warnOfUnknownKeys(const ConfigurationNode& node) const
{
  for (const auto& entry : node)
    if (!knows(entry.first))
      warnOfLoss("The group \"" + mGroup.getName() + "\" does not know \"" + entry.first + "\". It is ignored.");
}

/// The next save drops them.
void Reader::warnOfContentsBesideLink(const ConfigurationNode& node) const
{
  for (const auto& [key, contents] : node)
    if (isSection(key) && !contents.empty() && !hasParameter(key) && !(key == "groups" && tellOnlyLooks(contents)))
      warn("The group \"" + mGroup.getName() + "\" follows another file, which alone tells what it holds. Its own \""
           + key + "\" are ignored.");
}

void Reader::keepUnclaimedValues(const ConfigurationNode& node)
{
  // Handed over even when empty. write() appends these values behind the parameters again, so they
  // outlast a definition that lacks them for a while.
  ConfigurationNode values;
  for (const auto& entry : node)
    if (!knows(entry.first))
    {
      values.push_back(entry);
      const std::string& text = entry.second.data();
      warn("The linked file has no parameter \"" + entry.first + "\" for the group \"" + mGroup.getName()
           + "\". What was set here" + (text.empty() ? "" : ", " + text + ",") + " is kept until it is back.");
    }
  mGroup.setUnclaimedValues(values);
}

void Reader::readParameters(const ConfigurationNode& node)
{
  // A part that is pasted has no name and no parameters.
  const bool isWhole = has(node, "name");
  // Gets an entry for each parameter, so that keys that occur twice cannot be mixed up. A
  // parameter without an entry in the file contributes its present value and thereby keeps it.
  ConfigurationNode own;
  for (const aux::ParameterPtr& parameter : mGroup.getParameters())
  {
    // A custom parameter may be called like a section, which stands before it, or like the comment behind it.
    const std::string name = parameter->getName();
    const auto [begin, end] = node.equal_range(name);
    // In a part without a name, a key like "steps" is the section and not the parameter's value.
    if (begin != end && (isWhole || !isSection(name)))
      own.push_back(name == "comments" ? *begin : *std::prev(end));
    else
      parameter->writeToNode(own);
  }
  // These may belong to the group although a parameter has the same name. Two "comments" in the
  // file against one collected so far mean that the second is the group's; one against one means
  // there is none to add.
  for (const char* key : {"comments", "stored data"})
    if (node.count(key) > own.count(key))
      own.push_back(*std::prev(node.equal_range(key).second));
  readEntry(mErrors, "Could not read the parameters of group \"" + mGroup.getName() + "\"",
            [&] { mGroup.Connectable::readConfiguration(own); });
}

void Reader::warnOfOldTiming(const ConfigurationNode& node) const
{
  const auto lacks = [&](const char* key) { return !has(node, key); };
  if (has(node, "time factor")
      && (lacks("loop mode") || lacks("simulation euler step") || lacks("default CPU step")
          || lacks("min computation time")))
    aux::Singleton<aux::Log>::getInstance()->warning(
      "Your architecture has been created with an older version of lirka. Simulation Modes are now regulated globally. "
      "Choose the appropriate Simulation Mode in the toolbar and possibly retune your architecture accordingly!",
      "lirka::proc::GroupFileFormatV1::readConfiguration");
}

void Reader::readLocalOverrides(ConfigurationNode node, bool isDefinitionRead)
{
  // Connectors and loops follow from what the linked definition holds now, not from what it held when this was saved.
  // Without the definition, which may come back, the connections of this architecture need their connectors.
  // One that holds nothing but parameters is a definition, too, and so is what could be read of a faulty one.
  const bool hasDefinition = isDefinitionRead || !mGroup.getElements().empty();
  for (const char* followed : {"connectors", "is looped"})
    if (hasDefinition)
      node.erase(followed);
  // Copied out before the node changes. Say the definition had 1 when this was saved: a 1 here is
  // struck out and gives way to the definition's present 2, while a 3 was set here and stays.
  const ConfigurationNode defaults = aux::partOf(node, LINKED_DEFAULTS);
  node.erase(LINKED_DEFAULTS);
  if (hasDefinition)
    for (const auto& [name, value] : defaults) // Who has not set a value here wants the present one of the definition.
      if (aux::partOf(node, name) == value)
        node.erase(name);
  // Without the definition there is no present value to fall back on. The old defaults are handed
  // to the group for the next write, and the waiting values get makeshift parameters before
  // readParameters() looks for them.
  if (!hasDefinition)
  {
    mGroup.setLinkedDefaults(defaults);
    keepOverridesOfMissingDefinition(node);
  }
  readParameters(node);
  for (const Group::ParameterLinkInfo& link : mGroup.getParameterLinks()) // What follows has begun with other values.
    if (link.targetElement && has(node, link.getSourceParameterPath()))
      link.targetElement->callReset();
  // Dropped now that the parameters are read, since keepUnclaimedValues() would otherwise take
  // them for values without a parameter, although writeLink() writes them anyway.
  for (const char* linking : {"linked file", "linked group name", "linked group template"})
    node.erase(linking);
  warnOfContentsBesideLink(node);
  keepUnclaimedValues(node);
  // Needs the "connectors" value that readParameters() has just read. With a definition, that
  // entry was struck out above.
  if (!hasDefinition)
    readConnectors();
}

// Must run before readParameters(), which fills the parameters made here. A path gets a file
// parameter, a single text such as "0.5" a string, and a list such as 1, 2 a vector of numbers.
// Other structured values stay out and are left to keepUnclaimedValues().
void Reader::keepOverridesOfMissingDefinition(const ConfigurationNode& node)
{
  mGroup.setIsLooped(textOf(node, "is looped") == "true"); // Triggers may list the group.
  // Names that need no makeshift parameter. Each name that gets one is added as well, so a second
  // entry of the same name makes no second parameter.
  std::set<std::string> known = {"linked file", "linked group name", "linked group template", "comments"};
  for (const aux::ParameterPtr& parameter : mGroup.getParameters())
    known.insert(parameter->getName());
  // Values of the definition's own parameters wait as texts, lists of numbers and paths until it is back.
  for (const auto& [name, value] : node)
    if (const bool isPath = has(value, "isRelative"); (isPath || isList(value)) && known.insert(name).second)
      mGroup.addCustomParameter(isPath          ? "lirka.aux.FileParameter"
                                : value.empty() ? "lirka.aux.StringParameter"
                                                : "lirka.aux.DoubleVectorParameterPtr",
                                name);
}

// processConnectors() makes what it can and then throws the collected failures in one exception,
// which readEntry() turns back into single messages.
void Reader::readConnectors()
{
  readEntry(mErrors, "Could not make the connectors of group \"" + mGroup.getName() + "\"",
            [&] { mGroup.processConnectors(); });
}

void Reader::readCustomParameters(const ConfigurationNode& node)
{
  // Entries without a type or name are passed over in silence. The capture gives the entry a new
  // name, because a lambda cannot capture a structured binding before C++20.
  for (const auto& [key, entry] : node)
    if (has(entry, "type") && has(entry, "name"))
      readEntry(
        mErrors, describe("custom parameter", textOf(entry, "name"), textOf(entry, "type")),
        [&, &parameter = entry] { mGroup.addCustomParameter(textOf(parameter, "type"), textOf(parameter, "name")); });
}

// Elements

ElementPtr Reader::takeOrCreate(const std::string& name, const std::string& classId, bool& isNew)
{
  isNew = name.empty() || !mGroup.nameExists(GroupPath(name));
  if (!isNew) // such as the source or sink of a connector
    return mGroup.getElement(GroupPath(name));
  // Not in the group yet: its name comes with its configuration, so the caller adds it after
  // reading.
  const ElementPtr element = aux::Singleton<ElementFactory>::getInstance()->allocate(classId);
  element->postConstructor();
  return element;
}

void Reader::readSteps(const ConfigurationNode& node)
{
  // Holds the names met in this section. An element that was in the group before is taken over and
  // read, but of two entries with one name the second is refused.
  std::set<std::string> names;
  for (const auto& entry : node)
  {
    const std::string name = textOf(entry.second, "name");
    const std::string description = describe("step", name, entry.first);
    ElementPtr element;
    bool isNew = false;
    if (!readEntry(mErrors, description, [&] {
          if (!name.empty() && !names.insert(name).second)
            LIRKA_THROW(DuplicateNameException, "There is another step of this name.");
          element = takeOrCreate(name, entry.first, isNew);
        }))
      continue;
    // A failure here does not stop the step from being added with what it could read. Otherwise
    // its connections would fail as well.
    readEntry(mErrors, description, [&] { readElement(*element, entry.second); });
    if (isNew)
      readEntry(mErrors, description, [&] { mGroup.add(element); });
    element->resetChangedStates(false);
  }
}

void Reader::readGroups(const ConfigurationNode& node)
{
  for (const auto& entry : node)
  {
    // The key is the name here, not the class as with steps, so the group can be added before it
    // is read. What fails inside then leaves the group in place.
    const std::string& name = entry.first;
    readEntry(mErrors, "Could not read group \"" + name + "\"", [&] {
      // A group of that name, from "networks" or an earlier entry for instance, is read into
      // rather than replaced.
      const bool isNew = !mGroup.contains(name);
      const GroupPtr group = isNew ? boost::make_shared<Group>() : mGroup.getElementAs<Group>(name);
      if (!group)
        LIRKA_THROW(aux::InvalidNameException, "There is an element of this name that is no group.");
      if (isNew)
      {
        group->postConstructor();
        mGroup.add(group, name);
      }
      group->readConfiguration(entry.second, mErrors);
      group->resetChangedStates(false);
    });
  }
}

// Connections

void warnOfWaitingLine(const std::string& source, const std::string& target)
{
  warn(
    "\"" + source + "\" and \"" + target
    + "\" are not connected: the present component of the robot lacks one of them. The line waits until it is back.");
}

/// The editor lets nobody draw a second line there, but programs write some, and all of them look alike.
void warnOfUselessLines(const ExternalData& target, const std::string& sourcePath, const std::string& targetPath)
{
  if (!target.isCollection() && target.copyOfDataConnections().size() > 1)
    warn("\"" + targetPath + "\" takes only one connection: that from \"" + sourcePath
         + "\" replaces the former one. Add several up in a \"Sum\".");
}

void Reader::readDataConnections(const ConfigurationNode& node)
{
  // Remembers the connection first made between two names. It stays null if that failed or the
  // line waits, and then the next entry of the same pair takes the usual way.
  std::map<std::pair<std::string, std::string>, DataConnectionPtr> made;
  for (const auto& entry : node)
  {
    const std::string source = textOf(entry.second, "source");
    const std::string target = textOf(entry.second, "target");
    readEntry(mErrors, "Exception occurred while connecting \"" + source + "\" to \"" + target + "\"", [&] {
      DataConnectionPtr& first = made[{source, target}];
      if (first && first->getTarget()->isCollection()) // A sum may get the same data several times.
        return mGroup.connectSlots(first->getSource(), first->getTarget());
      expectSlot(mGroup, source, DataRole::OUTPUT);
      expectSlot(mGroup, target, DataRole::INPUT);
      // A line that carries the mark was waiting when the file was written, so a warning is due
      // only for one that starts to wait now. Waiting lines make no connection and raise no error.
      if (keepForLater(mGroup, source, target))
        return has(entry.second, WAITS) ? void() : warnOfWaitingLine(source, target);
      mGroup.connectSlots(source, target);
      first = mGroup.getDataConnections().back();
      warnOfUselessLines(*first->getTarget(), source, target);
    });
  }
}

void Reader::readTriggers(const ConfigurationNode& node)
{
  // Listeners are left to a second round, when the triggers of the whole section have been read.
  // That round finds its trigger by name, so an entry without one is passed over.
  for (const auto& entry : node)
    readEntry(mErrors, describe("trigger", textOf(entry.second, "name"), entry.first),
              [&] { readTrigger(entry.first, entry.second); });
  for (const auto& entry : node)
    if (has(entry.second, "name") && has(entry.second, "listeners"))
      readEntry(mErrors, describe("the listeners of trigger", textOf(entry.second, "name"), entry.first),
                [&] { readListeners(entry.second); });
}

void Reader::readTrigger(const std::string& classId, const ConfigurationNode& node)
{
  const auto trigger =
    boost::dynamic_pointer_cast<Trigger>(aux::Singleton<ElementFactory>::getInstance()->allocate(classId));
  if (!trigger)
    LIRKA_THROW(aux::UnknownTypeException, "The class \"" + classId + "\" is no trigger.");
  // Nested in the entry of readTriggers(), so a fault in the configuration is told, but the
  // trigger is still added.
  readEntry(mErrors, describe("trigger", textOf(node, "name"), classId), [&] {
    readElement(*trigger, node);
    if (!has(node, "use default CPU step"))
      convertOldTrigger(trigger, node);
  });
  if (trigger->getName() == FORMER_DEFAULT_THREAD)
    trigger->setName(DEFAULT_THREAD);
  // The group may have its default thread already. Then the settings go to that one instead of a
  // second trigger of the same name.
  if (trigger->getName() == DEFAULT_THREAD && mGroup.contains(DEFAULT_THREAD))
    mGroup.getElement(DEFAULT_THREAD)
      ->copyFrom(boost::static_pointer_cast<const aux::Configurable>(trigger->shared_from_this()));
  else
    mGroup.add(trigger);
  trigger->resetChangedStates(false);
}

void Reader::convertOldTrigger(const TriggerPtr& trigger, const ConfigurationNode& node)
{
  const auto looped = boost::dynamic_pointer_cast<LoopedTrigger>(trigger);
  // An explicit step must survive, so it becomes the custom one and the default is turned off.
  if (looped && has(node, "step size"))
  {
    looped->setPreviousCustomCPUStepSize(looped->getStepSize());
    looped->setUseDefaultCPUStepSize(false);
  }
  // Each old trigger had a step while the group has one, so the smallest counts. Steps of 20, 10
  // and 50 ms set the group to 20, then 10, and leave it at 10. A step that the file states for
  // the group wins over them.
  if (looped && has(node, "fake Euler step size") && !mStatesStep)
  {
    mSmallestOldStep = std::min(mSmallestOldStep, looped->getFakeStepSize());
    mGroup.setSimulationTimeStep(mSmallestOldStep);
  }
  // A trigger that does not loop counts as FakeDT and so changes nothing below. Of the loop modes,
  // those other than Simulated and FakeDT turn the whole group to RealDT.
  const unsigned int mode = looped ? looped->getLoopModeParameter().id() : aux::LoopMode::FakeDT;
  if (has(node, "loop mode") && !mStatesLoopMode && mode != aux::LoopMode::Simulated && mode != aux::LoopMode::FakeDT)
    mGroup.setLoopMode(aux::LoopMode::RealDT);
}

/// A linked group may have lost what loops in it. The default thread drives it by itself when that is back.
bool needsNoThread(const Trigger& trigger, const TriggerablePtr& listener)
{
  const auto group = boost::dynamic_pointer_cast<const Group>(listener);
  return group && group->isLinked() && !group->isLooped() && trigger.getName() == DEFAULT_THREAD;
}

void Reader::readListeners(const ConfigurationNode& node)
{
  const auto trigger = mGroup.getElementAs<Trigger>(textOf(node, "name"));
  if (!trigger)
    LIRKA_THROW(aux::InvalidNameException, "There is an element of this name that is no trigger.");
  // Dereferenced below without a test, as readTriggers() calls this only for entries that have the
  // key.
  const auto listeners = node.find("listeners");
  if (!isListOf("the trigger \"" + trigger->getName() + "\"", *listeners))
    return;
  // Looped elements have joined the default thread as they were added. They compute in the order of the file.
  bool isInOrder = true;
  size_t position = 0;
  for (const auto& entry : listeners->second)
  {
    const std::string& path = entry.second.data();
    readEntry(mErrors, "Could not connect trigger \"" + trigger->getName() + "\" to \"" + path + "\"", [&] {
      const auto listener = mGroup.getElementAs<Triggerable>(path);
      if (!listener || needsNoThread(*trigger, listener))
        return;
      // Compares the trigger's list with the file as long as both agree. With A, B, C present and
      // A, C, B in the file, A is left alone. C differs at position 1, and from there on each
      // listener is connected again, B included, in the order of the file.
      isInOrder = isInOrder && position < trigger->getTriggerCount() && trigger->getListeners()[position] == listener;
      ++position;
      if (!isInOrder)
        mGroup.connectTrigger(trigger, listener);
    });
  }
}

// Recordings

void Reader::readRecords(const ConfigurationNode& node)
{
  // The recorder is one for the whole program, so only the outermost group may clear and fill it.
  if (!mGroup.isRoot())
    return;
  readEntry(mErrors, "Could not forget the earlier recordings",
            [] { aux::Singleton<aux::Recorder>::getInstance()->clear(); });
  // Parsed before the first is registered. Of two entries with one name the later counts, and one
  // with a bad interval is told and left out.
  std::map<std::string, unit::Time> intervals;
  for (const auto& entry : node)
    readEntry(mErrors, "Could not read the recording of \"" + entry.first + "\"",
              [&] { intervals[entry.first] = aux::TimeParameter::parseQuantity(entry.second.data()); });
  for (const auto& record : intervals)
    readEntry(mErrors, "Could not record \"" + record.first + "\"", [&] {
      // A text with both brackets is a data path; others have the older form of element and data
      // name joined by an underscore.
      const bool isDataPath =
        record.first.find('[') != std::string::npos && record.first.find(']') != std::string::npos;
      isDataPath ? readRecord(record.first, record.second) : readOldRecord(record.first, record.second);
    });
}

void Reader::readRecord(const std::string& name, const unit::Time& interval)
{
  const DataPath path(name);
  const std::string element = path.getPathToElement().toString();
  const std::string suffix = "Your configuration file might be corrupted.";
  // Null if the element is missing. That is told only after keepForLater(), because a recording
  // that waits is no error.
  const auto connectable =
    mGroup.nameExists(path.getPathToElement()) ? mGroup.getElementAs<Connectable>(path.getPathToElement()) : nullptr;
  expectSlot(connectable, path.getDataRole(), path.getDataName());
  if (keepForLater(connectable, path.getDataRole(), path.getDataName(), interval))
    return;
  if (!connectable)
    mErrors.push_back("Recorder: Could not find element \"" + element + "\" to record its data. " + suffix);
  else if (!connectable->hasSlot(path.getDataRole(), path.getDataName(), true))
    mErrors.push_back("Recorder: Could not find data of name \"" + path.getDataName() + "\" at element \"" + element
                      + "\". " + suffix);
  else
    aux::Singleton<aux::Recorder>::getInstance()->registerData(
      connectable->getSlot(path.getDataRole(), path.getDataName())->getData(), interval, name);
}

void Reader::readOldRecord(const std::string& name, const unit::Time& interval)
{
  std::string element, data;
  aux::splitLast(name, "_", element, data);
  const std::string suffix =
    " This configuration file was created with an outdated version of lirka, which did not correctly store recordings.";
  const auto connectable = mGroup.contains(element) ? mGroup.getElementAs<Connectable>(element) : nullptr;
  if (!connectable)
    return mErrors.push_back("Recorder: Could not find element \"" + element + "\" to record its data \"" + data + "\"."
                             + suffix);
  bool isFound = false;
  // The old form gives no role, so both are tried. If both have the name, both are recorded, each
  // under its data path in the present form.
  for (const unsigned int role : {DataRole::BUFFER, DataRole::OUTPUT})
    if (connectable->hasSlot(role, data, true))
    {
      readRecord(DataPath(GroupPath(element), role, data).toString(), interval);
      isFound = true;
    }
  if (!isFound && !connectable->hasSlotForRole(DataRole::OUTPUT))
    mErrors.push_back("Recorder: Could not find any recordable slots at element \"" + element + "\"." + suffix);
  else if (!isFound)
    mErrors.push_back("Recorder: Could not find data of name \"" + data + "\" at element \"" + element + "\"."
                      + suffix);
}

// Parameter links and scripts

namespace
{
/// Either end may be missing. The source's value counts, unless the target alone has its own in the file: that is what
/// users have seen last.
void setEnds(aux::ParameterLink& link, const aux::ParameterPtr& source, const aux::ParameterPtr& target,
             bool isOnlyTargetSaved)
{
  // Taken before linking, which may overwrite the target. The flag may be true only if there is a
  // target, as it is dereferenced here.
  const ConfigurationNode saved = isOnlyTargetSaved ? aux::storedValueOf(*target) : ConfigurationNode();
  aux::FirstFailure failure;
  if (source)
    failure.attempt([&] { link.setSource(source); });
  if (target)
    failure.attempt([&] { link.setTarget(target); });
  // Say 5 was saved for the target and the source brought 1 along: the 5 is read back, and the
  // signal tells those who listen to the parameter.
  if (isOnlyTargetSaved && aux::storedValueOf(*target) != saved)
    failure.attempt([&] {
      target->readFromNode(saved);
      target->emitChangedSignal();
    });
  // Thrown at the end, so a failing source does not keep the target from being set.
  failure.rethrow();
}
}

void Reader::readParameterLinks(const ConfigurationNode& node)
{
  for (const auto& entry : node)
    if (has(entry.second, "type"))
      readEntry(
        mErrors,
        describe("the parameter link to", textOf(entry.second, "target parameter"), textOf(entry.second, "type")),
        [&] { readParameterLink(entry.second); });
}

void Reader::readParameterLink(const ConfigurationNode& node)
{
  const auto link =
    aux::Singleton<aux::FactoryManager<ParameterLinkPtr>>::getInstance()->allocate(textOf(node, "type"));
  link->postConstructor();
  const ElementPtr source = getLinkElement(node, "source element");
  const ElementPtr target = getLinkElement(node, "target element");
  const aux::ParameterPtr from = getLinkParameter(source, node, "source parameter");
  const aux::ParameterPtr to = getLinkParameter(target, node, "target parameter");
  // A bad equation, or a target that refuses the source's present value, is no reason to lose the link.
  aux::FirstFailure failure;
  // Comes before the ends are set, as these may already carry a value through the link.
  if (const auto configuration = node.find("configuration"); configuration != node.not_found())
    failure.attempt([&] { link->readConfiguration(configuration->second); });
  // True if the source's value comes from another file while the target's stands in this one. The
  // parameters are tested first: they exist only if their elements do, and the elements are
  // dereferenced here.
  const bool isOnlyTargetSaved = from && to && liesInLinkedGroup(*source) && !liesInLinkedGroup(*target);
  failure.attempt([&] { setEnds(*link, from, to, isOnlyTargetSaved); });
  mGroup.addParameterLink(source, target, link);
  // By now the link is added, whatever failed. Failures at a group without its definition are to
  // be expected and stay quiet.
  if (!lacksDefinition(source) && !lacksDefinition(target))
    failure.rethrow();
}

ElementPtr Reader::getLinkElement(const ConfigurationNode& node, const std::string& key)
{
  // writeParameterLinks() leaves out this key if the end is the group itself.
  if (!has(node, key))
    return boost::dynamic_pointer_cast<Element>(mGroup.shared_from_this());
  const std::string path = textOf(node, key);
  if (mGroup.nameExists(GroupPath(path)))
    return mGroup.getElement(GroupPath(path));
  if (path != "(not set)")
    warn("There is no element \"" + path + "\", which a parameter link names.");
  return nullptr;
}

bool Reader::liesInLinkedGroup(const Element& element) const
{
  // Climbs from group to group until it reaches the one being read, whose own link does not count.
  // The element must be that group or lie within it, or the climb would have no end to reach. A
  // linked group directly inside gives false for itself, as its overrides stand in this file, but
  // true for what it holds.
  const Element* group = &element;
  while (group != &mGroup)
  {
    const ConstGroupPtr outer = group->getGroup();
    if (outer->isLinked() && outer.get() != &mGroup)
      return true;
    group = outer.get();
  }
  return false;
}

aux::ParameterPtr Reader::getLinkParameter(const ElementPtr& element, const ConfigurationNode& node,
                                           const std::string& key)
{
  if (!element || !has(node, key))
    return nullptr;
  const std::string name = textOf(node, key);
  const aux::ParameterPtr parameter = findParameter(element, name);
  if (!parameter && name != "(not set)")
    warn("\"" + element->getName() + "\" has no parameter \"" + name + "\", which a parameter link names.");
  return parameter;
}

void Reader::readScripts(const ConfigurationNode& node)
{
  // Unlike a step, a script whose configuration fails is not added, because reading and adding
  // happen in one entry.
  for (const auto& entry : node)
    if (has(entry.second, "type"))
      readEntry(mErrors, "Could not read a script (" + textOf(entry.second, "type") + ")", [&] {
        const auto script = aux::Singleton<CppScriptFactory>::getInstance()->allocate(textOf(entry.second, "type"));
        script->postConstructor();
        if (const auto configuration = entry.second.find("configuration"); configuration != entry.second.not_found())
          script->readConfiguration(configuration->second);
        script->resetChangedStates(false);
        mGroup.addScript(script);
      });
}
}

void GroupFileFormatV1::read(GroupPtr group, const ConfigurationNode& node, Errors& errors)
{
  Reader reader(group, errors);
  const bool isLinkedToFile = links(node, "linked file") && links(node, "linked group name");
  const bool isLinkedToTemplate = links(node, "linked group template");
  const std::string description = "Could not read the linked group \"" + group->getName() + "\"";
  // The list may hold messages of other groups already, so only its growth tells whether the
  // definition was read without fault.
  const size_t errorsBefore = errors.size();
  if (isLinkedToFile)
    readEntry(errors, description,
              [&] { group->readLinkedGroup(textOf(node, "linked group name"), textOf(node, "linked file")); });
  if (isLinkedToTemplate)
    readEntry(errors, description, [&] { group->readLinkedTemplate(textOf(node, "linked group template")); });
  if (isLinkedToFile || isLinkedToTemplate)
    return reader.readLocalOverrides(node, errors.size() == errorsBefore);

  if (const auto parameters = node.find("custom parameters"); parameters != node.not_found())
    reader.readCustomParameters(parameters->second);
  reader.readParameters(node);
  reader.warnOfOldTiming(node);
  reader.warnOfUnknownKeys(node);
  reader.readConnectors();
  reader.readSections(node);
}

// Writing

namespace
{
void writeMetaData(const Group& group, ConfigurationNode& node)
{
  // Keeps this section from being empty, so "meta" is written for every group, linked or not.
  node.push_back({"format", ConfigurationNode("1")});
  ConfigurationNode plugins;
  for (const std::string& plugin : group.listRequiredPlugins())
    plugins.push_back({"", ConfigurationNode(plugin)});
  if (!plugins.empty())
    node.push_back({"required plugins", plugins});
}

void writeSteps(const Group& group, ConfigurationNode& node)
{
  // The key is the class, from which takeOrCreate() makes the step again. Connectors are left out,
  // since processConnectors() makes their sources and sinks from the table.
  for (const StepPtr& step : group.findAll<Step>())
    if (!isConnector(step))
      step->writeConfiguration(node.push_back({getElementTypeId(step), ConfigurationNode()})->second);
}

void writeTriggers(const Group& group, ConfigurationNode& node)
{
  for (const TriggerPtr& trigger : group.findAll<Trigger>())
    trigger->writeConfiguration(node.push_back({getElementTypeId(trigger), ConfigurationNode()})->second);
}

void writeGroups(const Group& group, ConfigurationNode& node)
{
  for (const GroupPtr& nested : group.findAll<Group>())
    nested->writeConfiguration(node.push_back({nested->getName(), ConfigurationNode()})->second);
}

void writeDataConnections(const Group& group, ConfigurationNode& node)
{
  const auto write = [&](const std::string& source, const std::string& target) -> ConfigurationNode& {
    ConfigurationNode& entry = node.push_back({"", ConfigurationNode()})->second;
    entry.push_back({"source", ConfigurationNode(source)});
    entry.push_back({"target", ConfigurationNode(target)});
    return entry;
  };
  const auto nameOf = [](const DataSlot& slot) { return slot.getParent() + "." + slot.getName(); };
  for (const DataConnectionPtr& connection : group.getDataConnections())
    write(nameOf(*connection->getSource()), nameOf(*connection->getTarget()));
  // Written along with the real connections, or a save during the absence of a slot would lose
  // them. The mark keeps the next read from warning again.
  for (const auto& [source, target] : listFormerLines(group))
    write(source, target).push_back({WAITS, ConfigurationNode("true")});
}

void writeRecords(const Group& group, ConfigurationNode& node)
{
  if (!group.isRoot())
    return;
  std::map<std::string, unit::Time> recordings = aux::Singleton<aux::Recorder>::getInstance()->getRegisteredData();
  // merge() takes over only names that are not there yet, so for a recording in both the
  // registered interval wins.
  recordings.merge(getFormerRecordings(group));
  for (const auto& [name, interval] : recordings)
    node.push_back({name, ConfigurationNode(aux::TimeParameter::quantityToText(interval))});
}

void writeParameterLinks(const Group& group, ConfigurationNode& node)
{
  for (const Group::ParameterLinkInfo& info : group.getParameterLinks())
  {
    ConfigurationNode& entry = node.push_back({"", ConfigurationNode()})->second;
    const auto put = [&](const char* key, const std::string& text) { entry.push_back({key, ConfigurationNode(text)}); };
    // Dots instead of colons, the form in which readParameterLink() asks the factory for the type.
    put("type", aux::replaceAll(aux::objectTypeToString(*info.link), "::", "."));
    if (info.sourceElement && info.sourceElement.get() != &group)
      put("source element", info.getSourceElementPath());
    if (info.targetElement && info.targetElement.get() != &group)
      put("target element", info.getTargetElementPath());
    put("source parameter", info.getSourceParameterPath());
    put("target parameter", info.getTargetParameterPath());
    ConfigurationNode configuration;
    info.link->writeConfiguration(configuration);
    if (!configuration.empty())
      entry.push_back({"configuration", configuration});
  }
}

void writeCustomParameters(const Group& group, ConfigurationNode& node)
{
  // Name and type suffice here. The value follows with the group's other parameters at the end of
  // write().
  for (const aux::ParameterPtr& parameter : group.getCustomParameters())
  {
    ConfigurationNode& entry = node.push_back({"", ConfigurationNode()})->second;
    entry.push_back({"name", ConfigurationNode(parameter->getName())});
    entry.push_back({"type", ConfigurationNode(aux::getParameterTypeId(parameter))});
  }
}

void writeScripts(const Group& group, ConfigurationNode& node)
{
  // readScripts() adds them in the order of the entries, so the order written here is the one that
  // comes back.
  for (const CppScriptPtr& script : group.getOrderedScripts())
  {
    ConfigurationNode& entry = node.push_back({"", ConfigurationNode()})->second;
    entry.push_back({"type", ConfigurationNode(script->getType())});
    ConfigurationNode configuration;
    script->writeConfiguration(configuration);
    if (!configuration.empty())
      entry.push_back({"configuration", configuration});
  }
}

void writeLink(const Group& group, ConfigurationNode& node)
{
  const auto put = [&](const char* key, const std::string& text) { node.push_back({key, ConfigurationNode(text)}); };
  if (!group.getLinkedTemplateName().empty())
    put("linked group template", group.getLinkedTemplateName());
  else
  {
    put("linked file", group.getLinkedFileToWrite().toString(true));
    put("linked group name", group.getLinkedGroupName());
  }
  if (const ConfigurationNode defaults = group.getLinkedDefaults(); !defaults.empty())
    node.push_back({LINKED_DEFAULTS, defaults});
}
}

void GroupFileFormatV1::write(ConstGroupPtr group, ConfigurationNode& node)
{
  // The section joins the node first and is taken off again if it stayed empty. pop_back() hits
  // the right entry only because the writers add to their section and to nothing else.
  const auto writeSection = [&](const char* key, void (*write)(const Group&, ConfigurationNode&)) {
    ConfigurationNode& section = node.push_back({key, ConfigurationNode()})->second;
    write(*group, section);
    if (section.empty())
      node.pop_back();
  };
  writeSection("meta", &writeMetaData);
  if (group->isLinked())
    writeLink(*group, node);
  else
  {
    writeSection("steps", &writeSteps);
    writeSection("triggers", &writeTriggers);
    writeSection("groups", &writeGroups);
    writeSection("connections", &writeDataConnections);
    writeSection("records", &writeRecords);
    writeSection("parameter links", &writeParameterLinks);
    writeSection("custom parameters", &writeCustomParameters);
    writeSection("scripts", &writeScripts);
  }
  // Collected apart, so that a parameter does not meet a section of the same key while being
  // written. They go behind the sections, as readSections() and readParameters() take the last
  // entry of such a key for the parameter's.
  ConfigurationNode parameters; // one of which may be called like a section
  group->Connectable::writeConfiguration(parameters);
  node.insert(node.end(), parameters.begin(), parameters.end());
  const ConfigurationNode unclaimed = group->getUnclaimedValues();
  node.insert(node.end(), unclaimed.begin(), unclaimed.end());
}
}
