#pragma once

#include "auxiliaries/gui/MultiPlotInterface.h"
#include "processing/gui/classes.h"

class QVBoxLayout;

namespace lirka::proc::aux::gui
{
/// Shows data in the default plot for their type, and changes to another plot when they become something else. Derived
/// classes say what can be detached.
class DataPlotter : public lirka::aux::gui::MultiPlotInterface
{
public:
  explicit DataPlotter(QWidget* parent = nullptr);

  void plot(lirka::aux::ConstDataPtr data, const std::string& title) override;
  bool canAppend(lirka::aux::ConstDataPtr data) const override;

private:
  void doAppend(lirka::aux::ConstDataPtr data, const std::string& title) override;

  QVBoxLayout* const mLayout;
  lirka::aux::ConstDataPtr mData;
  std::string mTitle;
  lirka::aux::gui::PlotInterface* mPlotter = nullptr; // null until there are data
};
}
