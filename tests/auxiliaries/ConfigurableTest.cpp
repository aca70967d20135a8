/*
 * Checks how configurable objects read, write and copy themselves, manage their children and
 * withstand searches from another thread. Most cases fill a small owner of two parameters from a
 * hand-built tree or a JSON file, then compare its values with what the tree held. Where reading
 * has to complain, a log recorder and a loss detector are set up before the read, and both are
 * queried afterwards. Children are attached by name before reading, since a read fills the
 * children that are there.
 */
#include "auxiliaries/Configurable.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/LossWhileReading.h"
#include "auxiliaries/NamedConfigurable.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/VectorParameter.h"
#include "tests/LogRecorder.h"

#include <QTemporaryDir>
#include <boost/property_tree/json_parser.hpp>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;

namespace
{
// Smallest useful owner: one number with the default 1 and one text with the default "none". The
// tests tell a value that was read from one that fell back by comparing with these two defaults.
class Gain : public Configurable
{
public:
  // Passing this registers the parameters with the object under construction. Members are
  // initialised in the order of their declaration, factor before name, and the test of the writing
  // order expects exactly that sequence.
  Gain() : factor(new DoubleParameter(this, "gain factor", 1, 0, 10)), name(new StringParameter(this, "name", "none"))
  {
    // Both old names lead to the same parameter. When a tree holds both, the tests expect the
    // value of this one, which was added first, although "boost" comes first in that tree.
    factor->addDeprecatedName("amplification");
    factor->addDeprecatedName("boost");
  }
  boost::intrusive_ptr<DoubleParameter> factor;
  boost::intrusive_ptr<StringParameter> name;
};

// Builds a flat tree from key and text pairs. It uses push_back instead of put, so a dot in a key
// does not split it into a path, and the given order and repeated keys are kept.
ConfigurationNode nodeWith(const std::vector<std::pair<const char*, const char*>>& entries)
{
  ConfigurationNode node;
  for (const auto& [key, value] : entries)
    node.push_back({key, ConfigurationNode(value)});
  return node;
}

// Lists the keys of the direct children in stored order, without descending, so that a test can
// compare the order of writing.
std::vector<std::string> keysOf(const ConfigurationNode& node)
{
  std::vector<std::string> keys;
  for (const auto& entry : node)
    keys.push_back(entry.first);
  return keys;
}
}

TEST(Configurable, comesBackFromItsFileWithItsChildren)
{
  QTemporaryDir directory;
  // The folder "new" does not exist yet, so writing has to create it first.
  const Path file = directory.path().toStdString() + "/new/gain.json";
  const auto written = boost::make_shared<Gain>();
  const auto child = boost::make_shared<Gain>();
  // A dot separates levels in property tree paths. The child comes back only if its name is used
  // as one plain key and not as "b" inside "a".
  written->addConfigurableChild("a.b", child);
  written->addConfigurableChild("name", boost::make_shared<Gain>()); // shares its name with a parameter
  // 0.1 has no exact binary form, so the exact comparison below holds only if enough digits are
  // written to restore the same double.
  written->factor->setValue(0.1);
  child->factor->setValue(7);
  written->writeJson(file);
  // Writing the owner also clears the mark of change on the parameters of its children, not just
  // on its own.
  EXPECT_FALSE(child->factor->isChanged());

  const auto read = boost::make_shared<Gain>();
  read->addConfigurableChild("a.b", boost::make_shared<Gain>());
  read->addConfigurableChild("name", boost::make_shared<Gain>());
  read->readJson(file);
  EXPECT_EQ(0.1, read->factor->getValue());
  // The child called "name" must not be taken for the text parameter of that name, which was
  // written with its default.
  EXPECT_EQ("none", read->name->getValue());
  EXPECT_EQ(7, boost::static_pointer_cast<Gain>(read->configurableChildren().at("a.b"))->factor->getValue());
}

TEST(Configurable, keepsTheFileWhenATreeCannotBeWritten)
{
  QTemporaryDir directory;
  const Path file = directory.path().toStdString() + "/gain.json";
  // Adds text to a node that already has children. JSON cannot express that, so the parser library
  // throws while the tree is being written.
  class Unwritable : public Gain
  {
    void writeConfiguration(ConfigurationNode& node) const override
    {
      Gain::writeConfiguration(node);
      node.data() = "data beside children";
    }
  };
  boost::make_shared<Gain>()->writeJson(file);
  const auto unwritable = boost::make_shared<Unwritable>();
  EXPECT_THROW(unwritable->writeJson(file), boost::property_tree::json_parser_error);
  // No value was set here, so a new parameter already counts as changed. A failed write must leave
  // the mark, because nothing was stored.
  EXPECT_TRUE(unwritable->factor->isChanged());
  // The count covers the file from the first, successful write. A partial or temporary file left
  // beside it would make this 2.
  EXPECT_EQ(1u, Path(directory.path().toStdString()).listFiles().size());
  EXPECT_NO_THROW(boost::make_shared<Gain>()->readJson(file));
}

TEST(Configurable, readsOldNamesAndDefaults)
{
  const auto gain = boost::make_shared<Gain>();
  const LogRecorder log;
  // The present name wins over an old one: 2 is taken, not 3. Neither the passed-over old name nor
  // the unknown key causes a warning.
  gain->readConfiguration(nodeWith({{"gain factor", "2"}, {"amplification", "3"}, {"unknown", "4"}}));
  EXPECT_EQ(2, gain->factor->getValue());
  EXPECT_TRUE(gain->factor->isChanged()); // announced after reading
  EXPECT_TRUE(log.warnings().empty());
  // Without the present name the old ones are tried. The result is 3 from "amplification", and the
  // warning names just the old name that was used, not "boost".
  gain->readConfiguration(nodeWith({{"boost", "4"}, {"amplification", "3"}}));
  EXPECT_EQ(3, gain->factor->getValue());
  EXPECT_EQ(std::vector<std::string>{"Using deprecated name \"amplification\" for parameter \"gain factor\"."},
            log.warnings());
  // An empty tree does not leave the earlier 3 in place: a parameter that is missing from the tree
  // goes back to its default, 1.
  gain->readConfiguration({});
  EXPECT_EQ(1, gain->factor->getValue());

  // Present and old names share one namespace within an owner. "boost" already leads to the
  // factor, and "name" is the present name of the very parameter that asks for it.
  EXPECT_THROW(gain->name->addDeprecatedName("boost"), DuplicateNameException);
  EXPECT_THROW(gain->name->addDeprecatedName("name"), DuplicateNameException);
}

TEST(Configurable, takesTheDefaultOfAListForWhatWasASingleValue) // Users could not enter anything into an empty one.
{
  const auto gain = boost::make_shared<Gain>();
  // The owner keeps the new parameter alive, so a plain pointer suffices as long as gain exists.
  const auto* const weights = new DoubleVectorParameter(gain.get(), "weights", {1, 2});
  const LogRecorder log;
  // Has to exist before the reads, as it reports losses that occur during its lifetime. The first
  // read must leave it untouched, so the loss seen at the end stems from the second.
  const LossWhileReading loss;
  gain->readConfiguration(nodeWith({{"weights", ""}})); // as an empty list is written
  EXPECT_TRUE(weights->getValue().empty());
  EXPECT_FALSE(loss.hasOccurred());
  // A lone number is not in the form of a list. The parameter takes its default {1, 2} instead of
  // {0.5} or an empty list, and reports this as one warning and a loss.
  gain->readConfiguration(nodeWith({{"weights", "0.5"}}));
  EXPECT_EQ(std::vector<double>({1, 2}), weights->getValue());
  EXPECT_TRUE(loss.hasOccurred());
  EXPECT_EQ(1u, log.warnings().size());
}

TEST(Configurable, tellsOfAFileThatANewerPluginHoldsInPlaceOfAText)
{
  const auto gain = boost::make_shared<Gain>();
  ConfigurationNode node;
  // Here put does split at the dot: "name" becomes a node without text of its own that holds a
  // child "path". A text parameter cannot take its value from that.
  node.put("name.path", "table.csv");
  const LogRecorder log;
  const LossWhileReading loss;
  gain->readConfiguration(node);
  EXPECT_TRUE(loss.hasOccurred());
  EXPECT_EQ(1u, log.warnings().size());
}

TEST(Configurable, asksForParametersWithoutADefault)
{
  const auto gain = boost::make_shared<Gain>();
  // From now on a missing "name" is an error instead of a reason to use "none".
  gain->name->setHasDefault(false);
  try
  {
    // "gain factor" is missing as well, but it has a default, so the message complains about the
    // name alone. It lists the keys that were found, in their order.
    gain->readConfiguration(nodeWith({{"a", "1"}, {"b", "2"}}));
    FAIL() << "read a configuration without the name";
  }
  catch (const ParameterNotFoundException& error)
  {
    EXPECT_EQ("Mandatory parameter name not found in configuration. Node names are: a b.", error.getMessage());
  }
}

TEST(Configurable, readsTheOtherChildrenWhenOneIsIncomplete)
{
  class Demanding : public Configurable
  {
    // Stands for a child whose reading fails inside the property tree library: get_child throws if
    // the path does not exist.
    void readConfiguration(const ConfigurationNode& node) override { node.get_child("must exist"); }
  };
  const auto owner = boost::make_shared<Configurable>();
  const auto last = boost::make_shared<Gain>();
  owner->addConfigurableChild("demanding", boost::make_shared<Demanding>());
  owner->addConfigurableChild("last", last);
  ConfigurationNode node = nodeWith({{"demanding", ""}});
  // Creates the node "last" with the child "gain factor". The space is part of the key, as only
  // the dot separates levels.
  node.put("last.gain factor", 5);
  const LogRecorder log;
  owner->readConfiguration(node);
  EXPECT_EQ(5, last->factor->getValue());
  // The failure of the first child turns into a warning that still carries the missing path, and
  // does not reach the caller.
  ASSERT_EQ(1u, log.warnings().size());
  EXPECT_NE(std::string::npos, log.warnings()[0].find("must exist"));

  // A missing mandatory parameter is treated more strictly than the failure above: the exception
  // reaches the caller. Still, "last", which sorts after "faulty", gets its new value 6, so the
  // exception has to wait until the remaining children are read.
  const auto faulty = boost::make_shared<Gain>();
  faulty->name->setHasDefault(false);
  owner->addConfigurableChild("faulty", faulty);
  node.put("faulty.gain factor", 3);
  node.put("last.gain factor", 6);
  EXPECT_THROW(owner->readConfiguration(node), ParameterNotFoundException);
  EXPECT_EQ(6, last->factor->getValue());
}

TEST(Configurable, writesParametersAsRegisteredAndChildrenByName)
{
  const auto gain = boost::make_shared<Gain>();
  // Names are compared character by character: capitals come before small letters, and "child 10"
  // before "child 2" because '1' is less than '2'. The order of insertion does not matter.
  for (const char* name : {"child 2", "a", "child 10", "B"})
    gain->addConfigurableChild(name, boost::make_shared<Configurable>());
  ConfigurationNode node;
  gain->writeConfiguration(node);
  EXPECT_EQ((std::vector<std::string>{"gain factor", "name", "B", "a", "child 10", "child 2"}), keysOf(node));

  const auto named = boost::make_shared<NamedConfigurable>();
  named->setName("field");
  ConfigurationNode namedNode;
  named->writeConfiguration(namedNode);
  EXPECT_EQ(nodeWith({{"name", "field"}}), namedNode);
}

TEST(Configurable, copiesOnlyBetweenObjectsOfOneClass)
{
  // Adds nothing to its base, yet counts as another class. The exact class has to match, whichever
  // of the two objects is the derived one.
  class Louder : public Gain
  {};
  const auto gain = boost::make_shared<Gain>();
  const auto copy = boost::make_shared<Gain>();
  gain->factor->setValue(3);
  copy->copyFrom(gain);
  EXPECT_EQ(3, copy->factor->getValue());
  gain->factor->setValue(4);
  gain->copyTo(copy);
  EXPECT_EQ(4, copy->factor->getValue());
  EXPECT_THROW(gain->copyFrom(boost::make_shared<Louder>()), TypeMismatchException);
  EXPECT_THROW(gain->copyTo(boost::make_shared<Louder>()), TypeMismatchException);
}

TEST(Configurable, managesItsChildren)
{
  const auto owner = boost::make_shared<Gain>();
  const auto child = boost::make_shared<Gain>();
  int changes = 0;
  // Counts one change for the successful addition and one for the removal. The refused duplicate
  // and the second removal must not announce anything, hence 2 at the end.
  owner->connectToTreeChangedSignal([&] { ++changes; });
  owner->addConfigurableChild("child", child);
  EXPECT_THROW(owner->addConfigurableChild("child", child), DuplicateNameException);
  EXPECT_FALSE(owner->hasShared());
  // Makes the whole tree known to its shared pointers. Before this call the owner has none to hand
  // out, and the child's link to its parent is checked only afterwards.
  owner->postConstructor();
  EXPECT_TRUE(owner->hasShared() && child->hasShared());
  EXPECT_EQ(owner, child->getParent().lock());
  child->markAdvanced(true);
  child->factor->markAdvanced(true);
  owner->name->markAdvanced(true);
  // Counts through the tree: the child itself, the child's factor and the owner's name.
  EXPECT_EQ(3u, owner->countAdvanced());
  owner->removeConfigurableChild("child");
  EXPECT_THROW(owner->removeConfigurableChild("child"), UnknownNameException);
  EXPECT_EQ(2, changes);
}

TEST(Configurable, isSearchedWhileParametersComeAndGo)
{
  const auto gain = boost::make_shared<Gain>();
  std::atomic<bool> isDone{false};
  // Looks up and lists parameters without pause while the main thread changes the same collection.
  // The two permanent ones must be found in each round, whereas the extra one may or may not be
  // listed, hence at least 2.
  std::thread searcher([&] {
    while (!isDone)
    {
      EXPECT_EQ(gain->factor, gain->getParameter("gain factor"));
      EXPECT_GE(gain->listAllParameters().size(), 2u);
    }
  });
  for (int i = 0; i < 500; ++i)
  {
    // Starts without an owner, so that entering, renaming and leaving all happen while the other
    // thread is searching.
    const ParameterPtr extra(new StringParameter(nullptr, "extra", ""));
    extra->setOwner(gain.get());
    extra->setName("renamed");
    extra->unsetOwner();
  }
  // Must come before join, which would otherwise wait for a loop that does not end.
  isDone = true;
  searcher.join();
}

TEST(Configurable, leavesNamesAloneThatStayWhenItIsReadAnew) // Windows read them without their lock.
{
  const auto named = boost::make_shared<NamedConfigurable>();
  // Longer than the buffer that common string implementations keep inside the object, so the
  // characters lie in separate memory whose address can be observed.
  named->setName("a name that no string holds within itself");
  const char* const letters = named->getName().data();
  ConfigurationNode configuration;
  named->writeConfiguration(configuration);
  named->readConfiguration(configuration);
  // Compares addresses, not texts: reading an equal name must not replace the string, since others
  // may be looking at it. A different name is still taken over below.
  EXPECT_EQ(letters, named->getName().data());
  named->readConfiguration(nodeWith({{"name", "another name"}}));
  EXPECT_EQ("another name", named->getName());
}
