/*
 * Draws a matrix as a coloured surface and keeps it up to date while the matrix changes. plot()
 * only stores the matrix and starts a timer. A tick that finds the widget visible and no
 * conversion under way has the worker convert the matrix in its own thread; conversionDone() then
 * fits the axes and replaces the points if they differ. mIsConverting joins the two ends, so that
 * no second conversion is queued behind a slow one. The graph must exist before its series, which
 * the constructor sees to.
 */
#include "auxiliaries/gui/Qt5SurfacePlot.h"

#include "auxiliaries/gui/Qt5SurfacePlotInputHandler.h"
#include "auxiliaries/gui/addOption.h"
#include "auxiliaries/gui/detail/Qt5SurfacePlotWorker.h"
#include "auxiliaries/gui/hasOpenGL.h"
#include "auxiliaries/gui/toMatData.h"

#include <QtDataVisualization/Q3DCamera>
#include <QtDataVisualization/Q3DSurface>
#include <QtDataVisualization/Q3DTheme>

namespace lirka::aux::gui
{
using namespace QtDataVisualization;

namespace
{
// Milliseconds between two looks at the matrix, thus about 16 a second at most. Ticks during a
// conversion are dropped, not made up for.
constexpr int REFRESH_INTERVAL = 60;

/// The zoom in percent leaves room for the labels.
struct Perspective
{
  const char* name;
  float zoom;
  Q3DCamera::CameraPreset preset;
  // Both angles count only with CameraPresetNone: resetPerspective() leaves them to the preset
  // otherwise.
  float xRotation = 0;
  float yRotation = 0;
};
/// The first one is the default.
constexpr std::array<Perspective, 5> PERSPECTIVES{
  {{"DirectlyAbove", 62, Q3DCamera::CameraPresetNone, 270, 90},
   {"RightHigh", 52, Q3DCamera::CameraPresetRightHigh},
   {"IsometricRightHigh", 50, Q3DCamera::CameraPresetIsometricRightHigh},
   {"LeftHigh", 52, Q3DCamera::CameraPresetLeftHigh},
   {"IsometricLeftHigh", 50, Q3DCamera::CameraPresetIsometricLeftHigh}}};

QLinearGradient heightColors()
{
  QLinearGradient colors;
  // Stops are fractions of the height axis, because the series uses a range gradient: with heights
  // from 0 to 10, a height of 5 is yellow.
  colors.setStops(
    {{0, Qt::blue}, {0.16, Qt::cyan}, {0.33, Qt::green}, {0.5, Qt::yellow}, {0.67, Qt::red}, {1, Qt::darkRed}});
  return colors;
}

/// Axes begin a little below 0, which would be labelled "-0.0".
class LabelFormatter : public QValue3DAxisFormatter
{
  // The renderer works on copies that it gets through this method. Without it they would be of the
  // base class.
  QValue3DAxisFormatter* createNewInstance() const override { return new LabelFormatter; }
  QString stringForValue(qreal value, const QString& format) const override
  {
    const QString label = QValue3DAxisFormatter::stringForValue(value, format);
    // With "%.1f", -0.001 gives "-0.0", which reads as 0 and loses its sign, while -0.3 keeps it.
    return value < 0 && label.toDouble() == 0 ? label.mid(1) : label;
  }
};

// Nothing is freed here: the axis owns its formatter, and the graph owns the axis once it has been
// set.
QValue3DAxis* createAxis(float labelRotation)
{
  auto* const axis = new QValue3DAxis;
  axis->setFormatter(new LabelFormatter);
  axis->setLabelFormat("%.1f");
  axis->setLabelAutoRotation(labelRotation);
  return axis;
}

/// From above, the labels of all heights would lie upon each other. Otherwise they differ, however flat the surface is.
QString heightFormat(const Q3DCamera& camera, const math::Limits<double>& heights)
{
  const double range = heights.upper - heights.lower;
  // A range of 0.02 gives ceil(1 + 1.7) = 3 decimals; one of 50 gives 0, which is raised to 1. A
  // range of 0 has no finite logarithm and takes 1 directly.
  const int decimals = range > 0 ? std::clamp(static_cast<int>(std::ceil(1 - std::log10(range))), 1, 10) : 1;
  // arg() replaces the %1, which leaves a format such as "%.3f". The angle is read when a
  // conversion ends, so labels follow a turn of the camera only then.
  return camera.yRotation() > 80 ? QString(" ") : QString("%.%1f").arg(decimals);
}

/// Axes have the precision of floats, and equal ends would hide the surface.
void setRange(QValue3DAxis* axis, double lower, double upper)
{
  const double small = 0.001 * (lower < upper ? std::min(1., upper - lower) : 1); // Colours span the axis.
  // Heights from 0 to 4 get a margin of 0.001. If both ends are 1000000, a float could not hold so
  // small a step, and the second term makes the margin 1.
  const double margin = std::max(small, 1e-6 * std::max(std::abs(lower), std::abs(upper)));
  axis->setRange(lower - margin, upper + margin);
}

/// Labels of the shorter side would otherwise cover each other.
void setLabelCount(QValue3DAxis* axis, int size, int longestSize)
{
  // The longer side gets 4 segments. With sizes 30 and 100 the shorter one gets 4 * 30 / 100 = 1,
  // and the maximum keeps still shorter ones from 0. longestSize must not be 0.
  axis->setSegmentCount(std::max(1, 4 * size / longestSize));
}

// Rows are held by pointer, so their points are compared one by one. A different number of rows or
// columns counts as a change as well.
bool isSame(const QSurfaceDataArray& left, const QSurfaceDataArray& right)
{
  const auto hasSamePlace = [](const QSurfaceDataItem& one, const QSurfaceDataItem& other) {
    return one.position() == other.position();
  };
  return std::equal(left.begin(), left.end(), right.begin(), right.end(),
                    [&](const QSurfaceDataRow* one, const QSurfaceDataRow* other) {
                      return std::equal(one->begin(), one->end(), other->begin(), other->end(), hasSamePlace);
                    });
}
}

Qt5SurfacePlot::Qt5SurfacePlot(QWidget* parent) : PlotInterface(parent)
{
  // This comes before the thread starts: the destructor does not run for an object whose
  // constructor threw, and nobody would stop the thread.
  if (!hasOpenGL())
    LIRKA_THROW(InvalidPlotData, "Surfaces cannot be shown here: this display has no OpenGL.");
  createGraph();
  createSeries();
  mWorker = std::make_unique<detail::Qt5SurfacePlotWorker>(*this);
  // invokeMethod() runs its work in the thread that the worker belongs to. Without the move,
  // convert() would hold up the user interface.
  mWorker->moveToThread(&mWorkerThread);
  mWorkerThread.start(QThread::LowPriority);
}

Qt5SurfacePlot::Qt5SurfacePlot(ConstDataPtr data, const std::string& title, QWidget* parent) : Qt5SurfacePlot(parent)
{
  // The other constructor has finished by now, so the destructor still stops the thread if this
  // throws.
  plot(data, title);
}

Qt5SurfacePlot::~Qt5SurfacePlot()
{
  // A conversion that is already running ends first; wait() blocks until then, so that the worker
  // does not outlast what it uses.
  mWorkerThread.quit();
  mWorkerThread.wait();
  // Its container would take its surface away first. It would then free its OpenGL objects in the context of some other
  // plot, which would stay black.
  delete mpSurface;
}

void Qt5SurfacePlot::createGraph()
{
  mpSurface = new Q3DSurface;
  mpSurface->setActiveInputHandler(new Qt5SurfacePlotInputHandler(this));
  mpSurface->setShadowQuality(QAbstract3DGraph::ShadowQualityNone);
  resetPerspective(0);
  Q3DTheme* const theme = mpSurface->activeTheme();
  // Ambient light alone makes a colour depend on the height and not on the slope.
  theme->setAmbientLightStrength(1);
  theme->setHighlightLightStrength(0);
  theme->setLightStrength(0);
  theme->setLabelBorderEnabled(false);
  theme->setLabelBackgroundEnabled(false);
  theme->setGridEnabled(false);
  QFont font = theme->font();
  font.setPointSize(160);
  theme->setFont(font);
  setBold(mBold);
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 17); // for the handle that resizes the window, which the surface would hide
  // Q3DSurface is a window and not a widget, so it needs a container to stand in a layout.
  layout->addWidget(createWindowContainer(mpSurface));
}

void Qt5SurfacePlot::createSeries()
{
  mpSurface->setAxisX(createAxis(30));
  mpSurface->setAxisY(createAxis(90));
  mpSurface->setAxisZ(createAxis(30));
  mpSurface->axisY()->setSegmentCount(2); // Graphs are flat: more labels would cover each other.
  auto* const series = new QSurface3DSeries(new QSurfaceDataProxy);
  series->setDrawMode(QSurface3DSeries::DrawSurface);
  series->setFlatShadingEnabled(series->isFlatShadingSupported());
  // For a surface, the mesh is the marker of the selected point.
  series->setMesh(QAbstract3DSeries::MeshCube);
  series->setBaseGradient(heightColors());
  series->setColorStyle(Q3DTheme::ColorStyleRangeGradient);
  mpSurface->addSeries(series);
}

void Qt5SurfacePlot::plot(ConstDataPtr data, const std::string&)
{
  // Should the cast fail with an exception, no earlier matrix stays behind, and timerEvent() has
  // nothing to draw.
  mData = nullptr;
  mData = toMatData(data, "Could not cast to lirka::aux::MatData in lirka::aux::gui::Qt5SurfacePlot::plot.");
  // One timer serves all later calls, which merely exchange the matrix.
  if (mTimerId == 0)
    mTimerId = startTimer(REFRESH_INTERVAL, Qt::CoarseTimer);
}

void Qt5SurfacePlot::timerEvent(QTimerEvent*)
{
  if (!isVisible() || !mData || mIsConverting)
    return;
  mIsConverting = true;
  // The call is queued and returns at once. The lambda holds its own shared pointer, so the matrix
  // outlives the conversion even if plot() replaces mData meanwhile.
  QMetaObject::invokeMethod(mWorker.get(), [worker = mWorker.get(), data = mData] { worker->convert(*data); });
}

void Qt5SurfacePlot::conversionDone(detail::Surface* surface)
{
  // Cleared before either way out, or timerEvent() would never convert again.
  mIsConverting = false;
  if (!surface)
    return dataChanged();
  const QSurfaceDataArray& points = *surface->points;
  // There must be at least one row. With 4 rows and 6 columns, x ends just above 4 and has 4 * 4 /
  // 6 = 2 segments, while z ends just above 6 and has 4.
  const int rows = points.size(), columns = points.front()->size();
  setRange(mpSurface->axisX(), 0, rows);
  setLabelCount(mpSurface->axisX(), rows, std::max(rows, columns));
  setRange(mpSurface->axisY(), surface->range.lower, surface->range.upper);
  setRange(mpSurface->axisZ(), 0, columns);
  setLabelCount(mpSurface->axisZ(), columns, std::max(rows, columns));
  mpSurface->axisY()->setLabelFormat(heightFormat(*mpSurface->scene()->activeCamera(), surface->range));
  // The proxy owns the array it is given and frees its former one. Hence surface->points becomes
  // null on a change, and keeps its array otherwise.
  QSurfaceDataProxy& shown = *mpSurface->seriesList().front()->dataProxy();
  if (!isSame(*shown.array(), points)) // else the graph would be built anew all the time while the simulation stands
    shown.resetArray(std::exchange(surface->points, nullptr));
}

void Qt5SurfacePlot::showGrid(bool show)
{
  mShowGridLines = show;
  // These lines are the wireframe of the surface itself. The grid of the theme, behind the
  // surface, stays off.
  mpSurface->seriesList().front()->setDrawMode(show ? QSurface3DSeries::DrawSurfaceAndWireframe
                                                    : QSurface3DSeries::DrawSurface);
}

void Qt5SurfacePlot::setBold(bool bold)
{
  mBold = bold;
  // Starting from the present font keeps the size that the wheel or a configuration has set.
  QFont font = mpSurface->activeTheme()->font();
  font.setWeight(bold ? QFont::Bold : QFont::Normal);
  mpSurface->activeTheme()->setFont(font);
}

void Qt5SurfacePlot::resetPerspective(size_t index)
{
  // An index beyond the last perspective throws std::out_of_range before the camera is touched.
  const Perspective& perspective = PERSPECTIVES.at(index);
  Q3DCamera* const camera = mpSurface->scene()->activeCamera();
  camera->setZoomLevel(perspective.zoom);
  // From above, high places would otherwise cover the labels.
  mpSurface->setOrthoProjection(perspective.preset == Q3DCamera::CameraPresetNone);
  if (perspective.preset != Q3DCamera::CameraPresetNone)
    return camera->setCameraPreset(perspective.preset); // which sets the target as well
  camera->setXRotation(perspective.xRotation);
  camera->setYRotation(perspective.yRotation);
  camera->setTarget(QVector3D(0.4f, -1, 0)); // the floor, where the labels are: those of long numbers need room below
}

// Whatever the node lacks keeps its present value, so a partial configuration changes only what it
// names.
void Qt5SurfacePlot::readConfiguration(const ConfigurationNode& node)
{
  Q3DCamera* const camera = mpSurface->scene()->activeCamera();
  camera->setXRotation(node.get("x rotation", camera->xRotation()));
  camera->setYRotation(node.get("y rotation", camera->yRotation()));
  camera->setZoomLevel(node.get("zoom", camera->zoomLevel()));
  const QVector3D target = camera->target();
  camera->setTarget(
    {node.get("x target", target.x()), node.get("y target", target.y()), node.get("z target", target.z())});
  mpSurface->setOrthoProjection(node.get("parallel projection", mpSurface->isOrthoProjection()));
  QFont font = mpSurface->activeTheme()->font();
  // QFont accepts no size below 1.
  font.setPointSize(std::max(1, node.get("font size", font.pointSize())));
  mpSurface->activeTheme()->setFont(font);
  setBold(node.get("bold font", mBold));
  showGrid(node.get("show grid", mShowGridLines));
}

// Keys must match those of readConfiguration(). A chosen perspective is stored as the resulting
// angles, zoom and target, not by its name.
void Qt5SurfacePlot::writeConfiguration(ConfigurationNode& node) const
{
  const Q3DCamera& camera = *mpSurface->scene()->activeCamera();
  node.put("x rotation", camera.xRotation());
  node.put("y rotation", camera.yRotation());
  node.put("zoom", camera.zoomLevel());
  node.put("x target", camera.target().x());
  node.put("y target", camera.target().y());
  node.put("z target", camera.target().z());
  node.put("parallel projection", mpSurface->isOrthoProjection());
  node.put("font size", mpSurface->activeTheme()->font().pointSize());
  node.put("bold font", mBold);
  node.put("show grid", mShowGridLines);
}

void Qt5SurfacePlot::showContextMenu(const QPoint& globalPosition)
{
  auto* const menu = new QMenu(this);
  // popup() returns while the menu is still open, so the menu lives on the heap and frees itself
  // when closed.
  menu->setAttribute(Qt::WA_DeleteOnClose);
  menu->addAction("reset perspective", this, [this] { choose(this, [this] { resetPerspective(0); }); });
  QMenu* const perspectives = menu->addMenu("set perspective");
  for (size_t i = 0; i < PERSPECTIVES.size(); ++i)
    perspectives->addAction(PERSPECTIVES[i].name, this, [this, i] { choose(this, [=] { resetPerspective(i); }); });
  menu->addSeparator();
  addOption(*menu, "show grid", mShowGridLines, [this](bool show) { showGrid(show); });
  menu->addSeparator();
  addOption(*menu, "bold font", mBold, [this](bool bold) { setBold(bold); });
  menu->popup(globalPosition);
}
}

#include "moc_Qt5SurfacePlot.cpp"
