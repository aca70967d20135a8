#pragma once

#include "auxiliaries/Enum.h"
#include "auxiliaries/stringFunctions.h"

#include <boost/property_tree/ptree_fwd.hpp>
#include <iosfwd>
#include <map>
#include <optional>
#include <set>

namespace lirka::aux
{
class Path;
using ConfigurationNode = boost::property_tree::ptree;

/// Parses the options of a program. Define the options, call parse() once, then ask for them.
///
/// Each option has a long name for "--name" and may have a letter for "-n" (0: none). A value is always the argument
/// that follows, whatever it looks like. "--read-config-from-file" and "--write-config-to-file" restore and keep a set
/// of options as a JSON file.
class CommandLineParser
{
public:
  static const char* const M_STANDARD_OPTIONS_GROUP;
  static const char* const M_READ_CONFIG_COMMAND;
  static const char* const M_WRITE_CONFIG_COMMAND;
  static const char* const M_UNGROUPED_OPTIONS_NAME;
  static const char* const M_CFG_FILE_INCLUDE_TAG;

  CommandLineParser();

  /// All of these throw DuplicateNameException for a name, and FailedAssertionException for a letter, already in use.
  void defineFlag(const std::string& longName, const std::string& description, char shortName,
                  const std::string& group);
  void defineValue(const std::string& longName, const std::string& description, char shortName,
                   const std::string& group);
  template<class T>
  void defineValue(const std::string& longName, const std::string& description, const T& defaultValue, char shortName,
                   const std::string& group)
  {
    defineValue(longName, description, shortName, group);
    setDefaultValue(longName, toString(defaultValue));
  }
  void defineEnum(const std::string& longName, const std::string& description, boost::shared_ptr<EnumBase> enumType,
                  char shortName, const std::string& group);
  void defineEnum(const std::string& longName, const std::string& description, boost::shared_ptr<EnumBase> enumType,
                  unsigned int defaultId, char shortName, const std::string& group);
  /// Moves the option there from the group that it was in.
  void addOptionToGroup(const std::string& group, const std::string& longName);
  void setDefaultValue(const std::string& longName, const std::string& value);
  /// Stands at the head of the help text.
  void setDescription(const std::string& description) { mDescription = description; }

  /// Reports unknown options on standard output. With terminationAllowed it then ends the process, as it does after
  /// "--help". Throws InvalidValueException for a missing value and for one that its enumeration does not know.
  void parse(int argc, const char* const* argv, bool terminationAllowed);

  bool hasParsedFlag(const std::string& longName) const;
  /// Defaults do not count.
  bool hasParsedValue(const std::string& longName) const { return mParsedValues.count(longName) != 0; }
  /// The value given, else the default. Throws NotFoundException when there is neither, ConversionFailedException for
  /// a text that is no T, and TypeMismatchException when an Enum is asked of another kind of option.
  template<class T> T getValue(const std::string& longName) const { return fromString<T>(textOf(longName)); }
  /// The arguments that are neither options nor values of options.
  const std::vector<std::string>& getUnparsedValues() const { return mUnparsedValues; }
  /// What parse() reported of unknown options, for programs that end in their own way.
  const std::vector<std::string>& getUnknownOptions() const { return mUnknownOptions; }

  /// Sets the options that the file holds, after those of the files that it includes.
  /// Throws boost::property_tree::json_parser_error.
  void readConfigFromFile(const Path& path);
  void writeConfigToFile(const Path& path) const;

  void writeHelp(std::ostream& stream) const;
  void writeSummary(std::ostream& stream) const;
  void writeConfigurationValues(std::ostream& stream) const;

private:
  using Names = std::set<std::string>;

  void defineOption(const std::string& longName, const std::string& description, char shortName,
                    const std::string& group);
  void takeArgument(const std::string& argument, bool terminationAllowed, std::optional<std::string>& pendingOption);
  void reportUnknown(const std::string& message, bool terminationAllowed);
  void takeOption(const std::string& longName, std::optional<std::string>& pendingOption);
  void takeLetters(const std::string& letters, bool terminationAllowed, std::optional<std::string>& pendingOption);
  void setParsedFlag(const std::string& longName, bool isSet);
  void setParsedValue(const std::string& longName, const std::string& value);
  void readConfiguration(const ConfigurationNode& root);
  void writeGroup(ConfigurationNode& root, const std::string& group, const Names& options) const;
  void writeHelpOn(const std::string& longName, std::ostream& stream) const;

  const std::string* findText(const std::string& longName) const;
  const std::string& textOf(const std::string& longName) const;
  bool isFlag(const std::string& longName) const { return mFlags.count(longName) != 0; }

  std::vector<std::string> mArguments;              // with the program's name
  std::map<std::string, std::string> mDescriptions; // of every option that is defined
  std::map<std::string, std::string> mDefaultValues;
  std::map<std::string, boost::shared_ptr<EnumBase>> mEnums;
  Names mFlags;
  std::map<char, std::string> mAbbreviations;
  std::map<std::string, std::string> mParsedValues;
  std::vector<std::string> mParsedFlags; // as often as they were given
  std::vector<std::string> mUnparsedValues;
  std::vector<std::string> mUnknownOptions;
  std::map<std::string, Names> mGroups;
  std::string mDescription;
  Names mFilesBeingRead;
};

template<> Enum CommandLineParser::getValue<Enum>(const std::string& longName) const;
}
