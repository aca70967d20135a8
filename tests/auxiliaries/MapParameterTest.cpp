/*
 * Takes a map of bool entries through setting, writing, resetting, reading back and erasing, and
 * counts the announced changes on the way.
 */
#include "auxiliaries/MapParameter.h"

#include "tests/ParameterSignals.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>

using namespace lirka::aux;
using Connectors = MapParameter<bool>;

TEST(MapParameter, announcesChangesAndComesBack)
{
  const boost::intrusive_ptr<Connectors> connectors(new Connectors(nullptr, "connectors", {}));
  ParameterSignals signals(connectors);
  connectors->set("out", false); // as a missing entry
  EXPECT_EQ(0, signals.values);
  connectors->set("in", true, true);
  connectors->set("in", true);
  // A dot separates levels in a property tree path, so this key shows that it survives writing and
  // reading.
  connectors->set("a.b", true);
  // One signal for "in", though it was set to true twice, and one for "a.b".
  EXPECT_EQ(2, signals.values);

  ConfigurationNode root;
  connectors->writeToNode(root);
  connectors->writeToNodeXML(root);
  EXPECT_EQ("false", root.get<std::string>("connectors.out"));
  EXPECT_EQ(root.get_child("connectors"), root.get_child("Connectors"));
  const Connectors::Map written = connectors->getValue();
  connectors->makeDefault();
  EXPECT_TRUE(connectors->getValue().empty());
  connectors->readFromNode(root.get_child("connectors"));
  EXPECT_EQ(written, connectors->getValue());
  connectors->erase("a.b");
  EXPECT_EQ(2u, connectors->getValue().size());
  EXPECT_EQ(2, signals.values);
}
