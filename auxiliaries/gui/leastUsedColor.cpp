/*
 * Counts how often each colour of a fixed list is in use and returns the one with the lowest
 * count. Among equals the earlier one wins, so a plot without lines begins with the first.
 */
#include "auxiliaries/gui/leastUsedColor.h"

namespace lirka::aux::gui
{
namespace
{
constexpr QRgb COLORS[] = {0xff0079b1, 0xff30a21a, 0xffe03125, 0xffd9dc00, 0xff7600b1, 0xff2eddbe, 0xfff59c10};
}

QColor leastUsedColor(const std::vector<QColor>& usedColors)
{
  const auto countUses = [&](QRgb color) { return std::count(usedColors.begin(), usedColors.end(), QColor(color)); };
  return *std::min_element(std::begin(COLORS), std::end(COLORS),
                           [&](QRgb first, QRgb second) { return countUses(first) < countUses(second); });
}
}
