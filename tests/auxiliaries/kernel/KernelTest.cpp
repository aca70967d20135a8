/*
 * Checks the box, Gauss and rotated Gauss kernels, created directly or by name through the
 * factory. Parameters, setters or a configuration node change a kernel, and the tests then look at
 * the matrix it has built, mostly at its size, sum and single entries. Expected values follow from
 * the formulas, so a change of rounding, centering or normalisation shows up here. The last test
 * reads snapshots while another thread changes the dimensionality.
 */
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/kernel/Box.h"
#include "auxiliaries/kernel/Gauss.h"
#include "auxiliaries/kernel/RotatedGauss.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>
#include <numeric>
#include <opencv2/core.hpp>
#include <thread>

using namespace lirka::aux;
using namespace lirka::aux::kernel;

namespace
{
// OpenCV keeps at least two dimensions, so a kernel of dimensionality 1 with 5 entries yields {5,
// 1}.
std::vector<int> sizesOf(const cv::Mat& matrix) { return {matrix.size.p, matrix.size.p + matrix.dims}; }

KernelPtr allocate(const std::string& name)
{
  return Singleton<FactoryManager<KernelPtr>>::getInstance()->allocate("lirka.aux.kernel." + name);
}

// The value's type is not deduced but taken from P, which lets callers pass lists such as {3, 1}.
template<class P> void set(Kernel& kernel, const std::string& name, const decltype(P().getValue())& value)
{
  kernel.getParameterAs<P>(name)->setValue(value);
}
}

TEST(Kernel, dimensionalityBringsItsEntriesAlong)
{
  const KernelPtr box = allocate("Box");
  int updates = 0;
  QObject::connect(box.get(), &Kernel::kernelUpdated, [&] { ++updates; });
  set<NumericVectorParameter<int>>(*box, "anchor", {3, 4});
  // The new dimension gets the anchor 0, behind the 3 and 4 already set.
  box->setDimensionality(3);
  EXPECT_EQ((std::vector<int>{3, 4, 0}), box->getAnchor());
  EXPECT_EQ((std::vector<int>{5, 5, 5}), sizesOf(box->getKernel()));
  // 0 is raised to 1. The entries of the dropped dimensions are kept, as the anchor {3, 4} shows
  // once two dimensions are back.
  box->setDimensionality(0);
  EXPECT_EQ(1u, box->getDimensionality());
  EXPECT_EQ((std::vector<int>{5, 1}), sizesOf(box->getKernel()));
  updates = 0;
  box->setDimensionality(1);
  // Setting the value already held must not signal; the change to 2 must do so exactly once,
  // however many parameters grow with it.
  EXPECT_EQ(0, updates);
  box->setDimensionality(2);
  EXPECT_EQ((std::vector<int>{3, 4}), box->getAnchor());
  EXPECT_EQ(1, updates);
  EXPECT_THROW(allocate("RotatedGauss")->getSize(2), FailedAssertionException);
  EXPECT_THROW(box->getSize(2), std::out_of_range);
}

TEST(Kernel, boxHoldsItsAmplitude)
{
  Box box;
  set<UIntVectorParameter>(box, "widths", {3, 1});
  set<DoubleParameter>(box, "amplitude", 2);
  EXPECT_EQ((std::vector<int>{3, 1}), sizesOf(box.getKernel()));
  // Three entries of amplitude 2 make 6, in the matrix as well as in the raw data.
  EXPECT_EQ(6, cv::sum(box.getKernel())[0]);
  EXPECT_EQ(6, cv::sum(boost::dynamic_pointer_cast<MatData>(box.getKernelRaw())->getData())[0]);
}

TEST(Kernel, gaussIsTheProductOfItsCurves)
{
  Gauss gauss(3, 2, 1, 0, 4);
  gauss.setSigma(1, 2);
  // The center lies at (size - 1) / 2, here 2, and the shift of -1.5 acts as a whole step of -2.
  // The peak of the last dimension is therefore expected at k = 0.
  gauss.setShift(2, -1.5);
  gauss.setNormalize(false);
  const cv::Mat matrix = gauss.getKernel();
  ASSERT_EQ((std::vector<int>{5, 9, 5}), sizesOf(matrix)); // odd, though 4 and 8 standard deviations are even
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 9; ++j)
      for (int k = 0; k < 5; ++k)
        EXPECT_FLOAT_EQ(2 * std::exp(-std::pow(i - 2, 2) / 2 - std::pow(j - 4, 2) / 8 - std::pow(k - 0, 2) / 2),
                        matrix.at<float>(i, j, k));
  EXPECT_EQ(2, gauss.getDenormalizedAmplitude());
  // Three dimensions have the indices 0 to 2.
  EXPECT_THROW(gauss.setSigma(3, 1), IndexOutOfRangeException);
  EXPECT_THROW(gauss.setShift(3, 1), IndexOutOfRangeException);
}

TEST(Kernel, gaussNormalises)
{
  Gauss gauss;
  EXPECT_NEAR(1, cv::sum(gauss.getKernel())[0], 1e-6);
  // The exponent is 0 at the center (7, 7), so the entry there equals the amplitude left after
  // normalising.
  EXPECT_NEAR(0.018117, gauss.getKernel().at<float>(7, 7), 1e-6);
  EXPECT_NEAR(0.018117, gauss.getDenormalizedAmplitude(), 1e-6);
  gauss.setShift(0, 2.5);
  cv::Point peak;
  cv::minMaxLoc(gauss.getKernel(), nullptr, nullptr, nullptr, &peak);
  // cv::Point is (column, row): the shift of 2.5 along dimension 0 moves the peak from row 7 to
  // row 9.
  EXPECT_EQ(cv::Point(7, 9), peak);
  for (const double farAway : {45, 60, 10000}) // from barely above 0 to nothing
  {
    gauss.setShift(0, farAway);
    // Dividing by a sum that has sunk to 0 would leave entries that are not finite, which
    // checkRange rejects.
    EXPECT_TRUE(cv::checkRange(gauss.getKernel())) << farAway;
  }
  EXPECT_EQ(0, cv::countNonZero(gauss.getKernel()));
}

TEST(Kernel, sizesThatExhaustTheMemoryAreRefused)
{
  Gauss gauss;
  gauss.setSigma(0, 5000);
  // One sigma of 5000 passes; it is the product of both sizes that is too large. The refusal must
  // leave the kernel usable, so a sigma of 3 is accepted afterwards.
  EXPECT_THROW(gauss.setSigma(1, 5000), RangeException);
  gauss.setSigma(1, 3);
  EXPECT_EQ(15u, gauss.getSize(1));
  Box box;
  // The width fits into an unsigned int but not into the int that OpenCV uses for sizes.
  EXPECT_THROW(set<UIntVectorParameter>(box, "widths", {1, 4000000000}), RangeException);
}

TEST(Kernel, gaussFromListsKeepsThemAsDefaults)
{
  Gauss gauss(1, {1, 2}, {0, 1}, 5, 2);
  // Sizes are 5 standard deviations made odd: 5 * 1 = 5 stays, 5 * 2 = 10 becomes 11.
  EXPECT_EQ((std::vector<int>{5, 11}), sizesOf(gauss.getKernel()));
  gauss.setSigma(1, 7);
  gauss.setShift(1, 7);
  gauss.getParameter("sigmas")->makeDefault();
  gauss.getParameter("shifts")->makeDefault();
  EXPECT_EQ(2, gauss.getSigma(1));
  EXPECT_EQ(1, gauss.getShift(1));
  // The last argument has to match the length of the lists, which is 2 here.
  EXPECT_THROW(Gauss(1, {1, 2}, {0, 1}, 5, 3), FailedAssertionException);
}

TEST(Kernel, rotatedGaussTurnsItsAxes)
{
  RotatedGauss gauss;
  EXPECT_NEAR(0.0318310, gauss.getKernel().at<float>(50, 50), 1e-7);
  gauss.setNormalize(false);
  // The standard deviations are 5 along the columns and 1 along the rows while alpha is 0. Five
  // columns off the center give exp(-0.5) = 0.606531, five rows exp(-12.5) = 3.7267e-6. At 45
  // degrees the long axis points up and to the right: (45, 55) gives exp(-50 / 50) = 0.367879,
  // (55, 55) exp(-50 / 2) = 1.3888e-11.
  const struct
  {
    double alpha;
    int row, column;
    double value;
  } cases[] = {{0, 50, 55, 0.606531},  {0, 55, 50, 3.7267e-6},   {90, 55, 50, 0.606531},
               {45, 45, 55, 0.367879}, {45, 55, 55, 1.3888e-11}, {0, 50, 50, 1}};
  for (const auto& [alpha, row, column, value] : cases)
  {
    gauss.setAlpha(alpha);
    // The tolerance scales with the value, as a fixed one would accept 0 for the tiny entries.
    EXPECT_NEAR(value, gauss.getKernel().at<float>(row, column), value * 1e-4);
  }
  EXPECT_EQ(51u, gauss.estimateWidth(0));
  EXPECT_THROW(gauss.setSigma(2, 3), IndexOutOfRangeException);
}

TEST(Kernel, rotatedGaussOfAFileMayHaveNoWidth)
{
  RotatedGauss gauss;
  ConfigurationNode node;
  gauss.writeConfiguration(node);
  node.get_child("sigmas").front().second.data() = "0";
  gauss.readConfiguration(node);
  const cv::Mat_<float> kernel = gauss.getKernel();
  EXPECT_NEAR(1, cv::sum(kernel)[0], 1e-5);
  // Without a width the curve shrinks to column 50, which then holds the whole sum.
  EXPECT_NEAR(1, cv::sum(kernel.col(50))[0], 1e-5);
}

TEST(Kernel, configurationsOfEveryShapeAreRead)
{
  const KernelPtr written = allocate("Gauss");
  // The reading kernel starts with two dimensions and must take over the third, whose sigma of 1
  // gives size 5 instead of 15.
  written->setDimensionality(3);
  boost::static_pointer_cast<Gauss>(written)->setSigma(2, 1);
  ConfigurationNode node;
  written->writeConfiguration(node);
  const KernelPtr read = allocate("Gauss");
  read->readConfiguration(node);
  EXPECT_EQ((std::vector<int>{15, 15, 5}), sizesOf(read->getKernel()));

  for (const char* type : {"Box", "Gauss"})
  {
    const KernelPtr kernel = allocate(type);
    set<DoubleParameter>(*kernel, "amplitude", 7);
    node.clear();
    kernel->writeConfiguration(node);
    // Unlike setDimensionality(0), which ends at 1, a 0 that is read yields a single entry holding
    // the amplitude.
    node.put("dimensionality", 0);
    kernel->readConfiguration(node);
    EXPECT_EQ((std::vector<int>{1, 1}), sizesOf(kernel->getKernel()));
    EXPECT_EQ(7, kernel->getKernel().at<float>(0));
    for (auto& entry : node)
      if (!entry.second.empty())
        entry.second.clear(); // A single node has no dimensions, and its lists no entries.
    const KernelPtr ofSingleNode = allocate(type);
    ofSingleNode->readConfiguration(node);
    ofSingleNode->setDimensionality(2);
    EXPECT_EQ(sizesOf(allocate(type)->getKernel()), sizesOf(ofSingleNode->getKernel()));
    // Read through the parameter alone, a huge number is cut to 1000.
    node.put("dimensionality", 100000000);
    kernel->getParameter("dimensionality")->readFromNode(node.get_child("dimensionality"));
    EXPECT_EQ(1000u, kernel->getDimensionality());
  }
}

TEST(Kernel, readersSeeWholeKernelsWhileOthersChangeThem)
{
  Gauss gauss;
  std::atomic<bool> finished{false};
  std::thread dimensions([&] {
    for (int i = 0; i < 200; ++i)
      gauss.setDimensionality(1 + i % 3);
    finished = true;
  });
  while (!finished)
  {
    const SnapshotPtr snapshot = gauss.getSnapshot();
    // All members of a snapshot must stem from the same state. With 3 dimensions that means 3
    // parts, 3 anchor entries and 15 * 15 * 15 = 3375 elements; a mixture of two states breaks one
    // of these equations.
    ASSERT_EQ(snapshot->dimensionality, snapshot->parts.size());
    ASSERT_EQ(snapshot->dimensionality, snapshot->anchor.size());
    ASSERT_EQ(std::pow(15, snapshot->dimensionality), snapshot->matrix.total());
    // Rebuilding here as well lets two threads compete in building kernels.
    gauss.updateKernel();
  }
  dimensions.join();
}
