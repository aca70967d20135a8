/*
 * Scales a matrix by the inverse of its norm. calculate() counts the flagged dimensions: if they
 * cover the whole matrix, cv::norm measures it at once, and if just one of three is flagged,
 * normalizeLines() scales each line along it by its own norm. Other choices throw. Both ways go
 * through inverseOf(), so they treat norms near zero alike.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// How a matrix is measured. The ids are the norms of cv::norm.
class NormalizationType : public aux::EnumType<NormalizationType>
{
public:
  // None is 0, which is no norm of OpenCV, so calculate() has to deal with it before it passes the
  // id to cv::norm.
  static constexpr unsigned int None = 0, InfinityNorm = cv::NORM_INF, L1Norm = cv::NORM_L1, L2Norm = cv::NORM_L2;

  static std::string prefix() { return "lirka::proc::steps::NormalizationType::"; }
  static void construct(aux::EnumBase& table)
  {
    table.def(aux::Enum(None, "None"));
    table.def(aux::Enum(InfinityNorm, "InfinityNorm", "Infinity Norm"));
    table.def(aux::Enum(L1Norm, "L1Norm", "L1 Norm"));
    table.def(aux::Enum(L2Norm, "L2Norm", "L2 Norm"));
  }
};

namespace
{
/// What cannot be scaled to 1 stays as it is.
double inverseOf(double norm) { return std::isnan(norm) || norm < std::numeric_limits<float>::min() ? 1 : 1 / norm; }

/// Of elements that lie some places apart.
double normOf(const double* elements, size_t count, size_t distance, unsigned int type)
{
  // The elements 3 and -4 give 4 for the infinity norm, 7 for L1 and 5 for L2, whose root is taken
  // only at the end.
  double norm = 0;
  for (size_t i = 0; i < count; ++i)
  {
    const double size = std::abs(elements[i * distance]);
    if (type == NormalizationType::InfinityNorm)
      norm = std::max(norm, size);
    else
      norm += type == NormalizationType::L1Norm ? size : size * size;
  }
  return type == NormalizationType::L2Norm ? std::sqrt(norm) : norm;
}

/// Gives every line along one dimension the norm 1.
cv::Mat normalizeLines(const cv::Mat& matrix, size_t dimension, unsigned int type)
{
  cv::Mat lines;
  // The converted copy is continuous, so the flat indices below reach every element, and the input
  // stays unchanged.
  matrix.convertTo(lines, CV_64F);
  const size_t length = lines.size[static_cast<int>(dimension)];
  // Neighbours on a line lie this many elements apart: in a 2x3x4 matrix 12, 4 or 1 for the
  // dimensions 0, 1 and 2.
  const size_t distance = lines.step1(static_cast<int>(dimension));
  // A block holds as many interleaved lines as the distance says. For dimension 1 of a 2x3x4
  // matrix, length 3 and distance 4 give blocks at 0 and 12, and the line that starts at 1 has the
  // elements 1, 5 and 9.
  for (size_t block = 0; block < lines.total(); block += length * distance)
    for (size_t start = block; start < block + distance; ++start)
    {
      double* const line = lines.ptr<double>() + start;
      // Computed before the loop changes the line. For 3 and 4 with L2 the factor is 0.2, and the
      // line becomes 0.6 and 0.8.
      const double factor = inverseOf(normOf(line, length, distance, type));
      for (size_t i = 0; i < length; ++i)
        line[i * distance] *= factor;
    }
  // Goes back to the type of the input, whereas normalizing the whole matrix yields floats.
  lines.convertTo(lines, matrix.type());
  return lines;
}
}

/// Scales a matrix, or each of its lines along one dimension, to the norm 1.
class Normalization : public MatrixFunction
{
public:
  Normalization() : MatrixFunction({{"input"}}, "normalized input")
  {
    copyAnnotations();
    triggerOnChangeOf({mType, mDimensions});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Mat& input = inputs[0];
    // normOf() and the strides treat each element as one number, which holds for a single channel
    // only.
    LIRKA_ASSERT(input.channels() == 1);
    const unsigned int type = mType->getValue();
    if (type == NormalizationType::None)
      return input.clone();
    const std::vector<bool>& flags = mDimensions->getValue();
    const size_t count = std::count(flags.begin(), flags.end(), true);
    // The flags may outnumber the dimensions, because adaptTo() leaves them alone for
    // dimensionality 0. Hence the comparison with >= instead of ==.
    if (count >= aux::math::getDimensionalityOf(input))
    {
      cv::Mat normalized;
      input.convertTo(normalized, CV_32F, inverseOf(cv::norm(input, static_cast<int>(type))));
      return normalized;
    }
    // Without any flag set this is just the number of flags; the test of count below rejects that
    // case.
    const size_t dimension = std::find(flags.begin(), flags.end(), true) - flags.begin();
    if (count != 1 || input.dims != 3 || dimension > 2)
      LIRKA_THROW(aux::NotImplementedException, "Sorry, the normalization as you have set it up is not implemented.");
    return normalizeLines(input, dimension, type);
  }

  void adaptTo(const cv::Mat& input) override
  {
    // A single number is normalized whatever the flags say, and often stands for a matrix that is still to come.
    if (const unsigned int dimensionality = aux::math::getDimensionalityOf(input);
        dimensionality >= 1 && dimensionality <= 3)
      resize(*mDimensions, dimensionality, true);
  }

  const boost::intrusive_ptr<aux::EnumParameter> mType =
    new aux::EnumParameter(this, "normalization type", NormalizationType::typePtr(), NormalizationType::L2Norm);
  const boost::intrusive_ptr<aux::VectorParameter<bool>> mDimensions =
    new aux::VectorParameter<bool>(this, "normalized dimensions", 0, true);
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<Normalization>({"lirka.processing.Normalization", "Algebra", ":/steps/normalization.svg",
                                 "Normalizes its input in the sense that it scales the input tensor by the inverse "
                                 "norm. The user supplies which norm to choose from: L1, L2, Infinity-Norm."});
}
}
