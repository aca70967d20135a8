#pragma once

#include "auxiliaries/annotation/ColorSpace.h"
#include "processing/DataSlot.h"

namespace lirka::proc::typecheck
{
/// Warns of an image that does not tell what its channels hold. Add it to a check that accepts images.
DataSlot::VALIDITY hintAtUnknownColors(const ConstDataSlotPtr& slot, const aux::ConstDataPtr& image, std::string& info);

/// Null when the data does not tell. May be called inside a computation and outside.
boost::shared_ptr<const aux::annotation::ColorSpace> findColorSpace(const aux::ConstDataPtr& data);
}
