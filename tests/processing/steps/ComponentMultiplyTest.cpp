/*
 * Checks a step that multiplies matrices entry by entry. A fresh step gets the operands of each
 * table row, and further tests cover missing operands, operands that cannot be combined and the
 * export to XML. The export needs one GaussInput and one field without dimensions as operands, and
 * writes the product as the weights that a node has learned.
 */
#include "tests/processing/groups.h"

using namespace lirka;
using namespace lirka::proc;
using test::equalMatrices;
using test::StepTester;

namespace
{
template<class T> cv::Mat row(std::initializer_list<T> entries) { return cv::Mat_<T>(entries).reshape(1, 1); }
}

TEST(ComponentMultiply, multipliesAllOperands)
{
  // Operands with a single entry scale the others: 3 * {4, 5} * 2 = {24, 30}. Bytes saturate: 20 *
  // 20 * 2 = 800 becomes 255, while 1 * 1 * 7 stays 7. In the last row all operands have one
  // entry, and the product takes the three-dimensional shape, not that of the first operand.
  const struct
  {
    std::vector<cv::Mat> operands;
    cv::Mat product;
  } rows[] = {
    {{row<float>({2, 3}), row<float>({4, 5})}, row<float>({8, 15})},
    {{row<float>({3}), row<float>({4, 5}), row<float>({2})}, row<float>({24, 30})},
    {{row<float>({2}), row<float>({5})}, row<float>({10})},
    {{row<float>({4, 5})}, row<float>({4, 5})},
    {{row<uchar>({20, 1}), row<uchar>({20, 1}), row<uchar>({2, 7})}, row<uchar>({255, 7})},
    {{cv::Mat(2, 2, CV_8UC3, cv::Scalar(1, 2, 3)), cv::Mat(2, 2, CV_8UC3, cv::Scalar(4, 5, 6))},
     cv::Mat(2, 2, CV_8UC3, cv::Scalar(4, 10, 18))},
    {{cv::Mat({2, 2, 2}, CV_32F, cv::Scalar(3)), cv::Mat({2, 2, 2}, CV_32F, cv::Scalar(4)), row<float>({2})},
     cv::Mat({2, 2, 2}, CV_32F, cv::Scalar(24))},
    {{row<float>({2}), cv::Mat({1, 1, 1}, CV_32F, cv::Scalar(3)), cv::Mat({1, 1, 1}, CV_32F, cv::Scalar(4))},
     cv::Mat({1, 1, 1}, CV_32F, cv::Scalar(24))},
  };
  for (const auto& [operands, product] : rows)
  {
    StepTester tester("lirka.processing.ComponentMultiply");
    for (const cv::Mat& operand : operands)
      tester.input("operands", operand);
    EXPECT_TRUE(equalMatrices(product, tester.output("product"))) << tester->getStateAnnotation();
  }
}

TEST(ComponentMultiply, givesOnesWithoutOperands)
{
  StepTester tester("lirka.processing.ComponentMultiply");
  EXPECT_TRUE(equalMatrices(row<float>({0}), tester.output("product")));
  // The output was a single 0 before an operand came. After the last one leaves, it keeps the size
  // of two entries and holds ones, the neutral factor.
  tester.input("operands", row<float>({4, 5})).disconnect("operands").trigger();
  EXPECT_TRUE(equalMatrices(row<float>({1, 1}), tester.output("product")));
}

TEST(ComponentMultiply, refusesOperandsThatDoNotFit)
{
  // These are a single double, a column against a row, and an empty matrix. The first shows that
  // even an operand with one entry needs the type of the others.
  for (const cv::Mat& unfit : {cv::Mat(row<double>({3})), cv::Mat(row<float>({1, 2}).t()), cv::Mat()})
  {
    StepTester tester("lirka.processing.ComponentMultiply");
    tester.input("operands", row<float>({4, 5})).input("operands", unfit).trigger();
    EXPECT_EQ(Triggerable::STATE_BLOCKED, tester->getState());
  }
}

TEST(ComponentMultiply, isExportedAsWhatANodeHasLearned)
{
  const GroupPtr group = test::createGroup();
  group->create("lirka.processing.ComponentMultiply", "product");
  group->create("lirka.processing.sources.GaussInput", "gauss");
  group->create("lirka.dynamics.NeuralField", "node");
  const StepPtr product = test::stepOf(group, "product"), gauss = test::stepOf(group, "gauss");
  // Two centers make the Gauss two-dimensional. They come back in the export as a last weight
  // center of 5 and as two target dimensions.
  gauss->getParameterAs<aux::DoubleVectorParameter>("centers")->setValue({0, 5});
  group->connectSlots("gauss.Gauss input", "product.operands");
  group->connectSlots("node.sigmoided activation", "product.operands");
  std::string reason;
  EXPECT_FALSE(product->isXMLExportable(reason)) << "The field has two dimensions.";
  EXPECT_EQ("ComponentMultiply is only exportable with one incoming GaussInput and one incoming Node.", reason);
  test::stepOf(group, "node")->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(0);
  EXPECT_TRUE(product->isXMLExportable(reason));

  aux::ConfigurationNode node;
  product->writeConfigurationXML(node);
  // The names are joined as they come, so the comparison covers their order too.
  std::string keys;
  for (const auto& entry : node)
    keys += entry.first + " ";
  EXPECT_EQ("LearningRate FixedRewardDuration RewardDuration ManualWeights WeightCenters WeightSigma WeightAmplitude "
            "SourceDimensions TargetDimensions SourceFunction RewardFunction TargetFunction ",
            keys);
  EXPECT_EQ(5, node.get_child("WeightCenters").back().second.get_value<double>());
  EXPECT_EQ(2u, node.get_child("TargetDimensions").count("Dimension"));
  EXPECT_EQ("9001", node.get<std::string>("SourceFunction.Beta"));
  EXPECT_EQ("100", node.get<std::string>("TargetFunction.Beta"));
}
