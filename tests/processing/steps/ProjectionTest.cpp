/*
 * Checks the projection step by comparing its output with that of a slow, obvious reference that
 * visits each input element for each output element. A table row describes one projection; the
 * same row configures the step and feeds the reference, so both work on equal inputs. The
 * remaining tests cover what a table cannot: states and annotations while something is missing or
 * wrong, limits on sizes, storing and loading, and editing while another thread announces changes.
 * Output is read through the tester, which stands between the tests and the step's parameters,
 * slots and triggers.
 */
#include "processing/steps/Projection.h"

#include "tests/LogRecorder.h"
#include "tests/processing/groups.h"

#include <thread>

using namespace lirka;
using proc::Triggerable;
using proc::steps::Projection;
using test::equalMatrices;
using test::StepTester;

namespace
{
// Negative, so it cannot be mistaken for the index of an output dimension.
constexpr int DROP = -1;

// One projection. An output of fewer than two dimensions is still written with two sizes, as
// cv::Mat holds it: {4, 1} is a vector and {1, 1} a single element. Input dimensions beyond the
// end of the targets count as dropped.
struct Row
{
  const char* what;
  std::vector<int> sizes;
  std::vector<int> targets; // by input dimension
  std::vector<int> outputSizes;
  const char* compression = "SUM";
};

/// Elements that are all different, some of them negative.
cv::Mat makeInput(const std::vector<int>& sizes, int type)
{
  // The cast comes before the subtraction because i is unsigned and 0 - 12 would wrap around. The
  // elements begin with -12, -5, 2, 9, 16, and then -8, since 35 % 31 is 4.
  cv::Mat matrix(sizes, type);
  for (size_t i = 0; i < matrix.total(); ++i)
    if (type == CV_32F)
      matrix.ptr<float>()[i] = static_cast<float>(i * 7 % 31) - 12;
    else
      matrix.ptr<double>()[i] = static_cast<double>(i * 7 % 31) - 12;
  return matrix;
}

// Turns a position in row-major order into one index per dimension, the last dimension running
// fastest. In a 3x4 matrix, position 7 gives 7 % 4 = 3 and then 7 / 4 = 1, hence {1, 3}.
std::vector<int> indexOf(size_t position, const cv::Mat& matrix)
{
  std::vector<int> index(matrix.dims);
  for (int i = matrix.dims; i-- > 0; position /= matrix.size[i])
    index[i] = static_cast<int>(position % matrix.size[i]);
  return index;
}

// Names other than the three compared here give the sum. The values must not be empty, as the
// extremes are dereferenced and the mean divides by their number.
double reduce(const std::vector<double>& values, const std::string& compression)
{
  const double sum = std::accumulate(values.begin(), values.end(), 0.0);
  return compression == "MAXIMUM"   ? *std::max_element(values.begin(), values.end())
         : compression == "MINIMUM" ? *std::min_element(values.begin(), values.end())
         : compression == "AVERAGE" ? sum / values.size()
                                    : sum;
}

/// Each output element is the reduction of all input elements whose kept dimensions have its indices.
cv::Mat projectPlainly(const cv::Mat& input, const Row& row)
{
  // The input is read as double whatever type the step gets, so callers must pass CV_64F.
  cv::Mat output(row.outputSizes, CV_64F);
  for (size_t i = 0; i < output.total(); ++i)
  {
    const std::vector<int> target = indexOf(i, output);
    std::vector<double> values;
    for (size_t j = 0; j < input.total(); ++j)
    {
      const std::vector<int> source = indexOf(j, input);
      bool isMeant = true;
      // Only mapped dimensions are compared. An output dimension that nothing is mapped onto
      // therefore does not restrict the sources, and the result repeats along it: with {5, 1} onto
      // {2, 5}, the elements (0, 3) and (1, 3) both become input element 3, which is 9.
      for (size_t dimension = 0; dimension < row.targets.size(); ++dimension)
        isMeant &= row.targets[dimension] == DROP || source[dimension] == target[row.targets[dimension]];
      if (isMeant)
        values.push_back(input.ptr<double>()[j]);
    }
    output.ptr<double>()[i] = reduce(values, row.compression);
  }
  return output;
}

void setUp(StepTester& tester, const Row& row, int type)
{
  const auto projection = tester.as<Projection>();
  // Derives the dimensionality from the padded sizes: {4, 1} gives 1, {1, 1} gives 0, and {2, 5,
  // 3} gives 3.
  projection->setOutputDimensionality(
    static_cast<unsigned int>(row.outputSizes[1] > 1 ? row.outputSizes.size() : row.outputSizes[0] > 1));
  const auto sizes = projection->getParameterAs<aux::UIntVectorParameter>("output dimension sizes");
  // The parameter has one entry per output dimension, so the padding of a vector or a single
  // element is not passed on. The sizes matter where no input dimension determines them, like the
  // 2 when a vector is copied along the rows of {2, 5}.
  for (unsigned int i = 0; i < sizes->size(); ++i)
    projection->setOutputDimensionSize(i, row.outputSizes[i]);
  tester.set("compression type", row.compression);
  tester.input("input", makeInput(row.sizes, type));
  const auto mapping = projection->getParameterAs<proc::ProjectionMappingParameter>("dimension mapping");
  for (unsigned int i = 0; i < row.targets.size(); ++i)
    if (row.targets[i] != DROP)
      mapping->changeMapping(i, row.targets[i]);
}

// In the first row, output element 0 reduces the input elements 0, 4 and 8, which are -12, 16 and
// 13, to 17.
const Row ROWS[] = {{"the sums of columns", {3, 4}, {DROP, 0}, {4, 1}},
                    {"the means of rows", {3, 4}, {0, DROP}, {3, 1}, "AVERAGE"},
                    {"a volume onto its middle dimension", {2, 3, 4}, {DROP, 0, DROP}, {3, 1}, "AVERAGE"},
                    {"a volume onto its last dimension", {2, 3, 4}, {DROP, DROP, 0}, {4, 1}, "MAXIMUM"},
                    {"a volume onto a plane", {2, 3, 4}, {0, DROP, 1}, {2, 4}},
                    {"a volume onto a transposed plane", {2, 3, 4}, {1, 0, DROP}, {3, 2}, "MINIMUM"},
                    {"the largest element", {2, 3, 4, 2}, {DROP, DROP, DROP, DROP}, {1, 1}, "MAXIMUM"},
                    {"the smallest element", {2, 3, 4}, {DROP, DROP, DROP}, {1, 1}, "MINIMUM"},
                    {"the mean", {3, 4}, {DROP, DROP}, {1, 1}, "AVERAGE"},
                    {"one element everywhere", {1, 1}, {}, {3, 4}},
                    {"a vector along the rows of a plane", {5, 1}, {1}, {2, 5}},
                    {"a vector into a volume", {5, 1}, {1}, {2, 5, 3}},
                    {"a plane into a volume", {3, 4}, {2, 0}, {4, 2, 3}},
                    {"a transposed plane", {3, 4}, {1, 0}, {4, 3}}};
}

TEST(Projection, projectsMatricesOfAllDimensionalities)
{
  for (const Row& row : ROWS)
    for (const int type : {CV_32F, CV_64F})
    {
      // A new step for each case keeps mappings and sizes of the former row out of this one.
      StepTester tester("lirka.processing.Projection");
      setUp(tester, row, type);
      cv::Mat expected;
      // The reference is computed in double and converted last, so that one reference serves both
      // types. The tolerance below leaves room for the step's rounding in float.
      projectPlainly(makeInput(row.sizes, CV_64F), row).convertTo(expected, type);
      EXPECT_TRUE(equalMatrices(expected, tester.output("output"), 1e-5)) << row.what;
      EXPECT_EQ(Triggerable::STATE_ACTIVE, tester->getState()) << row.what << ": " << tester->getStateAnnotation();
    }
}

TEST(Projection, copiesRowsLikeColumns)
{
  StepTester tester("lirka.processing.Projection");
  setUp(tester, {"", {5, 1}, {1}, {2, 5}}, CV_32F);
  const cv::Mat expected = tester.output("output");
  // The mapping still speaks of dimension 0, which now has size 1. The step has to take the 1x5
  // row for the vector that the 5x1 column was.
  tester.input("input", makeInput({1, 5}, CV_32F));
  EXPECT_TRUE(equalMatrices(expected, tester.output("output")));
}

TEST(Projection, waitsForAnInputAndAValidMapping)
{
  StepTester tester("lirka.processing.Projection");
  // Without an input, the output already has its default shape, one dimension of size 50, filled
  // with zeros.
  EXPECT_TRUE(equalMatrices(cv::Mat::zeros(50, 1, CV_32F), tester.output("output")));
  EXPECT_EQ("Cannot reconfigure without an input.", tester->getStateAnnotation());
  tester.input("input", cv::Mat::ones(10, 20, CV_32F));
  EXPECT_EQ(Triggerable::STATE_FAULT, tester->getState());
  // A reset clears the state, but not what is wrong. Whoever hears of it may look at the output.
  Triggerable::State heard = tester->getState();
  // The listener asks for the output from within the signal, so the step has to cope with being
  // called back while it announces its state.
  tester->connectToStateChanged([&] {
    tester.output("output");
    heard = tester->getState();
  });
  tester->callReset();
  tester.trigger();
  EXPECT_EQ(Triggerable::STATE_FAULT, heard);
  // While the mapping is missing, the output keeps its default size instead of following the 10x20
  // input.
  EXPECT_TRUE(equalMatrices(cv::Mat::zeros(50, 1, CV_32F), tester.output("output")));
  tester->getParameterAs<proc::ProjectionMappingParameter>("dimension mapping")->changeMapping(0, 0);
  // Mapping the rows is enough to recover. Each of the 10 elements is the sum of 20 ones.
  EXPECT_TRUE(equalMatrices(cv::Mat(10, 1, CV_32F, cv::Scalar(20)), tester.output("output")));
}

TEST(Projection, tellsWhatItCannotDo)
{
  StepTester tester("lirka.processing.Projection");
  tester.as<Projection>()->setOutputDimensionality(2);
  tester.input("input", makeInput({2, 3, 4}, CV_32F));
  const auto mapping = tester->getParameterAs<proc::ProjectionMappingParameter>("dimension mapping");
  mapping->changeMapping(0, 0);
  // Input dimensions 0 and 2 now both claim output dimension 0.
  mapping->changeMapping(2, 0);
  EXPECT_EQ("Cannot map the same dimension onto multiple dimensions.", tester->getStateAnnotation());
  // The table reduces an input of four dimensions to a single element, but with two output
  // dimensions such an input is refused by an exception rather than by a state.
  EXPECT_THROW(tester.input("input", makeInput({2, 3, 4, 2}, CV_32F)), aux::NotImplementedException);
}

TEST(Projection, followsInputsLongerThanItsParametersCanTell)
{
  StepTester tester("lirka.processing.Projection");
  tester.input("input", cv::Mat::ones(1500, 2, CV_32F));
  tester->getParameterAs<proc::ProjectionMappingParameter>("dimension mapping")->changeMapping(0, 0);
  EXPECT_TRUE(equalMatrices(cv::Mat(1500, 1, CV_32F, cv::Scalar(2)), tester.output("output")));
  const auto sizes = tester->getParameterAs<aux::UIntVectorParameter>("output dimension sizes");
  // The parameter stops at 1000 while the output has all 1500 rows, so the size shown must not be
  // used to allocate or check the output.
  EXPECT_EQ(std::vector<unsigned int>{1000}, sizes->getValue());
  // A size that follows from a mapped input dimension is not for users to edit.
  EXPECT_TRUE(sizes->isSingleValueConst(0));
}

TEST(Projection, refusesOutputsThatNoMemoryHolds)
{
  const LogRecorder log;
  StepTester tester("lirka.processing.Projection");
  tester.as<Projection>()->setOutputDimensionality(2);
  tester.input("input", cv::Mat::ones(480, 640, CV_32F));
  const auto mapping = tester->getParameterAs<proc::ProjectionMappingParameter>("dimension mapping");
  mapping->changeMapping(0, 0);
  mapping->changeMapping(1, 1);
  // That would be 480 * 640 * 50 * 50 = 768,000,000 floats, about 3 GB.
  tester.as<Projection>()->setOutputDimensionality(4); // with 50 copies along each of the others
  EXPECT_NE(std::string::npos, tester->getStateAnnotation().find("cannot handle inputs of this size"));
  // The refused change leaves an output of the former size in place.
  EXPECT_EQ(480u * 640, tester.output("output").total());
  tester.as<Projection>()->setOutputDimensionality(2);
  EXPECT_EQ(Triggerable::STATE_ACTIVE, tester->getState());
}

TEST(Projection, comesBackFromAFile)
{
  StepTester tester("lirka.processing.Projection");
  const Row row{"", {2, 3, 4}, {1, DROP, 0}, {4, 2}};
  setUp(tester, row, CV_32F);
  aux::ConfigurationNode stored;
  tester->writeConfiguration(stored);
  StepTester loaded("lirka.processing.Projection");
  // The configuration is read before there is an input, so the mapping has to survive without
  // knowing the input's dimensions.
  loaded->readConfiguration(stored);
  loaded.input("input", makeInput(row.sizes, CV_32F));
  EXPECT_TRUE(equalMatrices(tester.output("output"), loaded.output("output")));

  // This number fits a 32-bit unsigned int, so the conversion does not stop it; the parameter's
  // upper limit has to bring it down to 4.
  stored.put("output dimensionality", 4000000000);
  loaded->readConfiguration(stored);
  EXPECT_EQ(4u, loaded->getParameterAs<aux::UIntParameter>("output dimensionality")->getValue());
}

TEST(Projection, isEditedWhileItsInputChanges)
{
  const proc::GroupPtr group = test::createGroup();
  group->create("lirka.processing.sources.GaussInput", "source");
  group->create("lirka.processing.Projection", "projection");
  group->connectSlots("source.Gauss input", "projection.input");
  std::atomic<bool> stop{false};
  // Announces changes of the input without pause, so that the projection reacts to them on this
  // thread while the main thread changes its dimensionality. The source is captured by value and
  // stays alive as long as the thread's function.
  std::thread announcing([&, source = test::stepOf(group, "source")] {
    while (!stop)
      source->emitOutputPropertiesChangedSignal("Gauss input");
  });
  const proc::StepPtr projection = test::stepOf(group, "projection");
  const auto dimensionality = projection->getParameterAs<aux::UIntParameter>("output dimensionality");
  // Cycles through 0, 1 and 2 dimensions. The last i is 2999, and 2999 % 3 = 2 is the number of
  // sizes expected at the end.
  for (unsigned int i = 0; i < 3000; ++i)
    dimensionality->setValue(i % 3, true);
  // The flag must be set before joining, or the loop would not end.
  stop = true;
  announcing.join();
  EXPECT_EQ(2u, projection->getParameterAs<aux::UIntVectorParameter>("output dimension sizes")->size());
}
