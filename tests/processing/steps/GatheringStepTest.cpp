// The steps whose inputs or outputs are as many as a parameter says.
#include "tests/processing/groups.h"

#include <thread>

using namespace lirka;
using namespace lirka::proc;
using test::equalMatrices;
using test::StepTester;

namespace
{
// The last test compares these pointers themselves, not their text, so its table must use the
// constants.
const char* const STACK = "lirka.processing.steps.Stack";
const char* const TO_VECTOR = "lirka.processing.ScalarsToVector";
const char* const TO_SCALARS = "lirka.processing.VectorToScalars";

cv::Mat column(std::initializer_list<float> entries) { return cv::Mat_<float>(entries).reshape(1, entries.size()); }
cv::Mat number(double value, int type = CV_32F) { return cv::Mat(1, 1, type, cv::Scalar(value)); }
// Counts on row by row: plane(4, 5, 100) has 104 at the end of its first row and 105 at the start
// of the second.
cv::Mat plane(int rows, int columns, float first)
{
  cv::Mat matrix(rows, columns, CV_32F);
  for (int i = 0; i < rows * columns; ++i)
    matrix.at<float>(i / columns, i % columns) = first + static_cast<float>(i);
  return matrix;
}

/// One layer of a stack.
cv::Mat layer(const cv::Mat& stack, int index)
{
  // One layer is not contiguous, as the layer index runs fastest in memory. The clone packs it, so
  // that its data can be viewed as a plane.
  const cv::Mat part = stack({cv::Range::all(), cv::Range::all(), cv::Range(index, index + 1)}).clone();
  // The view does not own its memory, which ends with the local part, so the result needs a copy
  // of its own.
  return cv::Mat(part.size[0], part.size[1], CV_32F, part.data).clone();
}
// Volumes have more sizes than cv::Size can hold, so they are read from the array of the matrix.
std::vector<int> sizesOf(const cv::Mat& matrix) { return {matrix.size.p, matrix.size.p + matrix.dims}; }
}

TEST(Stack, putsEachInputIntoItsLayer)
{
  StepTester tester(STACK);
  EXPECT_EQ((std::vector<int>{1, 1, 1}), sizesOf(tester.output("stack")));
  tester.set("dimensionality", "3").input("1", plane(4, 5, 1));
  EXPECT_EQ((std::vector<int>{4, 5, 3}), sizesOf(tester.output("stack")));
  // Only input 1 is connected. The layers of the others are filled with zeros of the same size.
  EXPECT_TRUE(equalMatrices(cv::Mat::zeros(4, 5, CV_32F), layer(tester.output("stack"), 0)));
  tester.input("2", plane(4, 5, 100));
  EXPECT_TRUE(equalMatrices(plane(4, 5, 1), layer(tester.output("stack"), 1)));
  EXPECT_TRUE(equalMatrices(plane(4, 5, 100), layer(tester.output("stack"), 2)));
  tester.set("dimensionality", "2");
  // Fewer inputs means that the last slots go. Input 1 keeps its matrix, as the check of its layer
  // shows.
  EXPECT_FALSE(tester->hasSlot(DataRole::INPUT, "2"));
  EXPECT_EQ((std::vector<int>{4, 5, 2}), sizesOf(tester.output("stack")));
  EXPECT_TRUE(equalMatrices(plane(4, 5, 1), layer(tester.output("stack"), 1)));
}

TEST(Stack, waitsUntilAllInputsHaveTheSameSize)
{
  StepTester tester(STACK);
  tester.set("dimensionality", "2").input("0", plane(4, 5, 1)).input("1", plane(4, 6, 1)).trigger();
  // Differing sizes only block the step. It computes as soon as input 0 gets the 4 x 6 elements
  // that input 1 already has.
  EXPECT_EQ(Triggerable::STATE_BLOCKED, tester->getState());
  tester.input("0", plane(4, 6, 7)).trigger();
  EXPECT_TRUE(equalMatrices(plane(4, 6, 7), layer(tester.output("stack"), 0)));
  tester.input("1", cv::Mat::zeros(4, 6, CV_64F));
  EXPECT_EQ("Cannot handle the matrix type \"CV_64F\".", tester->getInputSlot("1")->getValidityInfo());
}

TEST(Stack, refusesAllInputsAsLongAsOneDiffers)
{
  StepTester tester(STACK);
  const std::vector<std::string> inputs = {"0", "1", "2", "3"};
  tester.set("dimensionality", "4");
  for (const std::string& input : inputs)
    tester.input(input, plane(4, 5, 1));
  const auto expectAll = [&](DataSlot::VALIDITY validity) {
    for (const std::string& input : inputs)
      EXPECT_EQ(validity, tester->getInputValidity(input)) << input;
  };
  // Each input takes its turn as the odd one out, so the judgement must not depend on which slot
  // differs or on the order in which they changed.
  for (const std::string& input : inputs)
  {
    SCOPED_TRACE("differs: " + input);
    tester.input(input, plane(4, 6, 1));
    expectAll(DataSlot::VALIDITY_ERROR);
    EXPECT_NE("", tester->getInputSlot(input)->getValidityInfo());
    tester.input(input, plane(4, 5, 1));
    expectAll(DataSlot::VALIDITY_VALID);
  }
  // While this loop runs, old and new sizes are mixed and the inputs do not fit. The last one must
  // make all of them valid again, including those that were set before it.
  for (const std::string& input : inputs)
    tester.input(input, plane(2, 2, 1));
  expectAll(DataSlot::VALIDITY_VALID);
}

TEST(ScalarsToVector, gathersNumbersOfOneType)
{
  StepTester tester(TO_VECTOR);
  tester.set("number of vector entries", "3");
  EXPECT_TRUE(equalMatrices(column({0, 0, 0}), tester.output("vector")));
  // The free slot 1 counts as 0, and the vector takes the type of the connected numbers.
  tester.input("scalar 0", number(1.5, CV_64F)).input("scalar 2", number(3.5, CV_64F));
  cv::Mat expected;
  column({1.5, 0, 3.5}).convertTo(expected, CV_64F);
  EXPECT_TRUE(equalMatrices(expected, tester.output("vector")));
  // The first is a float among doubles, the second has the right type but two elements.
  for (const cv::Mat& unfit : {number(2), cv::Mat(1, 2, CV_64F, cv::Scalar(0))})
  {
    tester.input("scalar 1", unfit);
    EXPECT_EQ(DataSlot::VALIDITY_ERROR, tester->getInputValidity("scalar 1"));
    tester.disconnect("scalar 1");
  }
  // With eleven entries a number gets two digits. Slot 10 must fill the last entry, although its
  // name would sort before "scalar 2" as text.
  tester.set("number of vector entries", "11").input("scalar 10", number(9, CV_64F));
  EXPECT_EQ(9, tester.output("vector").at<double>(10));
}

TEST(VectorToScalars, hasAnOutputForEachEntry)
{
  StepTester tester(TO_SCALARS);
  tester.input("input vector", column({1.5, -2, 7}));
  EXPECT_TRUE(equalMatrices(number(7), tester.output("scalar 2")));
  // The vector still has three entries. The fourth output exists nevertheless and shows 0, while
  // the step waits for a vector that fits.
  tester.set("number of vector entries", "4").trigger();
  EXPECT_TRUE(equalMatrices(number(0), tester.output("scalar 3")));
  EXPECT_EQ(Triggerable::STATE_BLOCKED, tester->getState());
  cv::Mat integers;
  column({1, 2, 3, 4}).convertTo(integers, CV_8U);
  EXPECT_TRUE(equalMatrices(number(4), tester.input("input vector", integers).output("scalar 3")));
  tester.set("number of vector entries", "1").input("input vector", column({8}));
  EXPECT_FALSE(tester->hasSlot(DataRole::OUTPUT, "scalar 1"));
  EXPECT_TRUE(equalMatrices(number(8), tester.output("scalar 0")));
  // One entry is expected, so a column of two, a row and an empty matrix must all be refused.
  for (const cv::Mat& unfit : {column({1, 2}), cv::Mat(column({1, 2}).t()), cv::Mat()})
  {
    tester.input("input vector", unfit);
    EXPECT_EQ(DataSlot::VALIDITY_ERROR, tester->getInputValidity("input vector"));
  }
}

TEST(GatheringStep, findsItsSlotsInFilesBeforeTheConnections)
{
  const GroupPtr group = test::createGroup();
  group->create(TO_SCALARS, "scalars");
  group->create(TO_VECTOR, "vector");
  // Slot 11 exists only when there are at least twelve entries, so both numbers must be set before
  // the slots are connected.
  for (const char* step : {"scalars", "vector"})
    test::stepOf(group, step)->getParameterAs<aux::UIntParameter>("number of vector entries")->setValue(12);
  group->connectSlots("scalars.scalar 11", "vector.scalar 11");
  // Reading has to restore the number of entries before it connects, since otherwise neither end
  // of the connection would exist.
  const GroupPtr copy = test::read(test::write(group));
  EXPECT_TRUE(copy->isConnected("scalars.scalar 11", "vector.scalar 11"));
  // Five entries leave the slots 0 to 4, so slot 11 vanishes and takes its connection along.
  test::stepOf(copy, "vector")->getParameterAs<aux::UIntParameter>("number of vector entries")->setValue(5);
  EXPECT_TRUE(copy->getDataConnections().empty());
}

TEST(GatheringStep, getsAndLosesSlotsWhileItRuns)
{
  // Each row holds the step, the beginning of its slot names, the parameter for their number, an
  // input, and a matrix that comes out unchanged when the number is 1.
  for (const auto& [step, slots, parameter, input, matrix] :
       {std::tuple(STACK, "", "dimensionality", "0", plane(3, 4, 1)),
        std::tuple(TO_VECTOR, "scalar ", "number of vector entries", "scalar 0", number(5)),
        std::tuple(TO_SCALARS, "", "number of vector entries", "input vector", column({5}))})
  {
    StepTester tester(step);
    tester.input(input, matrix);
    std::atomic<bool> stop{false};
    // The step computes here without pause while the main thread adds and removes its slots.
    std::thread computing([&, &tester = tester] {
      while (!stop)
        tester->onTrigger(ArgumentsPtr(), TriggerPtr());
    });
    const auto number = tester->getParameterAs<aux::UIntParameter>(parameter);
    for (unsigned int i = 0; i < 60; ++i)
    {
      // As 7 and 12 have no common divisor, twelve rounds reach each number from 1 to 12 once, in
      // leaps: 1, 8, 3, 10, 5, 12 and so on. Sixty rounds do this five times, with both growth and
      // shrinkage.
      const unsigned int count = 1 + i * 7 % 12;
      number->setValue(count, true);
      if (step != TO_SCALARS)
        tester.input(slots + std::to_string(count - 1), matrix);
      else
        tester.input(input, cv::Mat(static_cast<int>(count), 1, CV_32F, cv::Scalar(count)));
    }
    stop = true;
    computing.join();
    // With the thread ended and one entry left, the step must still give a correct result after
    // all the changes.
    number->setValue(1);
    tester.input(input, matrix).trigger();
    const cv::Mat output = tester.output(step == STACK ? "stack" : step == TO_VECTOR ? "vector" : "scalar 0");
    EXPECT_TRUE(equalMatrices(matrix, step == STACK ? layer(output, 0) : output)) << tester->getStateAnnotation();
  }
}
