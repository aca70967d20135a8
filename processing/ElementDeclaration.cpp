/*
 * Implements what is common to the declarations of element classes: predefined plots, the check of
 * the identifier, and an icon and description read from configuration. It also instantiates the
 * factory and declaration manager templates for elements, which the header declares extern.
 */
#include "processing/ElementDeclaration.h"

#include "processing/Element.h"
#include "processing/PlotData.h"

#include <boost/property_tree/ptree.hpp>

template class lirka::aux::FactoryManager<lirka::proc::ElementPtr>;
template class lirka::aux::DeclarationManagerTemplate<lirka::proc::ElementPtr>;
template class lirka::aux::Singleton<lirka::proc::ElementFactory>;
template class lirka::aux::Singleton<lirka::proc::ElementDeclarationManager>;

namespace lirka::proc
{
ElementDeclaration::PlotDefinition::PlotDefinition(const std::string& name, const std::string& iconPath)
  : mName(name),
    mIconPath(iconPath)
{}

void ElementDeclaration::PlotDefinition::appendData(unsigned int role, const std::string& name, bool ignoreIfMissing,
                                                    const std::string& plotClass)
{
  mData.push_back(boost::make_shared<PlotData>(role, name, ignoreIfMissing, plotClass));
}

// The base takes the two texts in the opposite order. A category such as "Algebra" passed as the
// identifier holds no dot and fails the assertion; an empty identifier passes.
ElementDeclaration::ElementDeclaration(const std::string& category, const std::string& classId)
  : PluginDeclarationBaseTemplate(classId, category)
{
  // Both arguments are texts, so the compiler takes them in either order.
  LIRKA_ASSERT(classId.empty() || classId.find('.') != std::string::npos);
}

// An entry that is absent leaves the present icon or description as it was.
void ElementDeclaration::customRead(const aux::ConfigurationNode& node)
{
  if (const auto icon = node.get_child_optional("icon"))
    setIconPath(icon->data());
  if (const auto description = node.get_child_optional("description"))
    setDescription(description->data());
}

std::string getElementTypeId(ConstElementPtr element)
{
  return aux::Singleton<ElementFactory>::getInstance()->getTypeId(element);
}
}
