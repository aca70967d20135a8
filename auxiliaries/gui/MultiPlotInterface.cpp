#include "auxiliaries/gui/MultiPlotInterface.h"

namespace lirka::aux::gui
{
void MultiPlotInterface::append(ConstDataPtr data, const std::string& title)
{
  mDataTitleMap[data] = title;
  doAppend(data, title);
}

void MultiPlotInterface::detach(ConstDataPtr data)
{
  doDetach(data);
  mDataTitleMap.erase(data);
}
}
