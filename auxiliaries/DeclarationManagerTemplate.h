/*
 * Collects declarations in one list and again by category, and finds the one that belongs to a
 * given object. Both containers share the same declaration objects, and nothing is ever taken out.
 */
#pragma once

#include "auxiliaries/PluginDeclarationTemplate.h"

#include <map>
#include <set>
#include <vector>

namespace lirka::aux
{
/// All declarations of one kind: Singleton<DeclarationManagerTemplate<BasePtr>>::getInstance().
template<class BasePtr> class DeclarationManagerTemplate
{
public:
  using DeclarationPtr = boost::shared_ptr<const PluginDeclarationBaseTemplate<BasePtr>>;

  // The category is read once, here. Adding a declaration twice lists it twice.
  void addDeclaration(DeclarationPtr declaration)
  {
    mDeclarations.push_back(declaration);
    mCategories[declaration->getCategory()].push_back(declaration);
  }

  /// In the order of their declaration.
  const std::vector<DeclarationPtr>& getDeclarations() const { return mDeclarations; }

  const std::vector<DeclarationPtr>& getCategoryEntries(const std::string& category) const
  {
    const auto entries = mCategories.find(category);
    // An unknown category is an error, not an empty list, so take names from listCategories().
    if (entries == mCategories.end())
      LIRKA_THROW(UnknownNameException, "Category \"" + category + " is not known.");
    return entries->second;
  }

  std::set<std::string> listCategories() const
  {
    std::set<std::string> names;
    for (const auto& category : mCategories)
      names.insert(category.first);
    return names;
  }

  DeclarationPtr getDeclarationOf(BasePtr object) const
  {
    const auto factories = Singleton<FactoryManager<BasePtr>>::getInstance();
    for (const DeclarationPtr& declaration : mDeclarations)
      if (declaration->isObjectInstanceOf(object) && declaration->getClassName() == factories->getTypeId(object))
        return declaration;
    LIRKA_THROW(UnknownTypeException, "Could not find the declaration for the given object.");
  }

private:
  std::vector<DeclarationPtr> mDeclarations;
  std::map<std::string, std::vector<DeclarationPtr>> mCategories;
};
}
