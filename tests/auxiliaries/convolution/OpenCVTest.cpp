/*
 * Checks the OpenCV engine against a convolution written out element by element, over combinations
 * of kernel size, border, mode, centre and offset. Where no such reference is used, two ways
 * through the engine must agree with each other, or the result is plain enough to state directly.
 * Kernels reach the engine as matrices, as kernel objects with their own anchor, or as lists whose
 * results are added. The last test collects the input that is refused and how the refusal shows.
 */
#include "auxiliaries/convolution/OpenCV.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/kernel/Box.h"
#include "auxiliaries/kernel/Gauss.h"
#include "auxiliaries/kernel/RotatedGauss.h"
#include "tests/auxiliaries/convolution/plainConvolution.h"

#include <gtest/gtest.h>

using namespace lirka::aux;
using namespace lirka::aux::conv;

namespace
{
void expectNear(const cv::Mat& expected, const cv::Mat& actual)
{
  // The norm needs matrices of equal size and type, so a mismatch has to end this function first.
  // It does not end the test that called it.
  ASSERT_EQ(expected.size(), actual.size());
  ASSERT_EQ(expected.type(), actual.type());
  EXPECT_LE(cv::norm(expected, actual, cv::NORM_INF), 1e-4) << expected << "\n" << actual;
}

// Only even sizes have two candidates for the centre: 4 gives 1, or 2 with the alternate choice,
// while 5 gives 2 either way.
int centerOf(int size, bool alternate) { return size % 2 == 0 && !alternate ? size / 2 - 1 : size / 2; }

PlainConvolution plain(const cv::Mat& kernel, unsigned int borderType, unsigned int mode, bool alternate = false)
{
  return {borderType, mode, cv::Point(centerOf(kernel.cols, alternate), centerOf(kernel.rows, alternate)), {}};
}

// The anchor needs one entry for each dimension, and its order is row before column, as in the
// offsets given to the engine.
boost::shared_ptr<kernel::Gauss> makeGauss(double sigma, const std::vector<int>& anchor,
                                           unsigned int dimensionality = 2)
{
  const auto gauss = boost::make_shared<kernel::Gauss>(dimensionality, 3.0, sigma, 1.0);
  gauss->getParameterAs<NumericVectorParameter<int>>("anchor")->setValue(anchor);
  return gauss;
}
}

TEST(OpenCV, convolvesAsDefined)
{
  const cv::Size kernelSizes[] = {{3, 3}, {4, 4}, {2, 5}, {1, 4}, {12, 9}, {27, 16}, {14, 14}};
  // Borders are stepped through as numbers, so those with values from Cyclic to Reflect are
  // covered.
  for (const cv::Size& size : kernelSizes)
    for (unsigned int borderType = BorderType::Cyclic; borderType <= BorderType::Reflect; ++borderType)
      for (const unsigned int mode : {Mode::Same, Mode::Full, Mode::Valid})
        for (const bool alternate : {false, true})
          for (const cv::Point& offset : {cv::Point(0, 0), cv::Point(0, 1), cv::Point(-1, 0)})
          {
            // The 6 by 7 matrix is cut out of a larger one on purpose. OpenCV filters may read the
            // surrounding elements of such a view as its border, which would give other numbers
            // than the border type asked for.
            const cv::Mat matrix = randomMatrix(20, 30)(cv::Rect(3, 2, 7, 6));
            const cv::Mat kernel = randomMatrix(size.height, size.width);
            // A kernel larger than the matrix has no valid position, and the reference would then
            // ask for a result of zero or negative size. The 4 by 4 kernel still gives 3 rows and
            // 4 columns.
            if (mode == Mode::Valid && (size.height > 6 || size.width > 7))
              continue;
            if ((offset.x && size.width < 3) || (offset.y && size.height < 3))
              continue; // would leave the kernel
            SCOPED_TRACE(testing::Message() << size << " border " << borderType << " mode " << mode << " alternate "
                                            << alternate << " offset " << offset);
            PlainConvolution reference = plain(kernel, borderType, mode, alternate);
            reference.offset = offset;
            // A cv::Point names the column first, whereas the engine expects the offset as row and
            // then column.
            expectNear(reference(matrix, kernel),
                       OpenCV().convolve(matrix, kernel, borderType, mode, {offset.y, offset.x}, alternate));
          }
}

TEST(OpenCV, convolvesWithLargeKernels)
{
  // The kernel reaches far beyond the matrix: rows from -44 to 49 are asked for where only 0 to 5
  // exist, so reflecting once at the edge is not enough. The full result has 6 + 45 - 1 = 50 rows
  // and 7 + 52 - 1 = 58 columns.
  const cv::Mat matrix = randomMatrix(6, 7), kernel = randomMatrix(45, 52);
  for (const unsigned int borderType : {BorderType::Zero, BorderType::Reflect})
    expectNear(plain(kernel, borderType, Mode::Full)(matrix, kernel),
               OpenCV().convolve(matrix, kernel, borderType, Mode::Full, {}, false));
}

TEST(OpenCV, separableKernelsGiveTheSameAsTheirMatrix)
{
  const OpenCV engine;
  const cv::Mat matrix = randomMatrix(9, 12);
  for (const double sigma : {0.5, 1.5, 4.0, 9.0})
    for (unsigned int borderType = BorderType::Cyclic; borderType <= BorderType::Reflect; ++borderType)
      for (const unsigned int mode : {Mode::Same, Mode::Full, Mode::Valid})
      {
        SCOPED_TRACE(testing::Message() << "sigma " << sigma << " border " << borderType << " mode " << mode);
        const auto gauss = makeGauss(sigma, {1, -1});
        cv::Mat doubles; // which are convolved as a whole
        gauss->getKernel().convertTo(doubles, CV_64F);
        // A bare matrix carries no anchor, so the offset is handed over here, while the separable
        // way takes the same one from the kernel object.
        expectNear(engine.convolve(matrix, doubles, borderType, mode, {1, -1}, false),
                   engine.convolveSeparable(matrix, gauss, borderType, mode, false));
      }
}

TEST(OpenCV, vectorsAreConvolvedAlongTheirLength)
{
  const cv::Mat column = randomMatrix(20, 1);
  const auto gauss = makeGauss(1, {1}, 1);
  PlainConvolution reference = plain(gauss->getKernel(), BorderType::Cyclic, Mode::Same);
  // The kernel is a column, so its anchor of 1 moves the result along the rows.
  reference.offset.y = 1;
  const cv::Mat expected = reference(column, gauss->getKernel());
  const OpenCV engine;
  expectNear(expected, engine.convolve(column, gauss, BorderType::Cyclic, Mode::Same, false));
  // Matrix and kernel now lie in different directions. A kernel of one dimension must turn with
  // the vector, so the result is just the transposed one.
  expectNear(expected.t(), engine.convolve(column.t(), gauss, BorderType::Cyclic, Mode::Same, false));
  // The same holds for a bare matrix: a row of numbers is applied along the column, and a single
  // offset is enough.
  expectNear(expected,
             engine.convolve(column, cv::Mat(gauss->getKernel().t()), BorderType::Cyclic, Mode::Same, {1}, false));
}

TEST(OpenCV, thinPlanesStayPlanes)
{
  const auto thin = boost::make_shared<kernel::Box>();
  // The box is 3 rows high and 1 column wide, so it acts across the row and must not be turned
  // along it as a vector would be. With zeros above and below the row stays as it is, and with a
  // cyclic border it meets itself three times.
  thin->getParameterAs<UIntVectorParameter>("widths")->setValue({3, 1});
  const cv::Mat row = randomMatrix(1, 6);
  expectNear(row, OpenCV().convolve(row, thin, BorderType::Zero, Mode::Same, false));
  expectNear(3 * row, OpenCV().convolve(row, thin, BorderType::Cyclic, Mode::Same, false));
}

TEST(OpenCV, kernelsThatAreAlwaysPlanesCanConvolveVectors)
{
  const auto rotated = boost::make_shared<kernel::RotatedGauss>();
  // The kernel remains a plane even so, and the engine has to treat the vector as a thin matrix
  // instead of looking for a kernel of one dimension.
  rotated->setDimensionality(1); // as steps do for all their kernels
  for (const cv::Mat& vector : {randomMatrix(1, 20), randomMatrix(20, 1)})
    expectNear(plain(rotated->getKernel(), BorderType::Zero, Mode::Same)(vector, rotated->getKernel()),
               OpenCV().convolve(vector, rotated, BorderType::Zero, Mode::Same, false));
}

TEST(OpenCV, aSingleNumberScalesElementsOfEveryType)
{
  // The integers must come back as integers, 3 * 2 = 6. With a kernel of one element the three
  // modes give results of the same size, so one expectation serves them all.
  const cv::Mat matrix(4, 5, CV_32S, 3), kernel(1, 1, CV_32F, 2);
  for (const unsigned int mode : {Mode::Same, Mode::Full, Mode::Valid})
    expectNear(matrix * 2, OpenCV().convolve(matrix, kernel, BorderType::Cyclic, mode, {}, true));
}

TEST(OpenCV, listsGiveTheSumOfTheirKernels)
{
  OpenCV engine;
  const auto kernels = boost::make_shared<KernelList>();
  engine.setKernelList(kernels);
  const cv::Mat matrix = randomMatrix(9, 12);
  // Without kernels the size of the result is known only in the mode Same, where it is that of the
  // matrix. The mode Full depends on a kernel and is refused.
  expectNear(cv::Mat::zeros(9, 12, CV_32F), engine.convolve(matrix, BorderType::Zero, Mode::Same, false));
  EXPECT_THROW(engine.convolve(matrix, BorderType::Zero, Mode::Full, false), UnhandledValueException);

  const auto gauss = makeGauss(1, {0, 0});
  const auto box = boost::make_shared<kernel::Box>();
  kernels->append(gauss);
  kernels->append(box);
  kernels->resize(3); // leaves an empty entry
  for (const unsigned int mode : {Mode::Same, Mode::Full, Mode::Valid})
  {
    const auto single = [&](const kernel::KernelPtr& kernel) {
      return engine.convolve(matrix, kernel, BorderType::Reflect, mode, false);
    };
    // Adding the single results requires them to be equal in size, so in the modes Full and Valid
    // this works only as long as both kernels have the same widths.
    expectNear(single(gauss) + single(box), engine.convolve(matrix, BorderType::Reflect, mode, false));
  }
  // The wider Gauss no longer matches the box in size, so their valid results differ in size too
  // and cannot be added.
  gauss->setSigma(0, 3);
  EXPECT_THROW(engine.convolve(matrix, BorderType::Zero, Mode::Valid, false), UnhandledValueException);
}

TEST(OpenCV, inhibitingKernelsAlsoActOnPicturesOfBytes)
{
  const auto kernels = boost::make_shared<KernelList>();
  // The weights add up to 1, so 200 must come out again. If each result were stored as bytes
  // before adding, 400 would be cut to 255 and -200 to 0, and the sum would be 255.
  for (const double amplitude : {2, -1})
  {
    const auto point = boost::make_shared<kernel::Box>();
    point->getParameterAs<UIntVectorParameter>("widths")->setValue({1, 1});
    point->getParameterAs<DoubleParameter>("amplitude")->setValue(amplitude);
    kernels->append(point);
  }
  const cv::Mat picture(4, 5, CV_8UC3, cv::Scalar::all(200));
  expectNear(picture, OpenCV().convolve(picture, kernels, BorderType::Zero, Mode::Same, false));
}

TEST(OpenCV, refusesWhatItCannotDo)
{
  const OpenCV engine;
  const cv::Mat plane = randomMatrix(2, 5), kernel = randomMatrix(3, 3);
  const cv::Mat solid(std::vector<int>{3, 3, 3}, CV_32F, cv::Scalar(0));
  EXPECT_THROW(engine.convolve(solid, kernel, BorderType::Zero, Mode::Same, {}, false), UnhandledValueException);
  EXPECT_THROW(engine.convolve(plane, solid, BorderType::Zero, Mode::Same, {}, false), UnhandledValueException);
  EXPECT_THROW(engine.convolve(plane, kernel, BorderType::Zero, 3, {}, false), FailedAssertionException);
  // A kernel of 3 rows has no valid position in 2 rows. This is not an error but gives a single
  // zero.
  expectNear(cv::Mat::zeros(1, 1, CV_32F), engine.convolve(plane, kernel, BorderType::Zero, Mode::Valid, {}, false));
  // The capability check answers with false where convolving would throw, and it also takes the
  // bare numbers of dimensions.
  EXPECT_TRUE(engine.checkCapability(plane, kernel, BorderType::Reflect, Mode::Valid));
  EXPECT_FALSE(engine.checkCapability(solid, kernel, BorderType::Reflect, Mode::Valid));
  EXPECT_FALSE(engine.checkCapability(2, 2, 4, Mode::Valid));
  EXPECT_FALSE(engine.checkCapability(2, 2, BorderType::Zero, 3));
}
