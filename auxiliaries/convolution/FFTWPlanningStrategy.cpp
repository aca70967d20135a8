/*
 * Lists FFTW's planning strategies by name.
 */
#include "auxiliaries/convolution/FFTWPlanningStrategy.h"

#include <fftw3.h>

namespace lirka::aux::conv
{
// The ids go to the planner unchanged, so they must equal the library's flags; the header repeats
// them to do without fftw3.h.
static_assert(FFTWPlanningStrategy::Estimate == FFTW_ESTIMATE && FFTWPlanningStrategy::Measure == FFTW_MEASURE
              && FFTWPlanningStrategy::Patient == FFTW_PATIENT && FFTWPlanningStrategy::Exhaustive == FFTW_EXHAUSTIVE);

void FFTWPlanningStrategy::construct(EnumBase& table)
{
  table.def(Enum(Estimate, "Estimate"));
  table.def(Enum(Measure, "Measure"));
  table.def(Enum(Patient, "Patient"));
  table.def(Enum(Exhaustive, "Exhaustive"));
}
}
