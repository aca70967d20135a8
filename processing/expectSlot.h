#pragma once

#include "processing/pointers.h"
#include "units/Units.h"

#include <map>
#include <set>
#include <string>
#include <vector>

namespace lirka::proc
{
/// For whatever connects or records steps that it has made anew: those of a missing robot cannot know their slots.
void expectSlot(const ElementPtr& element, unsigned int role, const std::string& slot);

/// The path is that in the group, as "element.slot".
void expectSlot(Group& group, const std::string& path, unsigned int role);

/// For a connection that a file holds, by the paths in the group: lets the step of a robot keep one that its present
/// component has no slot for, and returns whether it does.
bool keepForLater(Group& group, const std::string& source, const std::string& target);
/// The same for a recording.
bool keepForLater(const ElementPtr& element, unsigned int role, const std::string& slot, const unit::Time& interval);
void forgetFormerRecording(const ElementPtr& element, const std::string& output);
/// For one that an undone edit brings back: its step may have got the slot since. connectFormerLines() then connects
/// it.
void keepInAnyCase(Group& group, const std::string& source, const std::string& target);
void connectFormerLines(const Group& root);
/// What is kept for connections of these elements.
void forgetFormerLines(const Group& root, const std::set<const Element*>& elements);
/// Whether such a connection is kept now.
bool isKeptForLater(const Group& group, const std::string& source, const std::string& target);
/// Whether any leads through the group's connector, which is not free then.
bool isConnectorKeptForLater(Group& group, const std::string& connector);
/// What is kept like that where no inner group holds both ends, and the recordings of all steps by data path.
std::vector<std::pair<std::string, std::string>> listFormerLines(const Group& group);
std::map<std::string, unit::Time> getFormerRecordings(const Group& root);
}
