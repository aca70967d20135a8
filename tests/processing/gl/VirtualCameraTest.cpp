/*
 * Checks a step that films a shared 3D scene through a window of its own and finds the places in
 * the world under given pixels. One fixture puts a blue block under a camera that looks down from
 * 3 m; its tests trigger the step and process events in turn until the output fits, as the window
 * is drawn in the main thread while starts may come from others. Another fixture supplies a main
 * window as the editor, to check where camera windows open, which keys they obey and when the
 * editor counts as modified. Scene, clock and top-level windows are shared by the whole process,
 * so tests tidy them up.
 */
#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/annotation/ColorSpace.h"
#include "auxiliaries/gl/Block.h"
#include "auxiliaries/gl/Cylinder.h"
#include "auxiliaries/gl/GlobalScene.h"
#include "auxiliaries/gui/SceneControl.h"
#include "auxiliaries/gui/Viewer.h"
#include "tests/processing/groups.h"
#include "tests/waitFor.h"

#include <QAction>
#include <QApplication>
#include <QMainWindow>
#include <future>

/// Sends a key as the window system does, so that shortcuts work.
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject* target, ulong time, int key, Qt::KeyboardModifiers modifiers,
                                               const QString& text, bool isRepeated, ushort count);

using namespace lirka;
using namespace lirka::test;

namespace
{
const char* const PICTURE = "Image Matrix (RGB)";
const char* const PAIRS = "provide pixel to world transformation input/output pairs";

/// Those that steps have left end at once here, as in the event loop of a program.
QWidgetList windows()
{
  // processEvents alone does not reliably carry out deleteLater, so these events are sent
  // explicitly; otherwise closed windows would still be counted.
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  return QApplication::topLevelWidgets();
}

aux::gui::Viewer& findViewer()
{
  // Takes the first viewer in Qt's list, which has no set order, so it suits tests with a single
  // camera.
  for (QWidget* const window : windows())
    if (auto* const viewer = dynamic_cast<aux::gui::Viewer*>(window))
      return *viewer;
  throw std::runtime_error("There is no viewer.");
}

/// Is drawn after the others.
struct EndOfPicture : aux::gl::ObjectVisualization
{
  EndOfPicture() : ObjectVisualization(boost::make_shared<aux::LocalCoordinateFrame>(), "", 0, 0, 0) {}
  void draw() override
  {
    // The function is taken out before it is called, so it runs for one picture, even if it causes
    // another one to be drawn.
    if (react)
      std::exchange(react, nullptr)();
  }

  std::function<void()> react;
};

// The scene is shared and outlives a test, so the destructor empties it. The camera is declared
// last and therefore goes first; then mEndOfWindow delivers the deletion of the window that the
// camera leaves behind.
class VirtualCameraTest : public ::testing::Test
{
protected:
  VirtualCameraTest()
  {
    mScene->addObjectVisualization(mBlock);
    // Looks down at the middle of the scene from 3 m.
    parameter<aux::DoubleVectorParameter>("camera vertical")->setValue(std::vector<double>{-CV_PI / 2});
    setPosition(0, 0, 3);
  }
  ~VirtualCameraTest() override { mScene->clear(); }

  void setPosition(double x, double y, double z)
  {
    parameter<aux::DoubleVectorParameter>("camera position")->setValue(std::vector<double>{x, y, z});
  }

  template<class Parameter> boost::intrusive_ptr<Parameter> parameter(const char* name)
  {
    return boost::dynamic_pointer_cast<Parameter>(mCamera->getParameter(name));
  }

  /// Lets the camera film until the condition comes true.
  bool film(const std::function<bool()>& condition)
  {
    // Events and triggers alternate, because changed parameters and new pictures reach the output
    // after this thread has processed events. A false result means that the condition has not come
    // true in time.
    return waitFor([&] {
      QCoreApplication::processEvents();
      mCamera.trigger();
      return condition();
    });
  }

  /// On a thread of its own, as triggers do. The window may draw some pictures before it turns to anything else.
  static void start(proc::Step& camera)
  {
    const std::future<void> end = std::async(std::launch::async, [&] { camera.callOnStart(); });
    // For up to 15 rounds of 10 ms the window does nothing but repaint, so a start must not depend
    // on other events being handled first. After that, events run until the start has returned,
    // which it has to do before the reference to the camera ends.
    for (int i = 0; i < 15 && end.wait_for(std::chrono::milliseconds(10)) != std::future_status::ready; ++i)
      findViewer().repaint();
    while (end.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
      QCoreApplication::processEvents();
  }

  /// Whether the blue block is in the middle of a picture of this size.
  bool seesBlock(int rows, int columns)
  {
    // OpenCV sizes name the columns first. They are compared before any pixel is read, since an
    // empty picture has none. Channel 0 is blue and channel 2 is red.
    const cv::Mat picture = mCamera.output(PICTURE);
    return picture.size() == cv::Size(columns, rows) && picture.at<cv::Vec3b>(rows / 2, columns / 2)[0] > 100
           && picture.at<cv::Vec3b>(rows / 2, columns / 2)[2] == 0;
  }

  const boost::shared_ptr<aux::gl::GlobalScene> mScene = aux::Singleton<aux::gl::GlobalScene>::getInstance();
  const aux::gl::ObjectVisualizationPtr mBlock =
    boost::make_shared<aux::gl::Block>(boost::make_shared<aux::LocalCoordinateFrame>(), 1, 1, 1, 0, 0, 1);
  /// Else the window stays with its pictures, and repeated tests fill the memory.
  const aux::CallOnScopeExit mEndOfWindow{[] { windows(); }};
  StepTester mCamera{"lirka.processing.sources.VirtualCamera"};
};
}

TEST_F(VirtualCameraTest, filmsTheSceneWhetherOrNotItsWindowIsOpen)
{
  EXPECT_TRUE(film([&] { return seesBlock(256, 256); }));
  EXPECT_TRUE(mCamera->getOutput(PICTURE)->hasAnnotation<aux::annotation::ColorSpace>());
  parameter<aux::UIntVectorParameter>("output sizes")->setValue(std::vector<unsigned int>{120, 160});
  EXPECT_TRUE(film([&] { return seesBlock(120, 160); }));
  // The picture has to follow the scene even now that the window is hidden, which the vanishing
  // block shows.
  mCamera->callAction("show/hide viewport");
  EXPECT_FALSE(findViewer().isVisible());
  mBlock->setVisibility(false);
  EXPECT_TRUE(film([&] { return !seesBlock(120, 160); }));
}

TEST_F(VirtualCameraTest, showsThePresentSceneFromItsStartAndInEachCycleOfTheBatchMode)
{
  const auto clock = aux::globalClock();
  // The clock is shared with other tests, so the mode is reset even if the assertion in the loop
  // ends this one.
  const aux::CallOnScopeExit endBatchMode([&] { clock->setBatchMode(false); });
  const auto end = boost::make_shared<EndOfPicture>();
  mScene->addObjectVisualization(end);
  for (const bool isBatchMode : {false, true})
  {
    mBlock->setVisibility(true);
    ASSERT_TRUE(film([&] { return seesBlock(256, 256); }));
    clock->setBatchMode(isBatchMode);
    std::future<bool> seesFormerScene;
    // Runs while a picture is being drawn, after the block is already in it. The block is then
    // hidden, and another thread asks for a picture. The camera must not accept the one in
    // progress but has to wait for the next.
    end->react = [&] { // This picture still shows the block.
      mBlock->setVisibility(false);
      seesFormerScene = std::async(std::launch::async, [&] {
        if (isBatchMode)
          mCamera.trigger();
        else
          mCamera->callOnStart();
        return seesBlock(256, 256);
      });
      // Holds up the drawing for 50 ms, so that the other thread makes its request while the
      // outdated picture is still unfinished.
      seesFormerScene.wait_for(std::chrono::milliseconds(50));
    };
    // The future is invalid until the reaction has run, and asking it for its state before that is
    // not allowed.
    while (!seesFormerScene.valid() || seesFormerScene.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
      QCoreApplication::processEvents();
    EXPECT_FALSE(seesFormerScene.get()) << isBatchMode;
  }
}

TEST_F(VirtualCameraTest, filmsTheSameFloorWhenPeopleLookAtTheScene)
{
  mBlock->setVisibility(false);
  parameter<aux::DoubleVectorParameter>("camera vertical")->setValue(std::vector<double>{0});
  setPosition(0, 0, 1);
  aux::gui::SceneControl page;
  page.showTab();
  EXPECT_TRUE(film([&] {
    const cv::Mat picture = mCamera.output(PICTURE);
    // At 45 degrees over 256 pixels the focal length is about 309 pixels. Row 166 lies 38 below
    // the middle, so from a height of 1 m it shows the floor about 8 m away. Row 0 looks above the
    // horizon, and the two must differ in colour.
    return picture.at<cv::Vec3b>(166, 120) != picture.at<cv::Vec3b>(0, 120);
  }))
    << "The floor 8 m away is gone.";
}

TEST_F(VirtualCameraTest, seesThingsThatLieInThePlaneOfTheFloor)
{
  mBlock->setVisibility(false);
  mScene->addObjectVisualization(
    boost::make_shared<aux::gl::Cylinder>(boost::make_shared<aux::LocalCoordinateFrame>(), 1, .01, 0, 0, 1));
  parameter<aux::DoubleVectorParameter>("camera vertical")->setValue(std::vector<double>{-1});
  // Tilted down by 1 radian from a height of 2, the view meets the floor 2 / tan(1) = 1.28 ahead,
  // which is almost exactly the middle of the scene.
  setPosition(-1.3, .1, 2);
  EXPECT_TRUE(film([&] {
    cv::Mat blue;
    // Takes 100 by 100 pixels around the middle and demands no green and no red at all, so a
    // single pixel of the floor among them fails the test.
    cv::inRange(mCamera.output(PICTURE)(cv::Rect(78, 78, 100, 100)), cv::Scalar(50, 0, 0), cv::Scalar(255, 0, 0), blue);
    return cv::countNonZero(blue) == 100 * 100;
  }))
    << "The floor shines through.";
}

TEST_F(VirtualCameraTest, keepsItsParametersAndItsWindowTogether)
{
  const auto position = parameter<aux::DoubleVectorParameter>("camera position");
  const auto horizontal = parameter<aux::DoubleVectorParameter>("camera horizontal");
  horizontal->setValue(0, .5);
  findViewer().changeCameraOrientation(1, -.25);
  // The parameter ends at 10, so the window has to come back from 14. In the second round the
  // parameter already is 10 and does not change, yet the window must be put back all the same.
  for (const double x : {14, 15}) // The user tries it again.
  {
    findViewer().changeCameraPosition(x, 2, 3);
    EXPECT_TRUE(film([&] { return findViewer().camera()->position().x < x; }));
    EXPECT_EQ((std::vector<double>{10, 2, 3}), position->getValue()) << "This is as far as it goes.";
    EXPECT_NEAR(10, findViewer().camera()->position().x, 1e-6);
  }
  EXPECT_EQ(1, horizontal->getValue()[0]) << "without the rounding errors of the window";
  EXPECT_EQ(-.25, parameter<aux::DoubleVectorParameter>("camera vertical")->getValue()[0]);
  // In a view straight down, the direction alone no longer tells the horizontal angle, so the .75
  // has to be kept some other way.
  findViewer().changeCameraOrientation(.75, -CV_PI / 2);
  EXPECT_TRUE(film([&] { return std::abs(horizontal->getValue()[0] - .75) < 1e-6; })) << "It looks straight down.";
}

TEST_F(VirtualCameraTest, findsThePlacesUnderPixels)
{
  const auto pairs = parameter<aux::UIntParameter>(PAIRS);
  pairs->setValue(2);
  const auto isNear = [&](const char* output, double x, double y) {
    const cv::Mat place = mCamera.output(output);
    return place.size() == cv::Size(1, 3) && std::abs(place.at<float>(0) - x) < .03
           && std::abs(place.at<float>(1) - y) < .03 && place.at<float>(2) == 0;
  };
  // The camera sees 45 degrees, with x upwards and y to the left. An input without data stands for the first pixel.
  mCamera.input("trafo1 in", cv::Mat(cv::Vec3f(128, 128, 0)));
  // The corner of the picture is 22.5 degrees off the middle in both directions: 3 * tan(22.5°) =
  // 1.24. The height is given as 0 although the block stands in the middle.
  EXPECT_TRUE(film([&] { return isNear("trafo1", 0, 0) && isNear("trafo2", 1.24, 1.24); }));
  mCamera.disconnect("trafo1 in");
  EXPECT_TRUE(mCamera.output("trafo1").empty());
  pairs->setValue(0);
  EXPECT_FALSE(mCamera->hasSlot(proc::DataRole::OUTPUT, "trafo1"));
}

TEST_F(VirtualCameraTest, beginsWithThePlacesThatAreUnderPixelsWhenItIsStarted)
{
  parameter<aux::UIntParameter>(PAIRS)->setValue(1);
  mCamera.input("trafo1 in", cv::Mat(cv::Vec2f(178, 128)));
  const auto distance = [&] { return cv::norm(mCamera.output("trafo1")); };
  // Pixel 178 is 50 from the middle. With a focal length of 309 and 2.5 m to the top of the block,
  // that makes 2.5 * 50 / 309 = .40; on the floor, 3 m away, it makes .48.
  ASSERT_TRUE(film([&] { return std::abs(distance() - .4) < .03; })) << "on top of the block";
  mBlock->setVisibility(false);
  // Nothing triggers the camera after the block has been hidden, so the new distance must be there
  // when the start returns.
  start(*mCamera.as<proc::Step>());
  EXPECT_NEAR(.48, distance(), .03) << "on the floor";
}

TEST_F(VirtualCameraTest, looksAtOnceForWhatOtherStepsFindLater)
{
  parameter<aux::UIntParameter>(PAIRS)->setValue(1);
  // Stands for a place that another step has not found yet.
  const float nothing = std::numeric_limits<float>::quiet_NaN();
  mCamera.input("trafo1 in", cv::Mat(cv::Vec2f(nothing, nothing)));
  ASSERT_TRUE(film([&] { return seesBlock(256, 256); }));
  mCamera.input("trafo1 in", cv::Mat(cv::Vec2f(178, 128)));
  mCamera.trigger();
  // Delivers queued events but fires no timers, so the place must have been asked for by the
  // trigger itself and not by a regular redraw.
  QCoreApplication::sendPostedEvents(); // without the timer
  EXPECT_NEAR(.4, cv::norm(mCamera.output("trafo1")), .03);
}

TEST_F(VirtualCameraTest, beginsWithThePlaceOfWhatOtherStepsFindInItsFirstPicture)
{
  // The steps form a loop: the picture goes through its blueness to the position of the maximum,
  // and that position is the pixel whose place the camera must find. Transposing swaps the two
  // coordinates of that position. The start has to go round this loop once with the first picture,
  // not with what an earlier one gave.
  const proc::GroupPtr group = read(R"json({
    "meta": { "format": "1" },
    "steps": {
      "lirka.processing.sources.VirtualCamera": {
        "name": "camera", "camera position": ["0", "0", "3"], "camera vertical": ["-1.5708"],
        "provide pixel to world transformation input/output pairs": "1"
      },
      "lirka.processing.steps.MatrixTypeConverter": { "name": "numbers" },
      "lirka.processing.steps.ChannelSplit": { "name": "colours" },
      "lirka.processing.SubtractElementwise": { "name": "blueness" },
      "lirka.processing.Transpose": { "name": "columns first" },
      "lirka.processing.steps.PositionOfMaximum": { "name": "block" },
      "lirka.processing.StaticGain": { "name": "way there" }
    },
    "connections": [
      { "source": "camera.Image Matrix (RGB)", "target": "numbers.matrix" },
      { "source": "numbers.converted matrix", "target": "colours.three channel input" },
      { "source": "colours.channel 1", "target": "blueness.minuend" },
      { "source": "colours.channel 2", "target": "blueness.subtrahend" },
      { "source": "blueness.result", "target": "columns first.matrix" },
      { "source": "columns first.transposed", "target": "block.input" },
      { "source": "block.output", "target": "camera.trafo1 in" },
      { "source": "camera.trafo1", "target": "way there.input" }
    ]
  })json");
  const proc::StepPtr camera = stepOf(group, "camera"), way = stepOf(group, "way there");
  const auto distance = [&] {
    return cv::norm(boost::dynamic_pointer_cast<const aux::MatData>(way->getOutput("output"))->getData());
  };
  mBlock->setVisibility(false);
  ASSERT_TRUE(film([&] {
    // film() triggers the camera of the fixture, so the one in the group needs a trigger of its
    // own.
    camera->onTrigger(proc::ArgumentsPtr(), proc::TriggerPtr());
    // The first corner is 1.24 * sqrt(2) = 1.76 from the middle. The block reaches half a metre to
    // each side, at most .71 away, so a distance below 1 means that it was found.
    return distance() > 1.5;
  }))
    << "in the first corner, since there is nothing to find";
  mBlock->setVisibility(true);
  start(*camera);
  EXPECT_LT(distance(), 1);
}

class VirtualCameraEditorTest : public ::testing::Test
{
protected:
  VirtualCameraEditorTest()
  {
    // Qt needs the "[*]" in the title to show that a window is modified.
    mEditor.setWindowTitle("editor[*]");
    mRun.setShortcut(Qt::Key_Space);
    mEditor.addAction(&mRun);
    mEditor.show();
  }

  QMainWindow mEditor;
  // Belongs to the editor but is declared after it, so it is destroyed first and the editor does
  // not delete it again.
  QAction mRun{&mEditor};
};

TEST_F(VirtualCameraEditorTest, itsWindowObeysTheKeysOfTheEditor)
{
  bool isRunning = false;
  QObject::connect(&mRun, &QAction::triggered, [&] { isRunning = true; });
  const StepTester camera("lirka.processing.sources.VirtualCamera");
  QWidget& window = findViewer();
  QApplication::setActiveWindow(&window);
  // The viewer is the active window and the action belongs to the editor, where Qt would normally
  // not trigger it.
  qt_sendShortcutOverrideEvent(&window, 0, Qt::Key_Space, Qt::NoModifier, " ", false, 1);
  EXPECT_TRUE(isRunning);
}

TEST_F(VirtualCameraEditorTest, itsWindowGrowsFromTheEditorsLowerRightCornerButNotOverItsMenus)
{
  mEditor.setGeometry(0, 0, 1500, 900);
  const StepTester camera("lirka.processing.sources.VirtualCamera");
  const QWidget& window = findViewer();
  const QPoint corner = window.geometry().bottomRight();
  const auto sizes = boost::dynamic_pointer_cast<aux::UIntVectorParameter>(camera->getParameter("output sizes"));
  sizes->setValue(std::vector<unsigned int>{240, 320});
  EXPECT_EQ(corner, window.geometry().bottomRight());
  // At 1000 rows the window is higher than the editor with its 900. Keeping the lower right corner
  // would push its top out, so the top stops at 80 and just the right edge stays.
  sizes->setValue(std::vector<unsigned int>{1000, 1000});
  EXPECT_EQ(corner.x(), window.geometry().right());
  EXPECT_EQ(80, window.y());
}

TEST_F(VirtualCameraEditorTest, itsWindowLeavesThatOfAnotherInSight)
{
  mEditor.setGeometry(0, 0, 1500, 900);
  const auto open = [] { return std::make_unique<StepTester>("lirka.processing.sources.VirtualCamera"); };
  auto first = open();
  const auto second = open();
  // The second window remains at its place beside the gap. A new one that was placed by the number
  // of windows would cover it.
  first.reset();
  const QRect place = findViewer().geometry();
  first = open(); // as Ctrl+Z does for users who have deleted it
  const QWidgetList all = windows();
  // The remaining window intersects its own place, so a count of 1 means that no other one does.
  EXPECT_EQ(1, std::count_if(all.begin(), all.end(), [&](const QWidget* window) {
              return dynamic_cast<const aux::gui::Viewer*>(window) && window->geometry().intersects(place);
            }));
}

TEST_F(VirtualCameraEditorTest, itsWindowLiesAboveOthersThatFillTheWidthOfTheEditor)
{
  mEditor.setGeometry(0, 0, 600, 700);
  windows(); // without those of former tests
  std::vector<std::unique_ptr<StepTester>> cameras;
  for (int i = 0; i < 3; ++i)
    cameras.push_back(std::make_unique<StepTester>("lirka.processing.sources.VirtualCamera"));
  QRegion covered;
  // Collects the area covered so far; a window may neither touch it nor leave the editor.
  for (const QWidget* window : windows())
    if (dynamic_cast<const aux::gui::Viewer*>(window))
    {
      EXPECT_TRUE(mEditor.geometry().contains(window->geometry()));
      EXPECT_FALSE(covered.intersects(window->geometry()));
      covered += window->geometry();
    }
}

TEST_F(VirtualCameraEditorTest, countsAsAChangeWhenUsersMoveItButNotWhenItsParametersDo)
{
  StepTester camera("lirka.processing.sources.VirtualCamera");
  // The number is slightly beyond half of pi, 1.570796, so the window may end up at a slightly
  // different angle. That must not look like a move by the user.
  boost::dynamic_pointer_cast<aux::DoubleVectorParameter>(camera->getParameter("camera vertical"))
    ->setValue(std::vector<double>{-1.5708}); // as people type a right angle
  bool hasMoved = false;
  QObject::connect(&findViewer(), &aux::gui::Viewer::updated, [&] { hasMoved = true; });
  // Takes the flag by reference, because the signal sets it while the loop is waiting.
  const auto waitWithEvents = [](const bool& condition) {
    return waitFor([&] {
      QCoreApplication::processEvents();
      return condition;
    });
  };
  EXPECT_TRUE(waitWithEvents(hasMoved));
  EXPECT_FALSE(mEditor.isWindowModified());
  hasMoved = false;
  findViewer().changeCameraPosition(1, 2, 3);
  EXPECT_TRUE(waitWithEvents(hasMoved));
  EXPECT_TRUE(mEditor.isWindowModified());
}

TEST(VirtualCameraEndTest, closesItsWindowWhateverThreadDropsTheStep)
{
  const int before = windows().size();
  auto camera = std::make_unique<StepTester>("lirka.processing.sources.VirtualCamera");
  camera->set(PAIRS, "1");
  EXPECT_EQ(before + 1, windows().size());
  // Widgets may be destroyed in the main thread alone, so the window has to be handed over for
  // deletion; windows() then delivers it.
  std::thread([&] { camera.reset(); }).join();
  EXPECT_EQ(before, windows().size());
}

TEST(VirtualCameraEndTest, endsWithoutTheEventsThatItWaitsFor)
{
  const int before = windows().size();
  {
    StepTester camera("lirka.processing.sources.VirtualCamera");
    camera.set(PAIRS, "1");
    camera->callReset();
  }
  // After the reset no events have been processed, and windows() delivers deferred deletions but
  // nothing else. Closing must not depend on a queued event of another kind.
  EXPECT_EQ(before, windows().size()); // Else an application that ends now would wait for itself.
}
