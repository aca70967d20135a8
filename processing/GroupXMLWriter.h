#pragma once

#include "processing/GroupXMLFileFormatV1.h"

#include <boost/property_tree/ptree.hpp>
#include <map>
#include <set>

namespace lirka::proc
{
/// Writes the steps of one group. Steps that only weigh what passes through them become connections.
class GroupXMLFileFormatV1::Writer
{
public:
  explicit Writer(ConstGroupPtr group);

  aux::ConfigurationNode write();

  /// Whether a step, by its class, can be folded into a connection together with its neighbours.
  static bool isChainable(ConstElementPtr element);
  static std::vector<ConnectablePtr> sourcesOf(ConstDataSlotPtr input);
  static std::vector<ConnectablePtr> targetsOf(ConstDataSlotPtr output);
  /// The passed set holds what lies upstream: each kind of weight fits into a connection once.
  static bool isFoldable(ConstConnectablePtr step, std::set<std::string> passed);

private:
  struct Ends
  {
    std::vector<std::string> sources;
    std::vector<std::string> targets;
    std::string reward;
  };

  void hideFactorsOfMultiplications();
  bool isHidden(ConstConnectablePtr step) const;
  bool isHidden(const DataConnection& connection) const;

  void writeSteps();
  void writeComponent(const std::string& name, StepPtr step);
  void writeSynapticConnection(ConstConnectablePtr step);
  void writeHebbianConnection(ConstConnectablePtr step);
  void writeMultiplication(ConstConnectablePtr step);
  void writeAll(const std::string& kind, ConstConnectablePtr step, const Ends& ends);
  void writeChainsFrom(StepPtr step);
  void writeChain(ConstConnectablePtr step, aux::ConfigurationNode connection);
  void writeDataConnections();

  void noteLosses(ConstConnectablePtr step, const aux::ConfigurationNode& written);
  void warnOfLosses() const;
  /// The document names no slots: whoever reads it connects the first ones.
  void warnOfOtherSlots() const;
  bool comesBack(const DataConnection& connection) const;

  const ConstGroupPtr mGroup;
  std::set<std::string> mHiddenPaths; // of Gauss inputs that only feed multiplications
  aux::ConfigurationNode mComponents;
  aux::ConfigurationNode mConnections;
  std::map<std::string, std::string> mLosses; // the settings that each step loses, by its path
};
}
