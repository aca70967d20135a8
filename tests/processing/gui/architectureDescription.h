#pragma once

#include "processing/Group.h"
#include "processing/Trigger.h"
#include "processing/gui/Group.h"

#include <cmath>
#include <set>
#include <sstream>

namespace lirka::proc::test
{
/// Places are added up when borders move, and may end a little beside 0.
inline std::string describePlace(double place) { return std::to_string(std::round(place * 1e6) / 1e6 + 0.0); }

/// One line for each value, with the way to it.
inline void describe(const lirka::aux::ConfigurationNode& node, const std::string& path, std::ostream& text)
{
  constexpr const char* UNDEFINED = "4294967295"; // as the dimensions of any input that is mapped to nothing
  const bool isPlace = path.find("/position") != std::string::npos;
  const bool isOfDragNode = path.find("/anchors/") != std::string::npos; // of which files keep whole numbers
  if (!node.data().empty() && node.data() != UNDEFINED)
    text << path << " = "
         << (isPlace        ? describePlace(node.get_value<double>())
             : isOfDragNode ? "about there"
                            : node.data())
         << "\n";
  size_t place = 0;
  for (const auto& [key, child] : node)
  {
    const std::string name = child.get("name", child.get("step", key.empty() ? std::to_string(place) : ""));
    describe(child, path + "/" + key + (name.empty() ? "" : "(" + name + ")"), text);
    ++place;
  }
}

/// What each element lets compute, in this order
inline void describeTriggers(const Group& group, std::ostream& text)
{
  for (const auto& [name, element] : group.getElements())
  {
    if (const auto inner = boost::dynamic_pointer_cast<const Group>(element)) // which never fires its own trigger
    {
      describeTriggers(*inner, text);
      continue;
    }
    const auto trigger = boost::dynamic_pointer_cast<Trigger>(element);
    const TriggerPtr leading = trigger ? trigger : dynamic_cast<Triggerable&>(*element).getFinishedTrigger();
    text << element->getFullPath() << " leads to";
    for (const auto& [level, triggered] : leading->getTriggeringOrder())
    {
      std::set<std::string> paths;
      for (const TriggerablePtr& triggerable : triggered)
        paths.insert(dynamic_cast<const Element&>(*triggerable).getFullPath());
      for (const std::string& path : paths)
        text << " " << level << ":" << path;
    }
    text << "\n";
  }
}

/// Files keep the names of parameters whose element has gone, but nobody reads them.
inline void dropBrokenEnds(lirka::aux::ConfigurationNode& architecture)
{
  for (auto& [key, links] : architecture)
    if (key == "groups")
      for (auto& [name, group] : links)
        dropBrokenEnds(group);
    else if (key == "parameter links")
      for (auto& [index, link] : links)
        for (const std::string end : {"source", "target"})
          if (link.get(end + " element", "") == "(not set)" || link.get(end + " parameter", "") == "(not set)")
          {
            link.erase(end + " element");
            link.erase(end + " parameter");
          }
}

/// Takes out the notes, of which those that come back lie above the others.
inline std::multiset<std::string> takeNotes(lirka::aux::ConfigurationNode& items)
{
  std::multiset<std::string> notes;
  for (auto item = items.begin(); item != items.end();)
  {
    const bool isNote = item->second.count("text") > 0;
    std::ostringstream text;
    describe(item->second, "note", text);
    if (isNote)
      notes.insert(text.str());
    item = isNote ? items.erase(item) : std::next(item);
  }
  return notes;
}

/// What the file would hold, and what follows from it.
inline std::string describe(const gui::Group& architecture)
{
  std::ostringstream text;
  lirka::aux::ConfigurationNode file = architecture.describeArchitecture();
  file.erase("ui view"); // which follows new containers
  if (const auto plots = file.get_child_optional("ui generic.open plots"))
    for (auto& [label, window] : *plots) // whose settings follow the data later
      window = lirka::aux::ConfigurationNode("open");
  dropBrokenEnds(file);
  for (const std::string& note : takeNotes(file.get_child("ui")))
    text << note;
  describe(file, "", text);
  describeTriggers(*architecture.getGroup(), text);
  return text.str();
}

/// The lines that only one of two descriptions has
inline std::string differences(const std::string& expected, const std::string& found)
{
  const auto linesOf = [](const std::string& description) {
    std::multiset<std::string> lines;
    std::istringstream text(description);
    for (std::string line; std::getline(text, line);)
      lines.insert(line);
    return lines;
  };
  const std::multiset<std::string> before = linesOf(expected), now = linesOf(found);
  std::string all;
  for (const std::string& line : before)
    if (before.count(line) != now.count(line))
      all += "\n  was " + line;
  for (const std::string& line : now)
    if (before.count(line) != now.count(line))
      all += "\n  now " + line;
  return all.empty() && expected != found ? "the order" : all;
}
}
