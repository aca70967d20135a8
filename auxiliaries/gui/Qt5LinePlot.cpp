/*
 * Draws vectors as lines in a chart, while a worker thread converts them to points. The timer
 * sends the data of the lines to the worker, and conversionDone() takes the result; mIsConverting
 * holds back further requests in between. The axes are set before the points, because their ranges
 * tell which points are too close together to be drawn. Hidden lines are remembered by name, so a
 * line needs its title before its stored state can be applied. The chart owns the series that
 * mSeries points to, so both have to change together.
 */
#include "auxiliaries/gui/Qt5LinePlot.h"

#include "auxiliaries/contains.h"
#include "auxiliaries/gui/Glimpse.h"
#include "auxiliaries/gui/addOption.h"
#include "auxiliaries/gui/askForLimits.h"
#include "auxiliaries/gui/detail/Qt5LinePlotWorker.h"
#include "auxiliaries/gui/hasOpenGL.h"
#include "auxiliaries/gui/leastUsedColor.h"
#include "auxiliaries/gui/replacePoints.h"

#include <QContextMenuEvent>
#include <QGraphicsLayout>
#include <QInputDialog>
#include <QtCharts/QChartView>
#include <QtCharts/QLegendMarker>
#include <QtCharts/QLineSeries>
#include <QtCharts/QScatterSeries>
#include <QtCharts/QValueAxis>

namespace lirka::aux::gui
{
using namespace QtCharts;

namespace
{
constexpr unsigned int DEFAULT_SAMPLING_SIZE = 100, LARGEST_SAMPLING_SIZE = 100000;

math::Limits<double> unite(const math::Limits<double>& first, const math::Limits<double>& second)
{
  return {std::min(first.lower, second.lower), std::max(first.upper, second.upper)};
}

/// Markers may be ahead of their lines.
math::Limits<double> heightsOf(const QXYSeries* marker)
{
  // Without a marker, or with one that has no points, this stays the same empty range from which
  // conversionDone() starts.
  math::Limits<double> range = detail::EMPTY_RANGE;
  if (marker)
    for (const QPointF& point : marker->pointsVector())
      range = unite(range, {point.y(), point.y()});
  return range;
}

void makeCompact(QLegend& legend)
{
  QFont font = legend.font();
  font.setPointSizeF(0.8 * font.pointSizeF());
  legend.setFont(font);
  legend.setContentsMargins(0, 0, 0, 0);
  legend.layout()->setContentsMargins(0, 0, 0, 0);
  legend.setShowToolTips(true); // of names that are cut off in small windows
}

QValueAxis* createAxis()
{
  auto* const axis = new QValueAxis;
  axis->setTickInterval(1);
  // Dynamic ticks lie at the anchor plus multiples of the interval, and setRange() controls both.
  // Otherwise the chart would spread a fixed number of ticks evenly, at uneven numbers.
  axis->setTickType(QValueAxis::TicksDynamic);
  axis->setGridLineVisible(false);
  return axis;
}

/// One, two or five times a power of ten, so that labels are round numbers.
double roundInterval(double smallest)
{
  // The argument has to be greater than 0. For 0.3 the power is 0.1, and 5 is the first factor
  // that suffices: 0.5. For 7 none does, and the result is 10.
  const double power = std::pow(10, std::floor(std::log10(smallest)));
  for (const int factor : {1, 2, 5})
    if (factor * power >= smallest)
      return factor * power;
  return 10 * power;
}

/// Leaves the axis as it is when the range is too small for numbers of that size: ticks would not get ahead.
void setRange(QAbstractAxis* axis, const math::Limits<double>& range, double mostTicks)
{
  const double size = range.upper - range.lower;
  // The negated comparison also returns for NaN and for ranges whose ends are reversed.
  if (!(size > 1e-12 * std::max(std::abs(range.lower), std::abs(range.upper))))
    return;
  auto& values = dynamic_cast<QValueAxis&>(*axis);
  double interval = roundInterval(size / std::max(mostTicks, 2.5));
  // A range from 1 to 9 with room for 2.5 ticks needs at least 3.2, rounded to 5. Only the tick at
  // 5 would be within the range, so the interval is halved, and there are ticks at 2.5, 5 and 7.5.
  const bool isSingle = std::floor(range.upper / interval) <= std::ceil(range.lower / interval);
  const bool hasRoomForMore = 2 * size / interval < 1.5 * mostTicks;
  // Of a single number, the chart shows only the beginning, and of too many nothing.
  if (interval > size / 2 && (isSingle || hasRoomForMore))
    interval /= 2;
  values.setTickCount(std::max(2, static_cast<int>(size / interval) + 1)); // by which the chart leaves room for digits
  // It counts all ticks from the anchor on by an int, and would fill the memory with them beyond that, or when millions
  // are within the range. So it gets wide intervals until everything else fits together.
  const double way = std::max(std::abs(range.lower - values.tickAnchor()), std::abs(range.upper - values.tickAnchor()));
  // The old anchor is still in use when the range changes. If it is 0 and the range starts at 1e9
  // with a size of 10, the interval is about 1000 for this moment, although 1 may be wanted. Only
  // after the anchor has moved into the range is the small interval set.
  values.setTickInterval(std::max({interval, values.tickInterval(), way / 1e6}));
  values.setRange(range.lower, range.upper);
  // It adds the intervals up, and would write "-0.0" for what is rounded to less than 0.
  const double roundingError = range.upper > 0 ? 1e-13 : 0;
  // The first multiple of the interval that is not below the range: with steps of 2 from 0.5 on,
  // the anchor is 2, apart from the tiny addition.
  values.setTickAnchor((std::ceil(range.lower / interval) + roundingError) * interval);
  values.setTickInterval(interval);
}

math::Limits<double> withMargin(const math::Limits<double>& range)
{
  // A constant value of 3 gets the range from 2.5 to 3.5. At 1e12 the margin grows to 1000, which
  // keeps the range large enough for setRange() to accept it.
  const double margin = std::max(0.5, 1e-9 * std::max(std::abs(range.lower), std::abs(range.upper)));
  return {range.lower - margin, range.upper + margin};
}

double lengthOf(const QAbstractAxis* axis)
{
  const auto& values = dynamic_cast<const QValueAxis&>(*axis);
  return values.max() - values.min();
}

/// OpenGL leaves gaps in lines whose points lie closer together than pixels.
QVector<QPointF> withoutTinySteps(const QVector<QPointF>& points, const QSizeF& smallest)
{
  QVector<QPointF> rest;
  // Points are compared with the last one kept, not with their neighbour, so that slow changes add
  // up until they are drawn. For a flat line at x = 0, 0.04, 0.08, 0.12 and 0.16 with a smallest
  // width of 0.1, those at 0, 0.12 and 0.16 remain, the latter as the end of the line. Changes to
  // or from NaN are kept as well, or gaps in the data would be lost.
  for (const QPointF& point : points)
    if (rest.isEmpty() || &point == &points.last() || std::isnan(point.y()) != std::isnan(rest.last().y())
        || std::abs(point.x() - rest.last().x()) >= smallest.width()
        || std::abs(point.y() - rest.last().y()) >= smallest.height())
      rest.append(point);
  return rest;
}

template<class Tool> Tool withAlpha(Tool tool, double alpha)
{
  QColor color = tool.color();
  color.setAlphaF(alpha);
  tool.setColor(color);
  return tool;
}
}

Qt5LinePlot::Qt5LinePlot(QWidget* parent)
  : MultiPlotInterface(parent),
    mYLimits(new math::LimitsParameter<double>(this, "y axis limits", 0, ALL_NUMBERS, 1, ALL_NUMBERS)),
    mSamplingSize(new UIntParameter(this, "history buffer size", DEFAULT_SAMPLING_SIZE, 1, LARGEST_SAMPLING_SIZE)),
    mHiddenLines(new VectorParameter<std::string>(this, "hidden lines", {})),
    mpChart(new QChart),
    mpChartView(new QChartView(mpChart)),
    mWorker(std::make_unique<detail::Qt5LinePlotWorker>(*this))
{
  mpChart->setMargins({1, 1, 1, 1});
  mpChart->setContentsMargins(0, 0, 0, 0);
  mpChart->layout()->setContentsMargins(0, 0, 0, 0);
  mpChart->setBackgroundRoundness(0);
  makeCompact(*mpChart->legend());
  mpChart->addAxis(createAxis(), Qt::AlignBottom);
  mpChart->addAxis(createAxis(), Qt::AlignLeft);
  mpChartView->setRenderHint(QPainter::Antialiasing);
  mpChartView->setViewportUpdateMode(QGraphicsView::FullViewportUpdate); // else former numbers stay beside the axes
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(mpChartView);
  // From now on, functions that are invoked with the worker as their context run in this thread.
  mWorker->moveToThread(&mWorkerThread);
  mWorkerThread.start(QThread::LowPriority);
}

Qt5LinePlot::Qt5LinePlot(ConstDataPtr data, const std::string& title, QWidget* parent) : Qt5LinePlot(parent)
{
  append(data, title);
}

Qt5LinePlot::~Qt5LinePlot()
{
  // A running conversion still uses the worker and this plot. quit() only ends the event loop
  // after it, so wait() has to return before any member is destroyed.
  mWorkerThread.quit();
  mWorkerThread.wait();
}

Qt5LinePlot::Series::const_iterator Qt5LinePlot::find(const ConstDataPtr& data) const
{
  return std::find_if(mSeries.begin(), mSeries.end(), [&](const PlotSeriesData& line) { return line.data == data; });
}

bool Qt5LinePlot::canAppend(ConstDataPtr data) const
{
  const auto matrix = boost::dynamic_pointer_cast<const MatData>(data);
  if (!matrix)
    return false;
  const MatData& seen = Glimpse::of(*matrix);
  const QReadLocker lock(&seen.getLock());
  return seen.getDimensionality() == 1;
}

// Callers have to ask this first, as doDetach() would remove the last line too.
bool Qt5LinePlot::canDetach(ConstDataPtr data) const { return mSeries.size() > 1 && find(data) != mSeries.end(); }

void Qt5LinePlot::doAppend(ConstDataPtr data, const std::string& title)
{
  const auto matrix = boost::dynamic_pointer_cast<const MatData>(data);
  if (!matrix)
    return;
  // Data that is already shown only gets the new title. For a new line the order matters:
  // showAsStored() looks for the name that is set just before it.
  const bool isNew = find(data) == mSeries.end();
  if (isNew)
    addLine(matrix);
  find(data)->series->setName(QString::fromStdString(title));
  if (isNew)
    showAsStored(*find(data));
  mTimer.start(30, this);
}

void Qt5LinePlot::addLine(const ConstMatDataPtr& data)
{
  // Gathered before the new series exists, so that its own default colour does not count.
  std::vector<QColor> colors;
  for (const PlotSeriesData& known : mSeries)
    colors.push_back(known.series->color());
  auto* const line = new QLineSeries;
  line->setPen(QPen(leastUsedColor(colors), 2));
  line->setUseOpenGL(hasOpenGL());
  // The legend has an entry for the line only once the chart has the series, so this has to come
  // before the connection below.
  add(line);
  mSeries.push_back({data, line, nullptr});
  // The click looks the line up by its data, because elements of mSeries move when lines are added
  // or removed.
  connect(mpChart->legend()->markers(line).front(), &QLegendMarker::clicked, this, [=] {
    choose(this, [=] { toggle(*find(data)); });
    storeHiddenLines(); // for when the line comes back, as after rewiring
  });
}

void Qt5LinePlot::add(QXYSeries* series)
{
  // The series has to be in the chart first, since axes can only be attached to series of the same
  // chart.
  mpChart->addSeries(series);
  for (QAbstractAxis* const axis : mpChart->axes())
    series->attachAxis(axis);
}

// Gives the marker to the line added last, so it has to be called right after that line was
// appended, and never without lines. The line may have been hidden already by its stored state,
// which the marker takes over.
void Qt5LinePlot::attachMarker(QScatterSeries* marker)
{
  add(marker);
  marker->setVisible(mSeries.back().series->isVisible());
  mSeries.back().marker = marker;
  showLegend();
}

void Qt5LinePlot::doDetach(ConstDataPtr data)
{
  const auto line = find(data);
  if (line == mSeries.end())
    return;
  for (QXYSeries* const series : {line->series, line->marker})
    if (series)
    {
      // The chart gives up its ownership here, so the series has to be deleted by hand.
      mpChart->removeSeries(series);
      delete series;
    }
  mSeries.erase(line);
}

void Qt5LinePlot::getStyleFor(boost::shared_ptr<MatData> data, QPen& pen, QBrush& brush) const
{
  const auto line = find(data);
  if (line == mSeries.end())
    LIRKA_THROW(NotFoundException, "Could not find the given data.");
  pen = line->series->pen();
  brush = line->series->brush();
}

void Qt5LinePlot::readConfiguration(const ConfigurationNode& node)
{
  // The stored names have to be read before they are applied. Lines that are appended later follow
  // them in doAppend().
  MultiPlotInterface::readConfiguration(node);
  for (const PlotSeriesData& line : mSeries)
    showAsStored(line);
}

void Qt5LinePlot::writeConfiguration(ConfigurationNode& node) const
{
  storeHiddenLines();
  MultiPlotInterface::writeConfiguration(node);
}

// Replaces the whole list by the names of the present lines that are hidden. It has to run before
// the parameters are written, or the configuration would get an older state.
void Qt5LinePlot::storeHiddenLines() const
{
  std::vector<std::string> hidden;
  for (const PlotSeriesData& line : mSeries)
    if (!line.series->isVisible())
      hidden.push_back(line.series->name().toStdString());
  mHiddenLines->setValue(hidden);
}

void Qt5LinePlot::timerEvent(QTimerEvent*)
{
  if (!isVisible() || mSeries.empty() || mIsConverting)
    return;
  // Ticks are skipped until conversionDone() resets this, so slow conversions lower the rate of
  // updates instead of piling up requests.
  mIsConverting = true;
  // The worker gets shared pointers of its own. Data then outlives a line that is detached
  // meanwhile, and the worker need not touch mSeries, which belongs to the GUI thread.
  std::vector<ConstMatDataPtr> vectors;
  for (const PlotSeriesData& line : mSeries)
    vectors.push_back(line.data);
  QMetaObject::invokeMethod(
    mWorker.get(), [worker = mWorker.get(), vectors, accepts = mAccepts0DData] { worker->convert(vectors, accepts); });
}

void Qt5LinePlot::conversionDone(const std::vector<detail::Line>& lines)
{
  mIsConverting = false;
  // An empty result leaves the lines and axes as they are and only tells the owner that the data
  // has changed.
  if (lines.empty())
    return dataChanged();
  math::Limits<double> x = detail::EMPTY_RANGE, y = x;
  for (const detail::Line& line : lines)
    if (const auto known = find(line.data); known != mSeries.end())
    {
      // Hidden lines still count for the x axis, but not for the y axis. Hiding a line therefore
      // never changes the horizontal range, while the others may use the whole height.
      x = unite(x, line.x);
      if (known->series->isVisible())
        y = unite(unite(y, line.y), heightsOf(known->marker));
      mpChart->axes(Qt::Horizontal).front()->setTitleText(QString::fromStdString(line.dimension));
    }
  updateAxes(x, y);
  const QSizeF area = mpChart->plotArea().size() / 2; // in steps of two pixels
  // With a plot area of 400 pixels and an x axis from 0 to 100, this width is 100 / 200 = 0.5. It
  // has to be computed after updateAxes(), as it depends on the new ranges.
  const QSizeF smallest(lengthOf(mpChart->axes(Qt::Horizontal).front()) / area.width(),
                        lengthOf(mpChart->axes(Qt::Vertical).front()) / area.height());
  for (const detail::Line& line : lines)
    if (const auto known = find(line.data); known != mSeries.end())
      replacePoints(*known->series, withoutTinySteps(line.points, smallest));
}

void Qt5LinePlot::updateAxes(math::Limits<double> x, const math::Limits<double>& y)
{
  // A single point has no extent, and setRange() would ignore it. At x = 0 it gets the range from
  // -0.5 to 0.5.
  if (x.lower == x.upper)
    x = withMargin(x);
  // When all lines are hidden, the range is empty and the last one stays. It is also kept up to
  // date under fixed limits, since fixYAxis() offers it as a start.
  if (y.lower <= y.upper)
    mDrawnValues = y;
  const QSizeF area = mpChart->plotArea().size();
  // Each number gets about 50 pixels of the width, or 25 of the height, with 10 ticks as the upper
  // bound: an area 300 pixels wide aims at 6.
  setRange(mpChart->axes(Qt::Horizontal).front(), x, std::min(area.width() / 50, 10.));
  setRange(mpChart->axes(Qt::Vertical).front(),
           mAutoscaling->getValue() ? withMargin(mDrawnValues) : mYLimits->getValue(),
           std::min(area.height() / 25, 10.));
  const bool hasRoomForTitles = height() > 8.5 * fontMetrics().height(); // beside the numbers
  for (QAbstractAxis* const axis : mpChart->axes())
  {
    axis->setGridLineVisible(mGrid->getValue());
    axis->setTitleVisible(hasRoomForTitles);
  }
  if (mpChart->legend()->isVisible() != mShowLegend->getValue())
    showLegend();
}

void Qt5LinePlot::showLegend()
{
  mpChart->legend()->setVisible(mShowLegend->getValue());
  // Dots have no title of their own. Their entries are hidden again each time, because changing
  // the visibility of the legend or of a series may bring them back.
  for (const PlotSeriesData& line : mSeries)
    if (line.marker)
      mpChart->legend()->markers(line.marker).front()->setVisible(false);
}

void Qt5LinePlot::toggle(const PlotSeriesData& line)
{
  const bool isVisible = !line.series->isVisible();
  line.series->setVisible(isVisible);
  if (line.marker)
    line.marker->setVisible(isVisible);
  const double alpha = isVisible ? 1 : 0.5;
  QLegendMarker* const name = mpChart->legend()->markers(line.series).front();
  // The chart hides the entry of a series together with the series. It has to remain, half
  // transparent, since a click on it is what brings the line back.
  name->setVisible(true);
  name->setLabelBrush(withAlpha(name->labelBrush(), alpha));
  name->setBrush(withAlpha(name->brush(), alpha));
  name->setPen(withAlpha(name->pen(), alpha));
  showLegend();
}

void Qt5LinePlot::showAsStored(const PlotSeriesData& line)
{
  // Equality means a contradiction here: the line is visible but listed as hidden, or hidden but
  // not listed. Only then is it toggled, so repeated calls change nothing.
  if (line.series->isVisible() == contains(mHiddenLines->getValue(), line.series->name().toStdString()))
    toggle(line);
}

void Qt5LinePlot::contextMenuEvent(QContextMenuEvent* event)
{
  auto* const menu = new QMenu(this);
  menu->setAttribute(Qt::WA_DeleteOnClose);
  addOption(*menu, "legend", mShowLegend->getValue(), [this](bool show) { mShowLegend->setValue(show); });
  addOption(*menu, "grid", mGrid->getValue(), [this](bool show) { mGrid->setValue(show); });
  addOption(*menu, "fixed y axis scaling", !mAutoscaling->getValue(), [this](bool fix) { fixYAxis(fix); });
  // Only plots that accept single values offer this, and the option is marked when the size
  // differs from the default.
  if (mAccepts0DData)
    addOption(*menu, "history buffer size", getSamplingSize() != DEFAULT_SAMPLING_SIZE,
              [this](bool fix) { fixSamplingSize(fix); });
  menu->popup(event->globalPos());
}

void Qt5LinePlot::fixYAxis(bool fix)
{
  if (!fix)
    return mAutoscaling->setValue(true);
  // Automatic scaling stays on until limits arrive. The dialog starts from the range of the
  // values, without the margin that the axis adds.
  askForLimits(this, mDrawnValues, [this](const math::Limits<double>& limits) {
    mYLimits->setValue(limits);
    mAutoscaling->setValue(false);
  });
}

void Qt5LinePlot::fixSamplingSize(bool fix)
{
  if (!fix)
    return mSamplingSize->setValue(DEFAULT_SAMPLING_SIZE);
  auto* const dialog = new QInputDialog(this);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setLabelText("sampling size:");
  dialog->setInputMode(QInputDialog::IntInput);
  // The same bounds as those of the parameter, so that it can take every number from the dialog.
  dialog->setIntRange(1, LARGEST_SAMPLING_SIZE);
  dialog->setIntValue(getSamplingSize());
  connect(dialog, &QInputDialog::intValueSelected, this,
          [this](int size) { choose(this, [=] { mSamplingSize->setValue(size); }); });
  dialog->open();
}
}
