/*
 * Gathers single values into one matrix per line, with a row for each position, and leaves the
 * drawing of these matrices to QCLinePlot. Appending a value registers its line and position, and
 * readValues() then fills the matrices. The timer repeats the reading while the widget is visible.
 * Since all lines share the positions, a new one lengthens each matrix.
 */
#include "auxiliaries/MatData.h"
#include "auxiliaries/annotation/DiscreteMetric.h"
#include "auxiliaries/gui/PlotDeclarationTemplate.h"
#include "auxiliaries/gui/QCLinePlot.h"
#include "auxiliaries/gui/SingleValue.h"
#include "auxiliaries/gui/customPlot.h"
#include "auxiliaries/stringFunctions.h"

namespace lirka::aux::gui
{
/// Compares single values. Their titles say "position.line": the values of a line share a colour, and their positions
/// are named below the x axis.
class Multi0DPlot : public QCLinePlot
{
public:
  explicit Multi0DPlot(QWidget* parent = nullptr);

  bool canAppend(ConstDataPtr data) const override { return SingleValue::isHeldBy(data); }
  bool canDetach(ConstDataPtr) const override { return false; }

private:
  struct Value
  {
    SingleValue source;
    int position;
    // The same matrix as in mLines, shared by the values of the line.
    MatDataPtr line;
  };

  void doAppend(ConstDataPtr data, const std::string& title) override;
  void doDetach(ConstDataPtr) override {}
  void timerEvent(QTimerEvent* event) override;
  void readValues();
  void writePositions();

  std::map<std::string, Value> mValues; // by title
  std::map<std::string, MatDataPtr> mLines;
  std::map<std::string, int> mPositions;
  const QSharedPointer<QCPAxisTickerText> mpTextTicker{new QCPAxisTickerText};
};

Multi0DPlot::Multi0DPlot(QWidget* parent) : QCLinePlot(parent)
{
  setAccepts0DData(true); // A line may have a single position.
  getPlot()->xAxis->setTicker(mpTextTicker);
  getPlot()->xAxis->setTickLabelRotation(90);
}

void Multi0DPlot::doAppend(ConstDataPtr data, const std::string& title)
{
  const auto mat_data = boost::dynamic_pointer_cast<const MatData>(data);
  LIRKA_ASSERT(mat_data);
  std::string position, line;
  splitFirst(title, ".", position, line);
  const auto [values, isNew] = mLines.try_emplace(line, boost::make_shared<MatData>());
  // The size is taken before the insertion, so new positions are numbered 0, 1, 2 as they come,
  // and a known one keeps its number.
  const int x = mPositions.try_emplace(position, mPositions.size()).first->second;
  mValues.insert_or_assign(title, Value{SingleValue(mat_data), x, values->second});
  // Fills the matrix before QCLinePlot first gets it. Lines that are drawn already need no more
  // than this.
  readValues();
  if (!isNew)
    return;
  values->second->setAnnotation(boost::make_shared<annotation::DiscreteMetric>());
  QCLinePlot::doAppend(values->second, line.empty() ? position : line);
}

void Multi0DPlot::readValues()
{
  std::map<MatDataPtr, cv::Mat1d> lines;
  // NaN marks positions for which a line has no value. A source that yields nothing counts as 0
  // instead.
  const cv::Mat1d nothing(static_cast<int>(mPositions.size()), 1, std::numeric_limits<double>::quiet_NaN());
  for (auto& [title, value] : mValues)
  {
    // Without clone() all lines would write into the same memory.
    cv::Mat1d& line = lines.try_emplace(value.line, nothing.clone()).first->second;
    line(value.position) = value.source.read().value_or(0);
  }
  for (const auto& [data, line] : lines)
  {
    // The lines are complete by now, so each lock is held only for handing one over.
    const QWriteLocker lock(&data->getLock());
    data->setData(line);
  }
}

/// Long names must leave room for the values.
void Multi0DPlot::writePositions()
{
  // The labels are turned by 90 degrees, so their length takes away height. Half of the widget's
  // height is the most they get, which is why they are shortened anew after it may have changed.
  const QFontMetrics font(getPlot()->xAxis->tickLabelFont());
  for (const auto& [name, position] : mPositions)
    mpTextTicker->addTick(position, font.elidedText(QString::fromStdString(name), Qt::ElideMiddle, height() / 2));
}

void Multi0DPlot::timerEvent(QTimerEvent* event)
{
  if (!isVisible())
    return;
  readValues();
  writePositions();
  QCLinePlot::timerEvent(event);
}

namespace
{
[[maybe_unused]] const bool isDeclared = declarePlot<MatData, Multi0DPlot>();
}
}
