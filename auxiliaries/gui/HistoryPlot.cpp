#include "auxiliaries/DoubleData.h"
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/UnitData.h"
#include "auxiliaries/gui/Glimpse.h"
#include "auxiliaries/gui/HistoryPlot1D.h"
#include "auxiliaries/gui/PlotDeclarationTemplate.h"
#include "auxiliaries/gui/PlotDispatcher.h"
#include "auxiliaries/gui/toMatData.h"

namespace lirka::aux::gui
{
namespace
{
unsigned int getDimensionality(const MatData& data)
{
  const QReadLocker locker(&data.getLock());
  return data.getDimensionality();
}
}

/// Chooses the plot that shows how data of its kind develops: there is one for vectors.
class HistoryPlot : public PlotDispatcher
{
public:
  explicit HistoryPlot(QWidget* parent = nullptr) : PlotDispatcher(parent) {}

  void plot(ConstDataPtr data, const std::string& title) override
  {
    mData = toMatData(data, "Cannot cast to lirka::aux::MatData in lirka::aux::gui::HistoryPlot::plot.");
    exchangeWidget(nullptr);
    if (boost::dynamic_pointer_cast<const DoubleData>(data))
      LIRKA_THROW(InvalidPlotData, "Don't know how to plot this data.");
    if (const unsigned int dimensionality = getDimensionality(Glimpse::of(*mData)); dimensionality != 1)
      LIRKA_THROW(InvalidPlotData, "Don't know how to plot MatData with the given dimensionality ("
                                     + std::to_string(dimensionality) + ").");
    auto* const plot = new HistoryPlot1D(mData, title);
    connect(plot, &PlotInterface::dataChanged, this, &HistoryPlot::processChangedData);
    exchangeWidget(plot);
  }

private:
  /// Nobody who could catch an exception waits for a timer, so it is shown instead.
  void processChangedData()
  try
  {
    plot(mData, "");
  }
  catch (const InvalidPlotData& problem)
  {
    auto* const text = new QLabel(QString::fromStdString(problem.getMessage()));
    text->setAlignment(Qt::AlignCenter);
    text->setWordWrap(true);
    exchangeWidget(text);
  }

  ConstMatDataPtr mData;
};

namespace
{
[[maybe_unused]] const bool isDeclared =
  declarePlot<DoubleData, HistoryPlot>() && declarePlot<MatData, HistoryPlot>() && declarePlot<UnitData, HistoryPlot>();
}
}
