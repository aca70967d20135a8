/*
 * Registers the classes of one plug-in and completes their declarations from an XML file. Reading
 * goes down level by level: readDescription() takes the "plugin" root, readDeclarations() the
 * nodes below "declarations", and readDeclaration() finds the declaration that a node names and
 * lets it read the node. Declarations must therefore have been added before the file is read, and
 * nodes for other classes are skipped with a warning. A class that fails to register is logged and
 * does not keep the rest from being registered.
 */
#include "auxiliaries/PluginDeclarationList.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/xmlFile.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
PluginDeclarationPtr PluginDeclarationList::findPluginDeclaration(const std::string& className) const
{
  for (const PluginDeclarationPtr& declaration : mDeclarations)
    if (declaration->getClassName() == className)
      return declaration;
  LIRKA_THROW(UnknownNameException, "Could not find declaration for class name.");
}

void PluginDeclarationList::declareAll() const
{
  for (const PluginDeclarationPtr& declaration : mDeclarations)
    try
    {
      declaration->declare();
    }
    catch (const std::exception& error) // Architectures need the other classes all the same.
    {
      Singleton<Log>::getInstance()->error("The plugin \"" + declaration->getSource() + "\" goes without its class \""
                                             + declaration->getClassName() + "\": " + error.what(),
                                           __PRETTY_FUNCTION__);
    }
}

void PluginDeclarationList::setSource(const std::string& plugin)
{
  for (const PluginDeclarationPtr& declaration : mDeclarations)
    declaration->setSource(plugin);
}

void PluginDeclarationList::readDescription(const std::string& fileName)
{
  const char* const source = "lirka::proc::PluginDeclaration::readDescription(const std::string&)";
  ConfigurationNode tree;
  readXmlFile(fileName, tree);
  const auto root = tree.find("plugin");
  if (root == tree.not_found())
  {
    Singleton<Log>::getInstance()->warning("Plugin description file \"" + fileName
                                             + "\"doesn't have the right root node (\"plugin\" node not found).",
                                           source);
    // Returning instead of throwing lets the plug-in go on with what its declarations were given
    // in code.
    return;
  }
  for (const auto& [name, node] : root->second)
  {
    if (name == "declarations")
      readDeclarations(node);
    else
      Singleton<Log>::getInstance()->warning(
        "Found an unhandled node type in lirka::proc::PluginDeclaration::readDescription for \"" + fileName
          + "\". Unhandled type is: \"" + name + "\"",
        source);
  }
}

void PluginDeclarationList::readDeclarations(const ConfigurationNode& node)
{
  for (const auto& [name, child] : node)
  {
    if (name != "plugin" && name != "element")
    {
      Singleton<Log>::getInstance()->warning(
        "Found an unhandled node type in lirka::aux::PluginDeclarationList::readDeclarations. Unhandled type is: \""
          + name + "\"",
        __PRETTY_FUNCTION__);
      continue;
    }
    // Apart from this warning, both node names are read alike.
    if (name == "element")
      Singleton<Log>::getInstance()->warning("Declaration uses the old \"element\" node. This is deprecated and will "
                                             "be removed in future versions.",
                                             __PRETTY_FUNCTION__);
    readDeclaration(child);
  }
}

void PluginDeclarationList::readDeclaration(const ConfigurationNode& node)
{
  // Without a class attribute get() throws, which ends the reading of the whole file. A class that
  // is merely unknown costs only its own node.
  const std::string className = node.get<std::string>("<xmlattr>.class");
  PluginDeclarationPtr declaration;
  try
  {
    declaration = findPluginDeclaration(className);
  }
  catch (const UnknownNameException&)
  {
    // The first declaration can speak for all, since setSource() gives the whole list the same
    // source. It has to be set before the description is read, or the warning names no plug-in.
    const std::string plugin = mDeclarations.empty() ? "" : mDeclarations.front()->getSource();
    Singleton<Log>::getInstance()->warning("Could not find a declaration for class \"" + className
                                             + "\" while reading plugin declaration"
                                             + (plugin.empty() ? "" : " for " + plugin) + ".",
                                           __PRETTY_FUNCTION__);
    return;
  }
  declaration->read(node);
}
}
