// Files are written by hand too: a slip in a number that sizes memory must not take gigabytes.
#include "tests/processing/StepTester.h"

#include <boost/property_tree/ptree.hpp>

using namespace lirka;

// Only one number is changed in a configuration that the element wrote itself, so everything else
// that it reads is valid. The stored values lie beyond either end: 0 has to become 1, and
// 100000000 the element's upper limit.
TEST(StoredSizes, areForcedIntoTheirLimits)
{
  const struct
  {
    const char* classId;
    const char* parameter;
    unsigned int stored;
    unsigned int read;
  } cases[] = {
    {"lirka.processing.sources.GaussInput", "dimensionality", 100000000, 4},
    {"lirka.processing.Projection", "output dimensionality", 100000000, 4},
    {"lirka.dynamics.steps.TwoStepInput", "dimensionality", 0, 1},
    {"lirka.dynamics.HarmonicOscillator", "dimensionality", 100000000, 7},
    {"lirka.dynamics.NeuralField", "dimensionality", 100000000, 4},
  };
  for (const auto& expected : cases)
  {
    const test::StepTester step(expected.classId);
    aux::ConfigurationNode node;
    step->writeConfiguration(node);
    // Without this, a misspelt name would make put() add an entry that nobody reads, and the
    // stored number would never be tried.
    ASSERT_EQ(1u, node.count(expected.parameter)) << expected.classId;
    node.put(expected.parameter, expected.stored);
    step->readConfiguration(node);
    EXPECT_EQ(expected.read, step->getParameterAs<aux::UIntParameter>(expected.parameter)->getValue())
      << expected.classId;
  }
}
