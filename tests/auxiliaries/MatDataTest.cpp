#include "auxiliaries/MatData.h"

#include "auxiliaries/SerializationFormat.h"

#include <gtest/gtest.h>

using namespace lirka::aux;

TEST(MatData, writesTextColumnByColumnAndReadsItBack)
{
  const MatData written(cv::Mat_<float>({2, 3}, {1, 2, 3, 4, 5, 6.5}));
  std::stringstream stream;
  written.serialize(stream, SerializationFormat::CSV);
  EXPECT_EQ("Mat,CV_32F,2,3\n1,4,2,5,3,6.5", stream.str());

  MatData read;
  read.deserialize(stream, SerializationFormat::CSV);
  EXPECT_EQ(0, cv::norm(written.getData(), read.getData(), cv::NORM_INF));
}
