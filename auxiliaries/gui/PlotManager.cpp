#include "auxiliaries/gui/PlotManager.h"

#include "auxiliaries/Data.h"
#include "auxiliaries/Log.h"

namespace lirka::aux
{
template class Singleton<gui::PlotManager>;
template class Singleton<gui::PlotDeclarationMap>;
}

namespace lirka::aux::gui
{
namespace
{
const PlotDeclarationMap::NodePtr& rootOfTypes() { return Singleton<PlotDeclarationMap>::getInstance()->getRoot(); }
}

void PlotManager::declare(const ConstPlotDeclarationPtr& declaration)
{
  mDeclarations[getNormalizedTypeName(declaration->getClassName())] = declaration;
}

ConstPlotDeclarationPtr PlotManager::getDeclaration(const std::string& className) const
{
  const std::string normalized = getNormalizedTypeName(className);
  const auto found = mDeclarations.find(normalized);
  if (found == mDeclarations.end())
    LIRKA_THROW(NotFoundException,
                "Plot declaration for \"" + className + "\" (a.k.a. \"" + normalized + "\") not found.");
  return found->second;
}

ConstPlotDeclarationPtr PlotManager::getDefaultDeclarationFor(const ConstDataPtr& data) const
{
  const PlotDeclarationMap::NodePtr closest = rootOfTypes()->findClosestNode(data);
  const std::string name = getNormalizedTypeName(unmangleName(typeid(*data)));
  const bool isKnown = mDefaultPlots.count(name) > 0;
  if (const auto plot = findDefault(isKnown ? name : getNormalizedTypeName(closest->getTypeName())))
    return plot;
  if (closest->value().empty())
    LIRKA_THROW(NotFoundException, "Could not find a plot declaration for this type of data.");
  return closest->value().front();
}

ConstPlotDeclarationPtr PlotManager::findDefault(const std::string& typeName) const
{
  const auto plot = mDefaultPlots.find(typeName);
  if (plot == mDefaultPlots.end())
    return ConstPlotDeclarationPtr();
  const auto declaration = mDeclarations.find(plot->second);
  if (declaration != mDeclarations.end())
    return declaration->second;
  Singleton<Log>::getInstance()->warning("A default plot type was specified for \"" + typeName
                                           + "\", but its declaration could not be found. The plot type is: \""
                                           + plot->second + "\".",
                                         "lirka::aux::gui::PlotManager::getDefaultDeclarationFor");
  return ConstPlotDeclarationPtr();
}

void PlotManager::getPlotClassesFor(const ConstDataPtr& data, Declarations& declarations) const
{
  PlotDeclarationMap::Nodes nodes;
  rootOfTypes()->collectMatchingNodes(data, nodes);
  std::set<std::string> names;
  for (const PlotDeclarationMap::NodePtr& node : nodes)
    for (const ConstPlotDeclarationPtr& declaration : node->value())
      if (names.insert(declaration->getClassName()).second)
        declarations.insert(declaration);
}
}
