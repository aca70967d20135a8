// Steps that cut, pad, resize and flip matrices.
#include "auxiliaries/EnumParameter.h"
#include "tests/LogRecorder.h"
#include "tests/processing/StepRow.h"

#include <opencv2/imgproc.hpp>

using namespace lirka;
using namespace lirka::test;

namespace
{
/// A block of a three-dimensional matrix that starts at an index.
cv::Mat block(const cv::Mat& matrix, const std::vector<int>& start, const std::vector<int>& sizes)
{
  // A range excludes its second number, so start 1 with size 2 covers the indices 1 and 2.
  std::vector<cv::Range> ranges;
  for (size_t i = 0; i < sizes.size(); ++i)
    ranges.emplace_back(start[i], start[i] + sizes[i]);
  // The selected block shares its memory with the matrix; the clone stands on its own.
  return matrix(ranges).clone();
}
}

// Upper bounds are exclusive: 1 to 4 keeps the rows 1, 2 and 3, and 2 to 6 keeps four columns,
// which gives the rectangle at x 2 and y 1. A column uses the first of the two ranges alone.
// Around the centre, 0 to 9 is longer than the dimensions of 3 and 4 entries and keeps them whole.
TEST(MatrixSlice, cutsABlockOutOfMatricesOfAnyKind)
{
  const cv::Mat image = numbered({5, 7}, CV_8U), tensor = numbered({2, 3, 4});
  cv::Mat colors;
  cv::merge(std::vector<cv::Mat>{image, image, image}, colors);
  const char* settings = R"({ "range lower": [1, 2], "range upper": [4, 6] })";
  expectRows("lirka.processing.MatrixSlice",
             {{"a matrix", settings, {numbered({5, 7})}, numbered({5, 7})(cv::Rect(2, 1, 4, 3)).clone()},
              {"colours", settings, {colors}, colors(cv::Rect(2, 1, 4, 3)).clone()},
              {"a column", settings, {numbered({10, 1})}, column({1, 2, 3})},
              {"three dimensions",
               R"({ "range lower": [1, 0, 1], "range upper": [2, 2, 3] })",
               {tensor},
               block(tensor, {1, 0, 1}, {1, 2, 2})},
              {"the middle of one index",
               R"({ "anchor type": "Center", "range lower": [0, 0, 0], "range upper": [1, 9, 9] })",
               {numbered({1, 3, 4})},
               numbered({1, 3, 4})}});
}

TEST(MatrixSlice, makesARangeOfWhateverBoundsUsersEnter)
{
  struct Bounds
  {
    const char *anchor, *lower, *upper;
    // Both are indices that the slice still contains, unlike the upper bound in the settings.
    int first, last;
  };
  // Bounds in the wrong order are exchanged, so 4 and 1 keep 1 to 3. Equal bounds keep one entry,
  // and what lies past the end moves to the last index, 9. The bound 4294967295 is 2^32 - 1, which
  // would turn into -1 in a signed 32 bit integer. The centred rows fit a start of (10 - upper) /
  // 2 + lower: 0 and 3 start at 3, 1 and 4 at 3 + 1 = 4, and 0 and 20 at -5, which is cut to 0.
  for (const auto& [anchor, lower, upper, first, last] : std::vector<Bounds>{{"Absolute", "4", "1", 1, 3},
                                                                             {"Absolute", "3", "3", 3, 3},
                                                                             {"Absolute", "10", "10", 9, 9},
                                                                             {"Absolute", "8", "100", 8, 9},
                                                                             {"Absolute", "50", "100", 9, 9},
                                                                             {"Absolute", "5", "4294967295", 5, 9},
                                                                             {"Center", "0", "4", 3, 6},
                                                                             {"Center", "1", "4", 4, 6},
                                                                             {"Center", "0", "3", 3, 5},
                                                                             {"Center", "0", "0", 5, 5},
                                                                             {"Center", "0", "20", 0, 9}})
  {
    // The bounds go in without quotes, as JSON numbers. The string has to outlive the call below,
    // which gets pointers into it.
    const std::string settings = std::string(R"({ "anchor type": ")") + anchor + R"(", "range lower": [)" + lower
                                 + R"(], "range upper": [)" + upper + "] }";
    expectRows(
      "lirka.processing.MatrixSlice",
      {{settings.c_str(), settings.c_str(), {numbered({1, 10})}, numbered({1, 10}).colRange(first, last + 1)}});
  }
}

// The matrix of two dimensions has no use for the third range, 2 to 4. If the step dropped or
// shortened that range meanwhile, the second slice of the tensor would differ from the first.
TEST(MatrixSlice, keepsTheRangesOfADimensionThatIsAwayForAWhile)
{
  StepTester step("lirka.processing.MatrixSlice");
  step->readConfiguration(parse(R"({ "range lower": [0, 1, 2], "range upper": [2, 3, 4] })"));
  step.input("matrix", numbered({2, 3, 4}));
  const cv::Mat slice = step.output("slice");
  EXPECT_TRUE(equalMatrices(block(numbered({2, 3, 4}), {0, 1, 2}, {2, 2, 2}), slice));
  step.input("matrix", numbered({3, 4})).input("matrix", numbered({2, 3, 4}));
  EXPECT_TRUE(equalMatrices(slice, step.output("slice")));
}

TEST(MatrixPadding, continuesAMatrixBeyondItsBorders)
{
  // The frame has 3 + 2 * 1 rows and 4 + 2 * 2 columns. The size 6 by 7 leaves three rows and
  // three columns to fill: one goes before the matrix and two go behind it.
  cv::Mat framed(5, 8, CV_32F, cv::Scalar(0)), centered(6, 7, CV_32F, cv::Scalar(0)), rows(5, 5, CV_32F, cv::Scalar(0));
  numbered({3, 4}).copyTo(framed(cv::Rect(2, 1, 4, 3)));
  numbered({3, 4}).copyTo(centered(cv::Rect(1, 1, 4, 3)));
  // A single border size belongs to the first dimension, even for a row: there are 1 + 2 * 2 = 5
  // rows, while the five columns stay.
  numbered({1, 5}).copyTo(rows.row(2));
  // Reflect repeats the border entry itself, so 1, 2, 3 is preceded by 2, 1. A target size below
  // that of the input changes nothing. The last input is a view into a longer column. OpenCV can
  // look beyond such a view when it makes borders, which would give 2, 3, 4, 5 instead of 3, 3, 4,
  // 4.
  expectRows(
    "lirka.processing.MatrixPadding",
    {{"cyclic",
      R"({ "border size": [2], "border type": "Cyclic" })",
      {column({1, 2, 3})},
      column({2, 3, 1, 2, 3, 1, 2})},
     {"copies", R"({ "border size": [1], "border type": "Replicate" })", {column({1, 2, 3})}, column({1, 1, 2, 3, 3})},
     {"mirrored",
      R"({ "border size": [2], "border type": "Reflect" })",
      {column({1, 2, 3})},
      column({2, 1, 1, 2, 3, 3, 2})},
     {"none", "{}", {numbered({3, 4})}, numbered({3, 4})},
     {"zeros", R"({ "border size": [1, 2] })", {numbered({3, 4})}, framed},
     {"a row, which has one entry", R"({ "border size": [2] })", {numbered({1, 5})}, rows},
     {"to a size", R"({ "padding mode": "PadToSize", "border size": [6, 7] })", {numbered({3, 4})}, centered},
     {"to a smaller size",
      R"({ "padding mode": "PadToSize", "border size": [2, 2] })",
      {numbered({3, 4})},
      numbered({3, 4})},
     {"a part of a larger matrix",
      R"({ "border size": [1], "border type": "Replicate" })",
      {numbered({9, 1}).rowRange(3, 5)},
      column({3, 3, 4, 4})}});
}

// PadToSize does not last with three dimensions: once the tensor is connected, the mode reads
// PadByBorder. The three ones then count as borders, and 2 by 3 by 4 grows to 4 by 5 by 6.
TEST(MatrixPadding, padsThreeDimensions)
{
  const LogRecorder log;
  const cv::Mat input = numbered({2, 3, 4});
  StepTester step("lirka.processing.MatrixPadding");
  step->readConfiguration(parse(R"({ "padding mode": "PadToSize", "border size": [1, 1, 1] })"));
  step.input("input", input);
  EXPECT_EQ("PadByBorder", step->getParameterAs<aux::EnumParameter>("padding mode")->getValue().name());
  cv::Mat padded = step.output("padded");
  EXPECT_TRUE(equalMatrices(input, block(padded, {1, 1, 1}, {2, 3, 4})));
  // The input adds up to 276, and an equal sum afterwards shows that the border contributes
  // nothing.
  EXPECT_EQ(cv::sum(input.reshape(1, 1)), cv::sum(padded.reshape(1, 1)));

  // Reflect is refused for three dimensions. The next border type has to bring the step out of the
  // fault again.
  step.set("border type", "Reflect");
  EXPECT_EQ(step->getState(), proc::Triggerable::STATE_FAULT);
  step.set("border type", "Replicate");
  padded = step.output("padded");
  EXPECT_TRUE(equalMatrices(block(padded, {1, 0, 0}, {1, 5, 6}), block(padded, {0, 0, 0}, {1, 5, 6})));
  EXPECT_EQ(0, padded.at<float>(0, 0, 0));
  // The corner takes the nearest input entry, at 1, 2, 3, whose value is 1 * 12 + 2 * 4 + 3 = 23.
  EXPECT_EQ(23, padded.at<float>(3, 4, 5));
}

TEST(Resize, resamplesToTheSizeOfEachDimension)
{
  const cv::Mat image = numbered({10, 20}, CV_8U);
  cv::Mat smaller, longer;
  // cv::Size takes the width first, while the setting lists the rows first.
  cv::resize(image, smaller, cv::Size(8, 5), 0, 0, cv::INTER_AREA);
  cv::resize(numbered({10, 1}), longer, cv::Size(1, 20));
  cv::Mat tensor = numbered({4, 3, 2}), stretched(std::vector<int>{8, 3, 2}, CV_32F);
  const std::vector<float> positions{0, 0.5, 1, 1.5, 2, 2.5, 3, 3}; // Beyond the last index there is nothing to mix.
  // One step along the first index is worth 3 * 2 = 6. For i = 9 the position is 0.5 and the value
  // 0.5 * 6 + 3 = 6, halfway between the entries 3 and 9.
  for (int i = 0; i < 48; ++i)
    stretched.ptr<float>()[i] = positions[i / 6] * 6 + static_cast<float>(i % 6);
  const cv::Mat line = numbered({4, 3, 8})(std::vector<cv::Range>{{0, 1}, {0, 1}, {0, 3}});
  // Where a row ends in a number, that is its tolerance. Halving ten whole numbers mixes 2i with
  // 2i + 1, so the result may be up to 1 away from 2i. The line holds 0, 1 and 2, and its last
  // sample may stay at 2 where 2.5 is expected. Going from eight planes to four picks every second
  // one, which restores the tensor.
  expectRows(
    "lirka.processing.Resize",
    {{"an image", R"({ "output size": [5, 8], "interpolation": "AREA" })", {image}, smaller},
     {"a row", R"({ "output size": [20] })", {numbered({1, 10})}, longer},
     {"whole numbers", R"({ "output size": [5] })", {numbered({10, 1}, CV_32S)}, numbered({5, 1}, CV_32S) * 2, 1},
     {"a column", R"({ "output size": [20] })", {numbered({10, 1})}, longer},
     {"more of a tensor", R"({ "output size": [8, 3, 2] })", {tensor}, stretched},
     {"less of a tensor", R"({ "output size": [4, 3, 2] })", {stretched}, tensor},
     {"more of a line in a tensor", R"({ "output size": [1, 1, 6] })", {line}, numbered({1, 1, 6}) / 2, 0.5}});
}

TEST(Resize, mixesTheNeighboursInAllDimensions)
{
  cv::Mat corners(std::vector<int>{2, 2, 2}, CV_32F, cv::Scalar(0));
  corners.at<float>(1, 1, 1) = 8;
  StepTester step("lirka.processing.Resize");
  step->readConfiguration(parse(R"({ "output size": [4, 4, 4] })"));
  step.input("input", corners);
  // The sample lies at 0.5 in each dimension, so the corner counts with 0.5 * 0.5 * 0.5 and gives
  // 8 / 8 = 1.
  EXPECT_EQ(1, step.output("output").at<float>(1, 1, 1));
  // Here only the first dimension lies between two entries, which leaves 8 * 0.5 = 4.
  EXPECT_EQ(4, step.output("output").at<float>(1, 2, 2));
}

// A size of 0 is raised to 1, so the tensor keeps its shape and its values.
TEST(Resize, forcesSizesFromFilesIntoTheirLimits)
{
  expectRows(
    "lirka.processing.Resize",
    {{"nothing along one dimension", R"({ "output size": [4, 0, 2] })", {numbered({4, 1, 2})}, numbered({4, 1, 2})}});
}

TEST(Resize, tellsWhatItCannotDoWithThreeDimensions)
{
  const LogRecorder log;
  StepTester step("lirka.processing.Resize");
  step.set("interpolation", "CUBIC").input("input", numbered({2, 3, 4}));
  // Comparing the whole list also rules out a second warning.
  EXPECT_EQ(
    std::vector<std::string>{"Unimplemented interpolation type selected for step \"step\". Defaulting to linear "
                             "interpolation."},
    log.warnings());
  // The input runs from 0 to 23, so a tolerance of 24 accepts any mixture of it. What counts here
  // is the default size of 50 by 50 by 1.
  EXPECT_TRUE(equalMatrices(cv::Mat(std::vector<int>{50, 50, 1}, CV_32F, cv::Scalar(0)), step.output("output"), 24));
  step.input("input", numbered({2, 3, 4}, CV_8U)).trigger();
  // The failed assertion of the computation has to reach the user as the annotation of the state.
  EXPECT_NE(std::string::npos, step->getStateAnnotation().find("Assertion failed: source.type() == CV_32F"));
}

TEST(Flip, reversesTheChosenDimensions)
{
  cv::Mat turned;
  cv::flip(numbered({2, 3}), turned, -1);
  // Reversing a dimension with a single index changes nothing.
  const cv::Mat flat = numbered({1, 2, 2});
  expectRows("lirka.processing.Flip",
             {{"a row", "{}", {row({1, 2, 3})}, row({3, 2, 1})},
              {"a column", "{}", {column({1, 2, 3})}, column({3, 2, 1})},
              {"a matrix", "{}", {numbered({2, 3})}, turned},
              {"nothing", R"({ "flipped dimensions": ["false", "false"] })", {numbered({2, 3})}, numbered({2, 3})},
              {"the only index", R"({ "flipped dimensions": ["true", "false", "false"] })", {flat}, flat}});
}

TEST(Flip, readsTheFlagsOfOlderFiles)
{
  const LogRecorder log;
  cv::Mat flipped;
  // The code 0 reverses the order of the rows, which is the first dimension. A file that only
  // switches off the second flag therefore still flips the first.
  cv::flip(numbered({2, 3}), flipped, 0);
  expectRows("lirka.processing.Flip",
             {{"the second", R"({ "flip second dimension": "false" })", {numbered({2, 3})}, flipped},
              {"both",
               R"({ "flip first dimension": "true", "flip second dimension": "false", "flipped dimensions": "" })",
               {numbered({2, 3})},
               flipped}});
  EXPECT_EQ("Reading legacy parameter (\"flip second dimension\") for flip step.", log.warnings().front());
}
