/*
 * Describes a slot to a plot by four parameters that belong to this configurable.
 */
#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/EnumParameter.h"
#include "processing/DataRole.h"

namespace lirka::proc
{
/// Names one slot of a connectable for a plot.
class PlotData : public aux::Configurable
{
public:
  explicit PlotData(unsigned int role = DataRole::OUTPUT, const std::string& name = "", bool ignoreIfMissing = false,
                    const std::string& plotDeclaration = "");
  PlotData(const PlotData& other);

  void setPlotDeclaration(const std::string& name) { mPlotDeclaration->setValue(name); }

private:
  // Members are initialized in this order, so the parameters are also created in it, whatever the
  // order in the constructor's list.
  boost::intrusive_ptr<aux::EnumParameter> mRole;
  boost::intrusive_ptr<aux::StringParameter> mName;
  boost::intrusive_ptr<aux::BoolParameter> mIgnoreIfMissing;
  boost::intrusive_ptr<aux::StringParameter> mPlotDeclaration;
};
}
