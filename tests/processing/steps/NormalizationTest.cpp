/*
 * Runs the normalization step through a StepTester and compares its output with expected matrices
 * to within 1e-6. One test takes its expectations from a table, one builds them line by line with
 * cv::norm, one provokes refusals and reads state and annotation, and the last follows the flag
 * list as inputs of other dimensions arrive. The flags go through the two helpers, which reach the
 * parameter directly.
 */
#include "tests/processing/StepTester.h"

using namespace lirka;
using test::equalMatrices;
using test::StepTester;

namespace
{
// A cv::Mat_ made from a list is a column; reshape turns it into one row of one channel.
cv::Mat row(std::initializer_list<float> entries) { return cv::Mat_<float>(entries).reshape(1, 1); }

cv::Mat block(int type = CV_32F)
{
  // The three sizes differ so that a mix-up of dimensions cannot go unnoticed.
  cv::Mat numbers(std::vector<int>{2, 3, 4}, type);
  cv::randu(numbers, -5, 5);
  return numbers;
}

void setFlags(StepTester& step, const std::vector<bool>& flags)
{
  dynamic_cast<aux::VectorParameter<bool>&>(*step->getParameter("normalized dimensions")).setValue(flags);
}

std::vector<bool> flagsOf(const StepTester& step)
{
  return dynamic_cast<aux::VectorParameter<bool>&>(*step->getParameter("normalized dimensions")).getValue();
}
}

TEST(Normalization, dividesByTheNorm)
{
  const float infinity = std::numeric_limits<float>::infinity();
  const struct
  {
    const char* type;
    // Traced: (3, 4) has length 5 and gives (0.6, 0.8). A zero row stays zero instead of being
    // divided by its norm. With an infinite L1 norm, 1 becomes 0, but infinity over infinity is
    // not a number.
    cv::Mat input, output;
  } rows[] = {{"L2Norm", row({3, 4}), row({0.6f, 0.8f})},
              {"L1Norm", row({1, -3}), row({0.25, -0.75})},
              {"InfinityNorm", row({2, -4}), row({0.5, -1})},
              {"L2Norm", cv::Mat_<double>(1, 1, -2), row({-1})},
              {"L2Norm", row({0, 0}), row({0, 0})},
              {"L1Norm", row({1, infinity}), row({0, std::nanf("")})},
              {"None", cv::Mat_<double>(2, 2, 7), cv::Mat_<double>(2, 2, 7)}};
  for (const auto& row : rows)
  {
    StepTester step("lirka.processing.Normalization");
    step.set("normalization type", row.type).input("input", row.input);
    EXPECT_TRUE(equalMatrices(row.output, step.output("normalized input"), 1e-6)) << row.type;
  }
}

TEST(Normalization, normalizesEachLineAlongOneDimension)
{
  for (const int type : {CV_32F, CV_64F})
    for (const auto& [name, norm] :
         {std::pair("L2Norm", cv::NORM_L2), {"L1Norm", cv::NORM_L1}, {"InfinityNorm", cv::NORM_INF}})
      for (int dimension = 0; dimension < 3; ++dimension)
      {
        const cv::Mat input = block(type);
        cv::Mat expected = input.clone();
        // The remainders pick the two other dimensions. For dimension 1 the loops run over the
        // sizes 4 and 2, which gives 8 lines of 3 entries.
        for (int i = 0; i < input.size[(dimension + 1) % 3]; ++i)
          for (int j = 0; j < input.size[(dimension + 2) % 3]; ++j)
          {
            std::vector<cv::Range> line(3, cv::Range::all());
            line[(dimension + 1) % 3] = cv::Range(i, i + 1);
            line[(dimension + 2) % 3] = cv::Range(j, j + 1);
            const cv::Mat source = input(line);
            cv::Mat target = expected(line);
            // The target is a view that already has the right size and type, so convertTo writes
            // through it into expected.
            source.convertTo(target, type, 1 / cv::norm(source, norm));
          }
        StepTester step("lirka.processing.Normalization");
        step.set("normalization type", name).input("input", input);
        std::vector<bool> flags(3);
        flags[dimension] = true;
        // The flags follow the input because its arrival sizes the list.
        setFlags(step, flags);
        EXPECT_TRUE(equalMatrices(expected, step.output("normalized input"), 1e-6)) << name << " along " << dimension;
      }
}

TEST(Normalization, refusesWhatItCannotDo)
{
  const struct
  {
    cv::Mat input;
    std::vector<bool> flags;
    const char* text;
  } rows[] = {{row({1, 2}), {false}, "not implemented"},
              {cv::Mat::ones(2, 2, CV_32F), {true, false}, "not implemented"},
              {block(), {true, true, false}, "not implemented"},
              {cv::Mat(std::vector<int>{2, 2, 2, 2}, CV_32F, cv::Scalar(1)), {true}, "not implemented"},
              {cv::Mat::ones(2, 2, CV_32FC3), {true, true}, "input.channels() == 1"}};
  for (const auto& row : rows)
  {
    StepTester step("lirka.processing.Normalization");
    step.input("input", row.input);
    setFlags(step, row.flags);
    // The refusal has to end up in the step's state; an exception leaving trigger() would break
    // off the test.
    step.trigger();
    EXPECT_EQ(proc::Triggerable::STATE_FAULT, step->getState());
    EXPECT_NE(std::string::npos, step->getStateAnnotation().find(row.text)) << step->getStateAnnotation();
  }
}

TEST(Normalization, hasAFlagForEachDimension)
{
  StepTester step("lirka.processing.Normalization");
  EXPECT_TRUE(flagsOf(step).empty());
  step.input("input", block());
  EXPECT_EQ((std::vector<bool>{true, true, true}), flagsOf(step));
  // The third flag is dropped with the third dimension, while the first two keep their values.
  setFlags(step, {true, false, true});
  step.input("input", cv::Mat::ones(2, 2, CV_32F));
  EXPECT_EQ((std::vector<bool>{true, false}), flagsOf(step));
  step.input("input", cv::Mat::ones(1, 1, CV_32F));
  EXPECT_EQ((std::vector<bool>{true, false}), flagsOf(step)) << "files still need them while nothing is connected";
}
