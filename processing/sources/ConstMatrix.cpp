/*
 * Puts out a plane that holds one constant, in all entries or on the diagonal only. A change of
 * the sizes or of the value triggers the shared template, which makes a new matrix of zeros, lets
 * its fill function write the value and hands the result to the output. Another pattern takes a
 * fill function, a derived class and a declaration.
 */
#include "auxiliaries/MatData.h"
#include "auxiliaries/VectorParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Step.h"
#include "processing/matrices.h"

#include <opencv2/core.hpp>

namespace lirka::proc::sources
{
/// A plane of zeros into which the given function writes one value.
template<void (*fill)(cv::Mat&, double)> class PlaneOfValue : public Step
{
public:
  PlaneOfValue()
  {
    triggerOnChangeOf({mSizes, mValue});
    recompute();
  }

private:
  void compute(const Arguments&) override
  {
    const std::vector<unsigned int>& sizes = mSizes->getValue();
    cv::Mat matrix = zerosOfShape(std::min<size_t>(sizes.size(), 2), sizes); // a column where files hold a single size
    fill(matrix, mValue->getValue());
    mOutput->setData(matrix);
  }

  const aux::MatDataPtr mOutput = declareMatrixOutput("matrix");
  const boost::intrusive_ptr<aux::UIntVectorParameter> mSizes =
    new aux::UIntVectorParameter(this, "sizes", 2, 50, 1, 1000);
  const boost::intrusive_ptr<aux::DoubleParameter> mValue = new aux::DoubleParameter(this, "value", 1);
};

namespace
{
void fillAll(cv::Mat& matrix, double value)
{
  // Writes total() floats in one run, so the matrix must be CV_32F and have no gaps between its
  // rows.
  std::fill_n(matrix.ptr<float>(), matrix.total(), static_cast<float>(value)); // much faster than setTo()
}
// Entries off the diagonal become zero: a value of 5 in 2 rows and 3 columns gives 5 0 0 and 0 5
// 0.
void fillDiagonal(cv::Mat& matrix, double value) { cv::setIdentity(matrix, value); }
}

// Classes of their own, since the editor shows their names.
class ConstMatrix : public PlaneOfValue<fillAll>
{};
class ConstDiagonalMatrix : public PlaneOfValue<fillDiagonal>
{};

namespace
{
// The second class is declared only if the first declaration returned true.
[[maybe_unused]] const bool declared =
  declareElement<ConstMatrix>({"lirka.processing.sources.ConstMatrix",
                               "Sources",
                               ":/steps/const_matrix.svg",
                               "Create a matrix with one common constant value  of your specification for all entries.",
                               {"lirka.processing.source.ConstMatrix"}})
  && declareElement<ConstDiagonalMatrix>(
    {"lirka.processing.sources.ConstDiagonalMatrix",
     "Sources",
     ":/steps/diagonal_matrix.svg",
     "Create a diagonal matrix with the specified constant value on the diagonal. If the matrix is not square, it will "
     "be padded appropirately with zeros.",
     {"lirka.processing.source.ConstDiagonalMatrix"}});
}
}
