// What an architecture loses when it is written as XML.
#include "auxiliaries/Log.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/DataConnection.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/GroupXMLWriter.h"
#include "processing/OwnedData.h"

namespace lirka::proc
{
using aux::ConfigurationNode;

namespace
{
/// Whoever reads a document takes these values for settings that it has no place for.
const std::map<std::string, std::string>& assumedValues()
{
  // Keys are parameter names wherever they occur in a step, so one row covers every step with a
  // parameter of that name.
  static const std::map<std::string, std::string> values = {{"activation as output", "false"},
                                                            {"borderType", "Zero"},
                                                            {"compression type", "SUM"},
                                                            {"cyclic", "false"},
                                                            {"deactivate on reset", "false"},
                                                            {"discrete metric (workaround)", "false"},
                                                            {"limit", "5"},
                                                            {"mode", "Same"},
                                                            {"multiplicative noise (activation)", "false"},
                                                            {"multiplicative noise (input)", "false"},
                                                            {"shifts", "0"},
                                                            {"threshold", "0"},
                                                            {"time scale", "0"},
                                                            {"time scale decay", "0"}};
  return values;
}

/// An exponential sigmoid stands for every transfer function, and comes close enough to a step.
bool isReplaced(const std::string& value)
{
  // With position 0, rfind tests the beginning only. "lirka.aux.math.AbsSigmoid" counts as
  // replaced, while types outside that namespace do not.
  return value.rfind("lirka.aux.math.", 0) == 0 && value != "lirka.aux.math.ExpSigmoid"
         && value != "lirka.aux.math.HeavisideSigmoid";
}

// Walks the whole stored configuration and gathers the settings that differ from what a reader
// assumes and have no element in the written node. It keeps a reference to that node, which must
// outlive the finder.
class LossFinder
{
public:
  explicit LossFinder(const ConfigurationNode& written) : mWritten(written) {}

  /// Entries of lists have no key of their own, and objects in lists have their class for one.
  void search(const std::string& path, const std::string& key, const ConfigurationNode& stored)
  {
    // Entries that read alike, as from two list elements with the same setting, are kept once.
    if (isLost(key, stored.data()))
      losses.insert(path + " (" + stored.data() + ")");
    for (const auto& [name, child] : stored)
    {
      // A child without a key of its own takes over path and key of its parent. Say "shifts" holds
      // the unnamed entries 0 and 3: both are judged as "shifts", and only "shifts (3)" is noted.
      const bool isNamed = !name.empty() && name.rfind("lirka.", 0) != 0;
      search(isNamed ? path + (path.empty() ? "" : ".") + name : path, isNamed ? name : key, child);
    }
  }

  std::set<std::string> losses;

private:
  bool isLost(const std::string& key, const std::string& value) const
  {
    const auto assumed = assumedValues().find(key);
    if (key == "type")
      return isReplaced(value);
    // Values are compared as text, so "0.0" would differ from "0". Nodes that only group others
    // have no text and are passed over. A setting counts as kept if the step's element has a
    // direct child named after it, such as "TimeScale" for "time scale", whatever that child
    // holds.
    return assumed != assumedValues().end() && !value.empty() && value != assumed->second
           && mWritten.count(aux::toUpperCamelCase(key, " ")) == 0;
  }

  const ConfigurationNode& mWritten;
};
}

void GroupXMLFileFormatV1::Writer::noteLosses(ConstConnectablePtr step, const ConfigurationNode& written)
{
  ConfigurationNode stored;
  // The step's own stored configuration is the measure of what there was to write.
  step->writeConfiguration(stored);
  LossFinder finder(written);
  finder.search("", "", stored);
  // Steps without losses get no entry, so warnOfLosses stays silent when no step has any.
  if (!finder.losses.empty())
    mLosses[step->getFullPath()] = aux::join({finder.losses.begin(), finder.losses.end()}, ", ");
}

void GroupXMLFileFormatV1::Writer::warnOfLosses() const
{
  std::string losses;
  for (const auto& [step, settings] : mLosses)
    losses += "\n\"" + step + "\": " + settings;
  if (!losses.empty())
    aux::Singleton<aux::Log>::getInstance()->warning(
      "XML has no place for these settings. Whoever reads the file takes others, and may get other results:" + losses,
      "lirka::proc::GroupXMLFileFormatV1::write()");
}

void GroupXMLFileFormatV1::Writer::warnOfOtherSlots() const
{
  const auto describe = [](const DataSlot& slot) { return slot.getParent() + "." + slot.getName(); };
  std::string connections;
  // Connections that comesBack accepts are left out, so a group with none but these logs nothing.
  for (const DataConnectionPtr& connection : mGroup->getDataConnections())
    if (!comesBack(*connection))
      connections += "\n" + describe(*connection->getSource()) + " to " + describe(*connection->getTarget());
  if (!connections.empty())
    aux::Singleton<aux::Log>::getInstance()->warning(
      "XML connects the first output of a step with the first input of the next. Whoever reads the file gets these "
      "connections there or not at all:"
        + connections,
      "lirka::proc::GroupXMLFileFormatV1::write()");
}
}
