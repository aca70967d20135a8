// The steps that convolve: with kernels of a list, and with a matrix at a second input.
#include "auxiliaries/convolution/Convolution.h"
#include "auxiliaries/ObjectListParameterTemplate.h"
#include "auxiliaries/kernel/Box.h"
#include "auxiliaries/kernel/Gauss.h"
#include "tests/LogRecorder.h"
#include "tests/processing/StepTester.h"

#include <boost/property_tree/ptree.hpp>
#include <thread>

using namespace lirka;
using aux::kernel::Gauss;
using proc::Triggerable;
using test::equalMatrices;
using test::StepTester;

namespace
{
using Kernels = aux::ObjectListParameterTemplate<aux::kernel::Kernel>;

// GoogleTest builds the fixture anew for each test, so kernels, engine and mode set in one test do
// not reach the next. Convolving a matrix that holds a lone 1 lays the kernel itself into the
// result, which lets the tests read kernels off the output.
struct Convolution : ::testing::Test
{
  // The cast gives null for a listed kernel that is not a Gauss, so callers must know what stands
  // at that index.
  boost::shared_ptr<Gauss> kernelAt(size_t i) { return boost::dynamic_pointer_cast<Gauss>(kernels()->at(i)); }
  boost::intrusive_ptr<Kernels> kernels() { return tester->getParameterAs<Kernels>("kernels"); }
  static boost::shared_ptr<Gauss> createKernel(double amplitude)
  {
    const auto kernel = boost::make_shared<Gauss>(2, amplitude, 0.6);
    kernel->postConstructor();
    // Without normalization the amplitude is the value in the middle of the kernel, which the
    // expected numbers rely on: amplitude 2 turns a lone 1 into 2.
    kernel->setNormalize(false);
    return kernel;
  }
  static cv::Mat peak()
  {
    cv::Mat matrix = cv::Mat::zeros(7, 9, CV_32F);
    matrix.at<float>(3, 4) = 1;
    return matrix;
  }
  void setEngine(const std::string& name)
  {
    tester->getParameterAs<aux::ObjectParameterTemplate<aux::conv::Engine>>("convolution.engine")
      ->setValue(aux::ObjectTypes<aux::conv::Engine>::create("lirka.aux.conv." + name));
  }
  // Reads the place where peak() has its 1. With several listed kernels their amplitudes add up
  // there: 1, 10 and 100 give 111.
  double height() const { return tester.output("result").at<float>(3, 4); }

  StepTester tester{"lirka.processing.steps.Convolution"};
};

cv::Mat random(const std::vector<int>& sizes)
{
  cv::Mat matrix(sizes, CV_32F);
  cv::randu(matrix, -1, 1);
  return matrix;
}
}

TEST_F(Convolution, prefersTheKernelAtItsInputToTheListedOnes)
{
  tester.input("matrix", peak());
  EXPECT_TRUE(equalMatrices(peak(), tester.output("result"))) << "without any kernel";
  kernels()->pushBack(createKernel(2));
  EXPECT_NEAR(2, height(), 1e-6);
  // All nine entries differ, so a kernel applied the wrong way round would show.
  const cv::Mat kernel = cv::Mat_<float>({1, 2, 3, 4, 5, 6, 7, 8, 9}).reshape(1, 3);
  cv::Mat expected = cv::Mat::zeros(7, 9, CV_32F);
  // The rectangle takes columns 3 to 5 and rows 2 to 4, which puts the middle entry, 5, on row 3,
  // column 4, where the 1 was. A convolution leaves the kernel unmirrored, so its 1 lands at row
  // 2, column 3.
  kernel.copyTo(expected(cv::Rect(3, 2, 3, 3)));
  // The listed kernel of amplitude 2 is still there. The middle would differ from 5 if it took
  // part as well.
  EXPECT_TRUE(equalMatrices(expected, tester.input("kernel", kernel).output("result"), 1e-5));
  cv::Mat wholeNumbers;
  peak().convertTo(wholeNumbers, CV_32S);
  expected.convertTo(expected, CV_32S);
  EXPECT_TRUE(equalMatrices(expected, tester.input("matrix", wholeNumbers).output("result")));
  tester.input("kernel", cv::Mat(3, 3, CV_32FC3));
  EXPECT_EQ(proc::DataSlot::VALIDITY_ERROR, tester->getInputValidity("kernel")) << "engines take others for wider ones";
  // Once the input is free again the listed kernel counts, so the middle falls back from 5 to 2.
  EXPECT_NEAR(2, tester.input("matrix", peak()).disconnect("kernel").trigger().output("result").at<float>(3, 4), 1e-6);
}

TEST_F(Convolution, usesTheKernelsThatAreListedNow)
{
  tester.input("matrix", peak());
  // Powers of ten make each sum tell which kernels took part: 110 can only mean that the first is
  // missing.
  for (const double amplitude : {1., 10., 100.})
    kernels()->pushBack(createKernel(amplitude));
  EXPECT_NEAR(111, height(), 1e-4);
  // This pointer keeps the kernel alive after its removal, so that the very same object can be
  // inserted again and changed later.
  const auto removed = kernelAt(0);
  kernels()->removeObject(0);
  EXPECT_NEAR(110, height(), 1e-4);
  kernels()->insert(0, removed); // as undoing the removal does
  EXPECT_NEAR(111, height(), 1e-4);
  kernels()->removeObject(0);
  EXPECT_NEAR(110, height(), 1e-4);
  // A removed kernel must have lost its influence. The list now holds 10 and 100, so index 1 is
  // the kernel of 100, and 10 + 200 gives 210, whatever the removed one says.
  removed->setAmplitude(7);
  kernelAt(1)->setAmplitude(200);
  EXPECT_NEAR(210, height(), 1e-4);

  aux::ConfigurationNode stored;
  tester->writeConfiguration(stored);
  // Emptying the list first makes sure that the 210 below comes from the stored configuration and
  // not from kernels that were still listed.
  kernels()->removeAll();
  tester->readConfiguration(stored);
  EXPECT_NEAR(210, height(), 1e-4);
}

TEST_F(Convolution, followsItsMatrixIntoThreeDimensionsAndBack)
{
  kernels()->pushBack(createKernel(1));
  for (const std::vector<int>& sizes : {std::vector<int>{7, 8, 9}, {7, 9}, {9, 1}})
  {
    const cv::Mat matrix = random(sizes);
    EXPECT_EQ(matrix.size, tester.input("matrix", matrix).output("result").size) << tester->getStateAnnotation();
    // The listed kernel adapts to the matrix: 7 x 8 x 9 gives min(3, 9) = 3 dimensions, 7 x 9
    // gives min(2, 9) = 2, and the column vector 9 x 1 gives min(2, 1) = 1.
    EXPECT_EQ(std::min<size_t>(sizes.size(), sizes.back()), kernels()->at(0)->getDimensionality());
    EXPECT_NE(Triggerable::STATE_FAULT, tester->getState());
    tester.disconnect("matrix");
  }
  // A kernel at the input needs the other engine, too, whichever of the two comes first.
  const cv::Mat matrix = random({7, 8, 9}), kernel(std::vector<int>{1, 1, 1}, CV_32F, cv::Scalar(3));
  // Only the middle entry differs from zero, so convolving with this volume multiplies each
  // element by 3, at the borders too.
  cv::Mat wide = cv::Mat::zeros(3, std::vector<int>{3, 3, 3}.data(), CV_32F);
  wide.at<float>(1, 1, 1) = 3;
  StepTester other("lirka.processing.steps.Convolution");
  other.input("kernel", wide).input("matrix", matrix).trigger();
  EXPECT_TRUE(equalMatrices(matrix * 3, other.output("result"), 1e-5)) << other->getStateAnnotation();
}

TEST_F(Convolution, storesAllWidthsOfItsKernelsWhileTheMatrixIsASingleNumber)
{
  kernels()->pushBack(createKernel(2));
  // The second width now differs from the first, which stays 0.6. A file that kept just one of
  // them would change the result for a plane.
  kernelAt(0)->setSigma(1, 0.9);
  // A single number meets only the middle of the kernel: 3 * 2 = 6.
  EXPECT_NEAR(6, tester.input("matrix", cv::Mat_<float>(1, 1, 3.f)).output("result").at<float>(0), 1e-5);
  aux::ConfigurationNode stored;
  tester->writeConfiguration(stored);
  StepTester loaded("lirka.processing.steps.Convolution");
  loaded->readConfiguration(stored);
  // Both steps get a plane only now, after storing and loading, because a single number cannot
  // show the widths.
  tester.input("matrix", peak());
  EXPECT_TRUE(equalMatrices(tester.output("result"), loaded.input("matrix", peak()).output("result")));
}

TEST_F(Convolution, judgesItsInputsAnewWhenItIsSetUpOtherwise)
{
  tester.input("matrix", peak()).input("kernel", random({11, 11}));
  setEngine("FFTW");
  EXPECT_EQ(proc::DataSlot::VALIDITY_ERROR, tester->getInputValidity("kernel")) << "it is larger than the matrix";
  setEngine("OpenCV");
  EXPECT_EQ(proc::DataSlot::VALIDITY_VALID, tester->getInputValidity("kernel"));
  tester.set("convolution.mode", "Full");
  // The full result has 9 + 11 - 1 = 19 columns and 7 + 11 - 1 = 17 rows; cv::Size names the
  // columns first.
  EXPECT_EQ(cv::Size(19, 17), tester.output("result").size());
  tester.set("convolution.mode", "Valid");
  // A valid result would have 7 - 11 + 1 = -3 rows.
  EXPECT_EQ(proc::DataSlot::VALIDITY_ERROR, tester->getInputValidity("matrix")) << "Nothing would be left.";
  tester.input("kernel", random({3, 3}));
  // 9 - 3 + 1 = 7 columns and 7 - 3 + 1 = 5 rows remain.
  EXPECT_EQ(cv::Size(7, 5), tester.output("result").size());
  tester.input("matrix", random({9, 1})).input("kernel", random({1, 3}));
  EXPECT_EQ(cv::Size(1, 7), tester.output("result").size()) << "Kernels act along vectors, however these lie.";
  kernels()->pushBack(createKernel(1));
  // A listed kernel cannot make an input invalid here, so the step itself reports the fault. The
  // Gauss is 3 wide, as the 7 x 5 result below shows, and 2 - 3 + 1 = 0 leaves nothing.
  tester.disconnect("kernel").input("matrix", random({2, 2})).trigger();
  EXPECT_EQ(Triggerable::STATE_FAULT, tester->getState()) << "Nothing would be left.";
  EXPECT_EQ(cv::Size(7, 5), tester.input("matrix", peak()).output("result").size());
}

TEST_F(Convolution, isExportedWithGaussKernelsOnly)
{
  std::string reason;
  kernels()->pushBack(createKernel(1));
  aux::ConfigurationNode exported;
  tester->writeConfigurationXML(exported);
  EXPECT_EQ(1u, exported.get_child("KernelWeights.SumWeightPattern").count("GaussWeightPattern"));
  kernels()->pushBack("lirka.aux.kernel.Box");
  EXPECT_FALSE(tester->isXMLExportable(reason));
  EXPECT_EQ("The XML export only supports Gauss kernel for Convolution steps.", reason);
}

TEST_F(Convolution, isEditedWhileItComputes)
{
  std::atomic<bool> stop{false};
  // This thread computes without pause while the main thread edits the step. The flag is atomic
  // because both threads use it.
  std::thread computing([&] {
    while (!stop)
      tester->onTrigger(proc::ArgumentsPtr(), proc::TriggerPtr());
  });
  std::vector<boost::shared_ptr<Gauss>> all; // They live on, since thread checkers do not see how Qt orders their end.
  for (int i = 0; i < 30; ++i)
  {
    // Every third matrix is a volume, so the kernels must change their dimensions while the other
    // thread may be computing with them.
    tester.input("matrix", random(i % 3 ? std::vector<int>{7, 9} : std::vector<int>{5, 6, 7}));
    all.push_back(createKernel(i));
    kernels()->insert(0, all.back());
    if (i % 4 == 0)
      tester.input("kernel", random({3, 3})).disconnect("kernel");
    // Index 1 is the kernel of the round before, as new ones go to the front. Odd rounds thus drop
    // the even amplitudes, and 29, 27 and so on down to 1 remain, with the sum 225.
    if (i % 2)
      kernels()->removeObject(1);
    tester.disconnect("matrix");
  }
  stop = true;
  // Only after the join is the list compared with the result, so that no computation of the thread
  // can still replace the output.
  computing.join();
  double expected = 0;
  for (const auto& kernel : kernels()->getValue())
    expected += boost::dynamic_pointer_cast<Gauss>(kernel)->getAmplitude();
  setEngine("OpenCV");
  tester.input("matrix", peak()).trigger();
  EXPECT_NEAR(expected, height(), 1e-3) << tester->getStateAnnotation();
}

// The neural coordinate transform

namespace
{
/// The middle of the full convolution of two vectors.
cv::Mat transformPlainly(const cv::Mat& matrix, const cv::Mat& kernel)
{
  // Entry i of the matrix and entry j of the kernel meet at i + j, so the last index is the sum of
  // both last indices.
  cv::Mat full = cv::Mat::zeros(matrix.rows + kernel.rows - 1, 1, CV_32F);
  for (int i = 0; i < matrix.rows; ++i)
    for (int j = 0; j < kernel.rows; ++j)
      full.at<float>(i + j) += matrix.at<float>(i) * kernel.at<float>(j);
  // Sizes 50 and 11 give 60 full entries and half = 25, hence entries 5 to 54. For 51 and 51 the
  // halving rounds down, and 50 of 101 entries remain. For 1 and 1 half is 0 and the range would
  // be empty, so the full result is returned.
  const int half = std::max(matrix.rows, kernel.rows) / 2;
  return half ? full.rowRange(full.rows / 2 - half, full.rows / 2 + half).clone() : full;
}
}

TEST(NeuralCoordinateTransform, givesTheMiddleOfTheFullConvolution)
{
  // The pairs cover a longer matrix, a longer kernel, odd sizes and single numbers.
  for (const auto& [size, kernelSize] : {std::pair(50, 11), {10, 50}, {51, 51}, {1, 1}})
  {
    StepTester tester("lirka.processing.steps.NeuralCoordinateTransform");
    const cv::Mat matrix = random({size, 1}), kernel = random({kernelSize, 1});
    tester.input("kernel", kernel).input("matrix", matrix);
    EXPECT_TRUE(equalMatrices(transformPlainly(matrix, kernel), tester.output("result"), 1e-4));
    cv::Mat mirrored;
    cv::flip(kernel, mirrored, 0);
    tester.set("flip kernel", "true");
    EXPECT_TRUE(equalMatrices(transformPlainly(matrix, mirrored), tester.output("result"), 1e-4));
  }
}

TEST(NeuralCoordinateTransform, takesPlanesAndVolumesButNoMixture)
{
  for (const std::vector<int>& sizes : {std::vector<int>{20, 30}, {4, 6, 8}})
  {
    StepTester tester("lirka.processing.steps.NeuralCoordinateTransform");
    const cv::Mat matrix = random(sizes);
    cv::Mat kernel(std::vector<int>(sizes.size(), 3), CV_32F, cv::Scalar(0));
    // Index 1 is the middle of 3 in each dimension, so the kernel only doubles the matrix. The
    // sizes of the matrices are even, so halving them loses no element.
    kernel.at<float>(std::vector<int>(sizes.size(), 1).data()) = 2;
    tester.input("matrix", matrix).input("kernel", kernel);
    EXPECT_TRUE(equalMatrices(matrix * 2, tester.output("result"), 1e-4)) << tester->getStateAnnotation();
  }
  const LogRecorder log;
  StepTester tester("lirka.processing.steps.NeuralCoordinateTransform");
  tester.input("matrix", random({20, 30})).input("kernel", random({3, 1}));
  EXPECT_EQ(Triggerable::STATE_FAULT, tester->getState());
  // A kernel with as many dimensions as the matrix must end the fault without a new step.
  tester.input("kernel", random({3, 3}));
  EXPECT_EQ(cv::Size(30, 20), tester.output("result").size());
}
