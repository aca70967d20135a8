/*
 * Checks a step that adds up its inputs, scales the sum by a weight and can convolve it, weigh it
 * point by point and project it to other dimensions. Its children are reached through parameter
 * paths such as "convolution.kernels". Kernels and mapping follow the dimensionality of the input,
 * so many tests change the input and then look for traces of the earlier one. Others send the
 * settings through a configuration or the XML export, or edit the step while a second thread
 * computes.
 */
#include "processing/steps/SynapticConnection.h"

#include "auxiliaries/kernel/Gauss.h"
#include "processing/ExternalData.h"
#include "tests/LogRecorder.h"
#include "tests/processing/StepTester.h"

#include <boost/property_tree/xml_parser.hpp>
#include <thread>

using namespace lirka;
using aux::kernel::Gauss;
using proc::Triggerable;
using test::equalMatrices;
using test::StepTester;

namespace
{
using Kernels = aux::ObjectListParameterTemplate<aux::kernel::Kernel>;

// Each test gets its own fixture and thereby a fresh step.
struct SynapticConnection : ::testing::Test
{
  // Adds a kernel to the list of the given child and returns it, so that tests can change it while
  // the step uses it. Without normalisation its peak stays at 1, which the expected maximum of 6
  // in connectsSingleNodes relies on.
  boost::shared_ptr<Gauss> addKernel(const std::string& child)
  {
    const auto kernel = boost::make_shared<Gauss>(1, 1, 0.6);
    kernel->postConstructor();
    kernel->setNormalize(false);
    tester->getParameterAs<Kernels>(child + ".kernels")->pushBack(kernel);
    return kernel;
  }
  proc::ProjectionMappingParameterPtr getMapping()
  {
    return tester->getParameterAs<proc::ProjectionMappingParameter>("projection.dimension mapping");
  }

  StepTester tester{"lirka.processing.SynapticConnection"};
};

cv::Mat ones(const std::vector<int>& sizes) { return cv::Mat(sizes, CV_32F, cv::Scalar(1)); }
}

TEST_F(SynapticConnection, startsWithAPlainField)
{
  EXPECT_TRUE(equalMatrices(cv::Mat::zeros(50, 50, CV_32F), tester.output("result")));
}

TEST_F(SynapticConnection, convolvesTheSumOfItsInputs)
{
  cv::Mat peak = cv::Mat::zeros(9, 11, CV_32F);
  peak.at<float>(4, 5) = 1;
  // Both peaks add up to 2, and 2 * -3 = -6.
  tester.input("matrix", peak).input("matrix", peak).set("static gain.Synapse Weight", "-3");
  EXPECT_TRUE(equalMatrices(peak * -6, tester.output("result")));

  const auto kernel = addKernel("convolution");
  const cv::Mat matrix = kernel->getKernel();
  ASSERT_EQ(cv::Size(3, 3), matrix.size()) << "kernels take the dimensionality of the input";
  cv::Mat expected = cv::Mat::zeros(9, 11, CV_32F);
  // The rectangle spans the columns 4 to 6 and the rows 3 to 5, so its centre is the peak at row
  // 4, column 5.
  cv::Mat(matrix * -6).copyTo(expected(cv::Rect(4, 3, 3, 3)));
  EXPECT_TRUE(equalMatrices(expected, tester.output("result"), 1e-6));

  kernel->setAmplitude(2);
  EXPECT_TRUE(equalMatrices(expected * 2, tester.output("result"), 1e-6));
  tester->getParameterAs<Kernels>("convolution.kernels")->removeObject(0);
  EXPECT_TRUE(equalMatrices(peak * -6, tester.output("result")));
}

TEST_F(SynapticConnection, sumsWhatItGetsNowWhateverCameBefore)
{
  const cv::Mat numbers(6, 7, CV_32F, cv::Scalar(0.25));
  // If the sum kept the type of the former bytes, 0.25 would be rounded to 0.
  for (const int former : {CV_8U, CV_8UC3})
  {
    tester.input("matrix", cv::Mat(6, 7, former, cv::Scalar::all(3))).disconnect("matrix").input("matrix", numbers);
    EXPECT_TRUE(equalMatrices(numbers, tester.output("result"))) << former << tester->getStateAnnotation();
    tester.disconnect("matrix");
  }
  tester.input("matrix", cv::Mat(5, 5, CV_8U, cv::Scalar(3))).input("matrix", cv::Mat(5, 5, CV_32F, cv::Scalar(0.25)));
  EXPECT_TRUE(equalMatrices(cv::Mat(5, 5, CV_32F, cv::Scalar(3.25)), tester.output("result")));
}

TEST_F(SynapticConnection, connectsSingleNodes)
{
  // The larger matrix comes and goes first, so that its size could linger when the single number
  // arrives.
  tester.set("static gain.Synapse Weight", "-2").input("matrix", ones({6, 7})).disconnect("matrix");
  tester.input("matrix", ones({1, 1}) * 3);
  EXPECT_TRUE(equalMatrices(ones({1, 1}) * -6, tester.output("result")));
  // A pattern of weights spreads the number over a plane.
  const auto pattern = addKernel("PointWiseWeight");
  EXPECT_EQ(2, pattern->getDimensionality());
  EXPECT_EQ(cv::Size(50, 50), tester.output("result").size());
  // The largest magnitude is that of the number, 3 * -2, times the peak of the pattern, 1.
  EXPECT_NEAR(6, cv::norm(tester.output("result"), cv::NORM_INF), 1e-6);
  tester->getParameterAs<Kernels>("PointWiseWeight.kernels")->removeAll();
  // A projection copies it.
  tester.set("projection.enabled", "true");
  EXPECT_TRUE(equalMatrices(ones({50, 1}) * -6, tester.output("result"))) << tester->getStateAnnotation();
}

TEST_F(SynapticConnection, weighsWholeNumbersWithoutRoundingWhateverCameBefore)
{
  tester.set("static gain.Synapse Weight", "-0.25");
  // An unconnected step has a field of 50 by 50, so one size matches that field and the other does
  // not.
  for (const int size : {50, 51})
    for (const int former : {CV_8U, CV_32F, CV_64F})
    {
      tester.input("matrix", cv::Mat(size, size, former, cv::Scalar(1))).disconnect("matrix");
      for (int i = 0; i < 2; ++i)
        tester.input("matrix", cv::Mat(size, size, CV_8U, cv::Scalar(201)));
      // 201 + 201 = 402 would end at 255 in bytes, and 402 * -0.25 = -100.5 would lose its half in
      // whole numbers.
      EXPECT_TRUE(equalMatrices(cv::Mat(size, size, CV_32F, cv::Scalar(-100.5)), tester.output("result"))) << former;
      // Two matrices were connected, so two have to go.
      tester.disconnect("matrix").disconnect("matrix");
    }
}

TEST_F(SynapticConnection, saysWhatItLeavesOutOfTheSum)
{
  // A single number fits matrices of any size. Only the later matrices with five rows cause a
  // warning, which is still no error.
  tester.input("matrix", ones({3, 4})).input("matrix", ones({1, 1})).input("matrix", ones({3, 4}));
  EXPECT_EQ(proc::DataSlot::VALIDITY_VALID, tester->getInputValidity("matrix"));
  tester.input("matrix", ones({5, 4})).input("matrix", ones({5, 4}));
  EXPECT_EQ(proc::DataSlot::VALIDITY_WARNING, tester->getInputValidity("matrix"));
  EXPECT_NE("", tester->getInputSlot("matrix")->getValidityInfo());
}

TEST_F(SynapticConnection, followsItsInputIntoThreeDimensionsAndBack)
{
  // The kernel has the same curve along each dimension.
  const double curve = std::sqrt(cv::sum(addKernel("convolution")->getKernel())[0]);
  const struct
  {
    std::vector<int> sizes;
    std::vector<int> middle;
    double expected;
  } rows[] = {{{5, 6, 7}, {2, 3, 3}, curve * curve * curve}, {{8, 9}, {4, 4}, curve * curve}, {{9, 1}, {4, 0}, curve}};
  for (const auto& row : rows)
  {
    tester.input("matrix", ones(row.sizes));
    EXPECT_NEAR(row.expected, tester.output("result").at<float>(row.middle.data()), 1e-4)
      << tester->getStateAnnotation();
    tester.disconnect("matrix");
  }
}

TEST_F(SynapticConnection, goesOnWhenAKernelFitsAgain)
{
  const LogRecorder log;
  tester.input("matrix", ones({3, 3, 3}));
  const auto kernel = addKernel("convolution");
  // The larger sigma makes the kernel too wide for the three entries of the input.
  kernel->setSigma(0, 5);
  EXPECT_EQ(Triggerable::STATE_FAULT, tester->getState());
  kernel->setSigma(0, 0.6);
  EXPECT_NE(Triggerable::STATE_FAULT, tester->getState()) << tester->getStateAnnotation();
}

TEST_F(SynapticConnection, weighsPointByPointAroundTheCentre)
{
  const cv::Mat pattern = addKernel("PointWiseWeight")->getKernel();
  ASSERT_EQ(cv::Size(3, 3), pattern.size());
  cv::Mat expected = cv::Mat::zeros(6, 5, CV_32F);
  // Six rows leave three around the pattern, one before it and two behind it. Points outside the
  // pattern get the weight 0.
  pattern.copyTo(expected(cv::Rect(1, 1, 3, 3)));
  EXPECT_TRUE(equalMatrices(expected, tester.input("matrix", ones({6, 5})).output("result"), 1e-6));

  tester.disconnect("matrix").input("matrix", ones({2, 5}));
  expected = cv::Mat::zeros(2, 5, CV_32F);
  // With only two rows, the pattern loses its last row, while its columns stay centred.
  pattern.rowRange(0, 2).copyTo(expected(cv::Rect(1, 0, 3, 2)));
  EXPECT_TRUE(equalMatrices(expected, tester.output("result"), 1e-6));
}

TEST_F(SynapticConnection, projectsWhenAsked)
{
  tester.input("matrix", ones({4, 7})).set("projection.enabled", "true");
  EXPECT_EQ(Triggerable::STATE_FAULT, tester->getState()) << "nothing is mapped yet";
  // The first argument is the dimension of the input, the second that of the output. The seven
  // columns become the rows of the result, and the four rows are added up.
  getMapping()->changeMapping(1, 0);
  EXPECT_TRUE(equalMatrices(ones({7, 1}) * 4, tester.output("result")));
  tester.set("projection.enabled", "false");
  EXPECT_TRUE(equalMatrices(ones({4, 7}), tester.output("result")));
}

TEST_F(SynapticConnection, comesBackFromAFileBeforeItsInputDoes)
{
  tester.set("projection.output dimensionality", "2").set("projection.enabled", "true");
  tester.input("matrix", ones({5, 1}));
  getMapping()->changeMapping(0, 1);
  addKernel("convolution");
  aux::ConfigurationNode stored;
  tester->writeConfiguration(stored);

  StepTester loaded("lirka.processing.SynapticConnection");
  loaded->readConfiguration(stored);
  loaded.input("matrix", ones({5, 1}));
  // The mapping turns the five rows into columns. Nothing is mapped to the rows, which have the
  // default size of 50.
  EXPECT_EQ(cv::Size(5, 50), loaded.output("result").size());
  EXPECT_TRUE(equalMatrices(tester.output("result"), loaded.output("result")));
}

TEST_F(SynapticConnection, keepsItsSettingsWhileNothingIsConnected)
{
  tester.input("matrix", ones({9, 9, 9}));
  for (const std::string child : {"convolution", "PointWiseWeight"})
    addKernel(child)->setSigma(2, 0.7);
  getMapping()->changeMapping(2, 0);
  tester.disconnect("matrix");
  aux::ConfigurationNode stored;
  tester->writeConfiguration(stored);

  StepTester loaded("lirka.processing.SynapticConnection");
  loaded->readConfiguration(stored);
  loaded.trigger();
  aux::ConfigurationNode storedAgain;
  loaded->writeConfiguration(storedAgain);
  // The projection is off here, so the mapping is covered by this comparison alone and not by the
  // results below.
  EXPECT_EQ(stored, storedAgain);
  EXPECT_NE(Triggerable::STATE_FAULT, loaded->getState()) << loaded->getStateAnnotation();
  const cv::Mat volume = ones({9, 9, 9});
  EXPECT_TRUE(
    equalMatrices(tester.input("matrix", volume).output("result"), loaded.input("matrix", volume).output("result")));
}

TEST_F(SynapticConnection, keepsItsSettingsWhileItsInputIsASingleNumber)
{
  const cv::Mat volume = ones({9, 9, 9});
  tester.set("projection.enabled", "true").input("matrix", volume);
  for (const std::string child : {"convolution", "PointWiseWeight"})
    addKernel(child)->setSigma(2, 0.7);
  getMapping()->changeMapping(2, 0);
  // The clone keeps the result from being overwritten when the step computes again.
  const cv::Mat expected = tester.output("result").clone();
  tester.disconnect("matrix").input("matrix", ones({1, 1}));
  aux::ConfigurationNode stored;
  tester->writeConfiguration(stored);

  StepTester loaded("lirka.processing.SynapticConnection");
  // The settings for three dimensions arrive while the step holds a single number and must not be
  // cut down to it.
  loaded.input("matrix", ones({1, 1}))->readConfiguration(stored);
  for (StepTester* step : {&tester, &loaded})
    EXPECT_TRUE(equalMatrices(expected, step->disconnect("matrix").input("matrix", volume).output("result")))
      << (*step)->getStateAnnotation();
}

TEST_F(SynapticConnection, travelsThroughTheExport)
{
  tester.input("matrix", ones({4, 7})).set("projection.output dimensionality", "2").set("projection.enabled", "true");
  getMapping()->changeMapping(0, 1);
  getMapping()->changeMapping(1, 0);
  const auto kernel = addKernel("convolution");
  kernel->setSigma(0, 1.5);
  kernel->setAmplitude(0.1);
  aux::ConfigurationNode exported;
  tester->writeConfigurationXML(exported);
  std::ostringstream text;
  write_xml(text, exported);
  // Seventeen significant digits let a double return unchanged, hence the long form of 0.1. The
  // text mentions neither the switch of the projection nor its dimensionality.
  EXPECT_EQ("<?xml version=\"1.0\" encoding=\"utf-8\"?>\n<KernelWeights><SumWeightPattern><GaussWeightPattern>"
            "<Sigmas>1.5,0.6</Sigmas><Height>0.10000000000000001</Height></GaussWeightPattern></SumWeightPattern>"
            "</KernelWeights><PointWiseWeights><SumWeightPattern/></PointWiseWeights><ScalarWeight>1</ScalarWeight>"
            "<DimensionMapping><Map from=\"0\" to=\"1\"/><Map from=\"1\" to=\"0\"/></DimensionMapping>",
            text.str());

  StepTester imported("lirka.processing.SynapticConnection");
  imported.input("matrix", ones({4, 7}));
  imported->readConfigurationXML(exported);
  // Seven rows and four columns mean that the import switched the projection on because of the
  // mapping.
  EXPECT_EQ(cv::Size(4, 7), imported.output("result").size());
  EXPECT_TRUE(equalMatrices(tester.output("result"), imported.output("result"))) << imported->getStateAnnotation();
}

TEST_F(SynapticConnection, takesKernelsWhileItsInputChangesItsShape)
{
  const auto input = boost::make_shared<aux::MatData>(ones({7, 9}));
  tester->setInput("matrix", input);
  std::atomic<bool> stop{false};
  // No assertion that leaves the test may stand before the join, since destroying a thread that is
  // still joinable ends the program.
  std::thread computing([&] {
    for (int i = 0; !stop; ++i)
    {
      {
        // The inner block releases the lock before the trigger, whose computation reads the same
        // data.
        const QWriteLocker locker(&input->getLock());
        input->setData(i % 2 ? ones({7, 9}) : ones({5, 6, 7}));
      }
      tester.trigger();
    }
  });
  std::vector<boost::shared_ptr<Gauss>> kernels; // They live on, for the same reason as below.
  for (int i = 0; i < 300; ++i)
  {
    kernels.push_back(addKernel("convolution"));
    // Emptying the list in every second pass leaves the step with two kernels at most.
    if (i % 2)
      tester->getParameterAs<Kernels>("convolution.kernels")->removeAll();
  }
  stop = true;
  computing.join();
  EXPECT_NE(Triggerable::STATE_FAULT, tester->getState()) << tester->getStateAnnotation();
}

TEST_F(SynapticConnection, isEditedWhileItComputes)
{
  std::atomic<bool> stop{false};
  std::thread computing([&] {
    // This thread calls the step directly, while the loop below changes inputs, kernels and
    // mapping without waiting for it.
    while (!stop)
      tester->onTrigger(proc::ArgumentsPtr(), proc::TriggerPtr());
  });
  const auto enabled = tester->getParameterAs<aux::BoolParameter>("projection.enabled");
  // They live on, since thread checkers do not see how Qt orders the end of objects that are connected.
  std::vector<boost::shared_ptr<Gauss>> kernels;
  for (int i = 0; i < 30; ++i)
  {
    tester.input("matrix", i % 2 ? ones({6, 1}) : ones({4, 7}));
    kernels.push_back(addKernel("convolution"));
    enabled->setValue(i % 3 != 0, true);
    getMapping()->changeMapping(0, 0);
    tester->getParameterAs<Kernels>("convolution.kernels")->removeObject(0);
    tester.disconnect("matrix");
  }
  stop = true;
  computing.join();
  enabled->setValue(true);
  tester.input("matrix", ones({4, 7})).trigger();
  // Each pass removed its own kernel, so only the projection is left: it keeps the four rows and
  // adds up seven columns of ones.
  EXPECT_TRUE(equalMatrices(ones({4, 1}) * 7, tester.output("result"))) << tester->getStateAnnotation();
}
