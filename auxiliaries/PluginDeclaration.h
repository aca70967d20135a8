#pragma once

#include <boost/property_tree/ptree_fwd.hpp>
#include <string>
#include <vector>

class QIcon;
class QString;

namespace lirka::aux
{
using ConfigurationNode = boost::property_tree::ptree;

/// Describes one class that can be created by name, and enters it into the registry of its kind.
class PluginDeclaration
{
public:
  PluginDeclaration() = default;
  PluginDeclaration(const std::string& className, const std::string& category);
  virtual ~PluginDeclaration() = default;

  virtual void declare() const = 0;
  virtual std::string getClassName() const { return mClassName; }
  virtual std::string getPluginType() const { return ""; }
  /// Reads settings from the declaration's node in a plug-in's description file.
  void read(const ConfigurationNode& node) { customRead(node); }

  const std::string& getCategory() const { return mCategory; }
  const std::string& getDescription() const { return mDescription; }
  void setDescription(const std::string& description) { mDescription = description; }
  /// The first sentence, without its full stop.
  std::string getShortDescription() const;
  const std::string& getIconPath() const { return mIconPath; }
  void setIconPath(const std::string& path) { mIconPath = path; }
  /// The icon path, or that of a stand-in when it names no icon among the compiled-in resources.
  QString determinedIconPath() const;
  QIcon getIcon() const;
  /// The plug-in that brought the class; empty for built-in classes.
  const std::string& getSource() const { return mSource; }

  void deprecate(const std::string& description);
  bool isDeprecated() const { return mDeprecated; }
  const std::string& getDeprecationDescription() const { return mDeprecationDescription; }
  void deprecatedName(const std::string& name) { mDeprecatedNames.push_back(name); }
  const std::vector<std::string>& deprecatedNames() const { return mDeprecatedNames; }
  bool isDeprecatedName(const std::string& name) const;

  std::string getClassNameWithoutNamespace() const;
  std::string getNamespaceName() const;

private:
  friend class PluginDeclarationList;

  virtual void customRead(const ConfigurationNode&) {}
  void setSource(const std::string& plugin) { mSource = plugin; }

  std::string mClassName;
  std::string mCategory;
  bool mDeprecated = false;
  std::string mDeprecationDescription;
  std::vector<std::string> mDeprecatedNames;
  std::string mSource;
  std::string mIconPath;
  std::string mDescription;
};
}
