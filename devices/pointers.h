/*
 * Declares the main device classes without defining them, so that headers can name them and their
 * pointers without including the classes themselves. The macro is undefined at the end and does
 * not leak into other files.
 */
#pragma once

#include <boost/smart_ptr/shared_ptr.hpp>
#include <boost/smart_ptr/weak_ptr.hpp>

/// The classes of the device core with the pointers that hold their objects.
namespace lirka::dev
{
// LIRKA_POINTERS(Channel) yields ChannelPtr, ConstChannelPtr and ChannelWeakPtr.
#define LIRKA_POINTERS(Class)                                                                                          \
  class Class;                                                                                                         \
  using Class##Ptr = boost::shared_ptr<Class>;                                                                         \
  using Const##Class##Ptr = boost::shared_ptr<const Class>;                                                            \
  using Class##WeakPtr = boost::weak_ptr<Class>;

LIRKA_POINTERS(Channel)
LIRKA_POINTERS(Component)
LIRKA_POINTERS(ComponentSlot)
LIRKA_POINTERS(KinematicChain)
LIRKA_POINTERS(Robot)

#undef LIRKA_POINTERS
}
