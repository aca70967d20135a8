#pragma once

#include "auxiliaries/Path.h"
#include "auxiliaries/PluginDeclaration.h"
#include "auxiliaries/Singleton.h"
#include "processing/pointers.h"

#include <boost/smart_ptr/enable_shared_from_this.hpp>
#include <map>

namespace lirka::proc
{
/// A ready-made group in an architecture file, offered under a template name. Hold it by a shared pointer.
class GroupDeclaration : public aux::PluginDeclaration, public boost::enable_shared_from_this<GroupDeclaration>
{
public:
  GroupDeclaration(const std::string& templateName, const aux::Path& file, const std::string& groupName,
                   const std::string& category);

  void declare() const override;
  std::string getPluginType() const override { return "group template"; }
  std::string getFileName() const { return mFile.absolute().toString(); }
  const std::string& getGroupName() const { return mGroupName; }

private:
  aux::Path mFile;
  std::string mGroupName;
};

using ConstGroupDeclarationPtr = boost::shared_ptr<const GroupDeclaration>;

/// All group templates: Singleton<GroupDeclarationManager>::getInstance().
class GroupDeclarationManager
{
public:
  virtual ~GroupDeclarationManager() = default;

  void addDeclaration(ConstGroupDeclarationPtr declaration);
  ConstGroupDeclarationPtr getDeclaration(const std::string& templateName) const;
  ConstGroupDeclarationPtr getDeclarationNoThrow(const std::string& templateName) const;
  /// Returns whether there was one.
  bool removeDeclaration(const std::string& templateName) { return mDefinitions.erase(templateName) > 0; }
  const std::map<std::string, ConstGroupDeclarationPtr>& getDefinitions() const { return mDefinitions; }
  /// Adds a copy of the template's group, or with link a group that goes on referring to the template's file.
  ElementPtr addGroupTemplateToGroup(const std::string& templateName, GroupPtr group, bool link) const;

private:
  friend class aux::Singleton<GroupDeclarationManager>;
  GroupDeclarationManager() = default;

  std::map<std::string, ConstGroupDeclarationPtr> mDefinitions;
};
}

extern template class lirka::aux::Singleton<lirka::proc::GroupDeclarationManager>;
