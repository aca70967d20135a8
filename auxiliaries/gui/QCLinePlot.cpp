#include "auxiliaries/gui/QCLinePlot.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/annotation/Dimensions.h"
#include "auxiliaries/annotation/DiscreteMetric.h"
#include "auxiliaries/gui/Glimpse.h"
#include "auxiliaries/gui/addOption.h"
#include "auxiliaries/gui/askForLimits.h"
#include "auxiliaries/gui/customPlot.h"
#include "auxiliaries/gui/elementsAsDouble.h"
#include "auxiliaries/gui/leastUsedColor.h"

namespace lirka::aux::gui
{
namespace
{
constexpr double NO_NUMBER = std::numeric_limits<double>::quiet_NaN();

bool isVector(const cv::Mat& matrix) { return (matrix.rows == 1) != (matrix.cols == 1); }

boost::shared_ptr<const annotation::Dimensions> dimensionsOf(const MatData& data)
{
  if (data.hasAnnotation<annotation::Dimensions>())
    return data.getAnnotation<annotation::Dimensions>();
  return boost::make_shared<annotation::Dimensions>(0);
}

bool isDiscrete(const Data& data)
{
  const QReadLocker lock(&data.getLock());
  return data.hasAnnotation<annotation::DiscreteMetric>();
}

/// The axes follow what is finite; the rest leaves gaps.
QVector<QCPGraphData> createPoints(const cv::Mat1d& values, const std::vector<double>& positions)
{
  QVector<QCPGraphData> points;
  points.reserve(static_cast<int>(values.total()));
  for (const double value : values)
  {
    const auto index = static_cast<size_t>(points.size());
    points.append({index < positions.size() ? positions[index] : index, std::isfinite(value) ? value : NO_NUMBER});
  }
  return points;
}

void includePoints(const QCPGraph& graph, QCPRange& x, QCPRange& y)
{
  const auto points = graph.data();
  if (points->isEmpty())
    return;
  x.expand(points->constBegin()->key);
  x.expand((points->constEnd() - 1)->key);
  bool isFound = false;
  if (const QCPRange values = graph.getValueRange(isFound); isFound)
    y.expand(values);
}

void makeCompact(QCPLegend& legend)
{
  QFont font = legend.font();
  font.setPointSizeF(0.8 * font.pointSizeF());
  legend.setFont(font);
  legend.setIconSize(16, 8);
  legend.setRowSpacing(0);
  legend.setBrush(QColor(255, 255, 255, 200));
  legend.setBorderPen(QPen(Qt::lightGray));
}

/// Labels of changing width would otherwise let the whole plot jump to and fro.
void keepWidestMargin(QCPAxisRect& area)
{
  QMargins margins = area.minimumMargins();
  margins.setLeft(std::max(margins.left(), area.margins().left()));
  area.setMinimumMargins(margins);
}

/// Large values that differ little would otherwise all get the same label.
void tellTicksApart(QCPAxis& axis)
{
  const QCPRange range = axis.range();
  const double largest = std::max(std::abs(range.lower), std::abs(range.upper));
  const double distance = range.size() / axis.ticker()->tickCount();
  const double digits = std::floor(std::log10(largest)) - std::floor(std::log10(distance)) + 2;
  axis.setNumberPrecision(static_cast<int>(std::clamp(digits, 6., 15.)));
}

bool hasRoomForLabels(const QCPAxis& axis)
{
  QVector<double> ticks;
  QVector<QString> labels;
  axis.ticker()->generate(axis.range(), QLocale::c(), 'g', axis.numberPrecision(), ticks, nullptr, &labels);
  const QFontMetrics font(axis.tickLabelFont());
  int widest = 0;
  for (const QString& label : labels)
    widest = std::max(widest, font.horizontalAdvance(label + ' '));
  return ticks.size() < 2 || axis.coordToPixel(ticks[1]) - axis.coordToPixel(ticks[0]) >= widest;
}

/// Short times have long labels, which would run into each other.
void labelWithoutOverlap(QCPAxis& axis)
{
  int count = std::clamp(axis.axisRect()->width() / 45, 2, 10);
  axis.ticker()->setTickCount(count);
  while (count > 1 && !hasRoomForLabels(axis))
    axis.ticker()->setTickCount(--count);
}

QCPRange widen(const QCPRange& range, double margin) { return {range.lower - margin, range.upper + margin}; }
}

QCLinePlot::QCLinePlot(QWidget* parent)
  : MultiPlotInterface(parent),
    mYLimits(new math::LimitsParameter<double>(this, "y axis limits", 0, ALL_NUMBERS, 1, ALL_NUMBERS)),
    mpCustomPlot(new QCustomPlot),
    mXTicks(new QCPAxisTickerFixed)
{
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(mpCustomPlot);
  mpCustomPlot->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  mpCustomPlot->setContextMenuPolicy(Qt::CustomContextMenu); // It keeps all events of the mouse to itself.
  connect(mpCustomPlot, &QWidget::customContextMenuRequested, this, &QCLinePlot::showContextMenu);
  mXTicks->setScaleStrategy(QCPAxisTickerFixed::ssMultiples);
  mpCustomPlot->xAxis->setTicker(mXTicks);
  mpCustomPlot->setPlottingHint(QCP::phFastPolylines); // Thick noisy lines take a hundred times as long without it.
  makeCompact(*mpCustomPlot->legend);
  draw();
}

QCLinePlot::QCLinePlot(ConstDataPtr data, const std::string& title, QWidget* parent) : QCLinePlot(parent)
{
  append(data, title);
}

QCLinePlot::Lines::const_iterator QCLinePlot::find(const ConstDataPtr& data) const
{
  return std::find_if(mLines.begin(), mLines.end(), [&](const Line& line) { return line.data == data; });
}

bool QCLinePlot::canAppend(ConstDataPtr data) const
{
  const auto matrix = boost::dynamic_pointer_cast<const MatData>(data);
  if (!matrix)
    return false;
  const MatData& seen = Glimpse::of(*matrix);
  const QReadLocker lock(&seen.getLock());
  return isVector(seen.getData());
}

bool QCLinePlot::canDetach(ConstDataPtr data) const { return mLines.size() > 1 && find(data) != mLines.end(); }

void QCLinePlot::doAppend(ConstDataPtr data, const std::string& title)
{
  if (find(data) == mLines.end())
    addLine(data);
  find(data)->graph->setName(QString::fromStdString(title));
  if (isDiscrete(Glimpse::of(*data)))
  {
    mDiscrete->setDefault(true); // also for settings that say nothing of it
    mDiscrete->setValue(true);
  }
  draw();
  mTimer.start(30, this);
}

void QCLinePlot::addLine(const ConstDataPtr& data)
{
  std::vector<QColor> colors;
  for (const Line& line : mLines)
    colors.push_back(line.graph->pen().color());
  Line line{data, mpCustomPlot->addGraph(), std::nullopt};
  line.graph->setPen(QPen(leastUsedColor(colors), 3));
  if (const auto matrix = boost::dynamic_pointer_cast<const MatData>(data))
    line.vector.emplace(matrix, readVector);
  mLines.push_back(std::move(line));
}

void QCLinePlot::doDetach(ConstDataPtr data)
{
  const auto line = find(data);
  if (line == mLines.end())
    return;
  mpCustomPlot->removeGraph(line->graph);
  mLines.erase(line);
}

void QCLinePlot::timerEvent(QTimerEvent*)
{
  if (isVisible() && !draw())
    Q_EMIT dataChanged();
}

bool QCLinePlot::draw()
{
  for (Line& line : mLines)
    if (!updateLine(line))
      return false;
  updateAxes();
  mpCustomPlot->replot(QCustomPlot::rpQueuedRefresh);
  return true;
}

QCLinePlot::Vector QCLinePlot::readVector(const MatData& data)
{
  const unsigned int dimensionality = isVector(data.getData()) ? 1 : data.getDimensionality();
  if (dimensionality > 1)
    return {dimensionality, cv::Mat1d(), nullptr};
  return {dimensionality, elementsAsDouble(data.getData()), dimensionsOf(data)};
}

bool QCLinePlot::updateLine(Line& line)
{
  if (!line.vector)
    return true;
  const Vector& vector = line.vector->get();
  if (vector.dimensionality > 1 || (vector.dimensionality == 0 && !mAccepts0DData))
    return false;
  drawLine(*line.graph, vector.values, *vector.dimensions);
  return true;
}

void QCLinePlot::drawLine(QCPGraph& graph, const cv::Mat1d& values, const annotation::Dimensions& dimensions)
{
  std::vector<double> positions;
  if (dimensions.hasSamplingPositions(0))
    positions = dimensions.getSamplingPositions(0);
  if (!positions.empty())
    mXTicks->setTickStep(1e-6);
  if (mAccepts0DData && dimensions.getDimensionality() > 0)
    mpCustomPlot->xAxis->setLabel(QString::fromStdString(dimensions.getLabel(0)));
  const bool isDotted = mDiscrete->getValue() || values.total() == 1;
  graph.setScatterStyle(isDotted ? QCPScatterStyle(QCPScatterStyle::ssDisc, 10) : QCPScatterStyle());
  graph.setLineStyle(isDotted ? QCPGraph::lsNone : QCPGraph::lsLine);
  graph.data()->set(createPoints(values, positions));
}

void QCLinePlot::updateAxes()
{
  QCPRange x(NO_NUMBER, NO_NUMBER), y = x; // The axes stay as they are while there is no number.
  for (const Line& line : mLines)
    includePoints(*line.graph, x, y);
  if (!std::isnan(y.lower))
    mDrawnValues = {y.lower, y.upper};
  const math::Limits<double>& fixed = mYLimits->getValue();
  const QCPRange values = mAutoscaling->getValue() ? widen(y, 0.5) : QCPRange(fixed.lower, fixed.upper);
  const double marginOfDots = mDiscrete->getValue() ? 0.5 : 0;
  mpCustomPlot->xAxis->setRange(widen(x, x.size() > 0 ? marginOfDots : 0.5));
  mpCustomPlot->legend->setVisible(mShowLegend->getValue());
  QCPAxisRect& area = *mpCustomPlot->axisRect();
  const double radiusOfDots = mAutoscaling->getValue() ? values.size() * 6 / std::max(area.height(), 60) : 0;
  mpCustomPlot->yAxis->setRange(widen(values, mDiscrete->getValue() ? std::max(marginOfDots, radiusOfDots) : 0));
  keepWidestMargin(area);
  labelWithoutOverlap(*mpCustomPlot->xAxis);
  mpCustomPlot->yAxis->ticker()->setTickCount(std::clamp(area.height() / 25, 2, 10));
  tellTicksApart(*mpCustomPlot->yAxis);
  for (const QCPAxis* axis : area.axes())
  {
    axis->grid()->setVisible(isGridVisible());
    axis->grid()->setSubGridVisible(mMinorGrid->getValue());
  }
}

void QCLinePlot::setAutomaticYAxisScaling() { mAutoscaling->setValue(true); }

void QCLinePlot::setFixedYAxisScaling(double lower, double upper)
{
  mYLimits->setValue({lower, upper});
  mAutoscaling->setValue(false);
}

void QCLinePlot::switchFixedYAxisScaling()
{
  if (!mAutoscaling->getValue())
    return setAutomaticYAxisScaling();
  askForLimits(this, mDrawnValues,
               [this](const math::Limits<double>& limits) { setFixedYAxisScaling(limits.lower, limits.upper); });
}

void QCLinePlot::showGrid(bool show)
{
  mMajorGrid->setValue(show);
  mMinorGrid->setValue(false);
}

void QCLinePlot::showContextMenu(const QPoint& position)
{
  auto* const menu = new QMenu(this);
  menu->setAttribute(Qt::WA_DeleteOnClose);
  addOption(*menu, "legend", mShowLegend->getValue(), [this](bool show) { mShowLegend->setValue(show); });
  addOption(*menu, "grid", isGridVisible(), [this](bool show) { showGrid(show); });
  addOption(*menu, "fixed y axis scaling", !mAutoscaling->getValue(), [this](bool) { switchFixedYAxisScaling(); });
  addOption(*menu, "discrete metric", mDiscrete->getValue(), [this](bool isOn) { mDiscrete->setValue(isOn); });
  menu->popup(mpCustomPlot->mapToGlobal(position));
}
}
