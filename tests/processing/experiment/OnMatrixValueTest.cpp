/*
 * Checks experiment conditions without running an experiment: each is created by its class name,
 * set up through parameters or JSON, and asked directly through runCheck. The matrix test feeds a
 * table of cases through one condition and one shared data object. The other tests cover how a
 * condition that has held stays silent until its reset, and how And combines, validates and warns
 * about its two parts.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/NumericParameter.h"
#include "processing/experiment/StepPropertyParameter.h"
#include "tests/processing/TestConnectable.h"
#include "tests/processing/experiment/ExperimentTester.h"

using namespace lirka;
using namespace lirka::test;
using proc::experiment::condition::Condition;

namespace
{
// One case: the comparison and its operand, how many elements must satisfy it, the matrix to look
// at, and whether the condition should then hold.
struct Row
{
  const char* method;
  double value;
  int count; // -1 for the full matrix
  cv::Mat matrix;
  bool holds;
};

const double NOT_A_NUMBER = std::numeric_limits<double>::quiet_NaN();
// The 0.3f rows need a comparison in the matrix's own precision: as a double, 0.3f exceeds 0.3, so
// "=" would fail and ">" would hold. An empty matrix, a NaN element or several channels give
// false. With a count, {0.2, 0.7, 0.9} has two values above 0.5 and meets 2, while {0.2, 0.7, 0.5}
// has only one. The last row counts all 2 * 2 * 2 = 8 elements of a three-dimensional matrix.
const Row ROWS[] = {
  {">", 0.5, -1, (cv::Mat1f(1, 2) << 0.6f, 0.7f), true},
  {">", 0.5, -1, (cv::Mat1f(1, 2) << 0.5f, 0.7f), false},
  {"=", 0.3, -1, cv::Mat1f(1, 1, 0.3f), true}, // which is a little more than the number that users enter
  {">", 0.3, -1, cv::Mat1f(1, 1, 0.3f), false},
  {">", 3.5, -1, (cv::Mat1i(1, 1) << 3), false},
  {"=", 2, -1, (cv::Mat1d(1, 2) << 2, 2), true},
  {"=", 2, -1, (cv::Mat1d(1, 2) << 2, 3), false},
  {"<", 2, -1, (cv::Mat1d(1, 2) << 1, NOT_A_NUMBER), false},
  {"<", 9, -1, cv::Mat(), false},
  {"<", 9, -1, cv::Mat(1, 1, CV_8UC3, cv::Scalar(1, 2, 10)), false},
  {">", 0.5, 2, (cv::Mat1d(1, 3) << 0.2, 0.7, 0.9), true},
  {">", 0.5, 2, (cv::Mat1d(1, 3) << 0.2, 0.7, 0.5), false},
  {">", 0.5, 0, (cv::Mat1d(1, 1) << 0), true},
  {">", 0.5, 8, cv::Mat(std::vector<int>{2, 2, 2}, CV_32F, cv::Scalar(1)), true},
};
}

TEST(OnMatrixValueTest, comparesEachValueOrCountsThem)
{
  const proc::GroupPtr group = createGroup();
  const ExperimentTester experiment(group);
  const auto node = boost::make_shared<TestConnectable>();
  const aux::MatDataPtr data = matrix();
  // The node's output and the loop below share this object, so setData changes what the selected
  // slot delivers.
  node->declareOutput("out", data);
  group->add(node);
  const auto condition = aux::ObjectTypes<Condition>::create("lirka.proc.experiment.condition.OnMatrixValue");
  proc::experiment::Messages errors;
  EXPECT_FALSE(condition->checkValidity(errors, errors));
  const auto slot = condition->getParameterAs<proc::experiment::StepPropertyParameter>("Step Data");
  slot->setElementPath("node");
  slot->setParameterPath("missing");
  EXPECT_FALSE(condition->checkValidity(errors, errors));
  EXPECT_FALSE(condition->runCheck(false));
  // One message from each checkValidity call: first with no slot chosen, then with a path that
  // names no output. The same list serves for errors and warnings, so a stray warning would also
  // break the equality.
  EXPECT_EQ(proc::experiment::Messages(2, "No proper data slot selected in OnMatrixValue."), errors);
  slot->setParameterPath("out");
  for (const Row& row : ROWS)
  {
    data->setData(row.matrix);
    condition->getParameterAs<aux::EnumParameter>("compare operator")->setValue(std::string(row.method));
    condition->getParameter("value")->setNumber(row.value);
    condition->getParameterAs<aux::BoolParameter>("check full matrix")->setValue(row.count < 0);
    // A full check leaves the number of elements without effect, so it must be constant then and
    // is set only for rows with a count.
    EXPECT_EQ(row.count < 0, condition->getParameter("number of elements")->isConstant());
    if (row.count >= 0)
      condition->getParameter("number of elements")->setNumber(row.count);
    // The row must be bound by reference, as its index comes from its address within ROWS.
    EXPECT_EQ(row.holds, condition->runCheck(false)) << "row " << &row - ROWS;
  }
}

TEST(ConditionTest, holdsOnceUntilItIsReset)
{
  const auto condition = aux::ObjectTypes<Condition>::create("lirka.proc.experiment.condition.AtTime");
  EXPECT_TRUE(condition->runCheck(true));
  EXPECT_FALSE(condition->runCheck(true));
  // With false, the earlier success doesn't suppress the result, which is why the matrix test can
  // expect true for consecutive rows.
  EXPECT_TRUE(condition->runCheck(false));
  condition->reset();
  EXPECT_TRUE(condition->runCheck(true));
}

TEST(ConditionTest, needsBothConditionsOfAnAnd)
{
  const auto both = aux::ObjectTypes<Condition>::create("lirka.proc.experiment.condition.And");
  proc::experiment::Messages errors;
  EXPECT_FALSE(both->checkValidity(errors, errors));
  both->readConfiguration(parse(R"({"Condition 1": {"type": "lirka.proc.experiment.condition.AtTime"},
    "Condition 2": {"type": "lirka.proc.experiment.condition.AtTime", "Time": "1000000 s"}})"));
  // The first part holds at once, but the second waits for 1000000 s, so And must not hold yet.
  EXPECT_FALSE(both->runCheck(false));
  both->getParameterAs<aux::TimeParameter>("Condition 2.Time")->setValue(unit::Time::from_value(0));
  EXPECT_TRUE(both->runCheck(false));
}

TEST(ConditionTest, warnsOfAnAndThatWaitsForTheStartOfATrial)
{
  const auto countWarnings = [](const std::string& other) {
    const auto both = aux::ObjectTypes<Condition>::create("lirka.proc.experiment.condition.And");
    both->readConfiguration(parse(R"({"Condition 1": {"type": "lirka.proc.experiment.condition.)" + other
                                  + R"("}, "Condition 2": {"type": "lirka.proc.experiment.condition.AtTime"}})"));
    proc::experiment::Messages errors, warnings;
    // The warning leaves the condition valid, so errors and warnings need separate lists here.
    EXPECT_TRUE(both->checkValidity(errors, warnings)) << other;
    return warnings.size();
  };
  EXPECT_EQ(1, countWarnings("OnTrialNumber"));
  EXPECT_EQ(1, countWarnings("OnEachTrial"));
  EXPECT_EQ(0, countWarnings("AtTime"));
}
