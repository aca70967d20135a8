/*
 * Shows the history of a vector or, while the data has another shape, a text that says why it
 * cannot. plot() installs a HistoryPlot1D or throws; plotWhenPossible() turns the exception into
 * the text and starts a timer that watches the dimensionality. A change of it, or dataChanged from
 * the inner plot, leads through plotAgain() back to plotWhenPossible().
 */
#include "auxiliaries/DoubleData.h"
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/UnitData.h"
#include "auxiliaries/gui/Glimpse.h"
#include "auxiliaries/gui/HistoryPlot1D.h"
#include "auxiliaries/gui/LatestValue.h"
#include "auxiliaries/gui/PlotDeclarationTemplate.h"
#include "auxiliaries/gui/PlotDispatcher.h"
#include "auxiliaries/gui/toMatData.h"

#include <QBasicTimer>
#include <optional>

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
    // Set before the checks below, so that plotWhenPossible() has data to watch when they throw.
    mData = toMatData(data, "Cannot cast to lirka::aux::MatData in lirka::aux::gui::HistoryPlot::plot.");
    exchangeWidget(nullptr);
    if (boost::dynamic_pointer_cast<const DoubleData>(data))
      LIRKA_THROW(InvalidPlotData, "Don't know how to plot this data.");
    mPlotted = getDimensionality(Glimpse::of(*mData));
    if (mPlotted != 1)
      LIRKA_THROW(InvalidPlotData,
                  "Don't know how to plot MatData with the given dimensionality (" + std::to_string(mPlotted) + ").");
    auto* const plot = new HistoryPlot1D(mData, title);
    connect(plot, &PlotInterface::dataChanged, this, &HistoryPlot::plotAgain);
    exchangeWidget(plot);
  }

  void plotWhenPossible(ConstDataPtr data, const std::string& title) override
  try
  {
    // Ends the waiting of an earlier failure; only another failure starts it again.
    mWaiting.stop();
    plot(data, title);
  }
  catch (const InvalidPlotData& problem)
  {
    // Without data there is nothing to wait for, so the caller gets the exception.
    if (!mData)
      throw;
    auto* const text = new QLabel(QString::fromStdString(problem.getMessage()));
    text->setAlignment(Qt::AlignCenter);
    text->setWordWrap(true);
    exchangeWidget(text);
    // Must come before the timer starts, since timerEvent() dereferences it unchecked.
    mDimensionality.emplace(mData, [](const MatData& matrix) { return matrix.getDimensionality(); });
    mWaiting.start(200, this);
  }

protected:
  void timerEvent(QTimerEvent*) override
  {
    // After a matrix of dimensionality 2 was refused, mPlotted is 2. A vector then gives 1 and
    // gets its plot, while 0 just renews the text.
    if (isVisible() && mDimensionality->get() != mPlotted) // The explanation names it.
      plotAgain();
  }

private:
  // The settings are written before the inner widget is exchanged and read back afterwards, so
  // that they outlast it.
  void plotAgain()
  {
    ConfigurationNode settings;
    writeConfiguration(settings);
    plotWhenPossible(mData, "");
    readConfiguration(settings);
  }

  ConstMatDataPtr mData;
  unsigned int mPlotted = 1; // dimensions
  std::optional<LatestValue<unsigned int>> mDimensionality;
  QBasicTimer mWaiting; // for the data to be a vector
};

namespace
{
[[maybe_unused]] const bool isDeclared =
  declarePlot<DoubleData, HistoryPlot>() && declarePlot<MatData, HistoryPlot>() && declarePlot<UnitData, HistoryPlot>();
}
}
