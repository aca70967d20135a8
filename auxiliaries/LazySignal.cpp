/*
 * Instantiates LazySignal once for each signature that the header declares extern. The two lists
 * must agree: a signature declared there but absent here would leave its users without definitions
 * when linking.
 */
#include "auxiliaries/LazySignal.h"

namespace lirka::aux
{
template class LazySignal<void()>;
template class LazySignal<void(bool)>;
template class LazySignal<void(int)>;
template class LazySignal<void(size_t)>;
template class LazySignal<void(double)>;
template class LazySignal<void(unsigned int)>;
template class LazySignal<void(unsigned int, unsigned int)>;
template class LazySignal<void(const std::string&)>;
template class LazySignal<void(const std::string&, const std::string&)>;
template class LazySignal<void(int, const std::string&)>;
template class LazySignal<void(unsigned int, const std::string&)>;
template class LazySignal<void(unsigned int, const std::string&, const std::string&)>;
}
