/*
 * Offers an output that shows an empty data object of its own until other data is put in its
 * place.
 */
#include "processing/sources/GroupSource.h"

#include "auxiliaries/Data.h"
#include "processing/ElementDeclarationTemplate.h"

namespace lirka::proc::sources
{
GroupSource::GroupSource() : mEmptyData(new aux::Data())
{
  mEmptyData->setOwner(this);
  setAutoLockInputsAndOutputs(false);
  declareSharedOutput(*this, "output", mEmptyData);
}

// Others may still share the data, so it must not keep a pointer to this step.
GroupSource::~GroupSource() { mEmptyData->setOwner(nullptr); }

namespace
{
[[maybe_unused]] const bool declared = declareElement<GroupSource>(
  {"lirka.processing.sources.GroupSource", "Sources", ":/steps/group_source.svg", "Do not use this."});
}
}
