/*
 * Checks a step that shows a buffer of another step as its own output, found by a path of group,
 * step and buffer names. The fixture puts a reader and a field into a root group and a second
 * field of the same name into an inner group, so that a test can tell which of the two was found.
 * Tests set the path and compare pointers, since the output has to be the buffer's own data object
 * and not an equal copy. Others write the group to a file and read it back, move or rename steps,
 * record the output or trigger the steps behind it.
 */
#include "auxiliaries/Recorder.h"
#include "processing/exceptions.h"
#include "tests/LogRecorder.h"
#include "tests/processing/groups.h"

#include <thread>

using namespace lirka;
using namespace lirka::proc;

namespace
{
struct BufferReader : ::testing::Test
{
  BufferReader()
  {
    root->create("lirka.processing.steps.BufferReader", "reader");
    root->create("lirka.dynamics.NeuralField", "field");
    inner->create("lirka.dynamics.NeuralField", "field");
  }

  void setPath(const std::string& path)
  {
    test::stepOf(root, "reader")->getParameterAs<aux::StringParameter>("buffer path")->setValue(path);
  }
  static aux::ConstDataPtr shownIn(const GroupPtr& group)
  {
    return test::stepOf(group, "reader")->getOutput("buffer value");
  }
  static aux::ConstDataPtr bufferOf(const GroupPtr& group, const char* buffer = "activation")
  {
    return test::stepOf(group, "field")->getBuffer(buffer);
  }

  // Declared before the groups, so it is there when they are made and goes after them.
  LogRecorder log;
  GroupPtr root = test::createGroup();
  GroupPtr inner = test::addGroup(root, "inner");
};
}

TEST_F(BufferReader, showsTheBufferItself)
{
  setPath("field.activation");
  EXPECT_EQ(bufferOf(root), shownIn(root));
  EXPECT_EQ(std::vector<std::string>{"Buffer successfully stolen."}, log.texts(aux::LEVEL_MESSAGE));
  setPath("inner.field.activation");
  EXPECT_EQ(bufferOf(inner), shownIn(root));
  // A path that lacks a step or a buffer name logs no error, unlike the complete paths below that
  // lead nowhere.
  for (const char* path : {"", "field", "field.", ".activation"})
    setPath(path);
  EXPECT_TRUE(log.errors().empty());
  // The last dot parts the buffer from the step, so this path is reported as a missing step
  // 'inner.nobody'.
  setPath("inner.nobody.activation");
  setPath("field.input sm");
  EXPECT_EQ((std::vector<std::string>{"BufferReader could not find the step: 'inner.nobody'.",
                                      "BufferReader could not find the buffer 'input sm' of the step 'field'."}),
            log.errors());
  EXPECT_EQ(bufferOf(inner), shownIn(root)) << "It keeps the last one.";
}

TEST_F(BufferReader, findsInFilesWhatIsReadAfterIt)
{
  for (const char* path : {"field.activation", "inner.field.activation"})
  {
    setPath(path);
    // The buffer is looked up in the copy, so a reader that still held the one of the original
    // would fail here.
    const GroupPtr copy = test::read(test::write(root));
    EXPECT_EQ(bufferOf(std::string(path) == "field.activation" ? copy : copy->getElementAs<Group>("inner")),
              shownIn(copy));
  }
  EXPECT_TRUE(log.errors().empty());
}

TEST_F(BufferReader, findsInFilesWhatUsersHaveRenamed)
{
  setPath("inner.field.activation");
  // After both renames the field is part.decision, while the path was set as inner.field. The file
  // has to lead the copy to the renamed step.
  inner->getElement("field")->setName("decision");
  inner->setName("part");
  const GroupPtr copy = test::read(test::write(root));
  EXPECT_EQ(test::stepOf(copy->getElementAs<Group>("part"), "decision")->getBuffer("activation"), shownIn(copy));
  // Now the path finds nothing, while the output keeps the buffer of the inner field. Renaming a
  // group around that field must not overwrite the path that was set.
  setPath("nobody.activation");
  inner->setName("inner");
  EXPECT_EQ("nobody.activation",
            test::stepOf(root, "reader")->getParameterAs<aux::StringParameter>("buffer path")->getValue());
}

TEST_F(BufferReader, isRecordedFromFilesWithTheBufferThatItFinds)
{
  setPath("field.activation");
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  const OwnedDataPtr output = test::stepOf(root, "reader")->getOutputSlot("buffer value");
  // Registers the data under the path of the reader's output. When the file is read, the recording
  // has to fall on the buffer that the copy's reader finds.
  recorder->registerData(output->getData(), unit::Time::from_value(1), output->getDataPath().toString());
  const GroupPtr copy = test::read(test::write(root));
  EXPECT_TRUE(recorder->isRegistered(bufferOf(copy)));
  // The recorder is a singleton, so its entries would outlive this test.
  recorder->clear();
}

TEST_F(BufferReader, letsTheStepsBehindFollowTheBuffer)
{
  test::addSum(root, "sum");
  root->connectSlots("reader.buffer value", "sum.terms");
  double time = 0;
  // Triggers just the field and then expects its new activation in the sum, so the news has to
  // pass through the reader. The captured time grows by 0.01 with each call, so no field gets the
  // same time twice.
  const auto expectFollows = [&time](const GroupPtr& group, const GroupPtr& groupOfField) {
    const auto cycle = boost::make_shared<StepTime>(unit::Time::from_value(0.01), unit::Time::from_value(time += 0.01));
    test::stepOf(groupOfField, "field")->onTrigger(cycle, TriggerPtr());
    const auto matrixIn = [](const aux::ConstDataPtr& data) {
      return boost::dynamic_pointer_cast<const aux::MatData>(data)->getData();
    };
    const cv::Mat sum = matrixIn(test::stepOf(group, "sum")->getOrderedDataSlots(DataRole::OUTPUT)[0]->getData());
    EXPECT_TRUE(test::equalMatrices(matrixIn(bufferOf(groupOfField)), sum));
  };
  setPath("field.activation");
  expectFollows(root, root);
  setPath("inner.field.activation");
  expectFollows(root, inner);
  const ElementPtr reader = root->getElement("reader");
  // Removing the step cuts its connection, which is why it is made again below. The path still has
  // to lead to the inner field.
  root->remove(reader);
  root->add(reader);
  root->connectSlots("reader.buffer value", "sum.terms");
  expectFollows(root, inner);
  const GroupPtr copy = test::read(test::write(root));
  expectFollows(copy, copy->getElementAs<Group>("inner"));
  setPath("field.activation");
  const GroupPtr other = test::addGroup(root, "other");
  // The three move in one list and keep their connection, as nothing connects them again.
  other->add(std::list<ElementPtr>{reader, root->getElement("field"), root->getElement("sum")});
  expectFollows(other, other);
  // The field goes back alone, so the reader has to find it outside its own group.
  root->add(std::list<ElementPtr>{other->getElement("field")});
  reader->afterArchitectureLoaded();
  expectFollows(other, root);
  const GroupPtr reopened = test::read(test::write(root));
  expectFollows(reopened->getElementAs<Group>("other"), reopened);
}

TEST_F(BufferReader, goesOnShowingAStepOutsideTheGroupThatUsersPutItInto)
{
  setPath("inner.field.activation");
  const GroupPtr other = test::addGroup(root, "other");
  other->add(std::list<ElementPtr>{root->getElement("reader")});
  inner->setName("part");
  const GroupPtr copy = test::read(test::write(root));
  EXPECT_EQ(bufferOf(copy->getElementAs<Group>("part")), shownIn(copy->getElementAs<Group>("other")));
  EXPECT_TRUE(log.errors().empty());
}

TEST_F(BufferReader, leadsNoBufferBackToItsOwner)
{
  // Through the connectors of a group it is the same.
  for (const auto& [group, prefix] : {std::pair(root, ""), std::pair(inner, "inner.")})
  {
    const OwnedDataPtr output = test::stepOf(root, "reader")->getOutputSlot("buffer value");
    const ExternalDataPtr input = test::stepOf(group, "field")->getInputSlot("input");
    // The field's input feeds its input sum, so a reader of that sum would close a loop if
    // connected to the input. Here the path comes first and the connection is refused.
    setPath(std::string(prefix) + "field.input sum");
    EXPECT_EQ(bufferOf(group, "input sum"), shownIn(root));
    EXPECT_THROW(Group::connectAcrossGroups(output, input), DeadlockException);

    const GroupPtr other = group == root ? inner : root;
    // The reverse order: while the reader shows the other field's noise, the connection is
    // allowed, and then the path that would close the loop is refused. The output stays at the
    // noise.
    setPath(other == root ? "field.noise" : "inner.field.noise");
    Group::connectAcrossGroups(output, input);
    setPath(std::string(prefix) + "field.input sum");
    EXPECT_EQ(bufferOf(other, "noise"), shownIn(root));
    EXPECT_EQ("This connection would lead to a deadlock.", log.errors().back());
    Group::disconnectAcrossGroups(output, input);
  }
}

TEST_F(BufferReader, leavesTheRecordingToTheOwner)
{
  setPath("field.activation");
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  const auto slot = test::stepOf(root, "field")->getBufferSlot("activation");
  recorder->registerData(slot->getData(), unit::Time::from_value(1), "activation");
  // Reader and field share one data object, so a reader that ended the recording of its output on
  // leaving would end the field's.
  root->remove(root->getElement("reader"));
  EXPECT_TRUE(recorder->isRegistered(bufferOf(root)));
  recorder->unregisterData(bufferOf(root));
}

TEST_F(BufferReader, getsOtherBuffersWhileTheyAreWrittenAndRead)
{
  test::addSum(root, "sum");
  root->connectSlots("reader.buffer value", "sum.terms");
  std::atomic<bool> stop{false};
  std::vector<std::thread> threads;
  // Each thread holds its own copy of the step pointer, since the list behind the loop variable is
  // gone after the loop. The flag is taken by reference and outlives the threads, which are joined
  // below.
  for (const StepPtr& step : {test::stepOf(root, "field"), test::stepOf(inner, "field"), test::stepOf(root, "sum")})
    threads.emplace_back([&, step] {
      for (double time = 0.01; !stop; time += 0.01)
        step->onTrigger(boost::make_shared<StepTime>(unit::Time::from_value(0.01), unit::Time::from_value(time)),
                        TriggerPtr());
    });
  // Changes the buffer 150 times while the fields write and the sum reads. The last path is the
  // lateral interaction, which the checks after the joins expect.
  for (int i = 0; i < 50; ++i)
    for (const char* path : {"field.activation", "inner.field.input sum", "field.lateral interaction"})
      setPath(path);
  stop = true;
  for (std::thread& thread : threads)
    thread.join();
  EXPECT_EQ(bufferOf(root, "lateral interaction"), shownIn(root));
  EXPECT_EQ(bufferOf(root, "lateral interaction"), test::stepOf(root, "sum")->getInput("terms"));
}
