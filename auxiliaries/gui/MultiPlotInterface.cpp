/*
 * Keeps titles and order in step with what a derived plot draws: append() records data before
 * doAppend() runs, and detach() forgets it only after doDetach().
 */
#include "auxiliaries/gui/MultiPlotInterface.h"

#include <algorithm>

namespace lirka::aux::gui
{
void MultiPlotInterface::append(ConstDataPtr data, const std::string& title)
{
  // Known data keeps its place in the order, but still reaches doAppend() with its new title.
  if (mDataTitleMap.insert_or_assign(data, title).second)
    mShown.push_back(data);
  doAppend(data, title);
}

bool MultiPlotInterface::appendWhenPossible(ConstDataPtr data, const std::string& title)
{
  const bool fits = canAppend(data);
  if (fits)
    append(data, title);
  return fits;
}

void MultiPlotInterface::detach(ConstDataPtr data)
{
  doDetach(data);
  mDataTitleMap.erase(data);
  mShown.erase(std::remove(mShown.begin(), mShown.end(), data), mShown.end());
}
}
