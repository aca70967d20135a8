// Reading and writing whole architectures, stored data, and groups of other files.
#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/LossWhileReading.h"
#include "auxiliaries/PathParameter.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/partOf.h"
#include "processing/Announcement.h"
#include "processing/ElementDeclaration.h"
#include "processing/Group.h"
#include "processing/GroupDeclaration.h"
#include "processing/GroupFileFormatV1.h"
#include "processing/GroupXMLFileFormatV1.h"
#include "processing/computeTogether.h"
#include "processing/elementNames.h"
#include "processing/exceptions.h"
#include "processing/steps/RemembersInputs.h"

#include <QFileInfo>

namespace lirka::proc
{
// Reading

void Group::readConfiguration(const aux::ConfigurationNode& node)
{
  aux::ConfigurationNode repaired = node;
  // Works on a copy, since the caller's node is const. The repaired copy is what the format reads
  // and what keepLastRead stores, so the last read configuration can differ from the node handed
  // in.
  repairNames(*this, repaired);
  readWhole([&](Errors& errors) { readConfiguration(repaired, errors); });
}

void Group::readConfigurationXML(const aux::ConfigurationNode& node)
{
  // Unlike the JSON way, the node is read as it stands, without repairNames.
  readWhole([&](Errors& errors) { readConfigurationXML(node, errors); });
}

// Runs the given read, then settle, and throws only at the very end. The read reports bad entries
// by adding to the list, so when the exception arrives everything readable has been created,
// completed and started. An exception that the read itself lets out skips settle.
void Group::readWhole(const boost::function<void(Errors&)>& read)
{
  const Announcement whole; // Inputs that do not fit together until all is connected are no news.
  Errors errors;
  // The old value is put back instead of false, so that a hold set before this call outlasts it.
  const bool held = mHoldTriggerChainUpdates;
  mHoldTriggerChainUpdates = true;
  {
    // The inner block ends the hold before settle updates the trigger chains, and ends it as well
    // when the read throws.
    const aux::CallOnScopeExit restoreHold([&] { mHoldTriggerChainUpdates = held; });
    read(errors);
  }
  settle(errors);
  if (!errors.empty())
    LIRKA_RAISE(ArchitectureLoadingException(errors));
}

namespace
{
/// Lets all elements find what has been read after them.
void complete(const Group& group, Group::Errors& errors)
{
  // Goes over a copy of the map, so that an element which adds or removes others while completing
  // does not invalidate the iteration.
  for (const auto& [name, element] : Group::ElementMap(group.getElements()))
  {
    try
    {
      element->afterArchitectureLoaded();
    }
    catch (const std::exception& error)
    {
      errors.push_back("Could not complete \"" + element->getFullPath() + "\": " + error.what());
    }
    // An inner group is entered even if its own completion has just failed, and after it, so outer
    // elements are completed before those inside them.
    if (const auto inner = boost::dynamic_pointer_cast<Group>(element))
      complete(*inner, errors);
  }
}
}

// The order matters: elements first find what was read after them, then the trigger chains are
// updated over the finished connections, and only then do those that remember inputs begin.
void Group::settle(Errors& errors)
{
  complete(*this, errors);
  std::set<Trigger*> visited;
  for (const ElementPtr& element : copyOfElements())
  {
    try
    {
      element->updateTriggerChains(visited);
    }
    catch (const TriggerCycleException& error) // It has been read whole, and runs as when users have made the loop.
    {
      // A loop is logged but not added to the errors, so it alone does not make readWhole throw.
      aux::Singleton<aux::Log>::getInstance()->warning(error.getMessage(), "lirka::proc::Group::settle()");
    }
  }
  beginAfterReading();
}

/// Each has seen only what was there when it was connected. Those that remember it begin as after a reset.
void Group::beginAfterReading()
{
  // The cast is to a reference, so whatever is reset here must be an Element as well as a
  // Triggerable; otherwise std::bad_cast is thrown.
  letFollowersBegin([](const TriggerablePtr& each) {
    if (each->isLooped() || boost::dynamic_pointer_cast<steps::RemembersInputs>(each))
      dynamic_cast<Element&>(*each).callReset();
  });
}

void Group::readConfiguration(const aux::ConfigurationNode& node, Errors& errors)
{
  const char* const title = "lirka::proc::Group::readFrom(const lirka::aux::ConfigurationNode&)";
  const std::string prefix = "Could not recognize format for group \"" + getName() + "\": ";
  // The dot descends: this is the child "format" of the child "meta". A missing or unfamiliar
  // value leads to a warning only, and the node is read as version 1 in either case.
  const auto format = node.get_optional<std::string>("meta.format");
  if (!format)
    aux::Singleton<aux::Log>::getInstance()->warning(
      prefix + "format or meta node missing. Defaulting to current version.", "Reading group", title);
  else if (*format != "1")
    aux::Singleton<aux::Log>::getInstance()->warning(prefix + *format + ". Defaulting to current version.",
                                                     "group reading", title);
  // Kept before the reading starts, so the configuration is there even if the reading fails.
  keepLastRead(node);
  GroupFileFormatV1().read(boost::dynamic_pointer_cast<Group>(shared_from_this()), node, errors);
}

void Group::readConfigurationXML(const aux::ConfigurationNode& node, Errors& errors)
{
  keepLastRead(node);
  GroupXMLFileFormatV1().read(boost::dynamic_pointer_cast<Group>(shared_from_this()), node, errors);
}

void Group::keepLastRead(const aux::ConfigurationNode& node)
{
  // Stored before the signal, so that listeners who ask for the configuration get the new one.
  mLastReadConfiguration = node;
  mLastReadConfigurationChangedSignal();
}

// Writing

void Group::writeConfiguration(aux::ConfigurationNode& node) const
{
  GroupFileFormatV1().write(boost::dynamic_pointer_cast<const Group>(shared_from_this()), node);
}

void Group::writeConfigurationXML(aux::ConfigurationNode& node) const
{
  GroupXMLFileFormatV1().write(boost::dynamic_pointer_cast<const Group>(shared_from_this()), node);
}

// Collects the data of the direct elements under their names, which is how readData finds them
// again. Elements that are not Connectable are left out.
void Group::writeData(aux::ConfigurationNode& node) const
{
  for (const ElementPtr& element : copyOfElements())
    if (const auto connectable = boost::dynamic_pointer_cast<const Connectable>(element))
    {
      aux::ConfigurationNode data;
      connectable->writeData(data);
      // Here empty() means without children, so an element's data has to be written as child nodes
      // to be kept. The push_back below takes the name as a literal key, whereas put or add_child
      // would split it at dots.
      if (!data.empty())
        node.push_back({element->getName(), data});
    }
}

// Gives each entry to the overload below, which turns exceptions into messages, and throws once at
// the end with all of them.
void Group::readData(const aux::ConfigurationNode& node)
{
  // What is not read now is lost with the next save, so one bad entry must not keep the others out.
  Errors errors;
  computeAfter([&] {
    for (const auto& [name, data] : node)
      readData(name, data, errors);
  });
  if (!errors.empty())
    LIRKA_RAISE(ArchitectureLoadingException(errors));
}

void Group::readData(const std::string& name, const aux::ConfigurationNode& data, Errors& errors)
{
  try
  {
    // An entry whose name no element bears, or for which there is no Connectable, is passed over
    // without an error.
    const auto connectable = nameExists(name) ? getElementAs<Connectable>(name) : nullptr;
    if (connectable)
      connectable->readData(data);
  }
  catch (const ArchitectureLoadingException& failures)
  {
    // Several messages can arrive in one exception, for instance from a group inside this one.
    // They are taken over singly, so three bad entries further down remain three messages here.
    errors.insert(errors.end(), failures.getMessages().begin(), failures.getMessages().end());
  }
  catch (const std::exception& error)
  {
    errors.push_back("Could not read the stored data of \"" + name + "\" in group \"" + getName()
                     + "\": " + error.what());
  }
}

// Groups of other files

bool Group::isLinked() const
{
  // A template name suffices alone, so a group stays linked even while its declaration cannot be
  // found. A file counts only together with the name of a group in it.
  return !mLinkedTemplateName.empty() || (!mLinkedFile.empty() && !mLinkedGroupName.empty());
}

bool Group::isDefinedElsewhere() const
{
  // Climbs from parent to parent until one is linked or there is no parent left. A group deep
  // inside a linked one is thus defined elsewhere, too.
  const ConstGroupPtr parent = getGroup();
  return isLinked() || (parent && parent->isDefinedElsewhere());
}

namespace
{
/// Whoever wrote the groups meant files beside their own, not beside that of the architecture which they join.
void makeLinksAbsolute(aux::ConfigurationNode& group, const QDir& start)
{
  const auto link = group.find("linked file");
  const QString file = link == group.not_found() ? "" : QString::fromStdString(link->second.data());
  // Only a relative path that leads to an existing file from the start folder is changed:
  // "sub/b.json" seen from /a becomes "/a/sub/b.json" if that file is there, and stays as written
  // if not. Without a link the path is empty, isFile() is false for the folder itself, and the
  // missing entry is not touched.
  if (QDir::isRelativePath(file) && QFileInfo(start, file).isFile())
    link->second.data() = QDir::cleanPath(start.absoluteFilePath(file)).toStdString();
  for (auto& [section, groups] : group)
    if (section == "groups" || section == "networks")
      for (auto& entry : groups)
        makeLinksAbsolute(entry.second, start);
}

/// Reads another architecture, of which a part is to join this one.
aux::ConfigurationNode readOtherArchitecture(const aux::Path& path)
{
  // Relative paths in the tree are meant from the folder of this other file. They are made
  // absolute before the tree is handed out, because afterwards nothing in it tells where it came
  // from.
  aux::ConfigurationNode tree;
  aux::readJsonFile(path, tree);
  const QDir folder = QFileInfo(QString::fromStdString(path.absolute().toString())).dir();
  aux::makePathsAbsolute(tree, folder);
  makeLinksAbsolute(tree, folder);
  return tree;
}

/// Architecture files keep the drag nodes of all lines in one place, also of those inside groups.
void addLinesInside(aux::ConfigurationNode& group, const std::string& name, const aux::ConfigurationNode& architecture)
{
  // Picks the lines whose group path begins with the given name and adds them to the group's own
  // "ui" node, so that they come along when the group is read alone. For the name "A", lines of
  // "A" and "A.B" are taken, those of "AB.C" are not, since the whole part before the first dot is
  // compared.
  aux::ConfigurationNode entry, lines;
  for (const auto& [key, other] : aux::partOf(architecture, "ui"))
    for (const auto& [index, line] : aux::partOf(other, "connections"))
      if (const std::string path = line.get("group", ""); path.substr(0, path.find('.')) == name)
        lines.push_back({"", line});
  // Without lines the group gets no "ui" node that it did not have.
  if (lines.empty())
    return;
  entry.put("type", "connections");
  entry.add_child("connections", lines);
  const auto ui = group.get_child_optional("ui");
  (ui ? *ui : group.add_child("ui", {})).push_back({"", entry});
}

/// Finds a group in an architecture file.
aux::ConfigurationNode readGroupNode(const std::string& groupName, const aux::Path& path)
{
  const aux::ConfigurationNode tree = readOtherArchitecture(path);
  const auto groups = tree.find("groups");
  if (groups == tree.not_found())
    LIRKA_THROW(aux::NotFoundException, "Could not find any groups in file " + path.toString(true));
  // The name is a literal key among the direct children of "groups", so a dot in it does not
  // descend, and groups inside other groups are not found.
  const auto group = groups->second.find(groupName);
  if (group == groups->second.not_found())
    LIRKA_THROW(aux::NotFoundException,
                "Could not find group with name " + groupName + " in file " + path.toString(true));
  // A copy, because the lines are added to it while the tree stays as read.
  aux::ConfigurationNode found = group->second;
  addLinesInside(found, groupName, tree);
  return found;
}
}

aux::Path Group::getLinkedFileToWrite() const
{
  // A path noted for one folder need not lead to the same file from another. Once the architecture
  // has moved, the file actually read is written instead, provided that it still exists. Paths of
  // the program itself do not depend on the folder and stay as they are.
  const bool isSeenAsBefore = mFolderOfLink == aux::getCurrentArchitectureDirectory().absolutePath();
  const bool isOfProgram = mLinkedFile.isResource() || mLinkedFile.isPluginRelative() || mLinkedFile.isTestFile();
  return isSeenAsBefore || isOfProgram || !mFoundLinkedFile.exists() ? mLinkedFile : mFoundLinkedFile;
}

aux::ConfigurationNode Group::seenFromHere(const aux::ConfigurationNode& values) const
{
  // The members stay as noted for mFolderOfLink and only the copy is adapted. Saving in one folder
  // and then in another therefore starts from the same values both times.
  aux::ConfigurationNode seen = values;
  aux::startPathsAt(seen, aux::getCurrentArchitectureDirectory(), mFolderOfLink);
  return seen;
}

aux::ConfigurationNode Group::getLinkedDefaults() const { return seenFromHere(mLinkedDefaults); }
aux::ConfigurationNode Group::getUnclaimedValues() const { return seenFromHere(mUnclaimedValues); }

void Group::readLinkedGroup(const std::string& groupName, const aux::Path& path)
{
  // The definition may be linked in turn, or its file missing now. Saving must not lose or change this link.
  const aux::FoundFile found = aux::findFileToRead(path);
  const aux::Path file = found.path.absolute();
  const QString folder = aux::getCurrentArchitectureDirectory().absolutePath();
  // Sets the whole link from values captured by copy, since reading the definition can overwrite
  // the members. It runs three ways: before the reading, which needs the name and file; after it,
  // to replace whatever link the definition brought along; and after a failure.
  const auto keepLink = [=, templateName = mLinkedTemplateName] {
    mLinkedGroupName = groupName;
    mLinkedFile = found.isFoundAgain ? path : file;
    mFoundLinkedFile = file;
    mFolderOfLink = folder;
    mLinkedTemplateName = templateName;
    // Written anew in each call, so after a successful reading these are the parameter values of
    // the definition, not those from before it.
    mLinkedDefaults.clear();
    for (const aux::ParameterPtr& parameter : mCustomParameters)
      parameter->writeToNode(mLinkedDefaults);
  };
  keepLink();
  try
  {
    const aux::LossWhileReading ofAnotherFile;
    readLinkedContent(file);
  }
  catch (...)
  {
    // The link is restored and announced before the exception goes on, so a group whose file is
    // missing is still linked and is saved as such.
    keepLink();
    mLinkedChangedSignal(true);
    throw;
  }
  keepLink();
  mLinkedChangedSignal(true);
}

namespace
{
/// The definitions of linked groups that this thread is reading, one because of the other.
thread_local std::vector<std::string> definitionsBeingRead;
}

void Group::readLinkedContent(const aux::Path& file)
{
  mDefinitionErrorCount = 1; // which remains where the file or its group is missing
  // Group and absolute file together make the key, so groups of the same name in different files
  // do not count as one.
  const std::string definition = mLinkedGroupName + " of " + mLinkedFile.absolute().toString();
  // If A contains a link to B and B one to A, reading would never end. The list then holds A and B
  // when A is asked for again, and this stops it. Two groups side by side may share a definition,
  // as the first has left the list before the second begins.
  if (std::count(definitionsBeingRead.begin(), definitionsBeingRead.end(), definition) != 0)
    LIRKA_THROW(aux::InvalidValueException, "The group \"" + getFullPath() + "\" is linked to the group \""
                                              + mLinkedGroupName + "\" of " + mLinkedFile.toString(true)
                                              + ", which contains it.");
  definitionsBeingRead.push_back(definition);
  // Set up only after the push. The exception above must not remove anything, because the entry it
  // found belongs to an outer call.
  const aux::CallOnScopeExit isRead([] { definitionsBeingRead.pop_back(); });
  aux::ConfigurationNode node = readGroupNode(mLinkedGroupName, file);
  // The definition carries its own name; overwriting it in the node lets this group keep the name
  // it has here.
  aux::ParameterTemplateDetails::writeText(node, "name", getName());
  const aux::ReadingOther reading(file);
  readDefinition(node, file);
}

// The try block spans the whole body. Bad entries are counted and passed on with the file in
// front: two failures give two messages and a count of 2. Any other exception passes through and
// leaves the count at 1.
void Group::readDefinition(const aux::ConfigurationNode& node, const aux::Path& file)
try
{
  readConfiguration(node);
  mDefinitionErrorCount = 0;
}
catch (const ArchitectureLoadingException& failures)
{
  Errors errors;
  for (const std::string& failure : failures.getMessages())
    errors.push_back("In " + file.toString() + ": " + failure); // Users look for it in the file that they have opened.
  mDefinitionErrorCount = errors.size();
  LIRKA_RAISE(ArchitectureLoadingException(errors));
}

size_t Group::countDefinitionErrors() const
{
  // Groups that are not linked add up what their inner groups report: linked ones with 2 errors
  // and 1 error make 3.
  size_t count = mDefinitionErrorCount;
  if (!isLinked()) // which counts those of the groups in it, too
    for (const GroupPtr& inner : findAll<Group>())
      count += inner->countDefinitionErrors();
  return count;
}

void Group::readLinkedTemplate(const std::string& templateName)
{
  // Set before the lookup, so the link remains if that throws, and before readLinkedGroup, which
  // copies the name from this member and puts it back after reading.
  mLinkedTemplateName = templateName;
  mDefinitionErrorCount = 1; // which remains while the plug-in that offers it is missing
  mLinkedChangedSignal(true);
  const auto declaration = aux::Singleton<GroupDeclarationManager>::getInstance()->getDeclaration(templateName);
  readLinkedGroup(declaration->getGroupName(), declaration->getFileName());
}

ElementPtr Group::createLinkedGroup(const std::string& groupName, const std::string& fileName)
{
  return createLinkedTemplate(groupName, fileName, "");
}

ElementPtr Group::createLinkedTemplate(const std::string& groupName, const std::string& fileName,
                                       const std::string& templateName)
{
  const auto group = boost::make_shared<Group>();
  group->postConstructor();
  // Has to precede readLinkedGroup, which takes the template name from the member.
  group->mLinkedTemplateName = templateName;
  add(group, getFreeName(groupName));
  try
  {
    group->readLinkedGroup(groupName, fileName);
  }
  catch (const ArchitectureLoadingException&)
  {
    throw; // What could be read is there.
  }
  catch (...)
  {
    // Here nothing usable came of it, for example because the file has no such group, so the group
    // added above is taken out again.
    remove(group, false);
    throw;
  }
  return group;
}

// Brings in the group as a copy and notes no link to the file. The file is read before anything is
// added, so a missing file or group leaves this group unchanged. Later failures leave the imported
// group in place with what could be read.
ElementPtr Group::importGroupFromFile(const std::string& groupName, const aux::Path& path)
{
  aux::ConfigurationNode node = readGroupNode(groupName, path);
  // The key in the file serves as the name where the node has none of its own.
  if (node.find("name") == node.not_found())
    node.push_back({"name", aux::ConfigurationNode(groupName)});
  const auto group = boost::make_shared<Group>();
  group->postConstructor();
  add(group, getUniqueIdentifier("imported group"));
  // The group has joined under a provisional name. Its final one is written into the node, so that
  // reading gives it a name that is free here.
  aux::ParameterTemplateDetails::writeText(node, "name", getFreeName(withoutFault(node.get<std::string>("name", ""))));
  const aux::ReadingOther reading(path);
  group->readConfiguration(node);
  return group;
}

ElementPtr Group::importStepFromFile(const std::string& stepName, const std::string& fileName)
{
  const aux::ConfigurationNode tree = readOtherArchitecture(fileName);
  const auto steps = tree.find("steps");
  if (steps == tree.not_found())
    LIRKA_THROW(aux::NotFoundException, "Could not find any steps in file " + fileName);
  // Steps are keyed by class, and several can share one, so the name inside each node decides. The
  // first match is taken.
  for (const auto& [classId, node] : steps->second)
  {
    const auto name = node.find("name");
    if (name == node.not_found() || name->second.data() != stepName)
      continue;
    const ElementPtr element = aux::Singleton<ElementFactory>::getInstance()->allocate(classId);
    element->postConstructor();
    const aux::ReadingOther reading(fileName);
    aux::FirstFailure failure; // What could be read of the step joins all the same.
    // The capture gives the structured binding a name of its own, as C++17 lambdas cannot capture
    // one directly. A failure is held back until the step has been added, so the caller gets the
    // exception with the step already in the group.
    failure.attempt([&, &node = node] { element->readConfiguration(node); });
    add(element, getFreeName(withoutFault(stepName))); // only now, since those who are in the group compute
    failure.rethrow();
    return element;
  }
  LIRKA_THROW(aux::NotFoundException, "Could not find step with name " + stepName + " in file " + fileName);
}
}
