/*
 * Drives the viewport steps through a shared fixture and compares the window that they cut from a
 * 100x100 image with one worked out here by plain loops. The fixture feeds a 50x100 field with a
 * single peak. As the field has half as many rows as the image, a peak at row 25, column 50
 * belongs to the pixel at row 50, column 50. Each step of time is 0.01 long, and many expectations
 * depend on how many steps came before.
 */
#include "tests/LogRecorder.h"
#include "tests/processing/StepTester.h"

#include <QTemporaryDir>
#include <opencv2/imgcodecs.hpp>

using namespace lirka;
using proc::Triggerable;
using test::equalMatrices;
using test::StepTester;

namespace
{
const char* const CAMERA = "lirka.dynamics.ViewportCamera";
const char* const SLICE = "lirka.dynamics.ViewportSlice";

/// All elements are different.
cv::Mat makeImage()
{
  cv::Mat image(100, 100, CV_32F);
  // Values run from 1 to 10000, so a zero in a window can only come from beyond the border. A
  // newly made matrix is continuous, which lets one index run on across the ends of rows.
  for (int i = 0; i < 10000; ++i)
    image.ptr<float>()[i] = static_cast<float>(i + 1);
  return image;
}

/// The pixels around a point, and black beyond the image's border.
cv::Mat cutOut(const cv::Mat& image, int row, int column, int height = 10, int width = 10)
{
  cv::Mat window = cv::Mat::zeros(height, width, CV_32F);
  // Halves are rounded down: a height of 10 around row 50 covers rows 45 to 54, one more before
  // the centre than after it, while a height of 5 covers rows 48 to 52.
  for (int i = 0; i < height; ++i)
    for (int j = 0; j < width; ++j)
      if (const cv::Point pixel(column - width / 2 + j, row - height / 2 + i);
          cv::Rect({}, image.size()).contains(pixel))
        window.at<float>(i, j) = image.at<float>(pixel);
  return window;
}

struct Viewport : StepTester
{
  explicit Viewport(const char* classId) : StepTester(classId) { input("input", makeImage()); }

  void setSize(unsigned int height, unsigned int width)
  {
    // The height comes first, unlike in cv::Size.
    as<proc::Step>()->getParameterAs<aux::UIntVectorParameter>("viewport size")->setValue({height, width});
  }

  /// Advances with a field that peaks at a place.
  Viewport& look(int row, int column, double height = 1, int steps = 1)
  {
    // Clearing the last peak before setting the new one keeps a single peak in the field, also
    // when both are at the same place.
    mField.at<float>(mPeak) = 0;
    mPeak = {column, row};
    mField.at<float>(mPeak) = static_cast<float>(height);
    // Connected by the first look only. Later looks write into mField in place and rely on the
    // input sharing its memory.
    if (!(*this)->getInput("viewport center"))
      input("viewport center", mField);
    for (int step = 0; step < steps; ++step)
      advance(0.01);
    return *this;
  }

  float cos() const { return output("CoS").at<float>(0); }
  // Colours are spread into one channel first, because countNonZero() takes no more than one.
  bool isBlack() const { return cv::countNonZero(output("output").reshape(1)) == 0; }

private:
  cv::Mat mField = cv::Mat::zeros(50, 100, CV_32F);
  cv::Point mPeak;
};
}

TEST(Viewport, followsThePeakWhenSimplified)
{
  for (const char* classId : {CAMERA, SLICE})
  {
    Viewport viewport(classId);
    viewport.set("simplified", "true");
    for (const cv::Size& size : {cv::Size(10, 10), cv::Size(7, 5), cv::Size(1, 1), cv::Size(100, 100)})
    {
      viewport.setSize(size.height, size.width);
      // The middle and two opposite corners of the field. At the corners most of a larger window
      // lies beyond the image and has to be black.
      for (const cv::Point& peak : {cv::Point(50, 25), cv::Point(0, 0), cv::Point(99, 49)})
      {
        viewport.look(peak.y, peak.x, 0.5);
        EXPECT_TRUE(
          equalMatrices(cutOut(makeImage(), 2 * peak.y, peak.x, size.height, size.width), viewport.output("output")));
        EXPECT_EQ(1, viewport.output("kernel").at<float>(peak));
      }
    }
    viewport.setSize(10, 12);
    // Just below the 0.5 that was enough above, so no peak is found and the output is black in the
    // new size.
    viewport.look(10, 10, 0.49);
    // Comparing pointers is enough, as the loop hands out the constants themselves. The two
    // classes differ in the type of their black output.
    EXPECT_TRUE(equalMatrices(cv::Mat::zeros(10, 12, classId == CAMERA ? CV_8UC3 : CV_32F), viewport.output("output")));
  }
}

TEST(Viewport, goesBlackWhileItShifts)
{
  Viewport viewport(SLICE);
  viewport.look(25, 50);
  EXPECT_TRUE(equalMatrices(cutOut(makeImage(), 50, 50), viewport.output("output")));
  viewport.look(27, 54).look(0, 0, 0.5); // too near, then too weak
  EXPECT_TRUE(equalMatrices(cutOut(makeImage(), 50, 50), viewport.output("output")));
  // A shift lasts four steps. The output is black in all of them, and CoS rises to 1 in the
  // fourth.
  for (int step = 1; step <= 4; ++step)
  {
    viewport.look(10, 20);
    EXPECT_TRUE(viewport.isBlack());
    EXPECT_EQ(step == 4, viewport.cos()) << step;
  }
  // The new window is held for four steps although the peak has already moved on. CoS stays 1 in
  // steps 5 to 7 and falls in step 8, and the ninth look begins the next shift.
  for (int step = 5; step <= 8; ++step)
  {
    viewport.look(40, 80); // waits until the shift is over
    EXPECT_TRUE(equalMatrices(cutOut(makeImage(), 20, 20), viewport.output("output"))) << step;
    EXPECT_EQ(step < 8, viewport.cos()) << step;
    // The kernel is in the coordinates of the field, so its peak is at row 10 where the window is
    // around row 20.
    EXPECT_EQ(1, viewport.output("kernel").at<float>(10, 20));
  }
  EXPECT_TRUE(viewport.look(40, 80).isBlack());
}

TEST(Viewport, announcesItsSizes)
{
  Viewport viewport(SLICE);
  std::vector<std::string> announced;
  viewport->connectToOutputPropertiesChangedSignal([&](const std::string& output) { announced.push_back(output); });
  // Two steps, but one announcement for each output: the second step changes no size.
  viewport.look(25, 50, 1, 2);
  EXPECT_EQ((std::vector<std::string>{"step.output", "step.kernel"}), announced);
  viewport->callReset();
  EXPECT_TRUE(viewport.isBlack());
  EXPECT_EQ(cv::Size(100, 50), viewport.output("kernel").size());
  // Without a field to copy its size from, the kernel goes to 120 rows and 180 columns.
  viewport.disconnect("viewport center").advance(0.01);
  EXPECT_TRUE(viewport.isBlack());
  EXPECT_EQ(cv::Size(180, 120), viewport.output("kernel").size());
}

TEST(Viewport, tellsThatItIsLargerThanTheImage)
{
  const LogRecorder log;
  Viewport viewport(CAMERA);
  viewport.look(25, 50);
  // 200 rows do not fit into the image's 100. The step logs one error and its output keeps the
  // earlier 10x10.
  viewport.setSize(200, 10);
  viewport.look(25, 50);
  ASSERT_EQ(1, log.errors().size());
  EXPECT_NE(std::string::npos, log.errors()[0].find("Viewport windows is set to be larger than the input image"));
  EXPECT_EQ(cv::Size(10, 10), viewport.output("output").size());
}

TEST(ViewportCamera, glancesAroundToLearn)
{
  Viewport viewport(CAMERA);
  viewport.setSize(20, 40);
  viewport.set("Learn Intervall Duration", "10").set("Total Learn Duration", "150");
  viewport.input("learn mode", cv::Mat::ones(1, 1, CV_8U));
  // A quarter of the window's height and width at most. The columns change fastest: glance 4 takes
  // rows[1] and columns[1] and so looks at row 52, column 50. The fifteenth pair, -5 and -10, is
  // not reached, since glance 14 already looks straight ahead.
  const int rows[] = {5, 2, 0, -2, -5}, columns[] = {10, 0, -10};
  for (int glance = 0; glance < 16; ++glance)
  {
    viewport.look(25, 50);
    const bool isGlancing = glance < 14; // until the total duration has passed
    EXPECT_TRUE(equalMatrices(cutOut(makeImage(), 50 + (isGlancing ? rows[glance / 3] : 0),
                                     50 + (isGlancing ? columns[glance % 3] : 0), 20, 40),
                              viewport.output("output")))
      << glance;
  }
  // Switching the mode off and on begins the series again with its first glance, 5 rows and 10
  // columns away. The other matrix type shows that floats switch it as well as bytes.
  viewport.disconnect("learn mode").input("learn mode", cv::Mat::zeros(1, 1, CV_32F));
  viewport.look(25, 50);
  viewport.disconnect("learn mode").input("learn mode", cv::Mat::ones(1, 1, CV_32F));
  viewport.look(25, 50);
  EXPECT_TRUE(equalMatrices(cutOut(makeImage(), 55, 60, 20, 40), viewport.output("output")));
}

TEST(ViewportCamera, writesAPictureOfEachFixation)
{
  const QTemporaryDir folder;
  // A missing file gives an empty matrix, which is how the test sees that no picture was written.
  // IMREAD_UNCHANGED keeps the single channel, which would otherwise become three.
  const auto picture = [&](int number) {
    return cv::imread(folder.filePath(QString::number(number) + ".png").toStdString(), cv::IMREAD_UNCHANGED);
  };
  cv::Mat image;
  // Scales 1 to 10000 down to 0 to 200, which fits into 8 bits without being cut off.
  makeImage().convertTo(image, CV_8U, 0.02);
  Viewport viewport(CAMERA);
  viewport.disconnect("input").input("input", image).set("directory", folder.path().toStdString());
  viewport.set("record", "true");
  viewport.look(25, 50, 1, 5);
  EXPECT_TRUE(equalMatrices(image(cv::Rect(45, 45, 10, 10)).clone(), picture(0)));
  // Ten steps outlast the shift, and yet add only one picture: one is written for each fixation,
  // not for each step.
  viewport.look(10, 20, 1, 10);
  EXPECT_TRUE(equalMatrices(image(cv::Rect(15, 15, 10, 10)).clone(), picture(1)));
  EXPECT_TRUE(picture(2).empty());
  // Numbers go on after a reset, so pictures of earlier trials are not overwritten.
  viewport->callReset();
  viewport.look(40, 80, 1, 10);
  EXPECT_TRUE(equalMatrices(image(cv::Rect(45, 45, 10, 10)).clone(), picture(0))) << "is from before the reset";
  EXPECT_FALSE(picture(2).empty());
  viewport->callReset();
  viewport.look(25, 50, 1, 5);
  EXPECT_TRUE(equalMatrices(image(cv::Rect(45, 45, 10, 10)).clone(), picture(3))) << "Each trial begins with it.";

  const LogRecorder log;
  const std::string nowhere = folder.filePath("nowhere").toStdString();
  viewport.set("directory", nowhere);
  // The folder does not exist, so writing fails. That must cost one logged error and the picture,
  // but not put the step into its fault state.
  viewport.look(10, 20, 1, 10);
  ASSERT_EQ(1, log.errors().size());
  EXPECT_NE(std::string::npos, log.errors()[0].find("Could not write the picture \"" + nowhere + "/4.png\"."));
  EXPECT_NE(Triggerable::STATE_FAULT, viewport->getState());
}
