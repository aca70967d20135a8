#pragma once

#include "auxiliaries/PluginDeclaration.h"
#include "auxiliaries/Singleton.h"
#include "auxiliaries/TypeHierarchyMap.h"

namespace lirka::aux
{
class Data;
}

namespace lirka::aux::gui
{
class PlotInterface;

/// Says that a plot class can show data of a type, and creates such plots.
class PlotDeclaration : public PluginDeclaration, public boost::enable_shared_from_this<PlotDeclaration>
{
public:
  std::string getPluginType() const override { return "plot"; }
  /// The caller owns the plot, usually by putting it into a layout.
  virtual PlotInterface* createPlot() const = 0;
};

using ConstPlotDeclarationPtr = boost::shared_ptr<const PlotDeclaration>;
/// For each type of data what can show it, in the order of the declarations.
using PlotDeclarationMap = TypeHierarchyMap<Data, std::vector<ConstPlotDeclarationPtr>>;
}

namespace lirka::aux
{
extern template class Singleton<gui::PlotDeclarationMap>;
}
