/*
 * Splits an image of two to four channels into single-channel matrices, one for each output. A
 * changed connection first gives the outputs zero matrices of the right size and depth along with
 * their annotations, and then computes the real values. The number of outputs is fixed, so those
 * beyond the image's channels hold empty matrices, both after the preparation and after a
 * computation.
 */
#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/Step.h"
#include "processing/typecheck/colors.h"
#include "processing/typecheck/typecheck.h"

#include <opencv2/core.hpp>

namespace lirka::proc::steps
{
using aux::annotation::ColorSpace;

/// Shows each channel of an image as a matrix of its own.
class ChannelSplit : public Step
{
public:
  ChannelSplit()
  {
    typecheck::Matrix check;
    check.addAcceptedDimensionalityRange(0, 2);
    // Starts at 2, so a matrix with one channel is not among the accepted ones.
    for (unsigned int channels = 2; channels <= MOST_CHANNELS; ++channels)
      check.addAcceptedNumberOfChannels(channels);
    mInput->setCheck(check);
    mInput->addCheck(&typecheck::hintAtUnknownColors);
    // The names count from 1 and the vector from 0: "channel 1" is mChannels[0].
    for (unsigned int i = 1; i <= MOST_CHANNELS; ++i)
      mChannels.push_back(declareMatrixOutput("channel " + std::to_string(i)));
  }

private:
  static constexpr unsigned int MOST_CHANNELS = 4;

  void inputConnectionChanged(const std::string&) override
  {
    changeData([this] { prepareChannels(); });
    callComputeWithoutTriggering();
  }

  void prepareChannels()
  {
    const aux::ConstMatDataPtr image = getMatrixInput(mInput->getName());
    if (!image)
      return;
    const cv::Mat& matrix = image->getData();
    // With 0, all the outputs are emptied below.
    const unsigned int shown = matrix.empty() || matrix.dims > 2 ? 0 : matrix.channels();
    const auto colors = typecheck::findColorSpace(image);
    for (unsigned int i = 0; i < mChannels.size(); ++i)
    {
      // An image that cannot be split must not leave the last one on show.
      mChannels[i]->setData(i < shown ? cv::Mat(matrix.size(), matrix.depth(), cv::Scalar(0)) : cv::Mat());
      mChannels[i]->copyAnnotationsFrom(image);
      // The copied colour space describes the whole image. Each output gets one with its own
      // channel type instead: the first channel of a BGR image is marked as blue alone. Without
      // known colours the output has none.
      mChannels[i]->removeAnnotation<ColorSpace>();
      if (colors && i < colors->getNumberOfChannels())
        mChannels[i]->setAnnotation(boost::make_shared<ColorSpace>(colors->getChannelType(i)));
    }
  }

  void compute(const Arguments&) override
  {
    const aux::ConstMatDataPtr image = getMatrixInput(mInput->getName());
    const auto color_space = typecheck::findColorSpace(image);
    const unsigned int num_channels = image->getData().channels();
    // The annotation may name more channels than the image has, but not fewer.
    if (color_space)
      LIRKA_ASSERT(color_space->getNumberOfChannels() >= num_channels);
    std::vector<cv::Mat> channels;
    cv::split(image->getData(), channels);
    // Fills up with empty matrices: an image of three channels leaves the fourth output empty, not
    // with old data.
    channels.resize(mChannels.size());
    for (size_t i = 0; i < channels.size(); ++i)
      mChannels[i]->setData(channels[i]);
  }

  const ExternalDataPtr mInput = declareInput("three channel input");
  std::vector<aux::MatDataPtr> mChannels;
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<ChannelSplit>({"lirka.processing.steps.ChannelSplit", "Image Processing", ":/steps/channel_split.svg",
                                "Splits a matrix with up to four channels into the according number of separate "
                                "matrices."});
}
}
