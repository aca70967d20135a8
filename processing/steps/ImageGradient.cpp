/*
 * Derives two images from a grey one: the angle of the steepest rise in brightness as the main
 * output, and the strength of that rise as a second one. calculate() first fills two buffers with
 * the horizontal and vertical slopes, since both results are made from them.
 */
#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

#include <opencv2/imgproc.hpp>

namespace lirka::proc::steps
{
/// Shows in which direction a grey image becomes brighter at each pixel, in radians, and how much.
class ImageGradient : public MatrixFunction
{
public:
  ImageGradient()
    : MatrixFunction({{"image", typecheck::Matrix().addAcceptedDimensionality(2).addAcceptedType(CV_8U)}},
                     "orientations")
  {
    declareBuffer("gradient x", mHorizontal);
    declareBuffer("gradient y", mVertical);
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    cv::Mat &horizontal = writable(*mHorizontal), &vertical = writable(*mVertical), orientations;
    // Floats keep negative slopes, which bytes would cut to 0. Nothing is normalised: a ramp that
    // rises by 1 per column gives 8. The isolated border keeps the filter from reading beyond a
    // matrix that is part of a larger one.
    cv::Sobel(inputs[0], horizontal, CV_32F, 1, 0, 3, 1, 0, cv::BORDER_DEFAULT | cv::BORDER_ISOLATED);
    cv::Sobel(inputs[0], vertical, CV_32F, 0, 1, 3, 1, 0, cv::BORDER_DEFAULT | cv::BORDER_ISOLATED);
    cv::magnitude(horizontal, vertical, writable(*mMagnitudes));
    // Rows count downwards, so brightness that rises towards the bottom gives pi / 2.
    cv::phase(horizontal, vertical, orientations);
    return orientations;
  }

  const aux::MatDataPtr mHorizontal = boost::make_shared<aux::MatData>();
  const aux::MatDataPtr mVertical = boost::make_shared<aux::MatData>();
  const aux::MatDataPtr mMagnitudes = declareMatrixOutput("magnitudes");
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<ImageGradient>(
  {"", "Image Processing", ":/steps/image_gradient.svg", "Calculates gradient of an image via a Sobel filter."});
}
}
