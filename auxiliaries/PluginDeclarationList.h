#pragma once

#include "auxiliaries/PluginDeclaration.h"

#include <boost/smart_ptr/shared_ptr.hpp>
#include <cstdint>

namespace lirka::aux
{
using PluginDeclarationPtr = boost::shared_ptr<PluginDeclaration>;

/// The classes that one plug-in brings, in the order in which it added them. For the main thread.
class PluginDeclarationList
{
public:
  void add(PluginDeclarationPtr declaration) { mDeclarations.push_back(declaration); }
  uint64_t size() const { return mDeclarations.size(); }
  /// Throws std::out_of_range.
  PluginDeclarationPtr at(uint64_t index) const { return mDeclarations.at(index); }
  /// Throws UnknownNameException. Old names of a class are not considered.
  PluginDeclarationPtr findPluginDeclaration(const std::string& className) const;

  /// Enters all classes into their registries. Those that cannot be entered, since their id is taken, are logged.
  void declareAll() const;

  /// Completes the declarations by what a plug-in's description file says of them.
  /// Throws boost::property_tree::ptree_error when the file cannot be read or names no class for a declaration.
  void readDescription(const std::string& fileName);

private:
  friend class PluginProxy;

  void setSource(const std::string& plugin);
  void readDeclarations(const ConfigurationNode& node);
  void readDeclaration(const ConfigurationNode& node);

  std::vector<PluginDeclarationPtr> mDeclarations;
};

using PluginDeclarationListPtr = boost::shared_ptr<PluginDeclarationList>;
}
