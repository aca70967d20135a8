// Linked after all other sources, so that everything is declared when the dynamics library comes in and uses it.
#include "auxiliaries/systemFunctions.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Group.h"

#include <dlfcn.h>

namespace lirka::proc
{
namespace
{
bool declareGroup()
{
  const auto declaration =
    describeElement<Group>({"lirka.processing.Group", "Programming", ":/group.svg", "A grouping element for steps."});
  declaration->declare();
  declaration->deprecate(""); // Only now: this concerns the palette, and no group is worth a warning.
  return true;
}

[[maybe_unused]] const bool groupDeclared = declareGroup();

bool loadDynamicsLibrary()
{
  // Found beside this library. Loading it runs its own registrations.
  if (dlopen("liblirkadyn.so", RTLD_NOW | RTLD_GLOBAL))
    return true;
  aux::Singleton<aux::Log>::getInstance()->error("Failed to load dynamics library. You may be missing some processing "
                                                 "steps. Windows says: \""
                                                   + aux::windows::getLastError() + "\".",
                                                 "lirka/processing/Network : declare()");
  return false;
}

[[maybe_unused]] const bool dynamicsLoaded = loadDynamicsLibrary();
}
}
