#pragma once

#include "auxiliaries/MatData.h"
#include "auxiliaries/gui/PlotInterface.h"

namespace lirka::aux::gui
{
/// Chooses the plot that shows how data of its kind develops: there is one for vectors.
class HistoryPlot : public PlotInterface
{
  Q_OBJECT

public:
  explicit HistoryPlot(QWidget* parent = nullptr);

  void plot(ConstDataPtr data, const std::string& title) override;

private Q_SLOTS:
  void processChangedData();

private:
  void exchangeWidget(QWidget* widget);

  ConstMatDataPtr mData;
  QWidget* mCurrentPlot = nullptr;
};
}
