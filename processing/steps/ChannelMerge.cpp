/*
 * Interleaves three 8-bit matrices of equal size into one image, with the channels in the order of
 * the inputs. A black image of the right size is put out as soon as an input is connected, and
 * calculate() later replaces it by the merged one.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrixSnapshot.h"
#include "processing/steps/MatrixFunction.h"

#include "auxiliaries/MatData.h"

namespace lirka::proc::steps
{
namespace
{
typecheck::Matrix channel() { return typecheck::Matrix().addAcceptedDimensionality(2).addAcceptedType(CV_8U); }
}

/// Makes one image of three matrices.
class ChannelMerge : public MatrixFunction
{
public:
  ChannelMerge() : MatrixFunction({{"channel 1", channel()}, {"channel 2", channel()}, {"channel 3", channel()}})
  {
    // cv::merge fails on matrices of different sizes.
    compareSizesOf({"channel 1", "channel 2", "channel 3"});
  }

private:
  /// Those behind learn the size from the first channel that comes.
  void inputConnectionChanged(const std::string& name) override
  {
    const aux::ConstMatDataPtr image = snapshotOf(getInput(name));
    changeData([&] {
      // When the size is already right, the last result stays instead of turning black.
      if (image && image->getDimensionality() == 2 && image->getData().size != getLastResult().size)
        setResult(cv::Mat(image->getData().size(), CV_8UC3, cv::Scalar::all(0)));
    });
    MatrixFunction::inputConnectionChanged(name);
  }

  cv::Mat calculate(const Matrices& inputs) override
  {
    cv::Mat merged;
    cv::merge(inputs, merged);
    return merged;
  }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<ChannelMerge>({"lirka.processing.steps.ChannelMerge", "Image Processing", ":/steps/channel_merge.svg",
                                "merges matrices (up to four channels) into a single, multi-channel matrix."});
}
}
