#include "processing/ExternalData.h"
#include "tests/processing/StepTester.h"

using namespace lirka;
using test::equalMatrices;
using test::StepTester;

namespace
{
// The type is not deduced from the entries: these are floats unless told otherwise.
template<class T> using Entries = std::initializer_list<std::common_type_t<T>>;
template<class T = float> cv::Mat column(Entries<T> entries) { return cv::Mat_<T>(entries); }
template<class T = float> cv::Mat row(Entries<T> entries) { return column<T>(entries).reshape(1, 1); }
cv::Mat matrix(int columns, std::initializer_list<float> entries)
{
  return cv::Mat_<float>(entries).reshape(1, static_cast<int>(entries.size()) / columns);
}

using Inputs = std::vector<std::pair<const char*, cv::Mat>>;

struct Row
{
  const char* step; // the end of its identifier
  std::vector<std::pair<const char*, const char*>> parameters;
  Inputs inputs;
  const char* output;
  cv::Mat expected;
  double tolerance = 0;
};

constexpr float INF = std::numeric_limits<float>::infinity();
const float NOT_A_NUMBER = std::nanf("");

const cv::Mat COLOURS(1, 1, CV_8UC3, cv::Scalar(1, 2, 3));
const cv::Mat WIDE = matrix(3, {1, 2, 3, 4, 5, 6});

const std::vector<Row> ROWS{
  {"steps.AddConstant", {{"constant", "1.5"}}, {{"input", row({1, -1})}}, "output", row({2.5, 0.5})},
  {"steps.AddConstant",
   {{"constant", "10"}},
   {{"input", COLOURS}},
   "output",
   cv::Mat(1, 1, CV_8UC3, cv::Scalar(11, 2, 3))},
  {"AbsoluteValue", {}, {{"input", row({-1.5, 2})}}, "absolute value", row({1.5, 2})},
  {"AbsoluteValue", {}, {{"input", row<schar>({-128, 5})}}, "absolute value", row<schar>({127, 5})},
  {"steps.Maximum",
   {},
   {{"terms", row({1, 5, 3})}, {"terms", row({4, 2, 6})}, {"terms", row({0, 9, 1})}},
   "maximum",
   row({4, 9, 6})},
  {"steps.Minimum",
   {},
   {{"terms", row({1, 5, 3})}, {"terms", row({4, 2, 6})}, {"terms", row({0, 9, 1})}},
   "minimum",
   row({0, 2, 1})},
  {"steps.Maximum", {}, {{"terms", row({1, -5})}}, "maximum", row({1, -5})},
  {"steps.Maximum",
   {},
   {{"terms", row({2})}, {"terms", cv::Mat(50, 50, CV_32F, cv::Scalar(1))}, {"terms", row({3})}},
   "maximum",
   cv::Mat(50, 50, CV_32F, cv::Scalar(3))},
  {"steps.Maximum",
   {},
   {{"terms", column<double>({1, 9, 3, 4})}, {"terms", row<double>({5})}},
   "maximum",
   column<double>({5, 9, 5, 5})},
  {"steps.Maximum",
   {},
   {{"terms", cv::Mat({1, 1, 1}, CV_32F, cv::Scalar(3))}, {"terms", cv::Mat({1, 1, 1}, CV_32F, cv::Scalar(4))}},
   "maximum",
   cv::Mat({1, 1, 1}, CV_32F, cv::Scalar(4))},
  {"steps.Maximum", {}, {}, "maximum", row({0})},
  {"RemoveMean", {}, {{"matrix", row({1, 2, 3, 6})}}, "mean-free matrix", row({-2, -1, 0, 3})},
  {"RemoveMean", {}, {{"matrix", row<uchar>({0, 10, 20})}}, "mean-free matrix", row<uchar>({0, 0, 10})},
  {"ConvertToValueRange",
   {{"input upper bound", "255"}},
   {{"input", row({0, 127.5, 255, 510})}},
   "converted output",
   row({0, 0.5, 1, 2}),
   1e-6},
  {"ConvertToValueRange",
   {{"input lower bound", "1"}, {"input upper bound", "0"}},
   {{"input", row({0.25})}},
   "converted output",
   row({0.75})},
  {"ConvertToValueRange",
   {{"input lower bound", "1"}, {"output lower bound", "-3"}},
   {{"input", row({0, 1, 2})}},
   "converted output",
   row({-3, -3, -3})},
  {"ConvertToValueRange",
   {{"output lower bound", "1"}, {"output upper bound", "2"}},
   {{"input", cv::Mat(2, 2, CV_32FC3, cv::Scalar(0, 0.5, 1))}},
   "converted output",
   cv::Mat(2, 2, CV_32FC3, cv::Scalar(1, 1.5, 2))},
  {"ConvertToValueRange", {}, {{"input", cv::Mat()}}, "converted output", cv::Mat()},
  {"DivideElementwise", {}, {{"dividend", row({1, 6})}, {"divisor", row({2, -3})}}, "result", row({0.5, -2})},
  {"DivideElementwise", {}, {{"dividend", row({1, 6})}}, "result", row({1, 6})},
  {"ScalarDivision", {}, {{"matrix", row({2, 4})}, {"divisor", row({2})}}, "result", row({1, 2})},
  {"ScalarDivision", {}, {{"matrix", row({2, 4})}, {"divisor", row({-1e-8f})}}, "result", row({2e6, 4e6}), 1},
  {"ScalarDivision", {}, {{"matrix", row({2})}, {"divisor", row({2e-7f})}}, "result", row({1e7}), 5},
  {"ScalarDivision",
   {{"treat division by zero", "false"}},
   {{"matrix", row({2, -4})}, {"divisor", row({0})}},
   "result",
   row({INF, -INF})},
  {"TransferFunction", {}, {{"input", row({0, 0.01f})}}, "sigmoided output", row({0.5, 0.75}), 1e-6},
  {"steps.LinearFunction",
   {{"slope", "-2"}, {"horizontal shift", "0.5"}},
   {{"input", row({1, 2})}},
   "result",
   row({-3, -5})},
  {"steps.LinearFunction",
   {{"horizontal shift", "7"}},
   {{"input", row({1, 2})}, {"horizontal shift (optional)", row({0.25})}},
   "result",
   row({1.25, 2.25})},
  {"steps.Sinus", {{"amplitude", "2"}, {"make cos", "true"}}, {{"input", row({0})}}, "result", row({2})},
  {"steps.Sinus",
   {{"amplitude", "2"}},
   {{"input", row({0.5})}, {"phase shift (optional)", row({0.25})}},
   "result",
   row({2 * std::sin(0.75f)}),
   1e-6},
  {"steps.Logarithm",
   {{"base", "10"}},
   {{"input", row({100, 1, 0, -1})}},
   "result",
   row({2, 0, -INF, NOT_A_NUMBER}),
   1e-6},
  {"steps.Logarithm", {}, {{"input", row({8})}, {"base (optional)", row({2})}}, "result", row({3}), 1e-6},
  {"Transpose", {}, {{"matrix", WIDE}}, "transposed", matrix(2, {1, 4, 2, 5, 3, 6})},
  {"PseudoInverse", {}, {{"matrix", row({3, 4})}}, "inverted", column({0.12f, 0.16f}), 1e-6},
  {"PseudoInverse", {}, {{"matrix", row({0})}}, "inverted", row({0})},
  {"PseudoInverse",
   {},
   {{"matrix", matrix(2, {1, 3, 3, 9})}},
   "inverted",
   matrix(2, {0.01f, 0.03f, 0.03f, 0.09f}),
   1e-6},
  {"steps.CrossProduct",
   {},
   {{"input", column({0, 1, 0})}, {"input 2", column({1, 0, 0})}},
   "output",
   column({0, 0, -1})},
  {"steps.InnerProduct",
   {},
   {{"input", row<double>({1, 2, 3})}, {"input 2", row<double>({4, 5, -6})}},
   "output",
   row({-4})},
  {"steps.OuterProduct",
   {},
   {{"input", column({1, 2, 3})}, {"input 2", column({4, 5})}},
   "output",
   matrix(2, {4, 5, 8, 10, 12, 15})},
  {"steps.OuterProduct", {}, {{"input", row({1, 2})}, {"input 2", cv::Mat()}}, "output", cv::Mat()},
  {"MatrixMultiply", {}, {{"operand1", WIDE}, {"operand2", column({1, 0, -1})}}, "matrixProduct", column({-2, -2})},
  {"MatrixMultiply",
   {{"transposeOperand1", "true"}},
   {{"operand1", WIDE}, {"operand2", column({1, -1})}},
   "matrixProduct",
   column({-3, -3, -3})},
  {"Norm", {}, {{"input", row<double>({3, 4})}}, "output", row({5})},
};
}

TEST(Algebra, calculates)
{
  for (const Row& row : ROWS)
  {
    SCOPED_TRACE(row.step);
    StepTester step("lirka.processing." + std::string(row.step));
    for (const auto& [name, text] : row.parameters)
      step.set(name, text);
    for (const auto& [slot, matrix] : row.inputs)
      step.input(slot, matrix);
    step.trigger();
    EXPECT_TRUE(equalMatrices(row.expected, step.output(row.output), row.tolerance)) << step->getStateAnnotation();
  }
}

TEST(Algebra, warnsOfRowsWhereColumnsAreMeant)
{
  const struct
  {
    const char *step, *changed, *judged;
  } rows[] = {{"steps.OuterProduct", "input", "input 2"}, {"MatrixPadding", "input", "input"}};
  for (const auto& [name, changed, judged] : rows)
  {
    SCOPED_TRACE(name);
    StepTester step("lirka.processing." + std::string(name));
    for (const char* input : {changed, judged})
      step.input(input, row({1, 2}));
    EXPECT_EQ(proc::DataSlot::VALIDITY_WARNING, step->getInputValidity(judged));
    step.input(changed, column({1, 2}));
    EXPECT_EQ(proc::DataSlot::VALIDITY_VALID, step->getInputValidity(judged));
  }
}

TEST(Algebra, saysWhatDoesNotFit)
{
  const struct
  {
    const char* step;
    Inputs inputs;
    const char* text;
  } rows[] = {
    {"steps.CrossProduct", {{"input", row<int>({1, 2, 3})}, {"input 2", row<int>({1, 2, 3})}}, "not of \"CV_32S\""},
    {"steps.CrossProduct", {{"input", row({1, 2})}, {"input 2", row({1, 2})}}, "inputs of 1x2 CV_32F and 1x2 CV_32F"},
    {"steps.CrossProduct", {{"input", cv::Mat(3, 1, CV_32FC3)}, {"input 2", cv::Mat(3, 1, CV_32FC3)}}, "\"CV_32FC3\""},
    {"steps.Count", {{"input", COLOURS}}, "matrices of one channel, not of 3"},
    {"MatrixMultiply", {{"operand1", row<int>({1, 2})}, {"operand2", column<int>({1, 2})}}, "Both must hold floats"},
    {"PseudoInverse", {{"matrix", row({1, NOT_A_NUMBER})}}, "has no inverse"},
    {"MatrixMultiply", {{"operand1", WIDE}, {"operand2", WIDE}}, "inputs of 2x3 CV_32F and 2x3 CV_32F"},
    {"DivideElementwise", {{"dividend", WIDE}, {"divisor", row({1, 2})}}, "inputs of 2x3 CV_32F and 1x2 CV_32F"},
    {"DivideElementwise", {{"dividend", WIDE}, {"divisor", row({2})}}, "\"ScalarDivision\" divides by a single number"},
    {"steps.Maximum", {{"terms", row({1, 2})}, {"terms", column({1, 2})}}, "inputs of 1x2 CV_32F and 2x1 CV_32F"},
  };
  for (const auto& row : rows)
  {
    StepTester step("lirka.processing." + std::string(row.step));
    for (const auto& [slot, matrix] : row.inputs)
      step.input(slot, matrix);
    step.trigger();
    EXPECT_EQ(proc::Triggerable::STATE_FAULT, step->getState());
    EXPECT_NE(std::string::npos, step->getStateAnnotation().find(row.text)) << step->getStateAnnotation();
  }
}

TEST(Algebra, multipliesAsSoonAsTheOperandsFit)
{
  StepTester step("lirka.processing.MatrixMultiply");
  step.input("operand1", WIDE).input("operand2", column({1, -1}));
  EXPECT_EQ(proc::Triggerable::STATE_FAULT, step->getState());
  step.set("transposeOperand1", "true");
  EXPECT_TRUE(equalMatrices(column({-3, -3, -3}), step.output("matrixProduct"))) << step->getStateAnnotation();
}

TEST(Algebra, appliesFunctionsFromOldFiles)
{
  StepTester step("lirka.processing.Sigmoid");
  aux::ConfigurationNode node;
  node.put("name", "step");
  node.put("sigmoid.type", "lirka.aux.math.HeavisideSigmoid");
  node.put("sigmoid.threshold", 2);
  step->readConfiguration(node);
  EXPECT_TRUE(equalMatrices(row({0, 0, 1}), step.input("input", row({1, 2, 3})).output("sigmoided output")));
  EXPECT_TRUE(equalMatrices(row({0, 1, 1}), step.set("function.threshold", "1").output("sigmoided output")));
}

TEST(Algebra, forgetsWhatARemovedLineHasBrought)
{
  for (const auto& [classId, output] : {std::pair("Maximum", "maximum"), {"Minimum", "minimum"}})
  {
    StepTester step(std::string("lirka.processing.steps.") + classId);
    step.input("terms", row({1, 2}));
    EXPECT_TRUE(equalMatrices(row({1, 2}), step.output(output)));
    EXPECT_TRUE(equalMatrices(row({0, 0}), step.disconnect("terms").output(output)));
  }
}

TEST(Algebra, letsUsersSetTheReplacementOnlyWhereItCounts)
{
  StepTester step("lirka.processing.ScalarDivision");
  EXPECT_FALSE(step->getParameter("zero divisor replacement")->isConstant());
  step.set("treat division by zero", "false");
  EXPECT_TRUE(step->getParameter("zero divisor replacement")->isConstant());
}

TEST(Algebra, letsUsersSetAParameterAgainOnceNothingReplacesIt)
{
  for (const auto& [classId, parameter] : std::map<std::string, std::string>{{"LinearFunction", "horizontal shift"},
                                                                             {"Sinus", "phase shift"},
                                                                             {"Logarithm", "base"},
                                                                             {"LinearLateralShift", "factor b"}})
  {
    StepTester step("lirka.processing.steps." + classId);
    const std::string replacement = parameter + " (optional)";
    step.input("input", row({1})).input(replacement, row({2}));
    EXPECT_TRUE(step->getParameter(parameter)->isConstant()) << classId;
    step.disconnect("input").disconnect(replacement);
    EXPECT_FALSE(step->getParameter(parameter)->isConstant()) << classId;
  }
}
