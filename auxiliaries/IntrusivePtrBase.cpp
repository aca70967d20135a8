/*
 * Deletes counted objects; the virtual destructor makes delete reach the derived class.
 */
#include "auxiliaries/IntrusivePtrBase.h"

namespace lirka::aux
{
IntrusivePtrBase::~IntrusivePtrBase() = default;

void IntrusivePtrBase::destroy(const IntrusivePtrBase* object) { delete object; }
}
