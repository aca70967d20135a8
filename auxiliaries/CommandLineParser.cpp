/*
 * Reads the arguments of a program into parsed flags and values, keyed by the long names that the
 * define methods have entered before. parse() walks the arguments once, with pendingOption
 * carrying an option from its own argument to the next one, its value. setParsedFlag() and
 * setParsedValue() store what comes from the command line and from configuration files alike, so
 * whatever is read last wins. Values are kept as text; findText() falls back to the default, and
 * getValue() converts on demand. The texts for the user and the written configuration draw on the
 * same maps.
 */
#include "auxiliaries/CommandLineParser.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/contains.h"
#include "auxiliaries/jsonFile.h"

#include <algorithm>
#include <boost/filesystem/operations.hpp>
#include <boost/property_tree/ptree.hpp>
#include <iostream>

namespace lirka::aux
{
const char* const CommandLineParser::M_STANDARD_OPTIONS_GROUP = "common options";
const char* const CommandLineParser::M_READ_CONFIG_COMMAND = "read-config-from-file";
const char* const CommandLineParser::M_WRITE_CONFIG_COMMAND = "write-config-to-file";
const char* const CommandLineParser::M_UNGROUPED_OPTIONS_NAME = "ungrouped";
// Stands among the groups in a file. readConfiguration() passes over this key, so a group of
// options by that name would not be read.
const char* const CommandLineParser::M_CFG_FILE_INCLUDE_TAG = "include";

CommandLineParser::CommandLineParser()
{
  defineFlag("help", "Displays help.", 'h', M_STANDARD_OPTIONS_GROUP);
  defineValue(M_READ_CONFIG_COMMAND, "Reads configuration options from a file.", 0, M_STANDARD_OPTIONS_GROUP);
  defineValue(M_WRITE_CONFIG_COMMAND, "Writes the chosen configuration options to a file.", 0,
              M_STANDARD_OPTIONS_GROUP);
}

// Definitions

void CommandLineParser::defineOption(const std::string& longName, const std::string& description, char shortName,
                                     const std::string& group)
{
  // Both checks come before the first change, so a refused option leaves no trace in the maps. No
  // letter means 0, which is never entered below and so passes the second check.
  if (mDescriptions.count(longName))
    LIRKA_THROW(DuplicateNameException, "Cannot add command line option \"" + longName + "\": already defined.");
  LIRKA_ASSERT(this->mAbbreviations.find(shortName) == this->mAbbreviations.end());
  mDescriptions[longName] = description;
  if (shortName)
    mAbbreviations[shortName] = longName;
  addOptionToGroup(group, longName);
}

void CommandLineParser::defineFlag(const std::string& longName, const std::string& description, char shortName,
                                   const std::string& group)
{
  defineOption(longName, description, shortName, group);
  mFlags.insert(longName);
}

void CommandLineParser::defineValue(const std::string& longName, const std::string& description, char shortName,
                                    const std::string& group)
{
  defineOption(longName, description, shortName, group);
}

void CommandLineParser::defineEnum(const std::string& longName, const std::string& description,
                                   boost::shared_ptr<EnumBase> enumType, char shortName, const std::string& group)
{
  defineOption(longName, description, shortName, group);
  mEnums[longName] = enumType;
}

void CommandLineParser::defineEnum(const std::string& longName, const std::string& description,
                                   boost::shared_ptr<EnumBase> enumType, unsigned int defaultId, char shortName,
                                   const std::string& group)
{
  defineEnum(longName, description, enumType, shortName, group);
  // Kept as a name, since getValue<Enum>() looks the text up in the enumeration.
  setDefaultValue(longName, enumType->get(defaultId).name());
}

void CommandLineParser::addOptionToGroup(const std::string& group, const std::string& longName)
{
  // Erasing a name that a group lacks does nothing. Afterwards the option stands in one group, and
  // is written and explained once.
  for (auto& entry : mGroups)
    entry.second.erase(longName);
  mGroups[group].insert(longName);
}

void CommandLineParser::setDefaultValue(const std::string& longName, const std::string& value)
{
  LIRKA_ASSERT(this->mDefaultValues.find(longName) == this->mDefaultValues.end());
  mDefaultValues[longName] = value;
}

// Parsing

void CommandLineParser::reportUnknown(const std::string& message, bool terminationAllowed)
{
  // Without termination, parsing goes on with the next argument or letter. std::exit() does not
  // destroy the local objects up the stack.
  mUnknownOptions.push_back(message);
  std::cout << "Error: " << message << std::endl;
  if (terminationAllowed)
    std::exit(-1);
}

void CommandLineParser::parse(int argc, const char* const* argv, bool terminationAllowed)
{
  mArguments.assign(argv, argv + argc);
  mParsedValues.clear();
  mParsedFlags.clear();
  mUnknownOptions.clear();
  std::optional<std::string> pendingOption; // expects the next argument as its value
  for (size_t i = 1; i < mArguments.size(); ++i)
    takeArgument(mArguments[i], terminationAllowed, pendingOption);
  if (pendingOption)
    LIRKA_THROW(InvalidValueException, "Error parsing options: still expecting a value at end of arguments.");
  if (hasParsedFlag("help"))
  {
    writeHelp(std::cout);
    if (terminationAllowed)
      std::exit(0);
  }
  // Comes after all arguments, so that the file also holds the options that follow this command.
  if (hasParsedValue(M_WRITE_CONFIG_COMMAND))
    writeConfigToFile(mParsedValues[M_WRITE_CONFIG_COMMAND]);
}

void CommandLineParser::takeArgument(const std::string& argument, bool terminationAllowed,
                                     std::optional<std::string>& pendingOption)
{
  // Asked first, so that a value may begin with a dash: "--write-config-to-file -x" names a file
  // "-x".
  if (pendingOption)
  {
    if (pendingOption->empty())
      LIRKA_THROW(InvalidValueException, "Option  expects a value, none was given.");
    setParsedValue(*pendingOption, argument);
    // Not before, for setParsedValue() gets a reference to the name inside.
    pendingOption.reset();
  }
  else if (argument.compare(0, 2, "--") == 0)
  {
    // Tested before the single dash, with which this one begins as well. All the rest is the name:
    // "--size=5" looks for an option called "size=5".
    const std::string longName = argument.substr(2);
    if (mDescriptions.count(longName))
      takeOption(longName, pendingOption);
    else
      reportUnknown("unknown command --" + longName, terminationAllowed);
  }
  else if (argument.compare(0, 1, "-") == 0)
    takeLetters(argument.substr(1), terminationAllowed, pendingOption);
  else
    mUnparsedValues.push_back(argument);
}

void CommandLineParser::takeOption(const std::string& longName, std::optional<std::string>& pendingOption)
{
  if (isFlag(longName))
    setParsedFlag(longName, true);
  else
    pendingOption = longName;
}

void CommandLineParser::takeLetters(const std::string& letters, bool terminationAllowed,
                                    std::optional<std::string>& pendingOption)
{
  // Flags take effect at once. In "-ho 5", where o takes a value, h sets its flag and o waits for
  // the 5.
  for (const char letter : letters)
  {
    const auto longName = mAbbreviations.find(letter);
    if (longName == mAbbreviations.end())
      reportUnknown("Unknown option: -" + std::string(1, letter), terminationAllowed);
    else
      takeOption(longName->second, pendingOption);
  }
}

void CommandLineParser::setParsedFlag(const std::string& longName, bool isSet)
{
  // A file may also take a flag back. Then all its repetitions go, or hasParsedFlag() would still
  // find one.
  if (isSet)
    mParsedFlags.push_back(longName);
  else
    mParsedFlags.erase(std::remove(mParsedFlags.begin(), mParsedFlags.end(), longName), mParsedFlags.end());
}

void CommandLineParser::setParsedValue(const std::string& longName, const std::string& value)
{
  // Checked before the value is stored, so a wrong one leaves the former in place. Options without
  // an enumeration are converted, and may fail, in getValue().
  const auto enumType = mEnums.find(longName);
  if (enumType != mEnums.end() && enumType->second->get(value).id() == Enum::UNDEFINED)
    LIRKA_THROW(InvalidValueException, "Invalid value \"" + value + "\"specified for command line parameter \""
                                         + longName + "\". See --help for more details.");
  mParsedValues[longName] = value;
  // Read on the spot, so the order of the arguments counts: with "--size 1 --read-config-from-file
  // f --size 3", a size in f replaces the 1, and the 3 replaces that.
  if (longName == M_READ_CONFIG_COMMAND)
    readConfigFromFile(value);
}

// Values

bool CommandLineParser::hasParsedFlag(const std::string& longName) const { return contains(mParsedFlags, longName); }

// The pointer leads into one of the maps and is good until that entry changes. It is null for an
// option with neither value nor default.
const std::string* CommandLineParser::findText(const std::string& longName) const
{
  const auto parsed = mParsedValues.find(longName);
  if (parsed != mParsedValues.end())
    return &parsed->second;
  const auto byDefault = mDefaultValues.find(longName);
  return byDefault == mDefaultValues.end() ? nullptr : &byDefault->second;
}

const std::string& CommandLineParser::textOf(const std::string& longName) const
{
  const std::string* const text = findText(longName);
  if (!text)
    LIRKA_THROW(NotFoundException, "Could not find value for parameter --" + longName);
  return *text;
}

template<> Enum CommandLineParser::getValue<Enum>(const std::string& longName) const
{
  const auto enumType = mEnums.find(longName);
  if (enumType == mEnums.end())
    LIRKA_THROW(TypeMismatchException, "The parameter \"" + longName + "\" is not an enum parameter.");
  return enumType->second->get(textOf(longName));
}

// Configuration files

void CommandLineParser::readConfigFromFile(const Path& path)
{
  // One file may have several spellings, by links or "..", but needs one key here. The weak form
  // also accepts a path that does not exist and leaves that failure to readJsonFile().
  const std::string file = boost::filesystem::weakly_canonical(path.absolute().toString(false)).string();
  if (!mFilesBeingRead.insert(file).second)
  {
    Singleton<Log>::getInstance()->warning(
      "The configuration file \"" + file + "\" includes itself; it is not read again.", __PRETTY_FUNCTION__);
    return;
  }
  // Declared after the check above, or an inner call would take out the entry of the outer one. As
  // the entry goes at the end, also after an exception, two files may both include a third; only a
  // circle is cut.
  const CallOnScopeExit forget([&] { mFilesBeingRead.erase(file); });
  ConfigurationNode root;
  readJsonFile(path, root);
  // A copy, since get_child() may return a reference to the default, which is gone after this
  // line.
  const ConfigurationNode included = root.get_child(M_CFG_FILE_INCLUDE_TAG, ConfigurationNode());
  if (!included.data().empty())
    Singleton<Log>::getInstance()->warning("The configuration file \"" + file + "\" includes nothing: \""
                                             + included.data() + "\" stands where a list is expected.",
                                           __PRETTY_FUNCTION__);
  // The names are joined to the directory of this file. The included files come first, so that the
  // options of this one replace theirs.
  for (const auto& entry : included)
    readConfigFromFile(path.getDirectory() + Path(entry.second.data()));
  readConfiguration(root);
}

void CommandLineParser::readConfiguration(const ConfigurationNode& root)
{
  // Lives on as the default for the loops below, which walk a reference to it; a temporary would
  // be gone before the first round.
  static const ConfigurationNode none;
  for (const auto& [group, node] : root)
  {
    if (group == M_CFG_FILE_INCLUDE_TAG)
      continue;
    // The group's name plays no part, so an option is still found in a file written before it
    // moved to another group.
    for (const auto& [longName, entry] : node.get_child("flags", none))
    {
      if (const auto isSet = entry.get_value_optional<bool>())
        setParsedFlag(longName, *isSet);
      else
        Singleton<Log>::getInstance()->error(
          "Could not parse command-line value for flag \"" + longName
            + "\" from file. Did you use the right file format?",
          "void lirka::aux::CommandLineParser::readConfiguration(lirka::aux::ConfigurationNode&)");
    }
    for (const auto& [longName, entry] : node.get_child("values", none))
      setParsedValue(longName, entry.data());
  }
}

void CommandLineParser::writeConfigToFile(const Path& path) const
{
  ConfigurationNode root;
  // With the common options, a file would ask for help or for writing again when it is read back.
  for (const auto& [group, options] : mGroups)
    if (group != M_STANDARD_OPTIONS_GROUP)
      writeGroup(root, group.empty() ? M_UNGROUPED_OPTIONS_NAME : group, options);
  writeJsonFile(path, root);
}

void CommandLineParser::writeGroup(ConfigurationNode& root, const std::string& group, const Names& options) const
{
  ConfigurationNode flags, values;
  for (const std::string& longName : options)
  {
    // Flags not given are written as false, so that reading the file takes them back. A default is
    // written like a given value and counts as parsed once the file is read.
    if (isFlag(longName))
      flags.push_back({longName, ConfigurationNode(hasParsedFlag(longName) ? "true" : "false")});
    else if (const std::string* const text = findText(longName))
      values.push_back({longName, ConfigurationNode(*text)});
  }
  ConfigurationNode node;
  if (!flags.empty())
    node.push_back({"flags", flags});
  if (!values.empty())
    node.push_back({"values", values});
  if (!node.empty())
    root.push_back({group, node});
}

// Texts for the user

namespace
{
void writeHeading(std::ostream& stream, const std::string& text, char fill)
{
  const std::string line(text.size() + 2, fill);
  stream << line << "\n " << text << "\n" << line << "\n";
}
}

void CommandLineParser::writeHelp(std::ostream& stream) const
{
  if (!mArguments.empty())
    stream << "Usage: " << mArguments.front() << " [options]\n\n";
  if (!mDescription.empty())
    stream << mDescription << "\n\n";
  writeHeading(stream, "Options", '=');
  stream << "\n";
  for (const auto& [group, options] : mGroups)
  {
    // The options without a group have the empty name, which the map sorts first, so they stand at
    // the top without a heading.
    if (!group.empty())
    {
      writeHeading(stream, group, '-');
      stream << "\n";
    }
    for (const std::string& longName : options)
      writeHelpOn(longName, stream);
    stream << "-----\n\n";
  }
  stream.flush();
}

void CommandLineParser::writeHelpOn(const std::string& longName, std::ostream& stream) const
{
  stream << "--" << longName;
  for (const auto& [letter, itsLongName] : mAbbreviations)
    if (itsLongName == longName)
      stream << ", -" << letter;
  stream << (isFlag(longName) ? "\n" : " VALUE\n\n");
  // addOptionToGroup() takes names that nobody has defined, and those have no description.
  const auto description = mDescriptions.find(longName);
  stream << "    " << (description == mDescriptions.end() ? "" : description->second) << "\n";
  const auto byDefault = mDefaultValues.find(longName);
  if (byDefault != mDefaultValues.end())
    stream << "    Default value: " << byDefault->second << "\n";
  const auto enumType = mEnums.find(longName);
  if (enumType != mEnums.end())
  {
    std::vector<std::string> names;
    for (const Enum& value : enumType->second->list())
      names.push_back("\"" + value.name() + "\"");
    stream << "    Possible Values are: " << join(names, ", ") << "\n";
  }
  stream << "\n";
}

void CommandLineParser::writeSummary(std::ostream& stream) const
{
  if (mParsedFlags.empty() && mParsedValues.empty())
    return;
  const std::string line(42, '-');
  stream << line << "\n Read the following command line options:\n" << line << "\n\n";
  if (!mParsedFlags.empty())
    stream << "The following flags were parsed: " << join(mParsedFlags, ", ") << "\n\n";
  if (!mParsedValues.empty())
  {
    stream << "The following values were parsed:\n";
    for (const auto& [longName, value] : mParsedValues)
      stream << "--" << longName << ": " << value << "\n";
    stream << "\n";
  }
  if (!mUnparsedValues.empty())
    stream << "The following unparsed values were found:\n" << join(mUnparsedValues, "\n") << "\n\n";
}

void CommandLineParser::writeConfigurationValues(std::ostream& stream) const
{
  const std::string line(38, '-');
  stream << line << "\n The following parameters are chosen:\n" << line << "\n";
  // Walks the descriptions, the map with an entry for every defined option. findText() gives null
  // for a value that was neither given nor preset.
  for (const auto& option : mDescriptions)
  {
    const std::string& longName = option.first;
    const std::string* const text = findText(longName);
    const std::string value =
      isFlag(longName) ? (hasParsedFlag(longName) ? "true" : "false") : (text ? *text : "(not set)");
    stream << longName << ": " << value << "\n";
  }
}
}
