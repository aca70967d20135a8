/*
 * Declares the core classes by name only and gives each a set of Boost smart pointer aliases, so
 * that headers can pass objects around without including their classes. Code that calls members of
 * such an object, or casts its pointer dynamically, still needs the header of the class.
 */
#pragma once

#include <boost/property_tree/ptree_fwd.hpp>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <boost/smart_ptr/weak_ptr.hpp>

/// The classes of the processing core with the pointers that hold their objects.
namespace lirka::aux
{
class Data;
class MatData;
using ConfigurationNode = boost::property_tree::ptree;
using DataPtr = boost::shared_ptr<Data>;
using ConstDataPtr = boost::shared_ptr<const Data>;
using MatDataPtr = boost::shared_ptr<MatData>;
using ConstMatDataPtr = boost::shared_ptr<const MatData>;
}

namespace lirka::proc
{
// For Step this yields the class declaration, StepPtr, ConstStepPtr and StepWeakPtr. It declares
// the class in the namespace where it is expanded, so it must be used in the one the class belongs
// to.
#define LIRKA_POINTERS(Class)                                                                                          \
  class Class;                                                                                                         \
  using Class##Ptr = boost::shared_ptr<Class>;                                                                         \
  using Const##Class##Ptr = boost::shared_ptr<const Class>;                                                            \
  using Class##WeakPtr = boost::weak_ptr<Class>;

LIRKA_POINTERS(Arguments)
LIRKA_POINTERS(Connectable)
LIRKA_POINTERS(CppScript)
LIRKA_POINTERS(DataConnection)
LIRKA_POINTERS(DataSlot)
LIRKA_POINTERS(Element)
LIRKA_POINTERS(ExternalData)
LIRKA_POINTERS(Group)
LIRKA_POINTERS(LoopedTrigger)
LIRKA_POINTERS(OwnedData)
LIRKA_POINTERS(PlotData)
LIRKA_POINTERS(Step)
LIRKA_POINTERS(Trigger)
LIRKA_POINTERS(TriggerConnection)
LIRKA_POINTERS(Triggerable)

#undef LIRKA_POINTERS
}
