/*
 * Writes either the strength or zero into a single float, and computes again whenever one of the
 * two parameters changes. A reset can switch the value off first.
 */
#include "processing/sources/Boost.h"

#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"

namespace lirka::proc::sources
{
Boost::Boost()
{
  mIsXMLExportable = true;
  mXMLExportNames = {"strength", "active"};
  triggerOnChangeOf({mStrength, mIsActive});
}

void Boost::compute(const Arguments&)
{
  // A strength of 2.5 shows as 2.5 while active and as 0 otherwise; the strength itself is kept
  // for the next time.
  writable(*mOutput).at<float>(0) = mIsActive->getValue() ? static_cast<float>(mStrength->getValue()) : 0;
}

// Without "deactivate on reset", an active boost stays active.
void Boost::callReset()
{
  if (aux::lockedValue(mEndsWithReset))
    setActive(false); // before the step is locked, since this lets it compute
  Step::callReset();
}

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<Boost>({"lirka.processing.sources.Boost", "Sources", ":/steps/boost.svg",
                         "Generates a scalar that can be activated or deactivated. This can be input to, e.g., a field "
                         "to 'boost' all entries to the field. You can control all your Boosts from a special dialog. "
                         "You can also choose to deactivate the Boost when hitting the reset button of your "
                         "architecture."});
}
}
