#pragma once

#include "auxiliaries/gui/MultiPlotInterface.h"
#include "auxiliaries/gui/ValueHistory.h"

#include <QBasicTimer>

namespace lirka::aux::gui
{
/// Shows how single values have developed over the time of the global clock, as lines of another plot. Its settings are
/// those of the line plot.
class HistoryPlot0D : public MultiPlotInterface
{
public:
  void plot(ConstDataPtr data, const std::string& title) override;
  bool canAppend(ConstDataPtr data) const override;
  bool canDetach(ConstDataPtr data) const override;
  void readConfiguration(const ConfigurationNode& node) override;
  void writeConfiguration(ConfigurationNode& node) const override;

protected:
  HistoryPlot0D(MultiPlotInterface* linePlot, QWidget* parent);

  void doAppend(ConstDataPtr data, const std::string& title) override;
  void doDetach(ConstDataPtr data) override;
  void timerEvent(QTimerEvent* event) override;
  void hideEvent(QHideEvent* event) override;
  /// What the line plot draws for this data.
  const MatDataPtr& getSamplesOf(const ConstDataPtr& data) const { return find(data)->getSamples(); }

private:
  using Series = std::vector<ValueHistory>;

  /// How many samples a history keeps.
  virtual size_t getSamplingSize() const = 0;
  /// Whether the present value is seen beside the line, also while the clock stands.
  virtual bool marksPresentValue() const { return false; }
  Series::const_iterator find(const ConstDataPtr& data) const;
  /// Adds the present value. False when the source holds no single value any more.
  bool advance(ValueHistory& history) const;

  MultiPlotInterface* const mpLinePlot;
  Series mSeries;
  QBasicTimer mTimer;
};
}
