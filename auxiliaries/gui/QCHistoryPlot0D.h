#pragma once

#include "auxiliaries/gui/MultiPlotInterface.h"
#include "auxiliaries/gui/ValueHistory.h"

#include <QBasicTimer>

namespace lirka::aux::gui
{
class QCLinePlot;

/// Shows how single values have developed over the time of the global clock. Its settings are those of its line plot.
class QCHistoryPlot0D : public MultiPlotInterface
{
public:
  explicit QCHistoryPlot0D(QWidget* parent = nullptr);
  QCHistoryPlot0D(ConstDataPtr data, const std::string& title, QWidget* parent = nullptr);

  void plot(ConstDataPtr data, const std::string& title) override;
  bool canAppend(ConstDataPtr data) const override;
  bool canDetach(ConstDataPtr data) const override;
  void readConfiguration(const ConfigurationNode& node) override;
  void writeConfiguration(ConfigurationNode& node) const override;

protected:
  void timerEvent(QTimerEvent* event) override;

private:
  using Series = std::vector<ValueHistory>;

  void doAppend(ConstDataPtr data, const std::string& title) override;
  void doDetach(ConstDataPtr data) override;
  Series::const_iterator find(const ConstDataPtr& data) const;

  QCLinePlot* const mpLinePlot;
  Series mSeries;
  QBasicTimer mTimer;
};
}
