#pragma once

#include "auxiliaries/Log.h"
#include "processing/ElementDeclaration.h"

#include <boost/function.hpp>
#include <type_traits>

namespace lirka::proc
{
/// Declares the element class T, whose icon the view class V draws.
template<class T, class V = gui::DefaultConnectableIconView>
class ElementDeclarationTemplate
  : public aux::PluginDeclarationTemplate<ElementPtr, boost::shared_ptr<T>, ElementDeclaration>
{
public:
  explicit ElementDeclarationTemplate(const std::string& category, const std::string& classId = "")
    : aux::PluginDeclarationTemplate<ElementPtr, boost::shared_ptr<T>, ElementDeclaration>(category, classId)
  {}

  gui::ConnectableIconView* makeIconView() const override
  {
    // So that only classes with a view of their own need the headers of the graphics scene.
    if constexpr (std::is_same_v<V, gui::DefaultConnectableIconView>)
      return gui::makeDefaultIconView();
    else
      return new V();
  }
};

/// What the palette and the registry know of an element class.
struct ElementDescription
{
  const char* classId;
  const char* category;
  const char* icon;
  const char* description;
  std::vector<const char*> deprecatedIds = {};
};

/// Completes a declaration, with plots for example.
using CompleteDeclaration = boost::function<void(ElementDeclaration&)>;

/// What a plug-in adds to its list for each of its element classes.
template<class T, class V = gui::DefaultConnectableIconView>
boost::shared_ptr<ElementDeclaration> describeElement(const ElementDescription& element,
                                                      const CompleteDeclaration& complete = CompleteDeclaration())
{
  const boost::shared_ptr<ElementDeclaration> declaration(
    new ElementDeclarationTemplate<T, V>(element.category, element.classId));
  declaration->setIconPath(element.icon);
  declaration->setDescription(element.description);
  for (const char* id : element.deprecatedIds)
    declaration->deprecatedName(id);
  if (complete)
    complete(*declaration);
  return declaration;
}

/// Registers an element class, normally as the last line of its source:
///   const bool declared = declareElement<Sum>({"lirka.processing.steps.Sum", "Algebra", ":/steps/sum.svg", "..."});
/// A failure is logged and answered with false, since an exception would end the program before main().
template<class T, class V = gui::DefaultConnectableIconView>
bool declareElement(const ElementDescription& element, const CompleteDeclaration& complete = CompleteDeclaration())
{
  try
  {
    describeElement<T, V>(element, complete)->declare();
    return true;
  }
  catch (const std::exception& error)
  {
    aux::Singleton<aux::Log>::getInstance()->error(error.what(), "lirka::proc::declareElement", element.classId);
    return false;
  }
}
}
