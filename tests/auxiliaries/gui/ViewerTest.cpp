/*
 * Checks viewers in a running window system: the pictures they give to grabbers, how often they
 * draw, how their camera moves and how window geometry is stored. Redrawing happens in the event
 * loop of the main thread, so most tests change something and then let waitWithEvents handle
 * events until the effect is seen. Grabber reads pictures under the viewer's lock, and Prepared
 * counts how often an object is initialised and drawn. Where the exact number of timer events
 * matters, the test sends them itself.
 */
#include "auxiliaries/gui/Viewer.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/gl/Block.h"
#include "auxiliaries/gl/Scene.h"
#include "auxiliaries/gui/windowGeometry.h"
#include "tests/waitFor.h"

#include <QApplication>
#include <QGLViewer/manipulatedCameraFrame.h>
#include <QKeyEvent>
#include <QLibrary>
#include <QOpenGLContext>
#include <QTimer>
#include <QWindow>
#include <gtest/gtest.h>

using namespace lirka::aux;
using namespace lirka::aux::gui;

namespace
{
// Handles the pending events before each look at the condition. Without that the viewers, which
// live in this thread, would stand still during the wait.
bool waitWithEvents(const std::function<bool()>& condition)
{
  return waitFor([&] {
    QCoreApplication::processEvents();
    return condition();
  });
}

// The block is pure blue and 1 wide, 1 deep and 3 high. Grabbers recognise it by this colour.
boost::shared_ptr<gl::Scene> sceneWithBlock()
{
  const auto scene = boost::make_shared<gl::Scene>();
  scene->addObjectVisualization(
    boost::make_shared<gl::Block>(boost::make_shared<LocalCoordinateFrame>(), 1, 1, 3, 0, 0, 1));
  return scene;
}

/// Grabs as another thread would.
class Grabber
{
public:
  // Registers for its whole lifetime, so it must be destroyed before its viewer. A viewer accepts
  // one grabber at a time.
  explicit Grabber(Viewer& viewer) : mViewer(viewer), mLock(viewer.registerGrabber()) {}
  ~Grabber() { mViewer.deregisterGrabber(mLock); }

  cv::Mat grab() const
  {
    const QReadLocker locker(mLock);
    // The copy is made while the lock is held, because the viewer may draw into its own image
    // again as soon as it is released.
    return mViewer.grabImage().clone();
  }

  // Demands the exact size and a blue pixel in the middle. OpenCV stores blue first, and the limit
  // of 100 leaves room for shading.
  bool sees(const QSize& size) const
  {
    const cv::Mat picture = grab();
    if (picture.size() != cv::Size(size.width(), size.height()) || picture.type() != CV_8UC3)
      return false;
    const cv::Vec3b middle = picture.at<cv::Vec3b>(picture.rows / 2, picture.cols / 2);
    return middle[0] > 100 && middle[1] == 0 && middle[2] == 0;
  }

private:
  Viewer& mViewer;
  QReadWriteLock* const mLock;
};

/// Stands on a screen with small pixels, two of which make one of the desktop.
class DenseViewer : public Viewer
{
public:
  using Viewer::Viewer;

protected:
  int metric(PaintDeviceMetric metric) const override
  {
    // Qt asks for the ratio both as an integer and as a scaled number that allows fractions. The
    // two answers must agree on 2.
    if (metric == PdmDevicePixelRatioScaled)
      return static_cast<int>(2 * devicePixelRatioFScale());
    return metric == PdmDevicePixelRatio ? 2 : Viewer::metric(metric);
  }
};

/// Takes the window off the screen as window managers do with those on another desktop: for Qt it stays visible.
void takeOffTheScreen(const QWidget& window)
{
  // The library is loaded at run time, so the tests need not be linked with it. The window must
  // belong to an X11 display, since its id is used as one of X11.
  QLibrary x11("X11", 6);
  void* const display = reinterpret_cast<void* (*)(const char*)>(x11.resolve("XOpenDisplay"))(nullptr);
  reinterpret_cast<int (*)(void*, WId)>(x11.resolve("XUnmapWindow"))(display, window.winId());
  // Requests wait in a buffer of this separate connection, and closing it sends them.
  reinterpret_cast<int (*)(void*)>(x11.resolve("XCloseDisplay"))(display);
}

/// Notes who prepares it, and how often it is drawn.
class Prepared : public gl::ObjectVisualization
{
public:
  Prepared() : ObjectVisualization(boost::make_shared<LocalCoordinateFrame>(), "prepared", 1, 0, 0) {}

  void initializeGl() override
  {
    // Calls without a current context or from another thread are not counted, so count shows only
    // preparations that can have worked.
    if (QOpenGLContext::currentContext() && QThread::currentThread() == qApp->thread())
      ++count;
  }
  void draw() override { ++pictures; }

  int count = 0, pictures = 0;
};
}

TEST(ViewerTest, grabbersSeeTheSceneWhetherOrNotTheViewerIsShown)
{
  Viewer viewer(sceneWithBlock(), false);
  // With azimuth 90 degrees and elevation 0 the camera looks along the y axis, straight at the
  // block.
  viewer.changeCameraOrientation(CV_PI / 2, 0);
  viewer.startRedrawing();
  const Grabber grabber(viewer);
  viewer.resize(200, 100);
  EXPECT_TRUE(waitWithEvents([&] { return grabber.sees({200, 100}); })) << "It was never shown.";
  viewer.resize(120, 90);
  EXPECT_TRUE(waitWithEvents([&] { return grabber.sees({120, 90}); }));
  viewer.show();
  viewer.resize(300, 200);
  EXPECT_TRUE(waitWithEvents([&] { return grabber.sees({300, 200}); }));
  takeOffTheScreen(viewer);
  // Qt still takes the widget as visible, so only the exposure of its window tells that it is off
  // the screen.
  EXPECT_TRUE(waitWithEvents([&] { return !viewer.windowHandle()->isExposed(); }));
  // Turning round makes the block vanish only if new pictures are still drawn. An old one would go
  // on showing it.
  viewer.changeCameraOrientation(-CV_PI / 2, 0);
  EXPECT_TRUE(waitWithEvents([&] { return !grabber.sees({300, 200}); })) << "It has turned away.";
  viewer.changeCameraOrientation(CV_PI / 2, 0);
  // The block is back in view before the viewer is closed, and the new size proves that the
  // picture was drawn after that.
  viewer.close();
  EXPECT_FALSE(viewer.isVisible());
  viewer.resize(200, 100);
  EXPECT_TRUE(waitWithEvents([&] { return grabber.sees({200, 100}); }));
}

TEST(ViewerTest, grabbersSeeTheSameOnScreensWithSmallPixels)
{
  DenseViewer viewer(sceneWithBlock(), false);
  viewer.changeCameraOrientation(CV_PI / 2, 0);
  viewer.startRedrawing();
  const Grabber grabber(viewer);
  viewer.resize(300, 200);
  viewer.show();
  // The size is given in pixels of the desktop: grabbers get 300 x 200, although the screen uses
  // 600 x 400 pixels for it.
  EXPECT_TRUE(waitWithEvents([&] { return viewer.windowHandle()->isExposed() && grabber.sees({300, 200}); }));
  // The mouse position counts in pixels of the desktop too, so (150, 100) is the middle. The block
  // is 1 deep around the origin, which puts its front at y = -.5.
  const qglviewer::Vec place = viewer.findPointUnder({150, 100});
  EXPECT_NEAR(-.5, place.y, .01) << "This is the front of the block.";
}

TEST(ViewerTest, servesOneGrabberAtATime)
{
  Viewer viewer(false);
  QReadWriteLock* const lock = viewer.registerGrabber();
  EXPECT_TRUE(lock);
  EXPECT_FALSE(viewer.registerGrabber());
  QReadWriteLock foreign;
  // The failed attempt must leave the real grabber registered, or the next line would throw as
  // well.
  EXPECT_THROW(viewer.deregisterGrabber(&foreign), NotFoundException);
  viewer.deregisterGrabber(lock);
  // Nobody is registered now, and a null lock must not pass for the missing one.
  EXPECT_THROW(viewer.deregisterGrabber(nullptr), NotFoundException);
  EXPECT_TRUE(viewer.registerGrabber());
}

TEST(ViewerTest, preparesObjectsOnceForEachViewer)
{
  const auto scene = boost::make_shared<gl::Scene>();
  Viewer first(scene, false), second(scene, false);
  const auto early = boost::make_shared<Prepared>(), late = boost::make_shared<Prepared>(),
             foreign = boost::make_shared<Prepared>();
  scene->addObjectVisualization(early);
  EXPECT_EQ(0, early->count) << "There is no context yet.";
  first.show();
  second.show();
  // Each viewer has a context of its own and prepares the object there when it is first shown,
  // hence 2.
  EXPECT_TRUE(waitWithEvents([&] { return early->count == 2; }));
  scene->addObjectVisualization(late);
  // Both contexts exist by now, so adding an object in this thread prepares it at once, without
  // any events.
  EXPECT_EQ(2, late->count);
  // The other thread cannot use the contexts of the viewers, so preparing this object is left to
  // their next redrawing.
  std::thread([&] { scene->addObjectVisualization(foreign); }).join();
  first.startRedrawing();
  second.startRedrawing();
  EXPECT_TRUE(waitWithEvents([&] { return foreign->count == 2; }));
  EXPECT_EQ(2, early->count);
}

TEST(ViewerTest, restsWhileNobodySeesItsPicture)
{
  const auto scene = boost::make_shared<gl::Scene>();
  const auto object = boost::make_shared<Prepared>();
  scene->addObjectVisualization(object);
  Viewer viewer(scene, false);
  viewer.show();
  viewer.startRedrawing();
  EXPECT_TRUE(waitWithEvents([&] { return object->pictures > 1; }));
  viewer.hide();
  // Pictures drawn up to the moment of hiding do not count.
  object->pictures = 0;
  int ticks = 0;
  QTimer timer;
  QObject::connect(&timer, &QTimer::timeout, [&] { ++ticks; });
  timer.start(25);
  // Six ticks of 25 ms give the viewer about 150 ms in which it might draw by mistake.
  EXPECT_TRUE(waitWithEvents([&] { return ticks > 5; }));
  EXPECT_EQ(0, object->pictures);
  viewer.show();
  EXPECT_TRUE(waitWithEvents([&] { return object->pictures > 1; }));
}

TEST(ViewerTest, drawsSeldomWhileNothingMoves)
{
  const auto scene = sceneWithBlock();
  const auto object = boost::make_shared<Prepared>();
  scene->addObjectVisualization(object);
  Viewer viewer(scene, false);
  viewer.show();
  viewer.startRedrawing();
  bool isMoving = false;
  int ticks = 0;
  QTimer timer;
  QObject::connect(&timer, &QTimer::timeout, [&] {
    ++ticks;
    // The block was added first and has index 0. Its x runs through 0, .1, .2, .3 and .4, so it
    // has moved at each tick.
    if (isMoving)
      scene->getObjectVisualization(0)->getLocalCoordinateFrame()->setTranslation({.1f * float(ticks % 5), 0, 0});
  });
  timer.start(25);
  // Counts the pictures drawn during 20 ticks of 25 ms, that is in about half a second.
  const auto countPictures = [&] {
    object->pictures = ticks = 0;
    waitWithEvents([&] { return ticks >= 20; });
    return object->pictures;
  };
  // Measures again until one half second is calm enough, since showing the window causes pictures
  // of its own.
  EXPECT_TRUE(waitWithEvents([&] { return countPictures() < 8; }));
  isMoving = true;
  EXPECT_TRUE(waitWithEvents([&] { return countPictures() > 12; }));
}

TEST(ViewerTest, escapeLeavesOtherWindowsOpenAndKeepsTheCamera)
{
  QWidget window;
  window.show();
  {
    // The inner scope destroys this viewer before the next one is made, so the position must
    // outlive the object that had it.
    Viewer viewer(true);
    viewer.show();
    viewer.changeCameraPosition(1, 2, 3);
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    QCoreApplication::sendEvent(&viewer, &escape);
    EXPECT_FALSE(viewer.isVisible());
  }
  EXPECT_TRUE(window.isVisible());
  Viewer next(true);
  next.show();
  EXPECT_LT((next.camera()->position() - qglviewer::Vec(1, 2, 3)).norm(), 1e-6);
  // QGLViewer would by default store its state in this file in the working directory.
  EXPECT_FALSE(QFile::exists(".qglviewer.xml"));
}

TEST(ViewerTest, keepsNoProgramRunningByItsHelp)
{
  gui::Viewer viewer(false);
  QKeyEvent key(QEvent::KeyPress, Qt::Key_H, Qt::NoModifier);
  QApplication::sendEvent(&viewer, &key);
  const QWidgetList windows = QApplication::topLevelWidgets();
  // The viewer itself is never shown, so a visible window must be the help that the key has
  // opened.
  const auto help = std::find_if(windows.begin(), windows.end(), [](const QWidget* w) { return w->isVisible(); });
  ASSERT_NE(windows.end(), help);
  // Qt quits when the last window with this attribute is closed. A help window that had it would
  // keep the program alive after all others are gone.
  EXPECT_FALSE((*help)->testAttribute(Qt::WA_QuitOnClose));
}

TEST(ViewerTest, announcesEachMoveOfTheCameraOnce)
{
  Viewer viewer(false);
  QStringList announced;
  QObject::connect(&viewer, &Viewer::cameraMoved, [&] { announced << "moved"; });
  QObject::connect(&viewer, &Viewer::updated, [&] { announced << "updated"; });
  // The redrawing is not started, so these hand-made events are the only ticks and the signals can
  // be counted exactly.
  QTimerEvent tick(0);
  QCoreApplication::sendEvent(&viewer, &tick);
  EXPECT_TRUE(announced.empty());
  // Position and direction change between two ticks, which must yield a single announcement.
  viewer.changeCameraPosition(1, 1, 1);
  viewer.changeCameraOrientation(1, .5);
  QCoreApplication::sendEvent(&viewer, &tick);
  // A shift by a millionth is too small to count as a move, so the third tick stays silent.
  viewer.changeCameraPosition(1 + 1e-6, 1, 1);
  QCoreApplication::sendEvent(&viewer, &tick);
  EXPECT_EQ(QStringList({"moved", "updated"}), announced);
  EXPECT_LT((viewer.camera()->viewDirection()
             - qglviewer::Vec(std::cos(1) * std::cos(.5), std::sin(1) * std::cos(.5), std::sin(.5)))
              .norm(),
            1e-6);
}

TEST(ViewerTest, turnsToTheAzimuthHoweverSteepItLooks)
{
  Viewer viewer(false);
  // At an elevation of 90 degrees up or down the view direction is vertical and says nothing about
  // the azimuth. The vector to the right still does: for azimuth .5 it is (sin .5, -cos .5, 0).
  for (const double elevation : {-CV_PI / 2, -1., 0., CV_PI / 2})
    for (const double azimuth : {.5, -2.})
    {
      viewer.changeCameraOrientation(azimuth, elevation);
      const qglviewer::Vec right(std::sin(azimuth), -std::cos(azimuth), 0);
      EXPECT_LT((viewer.camera()->rightVector() - right).norm(), 1e-6) << azimuth << ", " << elevation;
      EXPECT_NEAR(std::sin(elevation), viewer.camera()->viewDirection().z, 1e-6);
    }
}

TEST(ViewerTest, showsSmallAndTallRobotsFirst)
{
  const Viewer viewer(false);
  const auto heightInPicture = [&](double height) { // from -1 at its lower edge to 1
    const qglviewer::Vec place = viewer.camera()->cameraCoordinatesOf({0, 0, height});
    // In its own coordinates the camera looks along -z with y upwards. Dividing by the distance
    // and by the tangent of half the field of view gives 1 at the upper edge.
    return place.y / -place.z / std::tan(viewer.camera()->fieldOfView() / 2);
  };
  // The range from -1 to 1 makes -.5 a quarter of the picture's height, so the ground must appear
  // above the lowest quarter.
  EXPECT_GT(heightInPicture(0), -.5) << "They would stand at the lower edge, and the whole scene would be a line.";
  EXPECT_LT(heightInPicture(1.6), 1) << "Tall ones would lack their upper half.";
}

TEST(ViewerTest, keepsTheHorizonLevelWhenUsersTurnIt)
{
  Viewer viewer(false);
  viewer.resize(600, 300);
  viewer.show();
  ASSERT_TRUE(waitWithEvents([&] { return viewer.isValid(); }));
  const auto send = [&](QEvent::Type type, const QPointF& place, Qt::MouseButtons buttons) {
    // No button causes a move, but the left one is still held down, which the last argument but
    // one tells. On release it is the other way round.
    QMouseEvent event(type, place, type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, buttons, Qt::NoModifier);
    QCoreApplication::sendEvent(&viewer, &event);
  };
  const qglviewer::Vec before = viewer.camera()->viewDirection();
  send(QEvent::MouseButtonPress, {200, 200}, Qt::LeftButton);
  send(QEvent::MouseMove, {250, 210}, Qt::LeftButton);
  send(QEvent::MouseMove, {300, 220}, Qt::LeftButton);
  send(QEvent::MouseButtonRelease, {300, 220}, Qt::NoButton);
  // The drag must really have turned the camera, otherwise the level horizon below would prove
  // nothing.
  EXPECT_GT((viewer.camera()->viewDirection() - before).norm(), .1);
  // The horizon is level exactly when the vector to the right has no vertical part.
  EXPECT_NEAR(0, viewer.camera()->rightVector().z, 1e-6);
  EXPECT_FALSE(viewer.camera()->frame()->isSpinning()) << "It would go on turning, and tilt.";
}

TEST(ViewerTest, storesWhereItIs)
{
  QWidget window;
  // The window becomes the parent and deletes the viewer, which is why it is made with new and not
  // deleted here.
  auto* const viewer = new Viewer(false);
  viewer->setParent(&window);
  window.setGeometry(10, 20, 400, 300);
  viewer->changeCameraPosition(.1, 2, 3);
  ConfigurationNode node;
  viewer->writeToConfiguration(node, QPoint(800, 600));
  // What is stored is the geometry of the surrounding window, relative to the size of the editor.
  // With the same size it must come back unchanged.
  EXPECT_EQ(QRect(10, 20, 400, 300), readGeometry(node, QSize(800, 600)));
  EXPECT_EQ(.1, node.get<double>("camera position x"));
  EXPECT_EQ(viewer->camera()->orientation()[3], node.get<double>("camera orientation 3"));
  // The label starts with x, y, width and height written one after the other: 10, 20, 400 and 300.
  EXPECT_EQ(0u, node.get<std::string>("viewerLabel").find("1020400300"));
  EXPECT_EQ(viewer->getViewerLabel(), node.get<std::string>("viewerLabel"));
}

TEST(ViewerTest, windowsStayWhereTheyAreHoweverOftenTheirFileIsOpened)
{
  const QSize editor(1370, 830);
  // Covers negative positions and many remainders: at i = -100 the window is 100 x 50 at (-100,
  // -200). With an editor of 1370 x 830 most divisions leave a fraction, and cutting it off would
  // shift windows by a pixel.
  for (int i = -100; i < 1000; ++i)
  {
    const QRect window(i, 2 * i, 200 + i, 150 + i % 300);
    ConfigurationNode node;
    writeGeometry(node, window, editor);
    ASSERT_EQ(window, readGeometry(node, editor));
  }
}

TEST(ViewerTest, windowsKeepTheirShapeInEditorsOfAnotherSize)
{
  struct Row
  {
    QSize stored, now;
    QRect expected;
  };
  // In the second row x grows by 1000 / 800 to 100 and y by 800 / 600 to 80. Width and height
  // share the factor 1.25, which gives 500 x 375, since 400 for the height would distort the
  // window. An editor size with a zero in it allows no factor, so the stored numbers are taken as
  // they are.
  const Row rows[]{
    {{800, 600}, {800, 600}, {80, 60, 400, 300}},
    {{800, 600}, {1000, 800}, {100, 80, 500, 375}},
    {{800, 600}, {1000, 0}, {80, 60, 400, 300}},
    {{0, 600}, {1000, 800}, {80, 60, 400, 300}},
  };
  for (const Row& row : rows)
  {
    ConfigurationNode node;
    writeGeometry(node, {80, 60, 400, 300}, row.stored);
    EXPECT_EQ(row.expected, readGeometry(node, row.now));
  }
}
