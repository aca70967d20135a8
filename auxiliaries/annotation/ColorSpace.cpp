/*
 * Describes images channel by channel. A color space is just an ordered list of channel types, and
 * its texts come from one static table that is indexed by the enumerator's number. Both the short
 * code and the HTML description walk the list in order and look up each channel there.
 */
#include "auxiliaries/annotation/ColorSpace.h"

#include "auxiliaries/Exceptions.h"

namespace lirka::aux::annotation
{
namespace
{
struct ChannelText
{
  std::string name;
  std::string code;
};

const ChannelText& textOf(ColorSpace::ChannelType type)
{
  // The order must follow ChannelType, since the number of the type is the index: Alpha is 7 and
  // finds the eighth entry. A new type needs its entry at the same place.
  static const std::vector<ChannelText> texts = {
    {"Red", "R"},       {"Green", "G"},         {"Blue", "B"},           {"Gray", "Gr"},
    {"Hue", "H"},       {"Saturation", "S"},    {"Value", "V"},          {"Alpha", "A"},
    {"Luminance", "Y"}, {"ChromaticRed", "Cr"}, {"ChromaticBlue", "Cb"}, {"Lab_L", "L"},
    {"Lab_a", "a"},     {"Lab_b", "b"}};
  static const ChannelText none;
  const auto index = static_cast<size_t>(type);
  // Numbers past the table, such as 14, get empty texts instead of a read beyond its end.
  return index < texts.size() ? texts[index] : none;
}
}

ColorSpace::ColorSpace(ChannelType channel) : mChannels{channel} {}

ColorSpace::ColorSpace(ChannelType first, ChannelType second, ChannelType third) : mChannels{first, second, third} {}

ColorSpace::ColorSpace(ChannelType first, ChannelType second, ChannelType third, ChannelType fourth)
  : mChannels{first, second, third, fourth}
{}

boost::shared_ptr<ColorSpace> ColorSpace::bgr() { return boost::make_shared<ColorSpace>(Blue, Green, Red); }
boost::shared_ptr<ColorSpace> ColorSpace::bgra() { return boost::make_shared<ColorSpace>(Blue, Green, Red, Alpha); }
boost::shared_ptr<ColorSpace> ColorSpace::gray() { return boost::make_shared<ColorSpace>(Gray); }

unsigned int ColorSpace::getNumberOfChannels() const { return static_cast<unsigned int>(mChannels.size()); }

ColorSpace::ChannelType ColorSpace::getChannelType(unsigned int channel) const
{
  LIRKA_ASSERT(channel < this->getNumberOfChannels());
  return mChannels[channel];
}

std::string ColorSpace::getChannelCode() const
{
  // Codes may have more than one letter, so the length does not tell the number of channels:
  // Luminance, ChromaticRed and ChromaticBlue give "YCrCb".
  std::string code;
  for (const ChannelType channel : mChannels)
    code += textOf(channel).code;
  return code;
}

// The reference points into the static table and so outlives any color space.
const std::string& ColorSpace::channelTypeToString(ChannelType type) { return textOf(type).name; }

std::string ColorSpace::getDescription() const
{
  std::string description = "Color space with " + std::to_string(mChannels.size()) + " channels: ";
  for (size_t i = 0; i < mChannels.size(); ++i)
    description += "<br />Channel " + std::to_string(i) + ": " + channelTypeToString(mChannels[i]);
  return description;
}
}
