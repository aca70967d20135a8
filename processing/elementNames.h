#pragma once

#include "processing/pointers.h"

#include <string>

namespace lirka::proc
{
/// The trigger that drives the looped elements of an architecture that no other one drives.
constexpr const char* DEFAULT_THREAD = "default thread";
constexpr const char* FORMER_DEFAULT_THREAD = "default trigger"; // as older files call it

/// What is wrong with the name of an element, as a sentence; empty for a good name.
std::string findFaultInName(const std::string& name, bool isLoopedTrigger);
/// The nearest good name, which may be taken.
std::string withoutFault(const std::string& name);

/// Gives each element in the file of a group whose name nobody could use a free valid one, with a warning. Connections,
/// listeners, parameter links and recordings follow.
void repairNames(const Group& group, aux::ConfigurationNode& node);
/// Lets the same follow in the file of a group when an element there or below it gets another path.
void renameInFile(aux::ConfigurationNode& group, const std::string& from, const std::string& to);
}
