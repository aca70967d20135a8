/*
 * Checks the conversion between OpenCV matrix types and their textual names in both directions.
 * Types without a name of their own take the form "Unknown type: " plus the number, so they too
 * can be read back, while other texts raise UnknownTypeException.
 */
#include "auxiliaries/math/matrixTypes.h"

#include "auxiliaries/Exceptions.h"

#include <gtest/gtest.h>
#include <opencv2/core.hpp>

using namespace lirka::aux;

TEST(matrixTypes, readsBackWhatItWrites)
{
  for (int type = 0; type <= CV_MAT_TYPE_MASK; ++type)
    EXPECT_EQ(type, math::matrixTypeFromString(math::matrixTypeToString(cv::Mat(1, 1, type))));
}

TEST(matrixTypes, knowsTheNamesOfStoredFiles)
{
  EXPECT_EQ("CV_8UC3", math::matrixTypeToString(cv::Mat(1, 1, CV_8UC3)));
  EXPECT_EQ("CV_32F", math::matrixTypeToString(cv::Mat(1, 1, CV_32F)));
  // The number is the raw type code: depth 5 for CV_32F plus (2 - 1) << 3 for two channels gives
  // 13.
  EXPECT_EQ("Unknown type: 13", math::matrixTypeToString(cv::Mat(1, 1, CV_32FC2)));
  EXPECT_EQ(CV_8U, math::matrixTypeFromString("CV_8UC1"));
  EXPECT_EQ(CV_16SC4, math::matrixTypeFromString("CV_16SC4"));
}

TEST(matrixTypes, refusesOtherTexts)
{
  for (const char* name : {"", "cv_8u", "CV_32FC1", "Unknown type: ", "Unknown type: x", "Unknown type: 4096"})
    EXPECT_THROW(math::matrixTypeFromString(name), UnknownTypeException) << name;
}
