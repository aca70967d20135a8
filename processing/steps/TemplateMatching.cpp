/*
 * Slides the patch over the image and outputs a normalized correlation score for each placement. A
 * patch that is larger than the image gets a warning from the check on the patch input, and
 * calculate() then returns the last result instead of matching. That check depends on both inputs,
 * so a change of the image has to repeat it for the patch.
 */
#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrixSnapshot.h"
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
    // The check belongs to the patch but reads the image slot, which it holds weakly so as not to
    // keep it alive. With no image or an empty one there is nothing to compare, and the patch
    // counts as valid.
    getInputSlot("patch")->addCheck(
      [image = DataSlotWeakPtr(getFirstInput())](const auto&, const auto& patch, auto& info) {
        const ConstDataSlotPtr slot = image.lock();
        const aux::ConstMatDataPtr searched = slot ? snapshotOf(slot->getData()) : nullptr;
        if (!searched || searched->isEmpty() || fits(snapshotOf(patch)->getData(), searched->getData()))
          return DataSlot::VALIDITY_VALID;
        info = "The patch is larger than the image. The output keeps what it has shown before.";
        return DataSlot::VALIDITY_WARNING;
      });
  }

private:
  static bool fits(const cv::Mat& patch, const cv::Mat& image)
  {
    return patch.rows <= image.rows && patch.cols <= image.cols;
  }

  void inputConnectionChanged(const std::string& name) override
  {
    if (name == "image")
      redetermineInputValidity("patch");
    MatrixFunction::inputConnectionChanged(name);
  }

  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Mat &image = inputs[0], &patch = inputs[1];
    if (!fits(patch, image))
      return getLastResult();
    cv::Mat scores;
    // Scores exist only where the patch lies wholly inside: an image of 40 rows and 50 columns
    // with a 10 by 10 patch gives 31 rows and 41 columns.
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
