#pragma once

#include "auxiliaries/gui/PlotManager.h"

namespace lirka::aux::gui
{
template<class D, class P> class PlotDeclarationTemplate : public PlotDeclaration
{
public:
  std::string getClassName() const override { return unmangleName(typeid(P)); }
  PlotInterface* createPlot() const override { return new P; }
  void declare() const override
  {
    const ConstPlotDeclarationPtr self = shared_from_this();
    const auto types = Singleton<PlotDeclarationMap>::getInstance();
    if (const auto sample = boost::make_shared<D>(); types->hasExactNode(sample))
      types->getExactNode(sample)->value().push_back(self);
    else
      types->insert<D>({self});
    Singleton<PlotManager>::getInstance()->declare(self);
  }
};

/// The last line of a plot's source: const bool isDeclared = declarePlot<MatData, ImagePlot>();
template<class D, class P> bool declarePlot()
{
  boost::make_shared<PlotDeclarationTemplate<D, P>>()->declare();
  return true;
}
}
