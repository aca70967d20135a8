/*
 * Converts three-channel images between colour spaces through cv::cvtColor. The source space is
 * chosen by the user or read from the input's annotation; findSource() settles this for the
 * choices on offer, for the output's annotation and for the calculation alike. One table tells
 * which kinds of channels make up a space, and another which pairs of spaces have a conversion. A
 * pair without one is passed over quietly while the output is annotated, but makes calculate()
 * throw.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/lockedValue.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"
#include "processing/matrixSnapshot.h"
#include "processing/steps/MatrixFunction.h"
#include "processing/typecheck/colors.h"

#include <algorithm>
#include <opencv2/imgproc.hpp>

namespace lirka::proc::steps
{
/// Converts an image into another colour space.
class ColorConversion : public MatrixFunction
{
public:
  // The spaces a user can choose. Within ColorConversion this name hides the annotation of the
  // same name, which is therefore called Annotation there. In the unnamed namespace below,
  // ColorSpace means the annotation.
  class ColorSpace : public aux::EnumType<ColorSpace>
  {
  public:
    enum Id : unsigned int
    {
      AUTO = 0, // as the input tells
      BGR = 1,
      HSV = 2,
      YUV = 3,
      YCrCb = 4, // the same as YUV
      Lab = 5,
      HLS = 6
    };

    static std::string prefix() { return "ColorSpace::"; }
    static void construct(aux::EnumBase& table)
    {
      table.def(aux::Enum(AUTO, "AUTO"));
      table.def(aux::Enum(BGR, "BGR"));
      table.def(aux::Enum(HSV, "HSV"));
      table.def(aux::Enum(HLS, "HLS"));
      table.def(aux::Enum(YUV, "YUV"));
      table.def(aux::Enum(YCrCb, "YCrCb"));
      table.def(aux::Enum(Lab, "Lab"));
    }
  };

  ColorConversion();

private:
  using Annotation = aux::annotation::ColorSpace;

  void inputConnectionChanged(const std::string& name) override;
  void updateChoices();
  void annotateOutput();
  cv::Mat calculate(const Matrices& inputs) override;
  /// AUTO while the input's colours are none that the step knows.
  unsigned int findSource() const;

  const boost::intrusive_ptr<aux::EnumParameter> mSource =
    new aux::EnumParameter(this, "source type", ColorSpace::typePtr(), ColorSpace::AUTO);
  const boost::intrusive_ptr<aux::EnumParameter> mTarget =
    new aux::EnumParameter(this, "target type", ColorSpace::typePtr(), ColorSpace::HSV);
};

namespace
{
using aux::annotation::ColorSpace;
using Id = ColorConversion::ColorSpace::Id;

// Ties a space to the kinds of its channels, in their order. The table is searched both ways:
// findSource() goes from kinds to space and ends at YUV for its twin too, while annotateOutput()
// goes from space to kinds and so needs an entry for each twin.
struct Channels
{
  Id space;
  ColorSpace::ChannelType first, second, third;
};

/// The first one that fits tells what an image holds.
const std::vector<Channels> CHANNELS{
  {Id::BGR, ColorSpace::Blue, ColorSpace::Green, ColorSpace::Red},
  {Id::HSV, ColorSpace::Hue, ColorSpace::Saturation, ColorSpace::Value},
  {Id::HLS, ColorSpace::Hue, ColorSpace::Luminance, ColorSpace::Saturation},
  {Id::YUV, ColorSpace::Luminance, ColorSpace::ChromaticRed, ColorSpace::ChromaticBlue},
  {Id::YCrCb, ColorSpace::Luminance, ColorSpace::ChromaticRed, ColorSpace::ChromaticBlue},
  {Id::Lab, ColorSpace::Lab_L, ColorSpace::Lab_a, ColorSpace::Lab_b},
};

// YCrCb does not appear in the table because findConversion() looks it up as YUV.
struct Conversion
{
  Id source, target;
  int code;
};

// Marks pairs that are known but have no conversion, so that the error can name both spaces. Pairs
// that are missing from the table, such as Lab to HSV, get a general message.
constexpr int REFUSED = -1;
const std::vector<Conversion> CONVERSIONS{
  {Id::BGR, Id::HSV, cv::COLOR_BGR2HSV}, {Id::BGR, Id::YUV, cv::COLOR_BGR2YCrCb},
  {Id::BGR, Id::Lab, cv::COLOR_BGR2Lab}, {Id::BGR, Id::HLS, cv::COLOR_BGR2HLS},
  {Id::HSV, Id::BGR, cv::COLOR_HSV2BGR}, {Id::YUV, Id::BGR, cv::COLOR_YCrCb2BGR},
  {Id::HLS, Id::BGR, cv::COLOR_HLS2BGR}, {Id::Lab, Id::BGR, cv::COLOR_Lab2BGR},
  {Id::HSV, Id::YUV, REFUSED},           {Id::YUV, Id::HSV, REFUSED},
  {Id::HLS, Id::YUV, REFUSED},
};

/// Null when there is none.
const Conversion* findConversion(unsigned int source, unsigned int target)
{
  // BGR to YCrCb is looked up as BGR to YUV. YUV to YCrCb becomes YUV to YUV, for which there is
  // no entry.
  const auto withoutTwin = [](unsigned int space) { return space == Id::YCrCb ? Id::YUV : space; };
  for (const Conversion& conversion : CONVERSIONS)
    if (conversion.source == withoutTwin(source) && conversion.target == withoutTwin(target))
      return &conversion;
  return nullptr;
}

int findCode(unsigned int source, unsigned int target)
{
  const Conversion* found = findConversion(source, target);
  if (!found)
    LIRKA_THROW(aux::UnhandledValueException, "Conversion not handled.");
  const auto nameOf = [](unsigned int space) { return ColorConversion::ColorSpace::type().get(space).name(); };
  // The names come from the table's entry, so YCrCb is reported as YUV.
  if (found->code == REFUSED)
    LIRKA_THROW(aux::UnhandledValueException,
                nameOf(found->source) + " to " + nameOf(found->target) + " is not handled.");
  return found->code;
}
}

ColorConversion::ColorConversion()
  : MatrixFunction(
    {{"input image", typecheck::Matrix().addAcceptedNumberOfChannels(3).addAcceptedDimensionalityRange(0, 2)}},
    "converted image")
{
  getFirstInput()->addCheck(&typecheck::hintAtUnknownColors);
  // A target has to be a definite space, and no conversion leads to AUTO.
  mTarget->disable(ColorSpace::AUTO);
  onChangeOf({mSource, mTarget}, &ColorConversion::updateChoices);
  triggerOnChangeOf({mSource, mTarget});
}

void ColorConversion::inputConnectionChanged(const std::string& name)
{
  updateChoices();
  MatrixFunction::inputConnectionChanged(name);
}

void ColorConversion::updateChoices()
{
  // Before the first image comes, nobody knows yet whether it will tell its colours.
  const aux::ConstDataPtr image = getFirstInput()->getData();
  if (const aux::ConstMatDataPtr snapshot = snapshotOf(image); snapshot && snapshot->getData().channels() == 3)
  {
    // AUTO is on offer only if the image tells its colours.
    mSource->setEnabled(ColorSpace::AUTO, bool(typecheck::findColorSpace(image)));
    const unsigned int source = findSource();
    // Brings back the source that was disabled before. The present one is then taken out, since no
    // space has a conversion into itself.
    mTarget->enableAll();
    mTarget->disable(ColorSpace::AUTO);
    mTarget->disable(source);
  }
  annotateOutput();
}

void ColorConversion::annotateOutput()
{
  const unsigned int target = aux::lockedValue(mTarget);
  const Conversion* conversion = findConversion(findSource(), target);
  if (!conversion || conversion->code == REFUSED)
    return; // The output goes on showing the last image that could be converted.
  const auto channels =
    std::find_if(CHANNELS.begin(), CHANNELS.end(), [target](const Channels& entry) { return entry.space == target; });
  const aux::DataPtr output = getOutputSlot("converted image")->getData();
  changeData([&] {
    // The copy comes first, as it may bring along the input's colour space, which the target's
    // then has to replace.
    if (const aux::ConstDataPtr image = getFirstInput()->getData())
      output->copyAnnotationsFrom(image);
    if (channels != CHANNELS.end())
      output->setAnnotation(boost::make_shared<Annotation>(channels->first, channels->second, channels->third));
  });
}

unsigned int ColorConversion::findSource() const
{
  const unsigned int chosen = aux::lockedValue(mSource);
  if (chosen != ColorSpace::AUTO)
    return chosen;
  const auto colors = typecheck::findColorSpace(getFirstInput()->getData());
  // An image that tells nothing about its colours is taken for BGR, OpenCV's usual order.
  if (!colors)
    return ColorSpace::BGR;
  // All three kinds must match in order: hue, luminance, saturation gives HLS, while hue,
  // saturation, value gives HSV. Lab is passed over, so an image marked as Lab ends at AUTO and is
  // converted only if the user chooses the source.
  for (const Channels& known : CHANNELS)
    if (colors->getNumberOfChannels() == 3 && colors->getChannelType(0) == known.first
        && colors->getChannelType(1) == known.second && colors->getChannelType(2) == known.third
        && known.space != ColorSpace::Lab)
      return known.space;
  return ColorSpace::AUTO;
}

cv::Mat ColorConversion::calculate(const Matrices& inputs)
{
  const unsigned int source = findSource();
  // findSource() returns AUTO only after it has found a colour space, which is why the message can
  // ask for its number of channels.
  if (source == ColorSpace::AUTO)
    LIRKA_THROW(aux::UnhandledValueException,
                typecheck::findColorSpace(getFirstInput()->getData())->getNumberOfChannels() == 3
                  ? "The channel combination of the source image is not handled."
                  : "This step can currently only process three-channel images.");
  cv::Mat converted;
  // findCode() throws for a pair without conversion, before cv::cvtColor is called.
  cv::cvtColor(inputs[0], converted, findCode(source, mTarget->getValue()));
  return converted;
}

namespace
{
[[maybe_unused]] const bool declared = declareElement<ColorConversion>(
  {"lirka.processing.steps.ColorConversion", "Image Processing", ":/steps/color_conversion.svg",
   "Converts a matrix from one color space into another."});
}
}
