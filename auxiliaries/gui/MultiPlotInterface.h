#pragma once

#include "auxiliaries/gui/PlotInterface.h"

#include <boost/smart_ptr/owner_less.hpp>
#include <map>
#include <vector>

namespace lirka::aux::gui
{
/// A plot that shows several data objects beside each other.
class MultiPlotInterface : public PlotInterface
{
public:
  using DataTitleMap = std::map<ConstDataPtr, std::string, boost::owner_less<ConstDataPtr>>;

  using PlotInterface::PlotInterface;

  virtual bool canAppend(ConstDataPtr data) const = 0;
  virtual bool canDetach(ConstDataPtr data) const = 0;
  /// Data that is shown already gets the new title. Ask canAppend() first.
  void append(ConstDataPtr data, const std::string& title);
  /// Returns false when the data does not fit beside the others now. Some plots show it once it does.
  virtual bool appendWhenPossible(ConstDataPtr data, const std::string& title);
  void detach(ConstDataPtr data); // by value: callers pass entries of the very list that shrinks
  const DataTitleMap& getDataTitleMap() const { return mDataTitleMap; }
  /// In the order in which they came, which gives them their colours.
  const std::vector<ConstDataPtr>& getShown() const { return mShown; }

private:
  virtual void doAppend(ConstDataPtr data, const std::string& title) = 0;
  /// The title can still be looked up.
  virtual void doDetach(ConstDataPtr data) = 0;

  DataTitleMap mDataTitleMap;
  std::vector<ConstDataPtr> mShown;
};
}
