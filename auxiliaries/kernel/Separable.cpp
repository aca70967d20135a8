/*
 * Multiplies the columns of calculateParts() into the matrix and keeps both in one snapshot.
 */
#include "auxiliaries/kernel/Separable.h"

#include "auxiliaries/math/tools.h"

namespace lirka::aux::kernel
{
void Separable::calculate(Snapshot& snapshot) const
{
  snapshot.parts = calculateParts(snapshot.dimensionality);
  snapshot.matrix = math::outerProduct(snapshot.parts);
}
}
