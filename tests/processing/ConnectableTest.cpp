/*
 * Exercises the slots of a connectable: their names and roles, the signals about them, the locks
 * of their data, the verdict on inputs, and what is stored of them. A new node is made for each
 * test, so slots and counts start from nothing. Tests steer the verdict through the node's judge
 * function and read its changedInputs to see which inputs were reported. Several of them depend on
 * the order of calls, because a count or a list of events is compared after a whole series of
 * changes.
 */
#include "tests/processing/TestConnectable.h"

#include "auxiliaries/Path.h"
#include "auxiliaries/SerializationFormat.h"
#include "processing/exceptions.h"

#include <QFile>
#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka;
using namespace lirka::proc;
using Names = std::vector<std::string>;

namespace
{
template<class Slots> Names namesOf(const Slots& slots)
{
  Names names;
  for (const DataSlotPtr& slot : slots)
    names.push_back(slot->getName());
  return names;
}

class ConnectableTest : public testing::Test
{
protected:
  boost::shared_ptr<TestConnectable> node{new TestConnectable("node")};
};
}

TEST_F(ConnectableTest, keepsSlotsByRoleInTheOrderOfTheirDeclaration)
{
  node->declareInput("z");
  node->declareInput("a");
  node->declareOutput("z", matrix());
  // The list follows the declarations, while the map below is sorted by name. An input and an
  // output may share the name z, since names need to differ only within a role.
  EXPECT_EQ(namesOf(node->getOrderedDataSlots(DataRole::INPUT)), (Names{"z", "a"}));
  EXPECT_EQ(node->getDataSlots(DataRole::INPUT).begin()->first, "a");
  node->removeSlot(DataRole::OUTPUT, "z");
  EXPECT_TRUE(node->getOrderedDataSlots(DataRole::OUTPUT).empty());
  // A role that has lost its last slot remains known, unlike one for which nothing was ever
  // declared.
  EXPECT_TRUE(node->hasSlotForRole(DataRole::OUTPUT));
  EXPECT_FALSE(node->hasSlotForRole(DataRole::BUFFER));
}

TEST_F(ConnectableTest, saysWhatIsWrongWithNamesAndRoles)
{
  node->declareInput("in");
  // An empty name is accepted, and serves below as the slot to be renamed.
  node->declareInput("");
  using Call = std::function<void()>;
  const struct
  {
    Call call;
    std::string message;
  } names[] = {{[&] { node->declareInput("a.b"); },
                "Data names may not contain the character \".\". \"a.b\" in Connectable \"node\" violates this rule."},
               {[&] { node->renameInput("in", "a.b"); },
                "Data names may not contain the character \".\". \"a.b\" in Connectable \"node\" violates this rule."},
               {[&] { node->getInput("x"); }, "No slot of the name \"x\" was found in \"node\"."},
               {[&] { node->setInput("x", matrix()); }, "The requested Input name \"x\" does not exist."},
               {[&] { node->emitOutputPropertiesChangedSignal("in"); },
                "Tried to emit a signal from an output that does not exist."}};
  for (const auto& row : names)
    EXPECT_EQ(messageOf<aux::InvalidNameException>(row.call), row.message);

  const std::string duplicate = "There is already a Input data-declaration with the name \"in\".";
  EXPECT_EQ(messageOf<proc::DuplicateNameException>([&] { node->declareInput("in"); }), duplicate);
  EXPECT_EQ(messageOf<proc::DuplicateNameException>([&] { node->renameInput("", "in"); }), duplicate);
  // No output was declared so far, so the complaint is about the role. For an input it was about
  // the name, because that role exists.
  EXPECT_EQ(messageOf<InvalidRoleException>([&] { node->getOutput("out"); }),
            "The connectable \"node\" has no slots of the given role.");
  EXPECT_EQ(messageOf<InvalidRoleException>([&] { node->setOutput("out", matrix()); }),
            "The requested role Output does not exist in Connectable \"node\".");
  EXPECT_EQ(messageOf<aux::FailedAssertionException>([&] { node->declareOutput("out", aux::DataPtr()); }),
            "Assertion failed: data");
  // The refused declaration must not leave an empty role behind.
  EXPECT_FALSE(node->hasSlotForRole(DataRole::OUTPUT));
}

TEST_F(ConnectableTest, announcesSlotsWhenTheirLockIsFreeAgain)
{
  Names events;
  const auto note = [&](const std::string& event) {
    EXPECT_FALSE(node->getSlotLock().isReadByThisThread());
    node->hasSlot(DataRole::INPUT, "any"); // would hang if the lock were still held for writing
    events.push_back(event);
  };
  node->connectToSlotAddedSignal([&](unsigned int, const std::string& name) { note("added " + name); });
  node->connectToSlotRemovedSignal([&](unsigned int, const std::string& name) { note("removed " + name); });
  node->connectToSlotRenamedSignal(
    [&](unsigned int, const std::string& from, const std::string& to) { note(from + " to " + to); });
  node->connectToOutputPropertiesChangedSignal([&](const std::string& path) { note("changed " + path); });

  node->declareOutput("out", matrix());
  node->renameOutput("out", "out");
  node->renameOutput("missing", "other");
  node->renameOutput("out", "result");
  node->emitOutputPropertiesChangedSignal("result");
  node->removeAllDataSlots();
  // Renaming a slot to its own name or renaming one that is missing goes unannounced. A change of
  // properties carries the name of the node as well, the other events just that of the slot.
  EXPECT_EQ(events, (Names{"added out", "out to result", "changed node.result", "removed result"}));
}

TEST_F(ConnectableTest, splitsDataNamesAtTheLastDot)
{
  std::string connectable, slot;
  Connectable::parseDataNameNoRole("group.step.out", connectable, slot);
  EXPECT_EQ(connectable, "group.step");
  EXPECT_EQ(slot, "out");
  // Refused are names without a dot and those with nothing before or after it.
  for (const char* name : {"", "step", ".out", "step."})
    EXPECT_EQ(messageOf<aux::InvalidNameException>([&] { Connectable::parseDataNameNoRole(name, connectable, slot); }),
              std::string("Invalid data name for Connectable. Path is: ") + name);
}

TEST_F(ConnectableTest, knowsWhetherAllMandatorySlotsHoldData)
{
  node->declareOutput("out", matrix());
  EXPECT_TRUE(node->mandatoryConnectionsAreSet());
  // An output without data counts as unset just like a mandatory input; only an optional input may
  // stay empty.
  node->freeOutput("out");
  EXPECT_FALSE(node->mandatoryConnectionsAreSet());
  node->setOutput("out", matrix());
  EXPECT_TRUE(node->mandatoryConnectionsAreSet());
  node->declareInput("optional", false);
  EXPECT_TRUE(node->mandatoryConnectionsAreSet());
  node->declareInput("mandatory");
  EXPECT_FALSE(node->mandatoryConnectionsAreSet());
  node->removeSlot(DataRole::INPUT, "mandatory");
  EXPECT_TRUE(node->mandatoryConnectionsAreSet());
}

// The lock sets must hold exactly what the slots hold, or a running step leaves a lock behind or frees a foreign one.
TEST_F(ConnectableTest, keepsItsLocksInStepWithItsData)
{
  const aux::MatDataPtr a = matrix(), b = matrix();
  const auto terms = node->declareInputCollection("terms");
  node->declareInput("in", false);
  EXPECT_EQ(node->getLockCount(), 0u);
  node->setInput("in", a);
  node->setInput("in", a);
  EXPECT_EQ(node->getLockCount(), 1u);
  node->setInput("in", b);
  node->setInput("terms", a);
  node->setInput("terms", a);
  node->setInput("terms", b);
  // One lock for the plain input, where b took the place of a, and three for the collection, which
  // counts a twice. Freeing a then drops just one of its two entries, leaving three locks. The
  // output adds a fourth, and new data for it replaces the old. Without the plain input and the
  // output's data, two remain.
  EXPECT_EQ(node->getLockCount(), 4u);
  node->freeInput("terms", a);
  EXPECT_EQ(terms->getDataCount(), 2u);
  node->declareOutput("out", matrix());
  node->setOutput("out", matrix());
  EXPECT_EQ(node->getLockCount(), 4u);
  node->removeSlot(DataRole::INPUT, "in");
  node->freeOutput("out");
  EXPECT_EQ(node->getLockCount(), 2u);
  {
    // The input a is locked while this scope lasts, so nobody can write to it. The same attempt
    // must succeed once the scope has ended.
    const aux::Lockable::Locker locker(*node, node->getInputLockSet());
    EXPECT_FALSE(a->getLock().tryLockForWrite());
  }
  EXPECT_TRUE(a->getLock().tryLockForWrite());
  // The successful attempt above has taken the lock, which must be given back before the data
  // goes.
  a->unlock();
}

TEST_F(ConnectableTest, forgetsTheLocksOfDataThatEndedWithoutNotice)
{
  node->declareInput("mandatory");
  node->declareInput("optional", false);
  aux::MatDataPtr data = matrix(), other = matrix();
  node->setInput("mandatory", data);
  node->setInput("optional", other);
  EXPECT_TRUE(node->allInputsValid());
  // This was the last owner, as the slot does not keep its data alive. Losing optional data leaves
  // the inputs valid, losing mandatory data does not. The locks are counted after the question
  // about validity, so the test promises nothing about the count before it.
  other.reset();
  EXPECT_TRUE(node->allInputsValid());
  EXPECT_EQ(node->getLockCount(), 1u);
  data.reset();
  EXPECT_FALSE(node->allInputsValid());
  EXPECT_EQ(node->getLockCount(), 0u);
  EXPECT_FALSE(node->mandatoryConnectionsAreSet());
}

TEST_F(ConnectableTest, refusesToChangeSlotsInsideAComputation)
{
  node->declareInput("in");
  // Held by the thread that then tries to change the slot. Waiting for the lock to be free would
  // mean waiting for itself, so an exception is required instead.
  const aux::ReadScope computation(&node->getSlotLock());
  EXPECT_EQ(messageOf<aux::ThreadingErrorException>([&] { node->setInput("in", matrix()); }),
            "The data slots of \"node\" cannot be changed while the same thread has them locked.");
}

TEST_F(ConnectableTest, judgesInputsWhenTheyChange)
{
  const aux::MatDataPtr good = matrix(), doubtful = matrix(), bad = matrix();
  int numberOfQuestions = 0;
  node->judge = [&](const aux::ConstDataPtr& data) {
    ++numberOfQuestions;
    return data == bad        ? DataSlot::VALIDITY_ERROR
           : data == doubtful ? DataSlot::VALIDITY_WARNING
                              : DataSlot::VALIDITY_VALID;
  };
  node->declareInput("in");
  node->declareInputCollection("terms");
  // An empty collection is valid, but an empty mandatory input is not.
  EXPECT_EQ(node->getInputValidity("terms"), DataSlot::VALIDITY_VALID);
  EXPECT_FALSE(node->allInputsValid());
  EXPECT_EQ(node->getInvalidInputNames(), Names{"in"});

  node->setInput("in", good);
  // Setting the input may have asked already, so counting starts anew. The verdict is kept and
  // asking for validity costs no further question, until it is explicitly determined again.
  numberOfQuestions = 0;
  EXPECT_TRUE(node->allInputsValid());
  EXPECT_EQ(numberOfQuestions, 0);
  node->redetermineInputValidity("in");
  EXPECT_EQ(numberOfQuestions, 1);

  node->setInput("terms", good);
  node->setInput("terms", doubtful);
  // The worst verdict among the data holds for the whole collection. A warning still lets the
  // inputs pass; an error does not, until the data that caused it is freed.
  EXPECT_EQ(node->getInputValidity("terms"), DataSlot::VALIDITY_WARNING);
  EXPECT_TRUE(node->allInputsValid());
  node->setInput("terms", bad);
  EXPECT_FALSE(node->allInputsValid());
  EXPECT_EQ(node->getInvalidInputNames(), Names{"terms"});
  node->freeInput("terms", bad);
  EXPECT_TRUE(node->allInputsValid());
  EXPECT_TRUE(node->getInvalidInputNames().empty());
}

TEST_F(ConnectableTest, reportsEachInputThatIsSetTwice)
{
  Names signalled;
  node->connectToInputConnectionChangedSignal([&](const std::string& name) { signalled.push_back(name); });
  node->declareInput("in");
  const aux::MatDataPtr data = matrix();
  node->setInput("in", data);
  // Setting the same data again is a report of its own, even though nothing differs.
  EXPECT_EQ(node->changedInputs, (Names{"in", "in"}));
  node->freeInput("in", data);
  EXPECT_EQ(node->changedInputs.size(), 3u);
  EXPECT_EQ(signalled, node->changedInputs);
}

TEST_F(ConnectableTest, doesNotKeepAnAnswerThatAChangeOvertook)
{
  const aux::MatDataPtr first = matrix(), second = matrix();
  node->declareInput("in");
  node->judge = [&](const aux::ConstDataPtr& data) {
    if (data != first)
      return DataSlot::VALIDITY_ERROR;
    // Changes the input while the judge is still busy with the first matrix, and waits until that
    // is done. The verdict returned afterwards belongs to data that is no longer there and must
    // not be kept for the second. Joining here also requires that the judge is called without the
    // slot lock, or both threads would wait for each other.
    std::thread([&] { node->setInput("in", second); }).join();
    return DataSlot::VALIDITY_VALID;
  };
  node->setInput("in", first);
  EXPECT_EQ(node->getInputValidity("in"), DataSlot::VALIDITY_ERROR);
}

TEST_F(ConnectableTest, storesTheDataOfChosenSlots)
{
  const aux::Path path("stored.data");
  // A third and a very small number show whether digits get lost, as the comparison below allows
  // no difference at all.
  const cv::Mat weights = (cv::Mat_<float>(2, 2) << 0.1f, 1.f / 3, -2e-9f, 4);
  node->writeDataFile(path);
  EXPECT_FALSE(path.exists());

  node->declareBuffer("weights", boost::make_shared<aux::MatData>(weights))->setSerializable(true);
  // The reader has no slot of this name and must pass over the entry. The slot declared next is
  // not marked for storing, so its namesake in the reader keeps its single element instead of
  // receiving two.
  node->declareBuffer("gone", matrix())->setSerializable(true);
  node->declareBuffer("other", matrix(1, 2));
  node->writeDataFile(path);

  TestConnectable reader("reader");
  reader.declareBuffer("weights", matrix());
  const aux::MatDataPtr other = matrix();
  reader.declareBuffer("other", other);
  reader.readDataFile(path);
  const auto read = boost::dynamic_pointer_cast<const aux::MatData>(reader.getBuffer("weights"));
  EXPECT_EQ(cv::norm(read->getData(), weights, cv::NORM_INF), 0);
  EXPECT_EQ(other->getData().total(), 1u);

  // Now the slot exists but has no data to read into, which is an error, unlike a slot that is
  // missing.
  reader.freeBuffer("weights");
  EXPECT_EQ(messageOf<aux::FailedAssertionException>([&] { reader.readDataFile(path); }),
            "Assertion failed: slot->getData()");
  // The next run expects at its start that there is no such file.
  EXPECT_TRUE(QFile::remove("stored.data"));
}

TEST_F(ConnectableTest, keepsItsCommentInItsConfiguration)
{
  int numberOfChanges = 0;
  node->connectToCommentChangedSignal([&] { ++numberOfChanges; });
  node->setCommentString("careful");
  aux::ConfigurationNode tree;
  node->writeConfiguration(tree);
  EXPECT_EQ(tree.get<std::string>("comments"), "careful");
  node->setCommentString("");
  EXPECT_FALSE(node->hasComment());
  node->readConfiguration(tree);
  EXPECT_EQ(node->getCommentString(), "careful");
  tree.erase("comments");
  node->readConfiguration(tree);
  EXPECT_EQ(node->getCommentString(), "careful");
  // Setting, clearing and reading the comment count once each. Reading a configuration without a
  // comment keeps the present one and signals nothing.
  EXPECT_EQ(numberOfChanges, 3);
}
