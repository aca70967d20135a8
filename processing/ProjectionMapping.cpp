/*
 * Keeps one target for each input dimension and judges anew after changes whether they fit the
 * output. Targets are put aside by input dimensionality, so that switching to another one and back
 * loses nothing the output still has room for. addMapping() leaves out the check, so whoever
 * builds a mapping with it must call updateValidity() at the end.
 */
#include "processing/ProjectionMapping.h"

#include "processing/exceptions.h"

#include <algorithm>

namespace lirka::proc
{
void ProjectionMapping::initialize(unsigned int inputDimensionality)
{
  mRemembered[getNumberOfMappings()] = mTargets;
  // A mapping that drops everything does not replace the dimensionality of one that was in use.
  if (mapsAny() || mLastDimensionality == 0)
    mLastDimensionality = getNumberOfMappings();
  const Targets allDropped(inputDimensionality, msDropIndex);
  // emplace() inserts only if nothing is remembered for this dimensionality; otherwise it returns
  // the remembered targets.
  mTargets = mRemembered.emplace(inputDimensionality, allDropped).first->second;
  dropMissingTargets(); // The output may have lost dimensions since.
}

void ProjectionMapping::setOutputDimensionality(unsigned int outputDimensionality)
{
  mOutputDimensionality = outputDimensionality;
  dropMissingTargets();
}

bool ProjectionMapping::mapsAny() const
{
  return std::any_of(mTargets.begin(), mTargets.end(), [](unsigned int target) { return target != msDropIndex; });
}

void ProjectionMapping::dropMissingTargets()
{
  // The drop index is the largest unsigned value, so it is matched as well and stays what it is.
  std::replace_if(
    mTargets.begin(), mTargets.end(), [this](unsigned int target) { return target >= mOutputDimensionality; },
    msDropIndex);
  updateValidity();
}

namespace
{
void checkIndex(bool isInRange, const std::string& side)
{
  if (!isInRange)
    LIRKA_THROW(aux::IndexOutOfRangeException, "The index you supplied for the " + side + " dimension is too large,"
                                                 + std::string(55, ' ') + "given the " + side
                                                 + " dimensionality of the projection.");
}
}

void ProjectionMapping::changeMapping(unsigned int input, unsigned int output)
{
  checkIndex(mappingExists(input), "input");
  checkIndex(output < mOutputDimensionality, "output");
  mTargets[input] = output;
  updateValidity();
}

void ProjectionMapping::drop(unsigned int input)
{
  checkIndex(mappingExists(input), "input");
  mTargets[input] = msDropIndex;
  updateValidity();
}

void ProjectionMapping::addMapping(unsigned int input, unsigned int output)
{
  // Dimensions skipped on the way are dropped: input 2 added to an empty mapping gives {drop,
  // drop, output}.
  if (!mappingExists(input))
    mTargets.resize(input + 1, msDropIndex);
  mTargets[input] = output;
}

unsigned int ProjectionMapping::lookUp(unsigned int input) const
{
  if (!mappingExists(input) || isDropped(input))
    LIRKA_THROW(NoMappingException, "There is no mapping defined for the index of the input dimension you supplied.");
  return mTargets[input];
}

void ProjectionMapping::updateValidity()
{
  Targets kept;
  std::remove_copy(mTargets.begin(), mTargets.end(), std::back_inserter(kept), msDropIndex);
  std::sort(kept.begin(), kept.end());
  // Sorting has put duplicates side by side. For three inputs and two outputs, {0, drop, 1} is
  // valid, {0, drop, 0} has a duplicate and {0, drop, drop} keeps too few.
  const bool isValid = kept.size() == std::min(getNumberOfMappings(), mOutputDimensionality)
                       && std::adjacent_find(kept.begin(), kept.end()) == kept.end()
                       && (kept.empty() || kept.back() < mOutputDimensionality);
  mValidity = isValid ? VALIDITY_VALID : VALIDITY_ERROR;
}
}
