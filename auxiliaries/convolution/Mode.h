#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::aux::conv
{
/// The size of a convolution's result: that of the input, every position where input and kernel overlap, or only those
/// where the kernel lies within the input.
class Mode : public EnumType<Mode>
{
public:
  static constexpr unsigned int Same = 0;
  static constexpr unsigned int Full = 1;
  static constexpr unsigned int Valid = 2;

  static std::string prefix() { return "lirka::aux::conv::Mode::"; }
  static void construct(EnumBase& table);
};
}
