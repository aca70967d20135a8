#pragma once

#include "auxiliaries/Enum.h"

namespace lirka::aux::conv
{
/// How a matrix continues beyond its border.
class BorderType : public EnumType<BorderType>
{
public:
  static constexpr unsigned int Cyclic = 0;
  static constexpr unsigned int Zero = 1;
  static constexpr unsigned int Replicate = 2;
  static constexpr unsigned int Reflect = 3;

  static std::string prefix() { return "lirka::aux::conv::BorderType::"; }
  static void construct(EnumBase& table);
  /// The matrix library's code for a border type.
  static int toCvConstant(unsigned int id);
};
}
