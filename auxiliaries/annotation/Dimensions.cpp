/*
 * Holds a label for each dimension and, apart from that, optional sampling positions. The number
 * of labels is set on construction and bounds setLabel() and getLabel(), while the list of
 * positions grows on demand. An empty list of positions means that there are none.
 */
#include "auxiliaries/annotation/Dimensions.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/stringFunctions.h"

namespace lirka::aux::annotation
{
Dimensions::Dimensions(unsigned int dimensionality) : mDimensions(dimensionality) {}

// The labels start out empty and the sampling positions are left out, so both must be set anew on
// the copy.
Dimensions::Dimensions(const Dimensions& other)
  : CloneableBase<Annotation>(),
    Annotation(),
    Cloneable<Dimensions, Annotation>(),
    mDimensions(other.mDimensions.size())
{}

void Dimensions::setLabel(unsigned int dimension, const std::string& label)
{
  LIRKA_ASSERT(dimension < this->mDimensions.size());
  mDimensions[dimension] = label;
}

const std::string& Dimensions::getLabel(unsigned int dimension) const
{
  LIRKA_ASSERT(dimension < this->mDimensions.size());
  return mDimensions[dimension];
}

void Dimensions::setSamplingPositions(unsigned int dimension, const std::vector<double>& positions)
{
  // Setting positions for dimension 2 first makes three lists; those of 0 and 1 stay empty and
  // count as not given.
  if (mSamplingPositions.size() <= dimension)
    mSamplingPositions.resize(dimension + 1);
  mSamplingPositions[dimension] = positions;
}

bool Dimensions::hasSamplingPositions(unsigned int dimension) const
{
  return dimension < mSamplingPositions.size() && !mSamplingPositions[dimension].empty();
}

const std::vector<double>& Dimensions::getSamplingPositions(unsigned int dimension) const
{
  LIRKA_ASSERT(this->hasSamplingPositions(dimension));
  return mSamplingPositions[dimension];
}

std::string Dimensions::getDescription() const
{
  std::vector<std::string> lines;
  for (size_t i = 0; i < mDimensions.size(); ++i)
    lines.push_back("Dimension " + std::to_string(i) + ": " + mDimensions[i]);
  return join(lines, "<br />");
}
}
