#pragma once

#include "auxiliaries/annotation/ColorSpace.h"
#include "processing/typecheck/typecheck.h"

namespace lirka::proc::typecheck
{
/// Accepts what Matrix does, and warns of images that do not tell what their channels hold.
class ColorImage : public Matrix
{
public:
  DataSlot::VALIDITY check(ConstDataSlotPtr slot, aux::ConstDataPtr data, std::string& info) const override;
};

/// Null when the data does not tell. May be called inside a computation and outside.
boost::shared_ptr<const aux::annotation::ColorSpace> findColorSpace(const aux::ConstDataPtr& data);
}
