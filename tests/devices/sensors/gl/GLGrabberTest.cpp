/*
 * Lets GLGrabber copy what real OpenGL widgets have drawn, and tells the pictures apart by their
 * size and by the colour of their right half. Some grabs run in the test's thread and others in
 * the grabber's own; for these the tests wait with waitWithEvents and read the pixels under the
 * grabber's lock. Replaced, flattened and deleted widgets are covered too.
 */
#include "devices/sensors/visual/GLGrabber.h"

#include "tests/LogRecorder.h"
#include "tests/waitWithEvents.h"

#include <QApplication>
#include <QGLWidget>
#include <QWindow>
#include <gtest/gtest.h>

using namespace lirka;
using namespace lirka::dev::sensors::visual;

namespace
{
/// Is red on the left, and of another colour on the right.
class Painting : public QGLWidget
{
public:
  Painting(int width, int height)
  {
    setFixedSize(width, height);
    show();
    waitWithEvents([this] { return windowHandle()->isExposed(); }); // Until then the display may report other sizes.
    paint(0, 0, 1);
  }

  void paint(float red, float green, float blue)
  {
    mColor = {red, green, blue};
    updateGL();
    qApp->processEvents();
  }

private:
  void paintGL() override
  {
    glClearColor(mColor[0], mColor[1], mColor[2], 1);
    glClear(GL_COLOR_BUFFER_BIT);
    glEnable(GL_SCISSOR_TEST);
    // The scissor test limits glClear() as well, so the second clearing paints the left half only.
    glScissor(0, 0, width() / 2, height());
    glClearColor(1, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    // Would otherwise still be on at the next painting and keep the new colour from the right
    // half.
    glDisable(GL_SCISSOR_TEST);
  }

  cv::Vec3f mColor;
};

// OpenCV stores blue first, while paint() takes red first: paint(0, 0, 1) appears as BLUE.
const cv::Vec3b BLUE(255, 0, 0), GREEN(0, 255, 0), RED(0, 0, 255);

cv::Vec3b colorOnTheRight(const Grabber& grabber)
{
  // The grabber's thread may be writing the image. The copied cv::Mat shares its pixels, so the
  // lock has to last until the pixel has been read.
  const QReadLocker locker(grabber.getReadWriteLockPointer());
  const cv::Mat image = grabber.getImage(0);
  // Black stands for a missing image and equals none of the three colours.
  return image.empty() ? cv::Vec3b() : image.at<cv::Vec3b>(image.rows / 2, image.cols - 1);
}
}

TEST(GLGrabber, grabsWhatWidgetsDraw)
{
  // Different sizes would reveal swapped channels.
  Painting large(640, 480), small(320, 240);
  GLGrabber grabber(&large, &small, "Eyes");
  ASSERT_TRUE(grabber.applyParameter());
  grabber.grab();
  EXPECT_EQ(grabber.getSize(0), cv::Size(640, 480));
  EXPECT_EQ(grabber.getSize(1), cv::Size(320, 240));
  EXPECT_EQ(grabber.getImage(0).type(), CV_8UC3);
  EXPECT_EQ(grabber.getImage(0).at<cv::Vec3b>(5, 5), RED);
  EXPECT_EQ(colorOnTheRight(grabber), BLUE);
  // The second grab must fetch the new painting instead of repeating the first.
  large.paint(0, 1, 0);
  grabber.grab();
  EXPECT_EQ(colorOnTheRight(grabber), GREEN);
}

TEST(GLGrabber, followsWidgetsFromItsOwnThread)
{
  Painting first(64, 48), second(32, 24);
  GLGrabber grabber(&first, "Eye");
  ASSERT_TRUE(grabber.applyParameter());
  grabber.startGrabber();
  EXPECT_TRUE(waitWithEvents([&] { return colorOnTheRight(grabber) == BLUE; }));
  first.paint(0, 1, 0);
  EXPECT_TRUE(waitWithEvents([&] { return colorOnTheRight(grabber) == GREEN; }));
  grabber.setWidget(0, &second);
  // The new size is there as soon as setWidget() returns, without waiting for the thread.
  EXPECT_EQ(grabber.getSize(0), cv::Size(32, 24));

  // A widget without height has nothing to copy. The grabber keeps its former picture, and its
  // thread goes on.
  second.setFixedSize(32, 0);
  grabber.grab();
  EXPECT_EQ(grabber.getSize(0), cv::Size(32, 24));
  EXPECT_TRUE(grabber.isRunning());
}

TEST(GLGrabber, takesNewWidgetsWhenItHasForgottenTheOldOnes)
{
  const LogRecorder log;
  // Held by a pointer so that the widget can be deleted while the grabber still refers to it.
  auto gone = std::make_unique<Painting>(64, 48);
  Painting left(64, 48), right(32, 24);
  GLGrabber grabber(gone.get(), &right, "Eyes");
  EXPECT_THROW(grabber.setWidget(2, &left), aux::IndexOutOfRangeException);
  EXPECT_THROW(grabber.setWidget(0, nullptr), InvalidParameterException);
  grabber.grab();
  gone.reset();
  // The grabber has to notice the deletion and throw instead of using the dead widget.
  EXPECT_THROW(grabber.grab(), GrabberGrabException);
  // Succeeds although channel 0 has no widget at this moment; new ones may follow afterwards.
  EXPECT_TRUE(grabber.applyParameter());
  grabber.setWidget(0, &left);
  grabber.setWidget(1, &right);
  EXPECT_EQ(grabber.getSize(0), cv::Size(64, 48));
  EXPECT_EQ(grabber.getSize(1), cv::Size(32, 24));
}
