/*
 * Changes or rebuilds a small wired group so that a step is told of news while part of its input
 * is still old, and requires that it ends active with no error logged. A fault that lasts must
 * still be logged. Both tests finish the first wiring before they create the recorder, so that
 * only the change under test is judged.
 */
#include "processing/Announcement.h"

#include "tests/LogRecorder.h"
#include "tests/processing/groups.h"

using namespace lirka;
using namespace lirka::proc;
using namespace lirka::test;

// The product hears of the new size before the step between it and the source.
TEST(Announcement, leavesOutFaultsThatPassWhenAllStepsHaveFollowedTheSource)
{
  const GroupPtr group = createGroup();
  const StepPtr source = addValue(group, "source");
  group->create("lirka.processing.MatrixMultiply", "product");
  group->create("lirka.processing.Transpose", "between");
  // Connecting in this order lets the product hear first: when 3 follows 7, its other operand
  // still stems from size 7 until the step between has followed.
  group->connectSlots("source.Gauss input", "product.operand1");
  group->connectSlots("source.Gauss input", "between.matrix");
  group->connectSlots("between.transposed", "product.operand2");
  const auto sizes = source->getParameterAs<aux::UIntVectorParameter>("sizes");
  const LogRecorder log;
  for (const unsigned int size : {7, 3, 5})
  {
    sizes->setValue({size});
    EXPECT_EQ(Triggerable::STATE_ACTIVE, stepOf(group, "product")->getState()) << size;
  }
  EXPECT_EQ(std::vector<std::string>(), log.errors());

  group->create("lirka.processing.Flip", "unfit"); // leaves a column as it is
  group->connectSlots("source.Gauss input", "unfit.input");
  group->disconnectSlots("between.transposed", "product.operand2");
  group->connectSlots("unfit.output", "product.operand2");
  // Rewiring may have logged faults of its own, hence the count from here. The size 4 reaches the
  // product by two routes, yet must add exactly one error.
  const size_t known = log.errors().size();
  sizes->setValue({4});
  EXPECT_EQ(Triggerable::STATE_FAULT, stepOf(group, "product")->getState());
  EXPECT_EQ(known + 1, log.errors().size());
}

TEST(Announcement, leavesOutFaultsThatPassWhenAllOfAFileIsRead)
{
  const GroupPtr group = createGroup();
  group->create("lirka.processing.steps.Sum", "sum");
  group->create("lirka.processing.steps.VariableGauss", "gauss");
  group->create("lirka.processing.sources.GaussInput", "source");
  group->create("lirka.processing.steps.PositionOfMaximum", "position");
  group->connectSlots("source.Gauss input", "position.input");
  group->connectSlots("sum.sum", "gauss.centers"); // which need more than the single number that a sum begins with
  // Connected last, so that the gauss first meets a sum without terms.
  group->connectSlots("position.output", "sum.terms");
  ASSERT_EQ(Triggerable::STATE_ACTIVE, stepOf(group, "gauss")->getState());
  const LogRecorder log;
  const GroupPtr copy = read(write(group));
  EXPECT_EQ(Triggerable::STATE_ACTIVE, stepOf(copy, "gauss")->getState());
  EXPECT_EQ(std::vector<std::string>(), log.errors());
}
