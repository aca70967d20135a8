/*
 * Derives two small steps from MatrixFunction and checks when such a step calculates, what blocks
 * it and what it keeps. The constructors declare the input slots, and calculate receives the
 * matrices in that order. The types are registered while static variables are initialized, so that
 * the tests can create them by name through StepTester.
 */
#include "processing/steps/MatrixFunction.h"

#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "tests/processing/StepTester.h"

using namespace lirka;
using test::equalMatrices;
using test::StepTester;

namespace
{
/// Adds two matrices of equal size, the second one times a factor.
class WeightedSum : public proc::steps::MatrixFunction
{
public:
  WeightedSum()
    : MatrixFunction({{"first"}, {"second"}, {"factor (optional)", proc::typecheck::number(), proc::steps::OPTIONAL}})
  {
    compareSizesOf({"first", "second"});
    // Members are initialized before the body of the constructor runs, so mFactor already points
    // to the parameter here.
    triggerOnChangeOf({mFactor});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    // The input counts if it holds a number, otherwise the parameter: 1 + 10 * 2 = 21 by default.
    return inputs[0] + inputs[1] * proc::numberOr(inputs[2], *mFactor);
  }

  const boost::intrusive_ptr<aux::DoubleParameter> mFactor = new aux::DoubleParameter(this, "factor", 2);
};

/// Finds the largest of any number of matrices.
class Largest : public proc::steps::MatrixFunction
{
public:
  Largest() : MatrixFunction({{"terms", proc::typecheck::floats(), proc::steps::COLLECTION}}) {}

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    // The clone keeps cv::max from writing into an input. Calling front needs at least one matrix.
    cv::Mat largest = inputs.front().clone();
    for (const cv::Mat& input : inputs)
      cv::max(largest, input, largest);
    return largest;
  }
};

// The second type is registered only if the first succeeded, so one flag speaks for both.
const bool declared = proc::declareElement<WeightedSum>({"test.WeightedSum", "Tests", "", ""})
                      && proc::declareElement<Largest>({"test.Largest", "Tests", "", ""});

// The list gives a column, which the reshaping turns into a single row.
cv::Mat row(std::initializer_list<float> entries) { return cv::Mat_<float>(entries).reshape(1, 1); }
}

TEST(MatrixFunction, computesWhenItsInputsAreComplete)
{
  ASSERT_TRUE(declared);
  StepTester step("test.WeightedSum");
  step.input("first", row({1, 2}));
  EXPECT_TRUE(step.output("output").empty());
  step.input("second", row({10, 20}));
  EXPECT_TRUE(equalMatrices(row({21, 42}), step.output("output")));
  // A missing input stops the calculation but does not clear the former result.
  step.disconnect("second");
  EXPECT_TRUE(equalMatrices(row({21, 42}), step.output("output")));
}

TEST(MatrixFunction, prefersAnOptionalNumberToItsParameter)
{
  StepTester step("test.WeightedSum");
  // A single byte is accepted as a number too: 1 + 10 * 3 = 31.
  step.input("first", row({1, 2})).input("second", row({10, 20})).input("factor (optional)", cv::Mat_<uchar>(1, 1, 3));
  EXPECT_TRUE(equalMatrices(row({31, 62}), step.output("output")));
  EXPECT_TRUE(step->getParameter("factor")->isConstant());
  step.disconnect("factor (optional)");
  EXPECT_TRUE(equalMatrices(row({21, 42}), step.output("output")));
  EXPECT_FALSE(step->getParameter("factor")->isConstant());
}

TEST(MatrixFunction, refusesInputsOfDifferentSizesUntilBothFit)
{
  StepTester step("test.WeightedSum");
  step.input("first", row({1, 2})).input("second", row({1, 2, 3})).trigger();
  EXPECT_EQ(step->getState(), proc::Triggerable::STATE_BLOCKED);
  // Replacing one input is enough to lift the block, since both then have three columns.
  step.input("first", row({1, 2, 3})).trigger();
  EXPECT_TRUE(equalMatrices(row({3, 6, 9}), step.output("output")));
}

TEST(MatrixFunction, takesAnyNumberOfMatrices)
{
  StepTester step("test.Largest");
  step.trigger();
  EXPECT_TRUE(step.output("output").empty());
  // Inputs to the same slot add up here instead of replacing each other, so the maximum is taken
  // over three matrices.
  step.input("terms", row({1, 5, 3})).input("terms", row({4, 2, 6})).input("terms", row({0, 9, 1}));
  EXPECT_TRUE(equalMatrices(row({4, 9, 6}), step.output("output")));
}
