/*
 * Registers the border types with their names and translates their ids for the matrix library.
 */
#include "auxiliaries/convolution/BorderType.h"

#include <opencv2/core.hpp>

namespace lirka::aux::conv
{
void BorderType::construct(EnumBase& table)
{
  table.def(Enum(Cyclic, "Cyclic", "cyclic borders"));
  table.def(Enum(Zero, "Zero", "zero-filled borders"));
  table.def(Enum(Replicate, "Replicate", "replicate borders"));
  table.def(Enum(Reflect, "Reflect", "mirror borders"));
}

int BorderType::toCvConstant(unsigned int id)
{
  switch (id)
  {
  case Cyclic: return cv::BORDER_WRAP;
  case Zero: return cv::BORDER_CONSTANT;
  case Replicate: return cv::BORDER_REPLICATE;
  case Reflect: return cv::BORDER_REFLECT;
  }
  // Ids outside the table mirror without repeating the border entry: abc continues as ba, where
  // Reflect gives cba.
  return cv::BORDER_REFLECT_101;
}
}
