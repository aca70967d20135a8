#include "auxiliaries/gui/PlotInterface.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::aux::gui
{
namespace
{
ConfigurationNode settingsOf(const PlotInterface* plot)
{
  ConfigurationNode settings;
  if (plot)
    plot->writeConfiguration(settings);
  return settings;
}
}

/// Some entries only open a dialog, or choose what is so already.
void PlotInterface::choose(QObject* part, const std::function<void()>& change)
{
  PlotInterface* outermost = nullptr;
  for (; part; part = part->parent())
    if (auto* const plot = dynamic_cast<PlotInterface*>(part))
      outermost = plot;
  const ConfigurationNode former = settingsOf(outermost);
  change();
  if (settingsOf(outermost) != former)
    Q_EMIT outermost->settingChosen();
}
}

#include "moc_PlotInterface.cpp"
