#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/matrixSnapshot.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Adds each element of one column to each of another and sums what exceeds 1, separately for each sum of the two
/// positions.
class DiagonalReadout : public MatrixFunction
{
public:
  DiagonalReadout() : MatrixFunction({{"input1", typecheck::floats()}, {"input2", typecheck::floats()}}, "result")
  {
    compareSizesOf({"input1", "input2"});
  }

private:
  /// A step that feeds itself doubles its output in each cycle, and would soon compute for hours.
  static void checkPairs(int size)
  {
    if (size > 0)
      aux::math::checkTotalSize({static_cast<unsigned int>(size), static_cast<unsigned int>(size)});
  }

  static void addAbove1(const float* values, float offset, int count, float* sums)
  {
    for (int i = 0; i < count; ++i)
      sums[i] += std::max(0.F, values[i] + offset - 1); // In this order, not-a-number counts as 0.
  }

  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Mat first = asColumn(inputs[0]), second = asColumn(inputs[1]);
    const int size = first.rows;
    if (size < 1 || second.rows != size) // They have more than two dimensions.
      return getLastResult();
    checkPairs(size);
    const cv::Mat values = first.col(0).clone(); // lies together
    cv::Mat result = cv::Mat::zeros(2 * size - 1, 1, CV_32F);
    for (int i = 0; i < size; ++i)
      addAbove1(values.ptr<float>(), second.at<float>(i, 0), size, result.ptr<float>(i));
    return result;
  }

  void inputConnectionChanged(const std::string& name) override
  {
    if (const aux::ConstMatDataPtr input = snapshotOf(getInput(name)); input && !input->isEmpty())
    {
      const int rows = asColumn(input->getData()).rows;
      checkPairs(rows);
      changeData([&] { resizeResult(2 * rows - 1); });
    }
    MatrixFunction::inputConnectionChanged(name);
  }

  /// Steps behind learn the size before both inputs fit.
  void resizeResult(int rows)
  {
    if (rows != getLastResult().rows)
      setResult(rows > 0 ? cv::Mat::zeros(rows, 1, CV_32F) : cv::Mat());
  }
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<DiagonalReadout>(
  {"lirka.processing.DiagonalReadout", "DFT", ":/steps/diagonal_readout.svg",
   "THIS STEP IS STILL IN EARLY DEVELOPMENT.\n"
   "For input vectors a_i and b_j, read-out the sum along the diagonals of the matrix A_ij and apply a function g() "
   "to every element: A_ij= g(a_i + b_j). Where g() transfer function. Currently this is the Semi-Linear Sigmoid "
   "with a bias of -1.\n"
   "TODO: generalize to 2nd and 3rd order tensors.\n"
   "TODO: make (the inner) transfer function selectable. Also no transfer function should be an option.\n"
   "TODO: make an icon.\n"});
}
}
