/*
 * Checks the convolution engine built on FFTW against a plain implementation that serves as the
 * reference. The engine works with cyclic borders and results of the input's size, so the helpers
 * fix these two settings. Besides correct numbers, the tests cover kernels that change between
 * calls, refused sizes, the plans kept on disk, and use from several threads.
 */
#include "auxiliaries/convolution/FFTW.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/kernel/Gauss.h"
#include "auxiliaries/systemFunctions.h"
#include "tests/auxiliaries/convolution/plainConvolution.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;
using namespace lirka::aux::conv;

namespace
{
// Size and type come first, because the norm needs matrices that agree in both. The assertions
// leave only this helper, not the calling test.
void expectNear(const cv::Mat& expected, const cv::Mat& actual)
{
  ASSERT_EQ(expected.size, actual.size);
  ASSERT_EQ(expected.type(), actual.type());
  EXPECT_LE(cv::norm(expected, actual, cv::NORM_INF), 1e-5);
}

cv::Mat convolve(const FFTW& engine, const cv::Mat& matrix, const cv::Mat& kernel, bool alternateEvenCenter = false)
{
  return engine.convolve(matrix, kernel, BorderType::Cyclic, Mode::Same, {}, alternateEvenCenter);
}

cv::Mat expected(const cv::Mat& matrix, const cv::Mat& kernel, bool alternateEvenCenter = false)
{
  // An odd size has one middle: 5 gives 2. An even size has two, so 4 gives 2, or 1 with the
  // alternate centre. Columns come before rows, as a point is x, then y.
  const auto center = [=](int size) { return size % 2 == 0 && alternateEvenCenter ? size / 2 - 1 : size / 2; };
  return PlainConvolution{BorderType::Cyclic, Mode::Same, {center(kernel.cols), center(kernel.rows)}, {}}(matrix,
                                                                                                          kernel);
}
}

// A real transform of n values keeps n / 2 + 1 coefficients, which is 51 for both 100 and 101. An
// inverse that derived the size from the spectrum alone would confuse the two.
TEST(FFTW, convolvesAsDefined)
{
  const FFTW engine;
  // 101 rows and 100 rows have spectra of the same size.
  const std::pair<cv::Size, cv::Size> cases[] = {{{8, 6}, {3, 3}},   {{8, 6}, {8, 6}},  {{7, 9}, {4, 5}},
                                                 {{7, 9}, {1, 4}},   {{1, 9}, {1, 4}},  {{9, 1}, {4, 1}},
                                                 {{1, 100}, {1, 7}}, {{1, 101}, {1, 7}}};
  for (const auto& [size, kernelSize] : cases)
    for (const bool alternate : {false, true})
    {
      SCOPED_TRACE(testing::Message() << size << " with " << kernelSize << (alternate ? ", alternate centre" : ""));
      // The matrix is a window into a larger one, so its rows do not follow each other directly in
      // memory and the engine has to respect the step between them.
      const cv::Mat matrix = randomMatrix(size.height + 3, size.width + 2)(cv::Rect({1, 2}, size));
      const cv::Mat kernel = randomMatrix(kernelSize.height, kernelSize.width);
      const cv::Mat result = expected(matrix, kernel, alternate);
      expectNear(result, convolve(engine, matrix, kernel, alternate));
      // The result must have the matrix's type, even when the kernel has another one.
      cv::Mat doubles, doubleResult;
      matrix.convertTo(doubles, CV_64F);
      result.convertTo(doubleResult, CV_64F);
      expectNear(doubleResult, convolve(engine, doubles, kernel, alternate));
    }
}

TEST(FFTW, convolvesSolids)
{
  cv::Mat matrix(std::vector<int>{4, 5, 6}, CV_32F);
  cv::randu(matrix, -1, 1);
  // Cuts a 1 x 3 x 3 part out of the 3 x 5 x 5 solid, so the kernel's values are not contiguous in
  // memory either. Its centre is at (0, 1, 1).
  const std::vector<cv::Range> part{cv::Range(1, 2), cv::Range(1, 4), cv::Range(1, 4)};
  cv::Mat kernel = cv::Mat(std::vector<int>{3, 5, 5}, CV_32F, cv::Scalar(0))(part);
  kernel.at<float>(0, 2, 0) = 2; // moves by (0, 1, -1)
  const cv::Mat result = convolve(FFTW(), matrix, kernel);
  // Adding 5 modulo 6 is a step back by one with wrapping: the value at k = 0 turns up at 5.
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 5; ++j)
      for (int k = 0; k < 6; ++k)
        EXPECT_NEAR(2 * matrix.at<float>(i, j, k), result.at<float>(i, (j + 1) % 5, (k + 5) % 6), 1e-5);
}

TEST(FFTW, singleNumbersScale)
{
  const cv::Mat matrix = randomMatrix(4, 5), number(1, 1, CV_32F, 3);
  expectNear(matrix * 3, convolve(FFTW(), matrix, number));
  // With cyclic borders each kernel value falls on the only element, so the result is the number
  // times the kernel's sum. A single number thus accepts a kernel larger than itself.
  expectNear(number * cv::sum(matrix)[0], convolve(FFTW(), number, matrix));
}

TEST(FFTW, noticesEveryChangeOfItsKernels)
{
  FFTW engine;
  const auto kernels = boost::make_shared<KernelList>();
  engine.setKernelList(kernels);
  const cv::Mat matrix = randomMatrix(40, 30);
  const auto check = [&](const cv::Mat& kernel) {
    expectNear(expected(matrix, kernel), engine.convolve(matrix, BorderType::Cyclic, Mode::Same, false));
  };
  // An empty kernel list yields zeros, not the unchanged matrix.
  expectNear(cv::Mat::zeros(40, 30, CV_32F), engine.convolve(matrix, BorderType::Cyclic, Mode::Same, false));
  const auto gauss = boost::make_shared<kernel::Gauss>();
  kernels->append(gauss);
  check(gauss->getKernel());
  convolve(engine, matrix, randomMatrix(3, 3)); // with another kernel in between
  check(gauss->getKernel());
  // With signals blocked, the engine gets no notice of the new amplitude and has to detect the
  // change from the kernel itself.
  gauss->blockSignals(true); // as steps do while they adapt their kernels
  gauss->setAmplitude(-5);
  check(gauss->getKernel());
  // The same kernel may be in the list twice and then counts twice, as the list's kernels are
  // added up.
  kernels->append(gauss);
  check(2 * gauss->getKernel());
}

TEST(FFTW, refusesKernelsThatAreLargerThanTheMatrix)
{
  const FFTW engine;
  const cv::Mat matrix = randomMatrix(5, 5);
  try
  {
    // Sizes are given as rows, then columns, so the 7 exceeds the 5 in dimension 1, the one named
    // in the message.
    convolve(engine, matrix, randomMatrix(3, 7));
    FAIL();
  }
  catch (const RangeException& error)
  {
    EXPECT_EQ("Kernel size is too big for FFTW convolution, (dimension 1: matrix is 5, kernel is 7 elements wide). "
              "Please decrease kernel size or switch to different convolution engine.",
              error.getMessage());
  }
  EXPECT_THROW(convolve(engine, randomMatrix(5, 1), randomMatrix(3, 3)), RangeException);
  EXPECT_FALSE(engine.checkCapability(matrix, randomMatrix(3, 7), BorderType::Cyclic, Mode::Same));
  EXPECT_TRUE(engine.checkCapability(matrix, randomMatrix(3, 5), BorderType::Cyclic, Mode::Same));
  // For a matrix with a single row the direction of a one-dimensional kernel does not matter: 3 x
  // 1 is accepted although there is only one row.
  EXPECT_TRUE(engine.checkCapability(randomMatrix(1, 5), randomMatrix(3, 1), BorderType::Cyclic, Mode::Same));
  EXPECT_FALSE(engine.checkCapability(matrix, randomMatrix(3, 1), BorderType::Cyclic, Mode::Same));
  EXPECT_FALSE(engine.checkCapability(2, 2, BorderType::Zero, Mode::Same));
  EXPECT_FALSE(engine.checkCapability(2, 2, BorderType::Cyclic, Mode::Full));
}

TEST(FFTW, keepsWhatThePlannerLearns)
{
  convolve(FFTW(), randomMatrix(17, 19), randomMatrix(3, 3));
  int files = 0;
  // The file name contains the matrix size, so 17 x 19 must lead to exactly one file. Each match
  // adds true, that is 1.
  for (const auto& file : std::filesystem::directory_iterator(getUserApplicationDataDirectory() + "/.lirka/fftw"))
    files += file.path().filename().string().find(".1.Estimate.17.19.wisdom") != std::string::npos;
  EXPECT_EQ(1, files);
}

TEST(FFTW, computesWithoutAPlaceToKeepPlans)
{
  const QByteArray directory = qgetenv("XDG_DATA_HOME");
  // Nothing can be created below /dev/null, as it is not a directory. The size 23 x 29 occurs in
  // no other test here, so no plan made by them can help out.
  qputenv("XDG_DATA_HOME", "/dev/null/data");
  // Restores the variable even if an exception ends the test, since later tests in this process
  // look up the same directory.
  const CallOnScopeExit restore([&] { qputenv("XDG_DATA_HOME", directory); });
  const cv::Mat matrix = randomMatrix(23, 29), kernel = randomMatrix(3, 3);
  expectNear(expected(matrix, kernel), convolve(FFTW(), matrix, kernel));
}

TEST(FFTW, severalThreadsMayShareAnEngine)
{
  const FFTW engine;
  // The two threads use different row counts, 12 and 14, so buffers or plans shared by mistake
  // would give wrong values or sizes. The function refers to the engine, hence the join before the
  // test ends.
  const auto work = [&](int rows) {
    const cv::Mat matrix = randomMatrix(rows, 8), kernel = randomMatrix(3, 3);
    for (int i = 0; i < 50; ++i)
      expectNear(expected(matrix, kernel), convolve(engine, matrix, kernel));
  };
  std::thread other(work, 12);
  work(14);
  other.join();
}
