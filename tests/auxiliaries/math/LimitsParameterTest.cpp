/*
 * Checks a parameter that holds a lower and an upper limit, each with a default and a range of its
 * own. Setters force values into these ranges and signal changes, while defaults and values read
 * from a node are taken as they are. Both ways out, text with units and signals, are compared with
 * exact expectations.
 */
#include "auxiliaries/math/LimitsParameter.h"

#include "tests/LogRecorder.h"
#include "tests/ParameterSignals.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>

using namespace lirka;
using namespace lirka::aux;
using lirka::aux::math::Limits;
using Speeds = lirka::aux::math::LimitsParameter<unit::Velocity>;

namespace
{
const auto MS = unit::Velocity::from_value(1);

boost::intrusive_ptr<Speeds> makeSpeeds()
{
  // The default of the upper limit, 0.1, deliberately lies below its range of 0.2 to 2.0.
  return new Speeds(nullptr, "speed limits", 0.1 * MS, {0.0 * MS, 0.2 * MS}, 0.1 * MS, {0.2 * MS, 2.0 * MS});
}
}

TEST(LimitsParameter, forcesEachLimitIntoItsRange)
{
  const auto speeds = makeSpeeds();
  ParameterSignals signals(speeds);
  speeds->setLowerLimit(-1.0 * MS);
  speeds->setUpperLimit(9.0 * MS, true);
  EXPECT_EQ(Limits<unit::Velocity>(0.0 * MS, 2.0 * MS), speeds->getValue());
  // -1 becomes 0 and 9 becomes 2, with one signal each. Of the two equal setValue calls below,
  // just the first adds another.
  EXPECT_EQ(2, signals.values);
  speeds->setValue({0.1 * MS, 1.0 * MS}, true);
  speeds->setValue({0.1 * MS, 1.0 * MS}, true);
  EXPECT_EQ(3, signals.values);
  speeds->makeDefault(); // lies outside the range of the upper limit
  EXPECT_EQ(0.1, speeds->getUpperLimit().value());
  EXPECT_EQ(4, signals.values);
}

TEST(LimitsParameter, comesBackWithItsUnit)
{
  const auto speeds = makeSpeeds();
  speeds->setValue({0.15 * MS, 1.5 * MS});
  ConfigurationNode root;
  speeds->writeToNodeXML(root);
  speeds->writeToNode(root);
  // The two writers name the node differently, so both results fit under one root.
  EXPECT_EQ("1.5 m s^-1", root.get<std::string>("speed limits.upper limit"));
  EXPECT_EQ("0.15 m s^-1", root.get<std::string>("SpeedLimits.lower limit"));
  const auto read = makeSpeeds();
  read->readFromNode(root.get_child("speed limits"));
  EXPECT_EQ(speeds->getValue(), read->getValue());
}

TEST(LimitsParameter, takesItsDefaultsForWhatItCannotRead)
{
  using Counts = lirka::aux::math::LimitsParameter<int>;
  const boost::intrusive_ptr<Counts> counts(new Counts(nullptr, "counts", 0, {-32768, 0}, 32767, {0, 32767}));
  ConfigurationNode node;
  node.put("lower limit", "-70000");
  const LogRecorder log;
  counts->readFromNode(node);
  // A missing upper limit discards the readable lower one too, with a single warning for both.
  // Once both are present, -70000 is taken although the range starts at -32768.
  EXPECT_EQ(Limits<int>(0, 32767), counts->getValue());
  EXPECT_EQ(1u, log.warnings().size());
  node.put("upper limit", "5");
  counts->readFromNode(node);
  EXPECT_EQ(Limits<int>(-70000, 5), counts->getValue());
}
