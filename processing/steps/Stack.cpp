#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/GatheringStep.h"
#include "processing/typecheck/typecheck.h"

#include <opencv2/core.hpp>

namespace lirka::proc::steps
{
/// Puts planes on each other, as the layers of a matrix of three dimensions. A layer without an input stays as it is.
class Stack : public GatheringStep
{
public:
  Stack()
    : GatheringStep("dimensionality", "", typecheck::floats().addAcceptedDimensionality(2).acceptsEmptyMatrix(true))
  {}

private:
  void compute(const Arguments&) override
  {
    const std::vector<aux::ConstMatDataPtr> inputs = getMatrices();
    const auto first = std::find_if(inputs.begin(), inputs.end(), [](const auto& input) { return input != nullptr; });
    reshape(first == inputs.end() ? mSize : sizeOf((*first)->getData()), static_cast<int>(inputs.size()));
    if (first != inputs.end() && !mSize.empty())
      fill(inputs);
  }

  /// The library gives a volume that was emptied negative sizes.
  static cv::Size sizeOf(const cv::Mat& plane) { return plane.empty() ? cv::Size() : plane.size(); }

  void fill(const std::vector<aux::ConstMatDataPtr>& inputs)
  {
    std::vector<cv::Mat> planes;
    std::vector<int> layers; // for each plane its index and that of its layer
    for (int i = 0; i < static_cast<int>(inputs.size()); ++i)
      if (inputs[i])
      {
        layers.insert(layers.end(), {static_cast<int>(planes.size()), i});
        planes.push_back(inputs[i]->getData());
      }
    // The channels of a plane lie in memory as the layers of a volume do.
    cv::Mat stack(mSize, CV_32FC(static_cast<int>(inputs.size())), writable(*mStack).data);
    if (planes.size() == inputs.size())
      cv::merge(planes, stack); // is faster
    else
      cv::mixChannels(planes.data(), planes.size(), &stack, 1, layers.data(), planes.size());
  }

  void reshape(const cv::Size& size, int count)
  {
    if (size == mSize && mStack->getData().size[2] == count)
      return;
    mSize = size;
    mStack->setData(cv::Mat({size.height, size.width, count}, CV_32F, cv::Scalar(0)));
  }

  const aux::MatDataPtr mStack = declareMatrixOutput("stack", cv::Mat({1, 1, 1}, CV_32F, cv::Scalar(0)));
  cv::Size mSize; // of the inputs
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Stack>(
  {"lirka.processing.steps.Stack", "Arrays", ":/steps/stack.svg",
   "Stacks an arbitrary set of matrices (tensors of second order). All matrices must have the same size."});
}
}
