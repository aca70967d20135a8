/*
 * Counts the values of an image's first channel in equal bins between two limits. calculate()
 * first brings image and mask into forms that the library's counting function accepts, then keeps
 * the raw counts in a buffer and returns them divided by what getDivisor() chooses. The optional
 * mask leaves pixels out of the count.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/annotation/DiscreteMetric.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/OwnedData.h"
#include "processing/steps/MatrixFunction.h"

#include <opencv2/imgproc.hpp>

namespace lirka::proc::steps
{
namespace
{
typecheck::Matrix plane() { return typecheck::Matrix().addAcceptedDimensionalityRange(0, 2); }
}

/// Counts how often values occur in the first channel of an image, where a mask allows it.
class Histogram : public MatrixFunction
{
public:
  class Normalization : public aux::EnumType<Normalization>
  {
  public:
    static constexpr unsigned int NONE = 0;
    static constexpr unsigned int IMAGE_SIZE = 1;
    static constexpr unsigned int MAXIMUM = 2;

    static std::string prefix() { return "Histogram.Normalization."; }
    static void construct(aux::EnumBase& table)
    {
      table.def(aux::Enum(NONE, "None"));
      table.def(aux::Enum(IMAGE_SIZE, "ImageSize", "Image Size"));
      table.def(aux::Enum(MAXIMUM, "Maximum"));
    }
  };

  Histogram()
    : MatrixFunction({{"input", plane()}, {"mask", plane().addAcceptedNumberOfChannels(1), OPTIONAL}}, "histogram")
  {
    declareSizing({mBins});
    compareSizesOf({"input", "mask"});
    declareBuffer("raw histogram", mCounts);
    // Ten rows, like the default number of bins, so the output has its shape before the first
    // computation.
    setResult(cv::Mat(10, 1, CV_32F, cv::Scalar(0)));
    getOutputSlot("histogram")->getData()->setAnnotation(boost::make_shared<aux::annotation::DiscreteMetric>());
    triggerOnChangeOf({mBins, mLower, mUpper, mNormalization});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    // Comes before the counting, which allocates one element per bin, so that an excessive number
    // is caught first.
    aux::math::checkTotalSize({mBins->getValue()});
    cv::Mat image = inputs[0];
    // The conversion changes the type and therefore allocates new memory. The input, which the
    // local header shared until then, keeps its values.
    if (image.depth() != CV_8U && image.depth() != CV_16U && image.depth() != CV_32F) // The library counts no others.
      image.convertTo(image, CV_32F);
    const int bins = static_cast<int>(mBins->getValue()), channel = 0;
    // The upper limit itself is not counted: with the defaults, a value of 255 falls outside. Ten
    // bins from 0 to 255 are 25.5 wide, so 100 goes to bin 3.
    const float limits[] = {static_cast<float>(mLower->getValue()), static_cast<float>(mUpper->getValue())};
    const float* ranges[] = {limits};
    // The library needs a mask of bytes. The comparison turns other types into 255 where the mask
    // is not zero and 0 elsewhere.
    cv::Mat mask = inputs[1].empty() || inputs[1].type() == CV_8U ? inputs[1] : cv::Mat(inputs[1] != 0);
    if (!mask.empty() && mask.size() != image.size()) // A row may stand beside a column.
      mask = mask.t();
    cv::Mat counts;
    cv::calcHist(&image, 1, &channel, mask, counts, 1, &bins, ranges);
    // Kept before the division, which produces a matrix of its own, so the buffer holds plain
    // counts whatever the normalization.
    mCounts->setData(counts);
    return counts / getDivisor(image, counts);
  }

  double getDivisor(const cv::Mat& image, const cv::Mat& counts) const
  {
    // Counts all pixels, including those that the mask or the limits leave out, so the normalized
    // bins may add up to less than 1.
    if (mNormalization->getValue() == Normalization::IMAGE_SIZE)
      return static_cast<double>(image.total());
    // Scales the fullest bin to 1: counts of 2, 8 and 4 become 0.25, 1 and 0.5.
    const double most = mNormalization->getValue() == Normalization::MAXIMUM ? aux::math::max(counts) : 1;
    // If nothing was counted the maximum is 0, and dividing by 1 instead leaves the zeros as they
    // are.
    return most > 0 ? most : 1;
  }

  const aux::MatDataPtr mCounts = boost::make_shared<aux::MatData>(cv::Mat(10, 1, CV_8U, cv::Scalar(0)));
  const boost::intrusive_ptr<aux::UIntParameter> mBins = new aux::UIntParameter(this, "bins", 10, 1);
  const boost::intrusive_ptr<aux::DoubleParameter> mLower = new aux::DoubleParameter(this, "range lower", 0);
  const boost::intrusive_ptr<aux::DoubleParameter> mUpper = new aux::DoubleParameter(this, "range upper", 255);
  const boost::intrusive_ptr<aux::EnumParameter> mNormalization =
    new aux::EnumParameter(this, "normalization type", Normalization::typePtr(), Normalization::NONE);
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<Histogram>({"lirka.processing.steps.Histogram", "Image Processing", ":/steps/histogram.svg",
                             "Calculates the histogram of an image."});
}
}
