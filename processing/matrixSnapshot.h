#pragma once

#include "processing/pointers.h"

namespace lirka::proc
{
/// What a matrix is like at this moment, for everybody who asks outside a computation, such as type checks and
/// inputConnectionChanged(): the steps that own the matrices replace them all the time. Null for other data and none.
///
/// The pixels are those of the owner, who may be writing them: read the type and the sizes only.
aux::ConstMatDataPtr snapshotOf(const aux::ConstDataPtr& data);
}
