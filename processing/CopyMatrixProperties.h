#pragma once

#include "auxiliaries/MatData.h"
#include "processing/OutputRelation.h"

namespace lirka::proc
{
/// Gives an output zeros of the input's size and type, or of another type; nothing without an input.
class CopyMatrixProperties : public OutputRelation<aux::MatData>
{
public:
  explicit CopyMatrixProperties(DataSlotPtr output, bool changeType = false, int type = 0)
    : OutputRelation(output),
      mChangeType(changeType),
      mType(type)
  {}

  bool apply(aux::ConstMatDataPtr input, aux::DataPtr output) override;

private:
  bool mChangeType;
  int mType;
};
}
