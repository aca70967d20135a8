/*
 * Checks the texts that exceptions carry: type, file and line of the throw, the failed expression
 * of an assertion, and messages composed from lists or matrices. The macros fill in the place by
 * themselves, so expected lines are computed from __LINE__ and depend on the layout of the test.
 */
#include "auxiliaries/Exceptions.h"

#include <gtest/gtest.h>
#include <opencv2/core.hpp>

using namespace lirka::aux;

TEST(Exceptions, tellWhatHappenedAndWhere)
{
  try
  {
    // Caught below through a base class, while the text must still name the class that was thrown.
    LIRKA_THROW(AnnotationNotFoundException, "gone");
  }
  catch (const NotFoundException& exception)
  {
    // The offset leads back to the throw above. Lines added or removed in between require a new
    // offset.
    const std::string expected = "Exception: gone\nType: lirka::aux::AnnotationNotFoundException\nFile: "
                                 + std::string(__FILE__) + "\nLine: " + std::to_string(__LINE__ - 5);
    EXPECT_EQ(expected, exception.exceptionInfo());
    EXPECT_EQ(expected, static_cast<const std::exception&>(exception).what());
  }
  // Without a message the first line is left out altogether, while the other three stay with empty
  // values.
  EXPECT_EQ("Type: \nFile: \nLine: 0", ExceptionBase().exceptionInfo());
}

TEST(Exceptions, assertionsNameTheirExpression)
{
  // With 1 both conditions below are false. The messages show the expression as written, not the
  // value.
  const int tokens = 1;
  try
  {
    LIRKA_ASSERT(tokens > 2);
    ADD_FAILURE();
  }
  catch (const FailedAssertionException& exception)
  {
    EXPECT_EQ("Assertion failed: tokens > 2", exception.getMessage());
  }
  testing::internal::CaptureStderr();
  // Writes to the error stream and carries on instead of throwing, so the output has to be
  // captured around it.
  LIRKA_ASSERT_NON_CRITICAL(tokens > 2);
  const int line = __LINE__ - 1;
  EXPECT_EQ("Non-critical assertion failed: tokens > 2\n  in file " + std::string(__FILE__) + " on line "
              + std::to_string(line) + "\n",
            testing::internal::GetCapturedStderr());
}

TEST(Exceptions, composeTheirMessages)
{
  // An empty list leaves the heading without a line break after it.
  EXPECT_EQ("The following paths were searched:", PluginNotFoundException({}).getMessage());
  EXPECT_EQ("The following paths were searched:\n/a\n/b", PluginNotFoundException({"/a", "/b"}).getMessage());

  const int sizes[] = {2, 3, 4};
  // Extents of 1 do not count as dimensions: one row of five and one column of five both give
  // "dim: 1, size: 5x1". A single element has dimension 0, and an empty matrix is described in the
  // same way.
  const std::vector<std::pair<cv::Mat, std::string>> descriptions = {
    {cv::Mat(1, 1, CV_32F), "dim: 0, size: 1x1"},       {cv::Mat(1, 5, CV_32F), "dim: 1, size: 5x1"},
    {cv::Mat(5, 1, CV_32F), "dim: 1, size: 5x1"},       {cv::Mat(3, 4, CV_32F), "dim: 2, size: 3x4"},
    {cv::Mat(3, sizes, CV_32F), "dim: 3, size: 2x3x4"}, {cv::Mat(), "dim: 0, size: 1x1"},
  };
  for (const auto& [matrix, description] : descriptions)
    EXPECT_EQ("The sizes or types of the matrices mismatch.\nFirst matrix is:\n" + description + "Second matrix is:\n"
                + description,
              MatrixMismatchException(matrix, matrix).getMessage());
}
