/*
 * Registers ready-made groups under template names and puts them into architectures. A declaration
 * hands itself to the one manager, which keeps it by name; addGroupTemplateToGroup() then looks it
 * up and lets the target group import or link what the declaration names.
 */
#include "processing/GroupDeclaration.h"

#include "processing/Group.h"

// The header declares this instance extern, so it has to be made here, once for the whole program.
template class lirka::aux::Singleton<lirka::proc::GroupDeclarationManager>;

namespace lirka::proc
{
GroupDeclaration::GroupDeclaration(const std::string& templateName, const aux::Path& file, const std::string& groupName,
                                   const std::string& category)
  : PluginDeclaration(templateName, category),
    mFile(file),
    mGroupName(groupName)
{}

void GroupDeclaration::declare() const
{
  // Throws unless a shared pointer already owns the declaration.
  aux::Singleton<GroupDeclarationManager>::getInstance()->addDeclaration(shared_from_this());
}

void GroupDeclarationManager::addDeclaration(ConstGroupDeclarationPtr declaration)
{
  const std::string name = declaration->getClassName();
  // emplace() leaves an earlier declaration of the name in place; the new one is refused.
  if (!mDefinitions.emplace(name, declaration).second)
    LIRKA_THROW(aux::NotFoundException, "A group declaration with name " + name + " already exists.");
}

ConstGroupDeclarationPtr GroupDeclarationManager::getDeclarationNoThrow(const std::string& templateName) const
{
  const auto found = mDefinitions.find(templateName);
  return found == mDefinitions.end() ? nullptr : found->second;
}

ConstGroupDeclarationPtr GroupDeclarationManager::getDeclaration(const std::string& templateName) const
{
  const ConstGroupDeclarationPtr declaration = getDeclarationNoThrow(templateName);
  if (!declaration)
    LIRKA_THROW(aux::NotFoundException,
                "Could not find groul template declaration with name \"" + templateName + "\".");
  return declaration;
}

ElementPtr GroupDeclarationManager::addGroupTemplateToGroup(const std::string& templateName, GroupPtr group,
                                                            bool link) const
{
  const ConstGroupDeclarationPtr declaration = getDeclarationNoThrow(templateName);
  if (!declaration)
    LIRKA_THROW(aux::NotFoundException, "A group declaration with name " + templateName + " could not be found.");
  // The link is told the template name as well, while a copy has no more to do with the template
  // afterwards.
  return link ? group->createLinkedTemplate(declaration->getGroupName(), declaration->getFileName(), templateName)
              : group->importGroupFromFile(declaration->getGroupName(), declaration->getFileName());
}
}
