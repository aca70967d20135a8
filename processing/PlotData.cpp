/*
 * Creates the four parameters that describe a slot to a plot.
 */
#include "processing/PlotData.h"

namespace lirka::proc
{
PlotData::PlotData(unsigned int role, const std::string& name, bool ignoreIfMissing, const std::string& plotDeclaration)
  : mRole(new aux::EnumParameter(this, "id", DataRole::typePtr(), role)),
    mName(new aux::StringParameter(this, "name", name)),
    mIgnoreIfMissing(new aux::BoolParameter(this, "ignoreIfMissing", ignoreIfMissing)),
    mPlotDeclaration(new aux::StringParameter(this, "plotDeclaration", plotDeclaration))
{}

// Makes new parameters from the other's present values. Copied pointers would share parameters
// that belong to the other object.
PlotData::PlotData(const PlotData& other)
  : PlotData(other.mRole->getValue(), other.mName->getValue(), other.mIgnoreIfMissing->getValue(),
             other.mPlotDeclaration->getValue())
{}
}
