/*
 * Drives a surface plot through its real window. The fixture plots a 3x4 matrix, shows the plot
 * and picks the Q3DSurface out of the application's windows, so the tests can look at the graph
 * itself. They put a matrix into the shared data under its write lock, then run the event loop
 * until the graph's proxy reports the new shape, and only then check axes and points. Mouse and
 * wheel events go straight to the graph, while menu entries are found by their text and triggered.
 */
#include "auxiliaries/gui/Qt5SurfacePlot.h"

#include "auxiliaries/MatData.h"
#include "tests/waitWithEvents.h"

#include <QGuiApplication>
#include <QMenu>
#include <QMouseEvent>
#include <QtDataVisualization/Q3DCamera>
#include <QtDataVisualization/Q3DSurface>
#include <QtDataVisualization/Q3DTheme>
#include <gtest/gtest.h>

using namespace lirka::aux;
using namespace QtDataVisualization;

namespace
{
// Each element is 4 * row + column, so row 2, column 3 holds 11.
const cv::Mat PLANE = (cv::Mat1b(3, 4) << 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11);

class Qt5SurfacePlotTest : public testing::Test
{
protected:
  Qt5SurfacePlotTest()
  {
    // The plot is destroyed as soon as it emits this signal. A test that provokes it must not
    // touch the plot or its graph afterwards.
    QObject::connect(plot.get(), &gui::PlotInterface::dataChanged, [this] { plot.reset(); });
    plot->plot(data, "plane");
    plot->show();
  }

  void set(const cv::Mat& matrix)
  {
    const QWriteLocker lock(&data->getLock());
    data->setData(matrix);
  }

  // Takes the first surface among all windows, which is the right one as long as only one plot
  // exists. It throws because a reference cannot stand for "none".
  static Q3DSurface& findGraph()
  {
    for (QWindow* const window : QGuiApplication::allWindows())
      if (auto* const graph = qobject_cast<Q3DSurface*>(window))
        return *graph;
    throw std::logic_error("There is no graph.");
  }
  const QSurfaceDataProxy& points() const { return *graph.seriesList().front()->dataProxy(); }

  // The button is passed both as the cause of the event and as the one held down, so that a move
  // counts as dragging.
  void send(QEvent::Type type, const QPoint& place, Qt::MouseButton button)
  {
    QMouseEvent event(type, place, graph.mapToGlobal(place), button, button, {});
    QGuiApplication::sendEvent(&graph, &event);
  }
  void press(Qt::MouseButton button) { send(QEvent::MouseButtonPress, {9, 9}, button); }
  // The right press comes first, as for a user. The search then covers nested menus too, since
  // findChildren descends, and triggers the first action with this text. FAIL leaves only this
  // method, so the test goes on after an unknown name.
  void chooseFromMenu(const QString& name)
  {
    press(Qt::RightButton);
    QList<QAction*> actions;
    for (const QMenu* const menu : static_cast<QWidget&>(*plot).findChildren<QMenu*>())
      actions += menu->actions();
    for (QAction* const action : actions)
      if (action->text() == name)
        return action->trigger();
    FAIL() << name.toStdString();
  }
  // Sends one event per step, because 120 is Qt's angle for a single notch, and returns the font
  // size that results. The sign of steps gives the direction.
  int turnWheel(int steps)
  {
    for (int i = 0; i < std::abs(steps); ++i)
    {
      QWheelEvent event(QPoint(9, 9), QPoint(9, 9), {}, {0, steps > 0 ? 120 : -120}, {}, {}, {}, false);
      QGuiApplication::sendEvent(&graph, &event);
    }
    return graph.activeTheme()->font().pointSize();
  }

  // The order of these three members matters: they are initialised from top to bottom, and
  // findGraph throws unless the plot has already made its window.
  const MatDataPtr data = boost::make_shared<MatData>(PLANE);
  std::unique_ptr<gui::Qt5SurfacePlot> plot = std::make_unique<gui::Qt5SurfacePlot>();
  Q3DSurface& graph = findGraph();
};
}

TEST_F(Qt5SurfacePlotTest, showsValuesAsHeights)
{
  ASSERT_TRUE(waitWithEvents([&] { return points().rowCount() == 3; }));
  // The row becomes x, the column z and the value the height y. The axes end 0.001 beyond the 3
  // rows, the 4 columns and the values 0 to 11.
  EXPECT_EQ(QVector3D(2, 11, 3), points().itemAt(2, 3)->position());
  EXPECT_FLOAT_EQ(3.001, graph.axisX()->max());
  EXPECT_FLOAT_EQ(4.001, graph.axisZ()->max());
  EXPECT_FLOAT_EQ(-0.001, graph.axisY()->min());
  EXPECT_FLOAT_EQ(11.001, graph.axisY()->max());
  set((cv::Mat1d(2, 2) << NAN, 50000, 50000, INFINITY));
  // The matrices have 3, 2 and 4 rows, so the row count tells which of them the graph shows.
  ASSERT_TRUE(waitWithEvents([&] { return points().rowCount() == 2; }));
  // Only the two finite values may shape the axis. NAN and INFINITY must neither spoil its limits
  // nor widen them.
  EXPECT_GT(50000, graph.axisY()->min());
  EXPECT_NEAR(50000, graph.axisY()->max(), 1);
  set((cv::Mat1d(4, 2) << 0, 1, 2, 3, 4, 5, 6, 7) / 1e5);
  ASSERT_TRUE(waitWithEvents([&] { return points().rowCount() == 4; }));
  // The margin has to shrink with the values: the 0.001 from above would be over ten times the
  // whole range of 7e-5.
  EXPECT_NEAR(7e-5, graph.axisY()->max(), 1e-6) << "The colours hardly differ.";
}

TEST_F(Qt5SurfacePlotTest, showsLongNumbersWholeInWideWindows)
{
  set(cv::Mat1f(1000, 1000, 0.f));
  ASSERT_TRUE(waitWithEvents([&] { return points().rowCount() == 1000; }));
  const QImage picture = graph.renderToImage(0, {300, 150});
  const QRect lastRow(0, picture.height() - 1, picture.width(), 1);
  // Labels that run over the lower edge would leave their colour in the last row, so this row must
  // look like the empty corner at (0, 0).
  const QImage border = picture.copy(lastRow);
  QImage white(border.size(), border.format());
  white.fill(picture.pixelColor(0, 0));
  // Two null images compare equal, so the comparison below would prove nothing without a picture.
  ASSERT_FALSE(picture.isNull());
  EXPECT_EQ(white, border);
}

TEST_F(Qt5SurfacePlotTest, buildsItsGraphOnlyWhenTheDataChanges) // which keeps a processor busy
{
  ASSERT_TRUE(waitWithEvents([&] { return points().rowCount() == 3; }));
  int built = 0;
  QObject::connect(&points(), &QSurfaceDataProxy::arrayReset, [&] { ++built; });
  // The first graph is complete before the counting starts. Three further conversions of the same
  // data must then pass without a reset.
  for (int conversions = 0; conversions < 3; ++conversions)
  {
    graph.axisY()->setLabelFormat("old"); // Each conversion writes it anew.
    ASSERT_TRUE(waitWithEvents([&] { return graph.axisY()->labelFormat() != "old"; }));
  }
  EXPECT_EQ(0, built);
  // Copies of a cv::Mat share their elements, so writing without clone would alter PLANE for the
  // other tests. Only one value changes, from 5 to 3, while the shape stays: the graph must notice
  // that as well.
  cv::Mat changed = PLANE.clone();
  changed.at<uchar>(1, 1) = 3;
  set(changed);
  EXPECT_TRUE(waitWithEvents([&] { return built == 1; }));
}

TEST_F(Qt5SurfacePlotTest, makesWayForAnotherPlotWhenTheDataIsNoPlane)
{
  set(cv::Mat1f(7, 1));
  // A single column spans no surface. The plot then emits dataChanged, and the handler of the
  // fixture drops it.
  EXPECT_TRUE(waitWithEvents([&] { return !plot; }));
  EXPECT_THROW(gui::Qt5SurfacePlot(boost::make_shared<Data>(), ""), gui::InvalidPlotData);
}

TEST_F(Qt5SurfacePlotTest, followsMouseAndMenu)
{
  Q3DCamera& camera = *graph.scene()->activeCamera();
  const QVector3D middle = camera.target(), corner(0.5, -1, 0.25);
  camera.setTarget(corner); // as the wheel does
  chooseFromMenu("RightHigh");
  EXPECT_EQ(Q3DCamera::CameraPresetRightHigh, camera.cameraPreset());
  EXPECT_FALSE(graph.isOrthoProjection());
  chooseFromMenu("reset perspective");
  // The reset view looks straight down, in parallel projection, at the target that was noted
  // before it was moved.
  EXPECT_EQ(90, camera.yRotation());
  EXPECT_EQ(-90, camera.xRotation());
  EXPECT_EQ(middle, camera.target());
  EXPECT_TRUE(graph.isOrthoProjection()) << "Peaks cover the labels.";
  chooseFromMenu("show grid");
  EXPECT_EQ(QSurface3DSeries::DrawSurfaceAndWireframe, graph.seriesList().front()->drawMode());
  chooseFromMenu("bold font");
  EXPECT_TRUE(graph.activeTheme()->font().bold());
  press(Qt::LeftButton);
  send(QEvent::MouseMove, {200, 100}, Qt::LeftButton);
  EXPECT_NE(-90, camera.xRotation());
  EXPECT_EQ(154, turnWheel(3));
  // The font stops shrinking at 100 and surplus steps are forgotten: one step back leads to 102 at
  // once.
  EXPECT_EQ(100, turnWheel(50));
  EXPECT_EQ(102, turnWheel(-1));
  camera.setTarget(corner);

  ConfigurationNode settings;
  plot->writeConfiguration(settings);
  const float rotation = camera.xRotation();
  // Everything that was stored is changed before it is read back, otherwise the checks would hold
  // even if reading did nothing.
  chooseFromMenu("RightHigh");
  chooseFromMenu("bold font");
  turnWheel(-9);
  plot->readConfiguration(settings);
  EXPECT_EQ(rotation, camera.xRotation());
  EXPECT_EQ(corner, camera.target());
  EXPECT_TRUE(graph.isOrthoProjection());
  EXPECT_TRUE(graph.activeTheme()->font().bold());
  EXPECT_EQ(102, graph.activeTheme()->font().pointSize());
}
