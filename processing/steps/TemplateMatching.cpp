#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

#include <opencv2/imgproc.hpp>

namespace lirka::proc::steps
{
namespace
{
typecheck::Matrix greyImage() { return typecheck::floats().addAcceptedDimensionality(2); }
}

/// Tells for each place in an image how well a patch fits there.
class TemplateMatching : public MatrixFunction
{
public:
  TemplateMatching() : MatrixFunction({{"image", greyImage()}, {"patch", greyImage()}})
  {
    setResult(cv::Mat(10, 10, CV_32F, cv::Scalar(0)));
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Mat &image = inputs[0], &patch = inputs[1];
    if (patch.rows > image.rows || patch.cols > image.cols)
      return getLastResult();
    cv::Mat scores;
    cv::matchTemplate(image, patch, scores, cv::TM_CCORR_NORMED);
    return scores;
  }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<TemplateMatching>({"", "Image Processing", ":/steps/template_matching.svg",
                                    "Searches for matches between an image patch and an input image."});
}
}
