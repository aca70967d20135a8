/*
 * Registers named values and finds them by id, name or pretty string. Lookups that find nothing
 * return the undefined entry instead of failing.
 */
#include "auxiliaries/Enum.h"

#include "auxiliaries/Exceptions.h"

namespace lirka::aux
{
Enum::Enum(unsigned int id, const std::string& name, const std::string& prettyString,
           const std::string& explanatoryString)
  : mId(id),
    mName(name),
    mPrettyString(prettyString),
    mExplanatoryString(explanatoryString)
{}

// Defined before all others, because each failed lookup falls back on this entry and at() would
// throw without it.
EnumBase::EnumBase(const std::string& prefix) { def(Enum(Enum::UNDEFINED, prefix + "UNDEFINED")); }

void EnumBase::def(const Enum& value)
{
  // Both checks come before the first insertion, so a rejected value leaves the maps as they were.
  if (mById.count(value.id()))
    LIRKA_THROW(DuplicateIdException, "A duplicate id value was provided for the Enum " + value.name());
  if (mByName.count(value.name()))
    LIRKA_THROW(DuplicateNameException, "A duplicate name was provided for the Enum " + value.name());
  mById[value.id()] = value;
  mByName[value.name()] = value;
  // The undefined entry can be looked up but is not listed among the values.
  if (value.id() != Enum::UNDEFINED)
    mList.push_back(value);
}

const Enum& EnumBase::get(unsigned int id) const
{
  const auto found = mById.find(id);
  return found == mById.end() ? mById.at(Enum::UNDEFINED) : found->second;
}

const Enum& EnumBase::get(const std::string& name) const
{
  const auto found = mByName.find(name);
  return found == mByName.end() ? get(Enum::UNDEFINED) : found->second;
}

const Enum& EnumBase::getFromPrettyString(const std::string& text) const
{
  const Enum* match = nullptr;
  // Goes on after a match, since a second entry with the same text must throw rather than lose to
  // the lower id.
  for (const auto& entry : mById)
  {
    if (entry.second.prettyString() != text)
      continue;
    if (match)
      LIRKA_THROW(DuplicateNameException, "This prettyString is ambiguous.");
    match = &entry.second;
  }
  return match ? *match : get(Enum::UNDEFINED);
}
}
