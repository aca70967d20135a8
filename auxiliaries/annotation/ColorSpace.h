/*
 * Tells which channel of an image means what, as an ordered list of one, three or four channel
 * types that is fixed by the constructor. The factory functions give the usual orders, and the
 * texts for people are derived from the list.
 */
#pragma once

#include "auxiliaries/annotation/Annotation.h"

#include <vector>

namespace lirka::aux::annotation
{
/// What each channel of an image holds.
class ColorSpace : public Annotation, public Cloneable<ColorSpace, Annotation>
{
public:
  // The numbers are indices into the table of texts, so keep them contiguous from 0.
  enum ChannelType
  {
    Red = 0,
    Green = 1,
    Blue = 2,
    Gray = 3,
    Hue = 4,
    Saturation = 5,
    Value = 6,
    Alpha = 7,
    Luminance = 8,
    ChromaticRed = 9,
    ChromaticBlue = 10,
    Lab_L = 11,
    Lab_a = 12,
    Lab_b = 13
  };

  explicit ColorSpace(ChannelType channel);
  ColorSpace(ChannelType first, ChannelType second, ChannelType third);
  ColorSpace(ChannelType first, ChannelType second, ChannelType third, ChannelType fourth);

  static boost::shared_ptr<ColorSpace> bgr();
  static boost::shared_ptr<ColorSpace> bgra();
  static boost::shared_ptr<ColorSpace> gray();

  // Order counts: Blue, Green, Red differs from Red, Green, Blue.
  bool operator==(const ColorSpace& other) const { return mChannels == other.mChannels; }

  unsigned int getNumberOfChannels() const;
  ChannelType getChannelType(unsigned int channel) const;
  /// The short codes of all channels in one text: "BGR".
  std::string getChannelCode() const;
  static const std::string& channelTypeToString(ChannelType type);

  std::string getDescription() const override;

private:
  std::vector<ChannelType> mChannels;
};
}
