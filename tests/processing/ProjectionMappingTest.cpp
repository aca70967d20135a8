/*
 * Checks how input dimensions are mapped onto output dimensions or dropped, and how the parameter
 * stores this in a configuration tree. The helpers assign and targetsOf translate between a
 * mapping and a plain list, in which the index is the input and the value its output. The tests
 * first set the output dimensionality, then initialize the number of inputs, and only then assign.
 */
#include "auxiliaries/Configurable.h"
#include "processing/ProjectionMappingParameter.h"
#include "processing/exceptions.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>

using namespace lirka;
using proc::ProjectionMapping;

namespace
{
constexpr int DROP = -1;

void assign(ProjectionMapping& mapping, const std::vector<int>& targets)
{
  for (unsigned int i = 0; i < targets.size(); ++i)
    if (targets[i] == DROP)
      mapping.drop(i);
    else
      mapping.changeMapping(i, targets[i]);
}

std::vector<int> targetsOf(const ProjectionMapping& mapping)
{
  std::vector<int> targets;
  // Asks for dropped dimensions first, because lookUp throws for these.
  for (unsigned int i = 0; i < mapping.getNumberOfMappings(); ++i)
    targets.push_back(mapping.isDropped(i) ? DROP : static_cast<int>(mapping.lookUp(i)));
  return targets;
}

struct ProjectionMappingParameterTest : ::testing::Test
{
  aux::ConfigurationNode write(const char* name) const
  {
    aux::ConfigurationNode root;
    owner.writeConfiguration(root);
    return root.get_child(name);
  }

  aux::Configurable owner;
  const proc::ProjectionMappingParameterPtr parameter{new proc::ProjectionMappingParameter(&owner, "mapping")};
};
}

// In these rows a mapping is valid if no output is used twice and as many are used as the smaller
// dimensionality allows. Two inputs onto three outputs may thus be {2, 0}, but {2, DROP} uses one
// output too few.
TEST(ProjectionMapping, judgesWhetherTheProjectionIsUnambiguous)
{
  const struct
  {
    unsigned int outputDimensionality;
    std::vector<int> targets;
    bool isValid;
  } rows[] = {
    {0, {}, true},           {0, {DROP, DROP}, true},  {1, {DROP, 0, DROP}, true}, {1, {DROP, DROP, DROP}, false},
    {2, {0, DROP, 1}, true}, {2, {0, 0, DROP}, false}, {2, {0, 1, 0}, false},      {3, {2, 0}, true},
    {3, {2, DROP}, false}};
  for (const auto& row : rows)
  {
    ProjectionMapping mapping;
    mapping.setOutputDimensionality(row.outputDimensionality);
    mapping.initialize(static_cast<unsigned int>(row.targets.size()));
    assign(mapping, row.targets);
    EXPECT_EQ(row.isValid, mapping.getValidity() == ProjectionMapping::VALIDITY_VALID)
      << ::testing::PrintToString(row.targets) << " onto " << row.outputDimensionality;
  }
}

TEST(ProjectionMapping, remembersTheMappingOfEachInputDimensionality)
{
  ProjectionMapping mapping;
  mapping.setOutputDimensionality(2);
  mapping.initialize(3);
  assign(mapping, {1, DROP, 0});
  mapping.initialize(2);
  EXPECT_EQ(std::vector<int>({DROP, DROP}), targetsOf(mapping));
  mapping.initialize(3);
  EXPECT_EQ(std::vector<int>({1, DROP, 0}), targetsOf(mapping));
  // The output shrinks while two inputs are in use, so the remembered {1, DROP, 0} is adapted too:
  // target 1 is gone and becomes dropped, while target 0 stays.
  mapping.initialize(2);
  mapping.setOutputDimensionality(1);
  mapping.initialize(3);
  EXPECT_EQ(std::vector<int>({DROP, DROP, 0}), targetsOf(mapping)) << "the output lost dimension 1 meanwhile";
}

TEST(ProjectionMapping, refusesDimensionsThatDoNotExist)
{
  ProjectionMapping mapping;
  mapping.setOutputDimensionality(2);
  mapping.initialize(2);
  EXPECT_THROW(mapping.changeMapping(2, 0), aux::IndexOutOfRangeException);
  EXPECT_THROW(mapping.changeMapping(0, 2), aux::IndexOutOfRangeException);
  EXPECT_THROW(mapping.drop(2), aux::IndexOutOfRangeException);
  EXPECT_THROW(mapping.lookUp(0), proc::NoMappingException);
  EXPECT_THROW(mapping.lookUp(2), proc::NoMappingException);
  EXPECT_EQ(std::vector<int>({DROP, DROP}), targetsOf(mapping));
}

TEST_F(ProjectionMappingParameterTest, storesWhatIsDroppedAndWhereTheRestGoes)
{
  parameter->setOutputDimensionality(2);
  parameter->initialize(3);
  assign(*parameter->getValue(), {0, DROP, 1});
  const aux::ConfigurationNode stored = write("mapping");
  // A dropped dimension is stored as the largest 32-bit unsigned number.
  EXPECT_EQ("4294967295", stored.get<std::string>("1"));
  // Changes the mapping after it was written, so that the reading has something to restore.
  parameter->drop(0);
  parameter->readFromNode(stored);
  EXPECT_EQ(std::vector<int>({0, DROP, 1}), targetsOf(*parameter->getValue()));
}

/// Steps before it may show anything until their own inputs are connected.
TEST_F(ProjectionMappingParameterTest, storesTheLastMappingWhileNothingOfTheInputIsMapped)
{
  parameter->setOutputDimensionality(1);
  parameter->initialize(0);
  const aux::ConfigurationNode unused = write("mapping");
  EXPECT_TRUE(unused.empty());
  // Switches to input dimensionalities in which nothing is mapped. What is written must still be
  // {DROP, 0}, the last mapping made for two inputs.
  for (const unsigned int meanwhile : {0, 1, 3})
  {
    parameter->initialize(2);
    assign(*parameter->getValue(), {DROP, 0});
    parameter->initialize(meanwhile);
    const aux::ConfigurationNode stored = write("mapping");
    // Reading the empty node forgets the mapping, so the next reading cannot succeed by what was
    // remembered.
    parameter->readFromNode(unused);
    EXPECT_EQ(unused, write("mapping"));
    parameter->readFromNode(stored);
    EXPECT_EQ(std::vector<int>({DROP, 0}), targetsOf(*parameter->getValue())) << meanwhile;
    parameter->initialize(meanwhile);
    EXPECT_EQ(stored, write("mapping"));
  }
}

TEST_F(ProjectionMappingParameterTest, readsOnlyDimensionsThatMatricesCanHave)
{
  parameter->setOutputDimensionality(1);
  aux::ConfigurationNode node;
  node.put("1", "0");
  // This index is ignored; taken literally, it would ask for billions of input dimensions. The
  // index 1 alone makes two inputs, and the absent 0 counts as dropped.
  node.put("4294967290", "0");
  parameter->readFromNode(node);
  EXPECT_EQ(std::vector<int>({DROP, 0}), targetsOf(*parameter->getValue()));
}
