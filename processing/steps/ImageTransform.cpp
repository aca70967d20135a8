/*
 * Warps an image by one affine matrix that is built anew from the parameters in each calculation.
 * calculate() hands the image to transform() by way of calculateWithCommonTypes(), and transform()
 * joins rotation, scale and translation and lets the matrix library resample. The function for
 * users that resets the step only sets parameters.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/convolution/BorderType.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

#include <limits>
#include <opencv2/imgproc.hpp>

namespace lirka::proc::steps
{
using aux::conv::BorderType;

/// Turns an image around its centre, scales it and moves it.
class ImageTransform : public MatrixFunction
{
public:
  /// The ids are those of the matrix library.
  class InterpolationType : public aux::EnumType<InterpolationType>
  {
  public:
    static std::string prefix() { return ""; }
    static void construct(aux::EnumBase& table)
    {
      table.def(aux::Enum(cv::INTER_LINEAR, "LINEAR", "Linear"));
      table.def(aux::Enum(cv::INTER_NEAREST, "NEAREST", "Nearest"));
      table.def(aux::Enum(cv::INTER_AREA, "AREA", "Area"));
      table.def(aux::Enum(cv::INTER_CUBIC, "CUBIC", "Cubic"));
      table.def(aux::Enum(cv::INTER_LANCZOS4, "LANCZOS4", "Lanczos 4 (8 x 8)"));
    }
  };

  ImageTransform()
    : MatrixFunction({{"image", typecheck::Matrix().addAcceptedDimensionalityRange(0, 2)}}, "transformed image")
  {
    // transform() reads the elements 0 and 1 by at(), which throws if the vector is shorter.
    onChangeOf({mTranslation},
               [this] { mTranslation->resizeWithDefault(2); }); // Files may hold another number of them.
    triggerOnChangeOf({mTranslation, mRotation, mScale, mBorderType, mInterpolation});
    // Each parameter that changes lets the step compute, which locks its data.
    registerFunction(
      "reset to identity transformation", [this] { resetTransformation(); }, false);
  }

private:
  // Rotation 0, no translation and scale 1 make the matrix rows (1, 0, 0) and (0, 1, 0), which
  // leave each pixel in its place.
  void resetTransformation()
  {
    mRotation->setValue(0, true);
    mTranslation->setValue(std::vector<int>{0, 0}, true);
    mScale->setValue(1, true);
  }

  cv::Mat calculate(const Matrices& inputs) override
  {
    return calculateWithCommonTypes(inputs[0], [this](const cv::Mat& image) { return transform(image); });
  }

  cv::Mat transform(const cv::Mat& image) const
  {
    // In x, y order, so columns come first: an image of 50 rows and 100 columns turns around (50,
    // 25). Positive angles turn it counterclockwise.
    const cv::Point2f center(image.cols * 0.5f, image.rows * 0.5f);
    cv::Mat_<double> transformation = cv::getRotationMatrix2D(center, mRotation->getValue(), mScale->getValue());
    // Added to the finished matrix, so the translation is in pixels of the output and is neither
    // turned nor scaled. With scale 2 and translation (5, 0), a point 10 to the right of the
    // centre lands 25 to the right of it.
    transformation(0, 2) += mTranslation->getValue().at(0);
    transformation(1, 2) += mTranslation->getValue().at(1);
    cv::Mat transformed;
    // The output keeps the size of the input, so what is moved beyond the edge is cut off. The
    // interpolation ids are passed on as they are, while border types need a conversion.
    cv::warpAffine(image, transformed, transformation, image.size(), mInterpolation->getValue(),
                   BorderType::toCvConstant(mBorderType->getValue()));
    return transformed;
  }

  const boost::intrusive_ptr<aux::NumericVectorParameter<int>> mTranslation =
    new aux::NumericVectorParameter<int>(this, "translation", 2, 0);
  const boost::intrusive_ptr<aux::DoubleParameter> mRotation =
    new aux::DoubleParameter(this, "rotation (degrees)", 0, -180, 180);
  // The lower limit is the smallest normal positive double. It excludes 0, for which the matrix
  // would have no inverse to find the source pixels with.
  const boost::intrusive_ptr<aux::DoubleParameter> mScale =
    new aux::DoubleParameter(this, "scaling factor", 1, std::numeric_limits<double>::min());
  const boost::intrusive_ptr<aux::EnumParameter> mBorderType =
    new aux::EnumParameter(this, "border type", BorderType::typePtr(), BorderType::Zero);
  const boost::intrusive_ptr<aux::EnumParameter> mInterpolation =
    new aux::EnumParameter(this, "interpolation type", InterpolationType::typePtr(), cv::INTER_LINEAR);
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<ImageTransform>({"lirka.processing.steps.ImageTransform", "Image Processing",
                                  ":/steps/image_transform.svg", "Scale, rotate and translate an image matrix."});
}
}
