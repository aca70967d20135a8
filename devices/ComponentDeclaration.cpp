/*
 * Instantiates the templates of the component registry once, for the units that see them only as
 * extern templates.
 */
#include "devices/ComponentDeclaration.h"

#include "devices/Component.h"

template class lirka::aux::FactoryManager<lirka::dev::ComponentPtr>;
template class lirka::aux::DeclarationManagerTemplate<lirka::dev::ComponentPtr>;
template class lirka::aux::Singleton<lirka::dev::ComponentFactory>;
template class lirka::aux::Singleton<lirka::dev::ComponentDeclarationManager>;
