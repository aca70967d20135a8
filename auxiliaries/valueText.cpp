/*
 * Turns a truth value into a word and back. Reading trims a copy and minds upper and lower case,
 * so "True" is refused with the untrimmed text in the message.
 */
#include "auxiliaries/valueText.h"

#include "auxiliaries/Exceptions.h"

#include <boost/algorithm/string/trim.hpp>

namespace lirka::aux
{
std::string boolToText(bool value) { return value ? "true" : "false"; }

bool boolFromText(const std::string& text)
{
  const std::string word = boost::algorithm::trim_copy(text);
  if (word == "true" || word == "1")
    return true;
  if (word == "false" || word == "0")
    return false;
  LIRKA_THROW(ConversionFailedException, "Could not convert the string \"" + text + "\" to the requested type.");
}
}
