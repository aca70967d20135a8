/*
 * Feeds mostly random images to steps that split, merge, convert, measure, transform and search
 * them, and compares the results with those of OpenCV or with numbers worked out by hand. Colours
 * travel beside the pixels as ColorSpace annotations: annotated data goes in through setInput,
 * plain matrices through the input method of the tester. Tests with a group chain steps and check
 * that a new choice of colours at the front reaches those behind. Several tests give one step a
 * series of inputs, so their order matters: later checks depend on what the former input left
 * behind.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/annotation/ColorSpace.h"
#include "tests/LogRecorder.h"
#include "tests/processing/StepRow.h"

#include <opencv2/imgproc.hpp>

using namespace lirka;
using namespace lirka::test;
using aux::annotation::ColorSpace;

namespace
{
// The upper bound of randu is exclusive, so images of integers hold 0 to 254. The calls continue
// one random sequence, so two images of the same size differ.
cv::Mat createImage(int rows = 4, int columns = 5, int type = CV_8UC3)
{
  cv::Mat image(rows, columns, type);
  cv::randu(image, 0, 255);
  return image;
}

// A null pointer leaves the data without an annotation.
aux::MatDataPtr annotated(const cv::Mat& image, const boost::shared_ptr<ColorSpace>& colors)
{
  const auto data = boost::make_shared<aux::MatData>(image);
  if (colors)
    data->setAnnotation(colors);
  return data;
}

/// "none" without an annotation.
std::string colorsAt(const StepTester& step, const std::string& output)
{
  // Asks the step for its data object, because the matrix that the tester returns carries no
  // annotation.
  const aux::ConstDataPtr data = step->getOutput(output);
  return data->hasAnnotation<ColorSpace>() ? data->getAnnotation<ColorSpace>()->getChannelCode() : "none";
}

std::string choiceOf(const StepTester& step, const std::string& parameter)
{
  return step->getParameterAs<aux::EnumParameter>(parameter)->getValue().name();
}
}

TEST(ChannelSplit, showsEachChannelWithItsColor)
{
  StepTester step("lirka.processing.steps.ChannelSplit");
  for (const int type : {CV_8UC4, CV_16UC3, CV_32FC2})
  {
    const cv::Mat image = createImage(4, 5, type);
    std::vector<cv::Mat> channels;
    cv::split(image, channels);
    // Pads the list with empty matrices: with two channels, outputs 3 and 4 are expected to be
    // empty.
    channels.resize(4);
    step.input("three channel input", image);
    // Without an annotation the image is split all the same, but the input warns; the annotated
    // image below is valid.
    EXPECT_EQ(step->getInputValidity("three channel input"), proc::DataSlot::VALIDITY_WARNING);
    for (int i = 0; i < 4; ++i)
      EXPECT_TRUE(equalMatrices(channels[i], step.output("channel " + std::to_string(i + 1)))) << type << " " << i;
  }
  const aux::MatDataPtr image = annotated(createImage(), ColorSpace::bgr());
  step->setInput("three channel input", image);
  EXPECT_EQ(step->getInputValidity("three channel input"), proc::DataSlot::VALIDITY_VALID);
  EXPECT_EQ("R", colorsAt(step, "channel 3"));
  // An image without colours has to remove the annotation that the former one left on the outputs.
  step.input("three channel input", createImage());
  EXPECT_EQ("none", colorsAt(step, "channel 3"));
}

TEST(ChannelSplit, showsNothingOfFormerImagesWhenItGetsOneThatItCannotSplit)
{
  StepTester step("lirka.processing.steps.ChannelSplit");
  // Expected in place of channels: blank planes in the size of the new image, 6 x 7, and not the 4
  // x 5 of the former one. A single channel leaves one blank plane and three empty outputs, five
  // channels leave four blank planes.
  const cv::Mat zeros(6, 7, CV_8U, cv::Scalar(0));
  for (const auto& [type, shown] : {std::pair(CV_8UC1, 1), std::pair(CV_8UC(5), 4)})
  {
    step.input("three channel input", createImage()).input("three channel input", createImage(6, 7, type));
    for (int i = 0; i < 4; ++i)
      EXPECT_TRUE(equalMatrices(i < shown ? zeros : cv::Mat(), step.output("channel " + std::to_string(i + 1))));
  }
}

TEST(StepsOfPlanes, waitBehindASourceThatShowedAVolumeAndThenNothing)
{
  for (const auto& [type, input] : {std::pair("ChannelSplit", "three channel input"), {"Stack", "0"}})
  {
    StepTester step(std::string("lirka.processing.steps.") + type);
    const auto source = boost::make_shared<aux::MatData>(cv::Mat({2, 3, 4}, CV_32F, cv::Scalar(1)));
    // The source is already empty when the step gets it, though it held three dimensions before.
    // The step may wait in whatever state it likes, except a fault.
    source->setData(cv::Mat());
    step->setInput(input, source);
    step.trigger();
    EXPECT_NE(proc::Triggerable::STATE_FAULT, step->getState()) << type << ": " << step->getStateAnnotation();
  }
}

TEST(ChannelSplit, tellsThoseBehindOfNewColors)
{
  const proc::GroupPtr group = createGroup();
  group->create("lirka.processing.steps.ColorConversion", "conversion");
  group->create("lirka.processing.steps.ChannelSplit", "split");
  group->create("lirka.processing.Flip", "behind");
  // The rear connection is made first, so the colours have to pass through the split when the
  // front one follows.
  group->connectSlots("split.channel 1", "behind.input");
  group->connectSlots("conversion.converted image", "split.three channel input");
  const aux::MatDataPtr image = annotated(createImage(), ColorSpace::bgr());
  stepOf(group, "conversion")->setInput("input image", image);
  // Fetches the annotation on each call, as the one from before the change would still name the
  // former colours. The test triggers nothing itself.
  const auto shown = [&] { return stepOf(group, "behind")->getOutput("output")->getAnnotation<ColorSpace>(); };
  EXPECT_EQ(ColorSpace::Hue, shown()->getChannelType(0));
  // The first channel of the default target, HSV, is hue; with Lab it has to become lightness.
  stepOf(group, "conversion")->getParameterAs<aux::EnumParameter>("target type")->setValue("Lab", true);
  EXPECT_EQ(ColorSpace::Lab_L, shown()->getChannelType(0));
}

TEST(ChannelMerge, makesOneImageOfThree)
{
  const cv::Mat image = createImage(10, 10);
  std::vector<cv::Mat> channels;
  cv::split(image, channels);
  StepTester step("lirka.processing.steps.ChannelMerge");
  step.input("channel 1", channels[0]);
  // One channel is enough to fix the size and type of the output, but it stays black until the
  // other two are there.
  EXPECT_TRUE(equalMatrices(cv::Mat(10, 10, CV_8UC3, cv::Scalar::all(0)), step.output("output")));
  step.input("channel 2", channels[1]).input("channel 3", channels[2]);
  EXPECT_TRUE(equalMatrices(image, step.output("output")));
}

TEST(ColorConversion, findsWhatItsInputHolds)
{
  const cv::Mat image = createImage();
  cv::Mat hsv, bgr;
  cv::cvtColor(image, hsv, cv::COLOR_BGR2HSV);
  // The way to HSV and back rounds 8-bit values, so the second result is compared with this round
  // trip and not with the first image.
  cv::cvtColor(hsv, bgr, cv::COLOR_HSV2BGR);
  StepTester step("lirka.processing.steps.ColorConversion");
  const aux::MatDataPtr first = annotated(image, ColorSpace::bgr());
  step->setInput("input image", first);
  EXPECT_TRUE(equalMatrices(hsv, step.output("converted image")));
  EXPECT_EQ("HSV", colorsAt(step, "converted image"));

  const aux::MatDataPtr second =
    annotated(hsv, boost::make_shared<ColorSpace>(ColorSpace::Hue, ColorSpace::Saturation, ColorSpace::Value));
  step->setInput("input image", second);
  // The input is HSV now, so the target moves away from HSV by itself.
  EXPECT_EQ("BGR", choiceOf(step, "target type"));
  EXPECT_TRUE(equalMatrices(bgr, step.output("converted image")));
  EXPECT_EQ("BGR", colorsAt(step, "converted image"));

  EXPECT_EQ(proc::DataSlot::VALIDITY_VALID, step->getInputValidity("input image"));
  // Without an annotation the step takes the image for BGR, and the target goes back to HSV.
  step.input("input image", image);
  EXPECT_EQ(proc::DataSlot::VALIDITY_WARNING, step->getInputValidity("input image")) << "says that it guesses";
  EXPECT_EQ("BGR", choiceOf(step, "source type"));
  EXPECT_EQ("HSV", choiceOf(step, "target type"));
  EXPECT_TRUE(equalMatrices(hsv, step.output("converted image")));
}

TEST(ColorConversion, tellsThoseBehindOfNewColors)
{
  const proc::GroupPtr group = createGroup();
  for (const char* name : {"first", "second"})
    group->create("lirka.processing.steps.ColorConversion", name);
  group->connectSlots("first.converted image", "second.input image");
  const cv::Mat image = createImage();
  const auto data = boost::make_shared<aux::MatData>(image);
  stepOf(group, "first")->setInput("input image", data);
  const auto second = stepOf(group, "second")->getParameterAs<aux::EnumParameter>("target type");
  EXPECT_EQ("BGR", second->getValue().name());
  // The first step delivers HSV, so the second must not offer HSV as its target. Once the first
  // delivers HLS, the option is open again.
  EXPECT_FALSE(second->isEnabled(second->getEnumDeclaration()->get("HSV").id()));
  stepOf(group, "first")->getParameterAs<aux::EnumParameter>("target type")->setValue("HLS", true);
  EXPECT_TRUE(second->isEnabled(second->getEnumDeclaration()->get("HSV").id()));
}

TEST(ColorConversion, findsTheColorsOfImagesThatOtherStepsPassOn)
{
  for (const auto& [type, input, output] : {std::tuple("lirka.processing.Flip", "between.input", "between.output"),
                                            std::tuple("lirka.processing.Mask", "between.input", "between.masked")})
  {
    SCOPED_TRACE(type);
    const proc::GroupPtr group = createGroup();
    group->create(type, "between");
    for (const char* name : {"first", "second"})
      group->create("lirka.processing.steps.ColorConversion", name);
    group->connectSlots(output, "second.input image"); // as users do who begin at the end
    const aux::MatDataPtr image = annotated(createImage(), ColorSpace::bgr());
    stepOf(group, "first")->setInput("input image", image);
    // Only the type with a mask needs this. The mask comes from the same output as the input, so
    // their sizes match.
    if (stepOf(group, "between")->hasSlot(proc::DataRole::INPUT, "mask"))
      group->connectSlots("first.converted image", "between.mask");
    group->connectSlots("first.converted image", input);
    const auto choiceAt = [&](const char* step, const char* parameter) {
      return stepOf(group, step)->getParameterAs<aux::EnumParameter>(parameter);
    };
    // The source type stays automatic: the colours come from the annotation that the step between
    // passes on. They are HSV, hence the target BGR.
    EXPECT_EQ("AUTO", choiceAt("second", "source type")->getValue().name());
    const auto target = choiceAt("second", "target type");
    EXPECT_EQ("BGR", target->getValue().name());
    choiceAt("first", "target type")->setValue("HLS", true);
    EXPECT_TRUE(target->isEnabled(target->getEnumDeclaration()->get("HSV").id()));
  }
}

TEST(ColorConversion, goesOnWhenASourceWithoutAPictureTakesThePlaceOfAnother)
{
  // Stands before the group, so that it also records what is logged while the steps are created
  // and connected.
  const LogRecorder log;
  const proc::GroupPtr group = createGroup();
  group->create("lirka.processing.Flip", "between");
  group->create("lirka.processing.steps.ColorConversion", "last");
  group->connectSlots("between.output", "last.input image");
  const aux::MatDataPtr picture = annotated(createImage(), ColorSpace::bgr());
  // Both things change at once: the colours from BGR to gray, and the picture to an empty matrix.
  // The steps have to take the new annotation without logging an error.
  const aux::MatDataPtr none = annotated(cv::Mat(), ColorSpace::gray());
  stepOf(group, "between")->setInput("input", picture);
  stepOf(group, "between")->setInput("input", none);
  EXPECT_EQ(std::vector<std::string>(), log.errors());
}

TEST(ColorConversion, refusesVolumes)
{
  StepTester step("lirka.processing.steps.ColorConversion");
  // Three dimensions of three-channel pixels: the step has to be blocked by its input instead of
  // failing in the conversion.
  step.input("input image", cv::Mat({3, 4, 5}, CV_8UC3, cv::Scalar::all(1))).trigger();
  EXPECT_EQ(proc::Triggerable::STATE_BLOCKED, step->getState());
}

TEST(ColorConversion, refusesWhatItCannotConvertUntilTheChoiceFits)
{
  const LogRecorder log;
  StepTester step("lirka.processing.steps.ColorConversion");
  // The order matters. With HSV as the source the target moves to BGR, and that conversion still
  // succeeds before YUV is chosen. This is why the output below is annotated with BGR.
  step.input("input image", createImage()).set("source type", "HSV").set("target type", "YUV");
  const auto expectFault = [&](const std::string& text) {
    EXPECT_NE(std::string::npos, step->getStateAnnotation().find(text)) << step->getStateAnnotation();
  };
  expectFault("HSV to YUV is not handled.");
  EXPECT_EQ("BGR", colorsAt(step, "converted image")) << "It still shows the last image that it could convert.";
  step.set("target type", "HLS");
  expectFault("Conversion not handled.");
  // A choice that fits ends the fault without a new image.
  step.set("target type", "BGR");
  EXPECT_NE(step->getState(), proc::Triggerable::STATE_FAULT);

  step.set("source type", "AUTO");
  // With an automatic source the annotation decides, and Lab is a combination that the step does
  // not convert from.
  const aux::MatDataPtr lab =
    annotated(createImage(), boost::make_shared<ColorSpace>(ColorSpace::Lab_L, ColorSpace::Lab_a, ColorSpace::Lab_b));
  step->setInput("input image", lab);
  step.set("source type", "AUTO").trigger();
  expectFault("The channel combination of the source image is not handled.");
}

TEST(PositionOfMaximum, tellsNumbersThatPlotsDoNotTakeForAnImage)
{
  StepTester step("lirka.processing.steps.PositionOfMaximum");
  const aux::MatDataPtr image = annotated(createImage(4, 5, CV_8U), ColorSpace::gray());
  step->setInput("input", image);
  // The output is a position and not a picture, so the gray annotation of the input must not be
  // passed on.
  EXPECT_EQ("none", colorsAt(step, "output"));
}

TEST(Histogram, countsValuesWhereTheMaskAllows)
{
  const cv::Mat image = (cv::Mat_<uchar>(2, 2) << 0, 0, 100, 255), mask = (cv::Mat_<uchar>(2, 2) << 0, 0, 1, 0);
  // Ten bins that are empty except for the first, where the zeros fall, and the fourth, where 100
  // falls.
  const auto bins = [](float first, float fourth) { return column({first, 0, 0, fourth, 0, 0, 0, 0, 0, 0}); };
  // The value 255 falls in no bin, so with two bins the first holds 0, 0 and 100, which makes 3.
  // Shares are divided by the four pixels of the image even if a mask hides some: one pixel gives
  // 1 / 4 = 0.25. A mask counts wherever it is not zero, 0.5 included, and may be a column beside
  // a row of equal length. If nothing is in range, the largest count is 0 and the result has to be
  // 0 and not NaN.
  expectRows("lirka.processing.steps.Histogram",
             {{"counts", "{}", {image}, bins(2, 1)},
              {"shares", R"({ "normalization type": "ImageSize" })", {image}, bins(0.5, 0.25)},
              {"relative to the largest", R"({ "normalization type": "Maximum" })", {image}, bins(1, 0.5)},
              {"counts of whole numbers", "{}", {cv::Mat_<int>(image)}, bins(2, 1)},
              {"masked shares", R"({ "normalization type": "ImageSize" })", {image, mask}, bins(0, 0.25)},
              {"a mask of floats", "{}", {image, (cv::Mat_<float>(2, 2) << 0, 0, 0.5, 0)}, bins(0, 1)},
              {"a mask that stands for an image that lies", "{}", {row({0, 100}), column({0, 1})}, bins(0, 1)},
              {"nothing in range",
               R"({ "range lower": 300, "range upper": 400, "normalization type": "Maximum" })",
               {image},
               bins(0, 0)},
              {"fewer bins", R"({ "bins": 2 })", {image}, column({3, 0})}});
}

TEST(Threshold, marksWhatLiesBetweenTwoThresholds)
{
  const cv::Mat bytes = (cv::Mat_<uchar>(1, 4) << 0, 1, 100, 255);
  const auto marks = [](const std::vector<uchar>& values) { return cv::Mat(values, true).t(); };
  const char* band = R"({ "lower threshold": 1, "upper threshold": 100 })";
  // The lower threshold is exclusive and the upper one inclusive: in the band from 1 to 100, 1 is
  // dropped and 100 is marked. Marks are 255 in bytes and 1 in floats. A limit of 1e300, which no
  // byte can reach, must act as no limit, and without both thresholds the input passes unchanged.
  expectRows(
    "lirka.processing.steps.Threshold",
    {{"all but zero", "{}", {bytes}, marks({0, 255, 255, 255})},
     {"a band", band, {bytes}, marks({0, 0, 255, 0})},
     {"a band of floats", band, {row({0, 1, 100, 255})}, row({0, 0, 1, 0})},
     {"only below", R"({ "apply lower threshold": "false", "upper threshold": 1 })", {bytes}, marks({255, 255, 0, 0})},
     {"a limit beyond all", R"({ "upper threshold": 1e300 })", {bytes}, marks({0, 255, 255, 255})},
     {"neither", R"({ "apply lower threshold": "false", "apply upper threshold": "false" })", {bytes}, bytes}});

  StepTester step("lirka.processing.steps.Threshold");
  // The numbers run from 0 to 23, so 11 at (0, 2, 3) is just not above the threshold, 12 at (1, 0,
  // 0) is, and 12 entries are marked.
  step.set("lower threshold", "11").input("input", numbered({2, 3, 4}));
  const cv::Mat output = step.output("thresholded input");
  EXPECT_EQ(0, output.at<float>(0, 2, 3));
  EXPECT_EQ(1, output.at<float>(1, 0, 0));
  EXPECT_EQ(12, cv::sum(output.reshape(1, 1))[0]);
}

TEST(ImageGradient, pointsToWhereAnImageBecomesBrighter)
{
  cv::Mat ramp(5, 6, CV_8U);
  for (int i = 0; i < 6; ++i)
    ramp.col(i) = 10 * i;
  StepTester step("lirka.proc.steps.ImageGradient");
  step.input("image", ramp);
  // The neighbours of an inner column differ by 20, which the weights 1 + 2 + 1 of a Sobel kernel
  // make 80. In the outer columns the result is 0, as with a mirrored border, where both
  // neighbours are equal.
  EXPECT_TRUE(equalMatrices(row({0, 80, 80, 80, 80, 0}), step.output("magnitudes").row(2)));
  EXPECT_EQ(0, cv::countNonZero(step.output("orientations")));
  // The transposed image becomes brighter downwards, and this has to be a quarter turn: angles
  // grow from the x axis towards the y axis.
  step.input("image", ramp.t());
  EXPECT_NEAR(M_PI / 2, step.output("orientations").at<float>(2, 2), 1e-3);
}

TEST(ImageTransform, movesTurnsAndScalesAnImage)
{
  const cv::Mat image = createImage(20, 30);
  cv::Mat moved(20, 30, CV_8UC3, cv::Scalar::all(0)), repeated;
  image.colRange(0, 20).copyTo(moved.colRange(10, 30));
  // Repeats the first column ten times on the left. BORDER_ISOLATED makes OpenCV treat the range
  // as an image of its own instead of using pixels around it.
  cv::copyMakeBorder(image.colRange(0, 20), repeated, 0, 0, 10, 0, cv::BORDER_REPLICATE | cv::BORDER_ISOLATED);
  expectRows(
    "lirka.processing.steps.ImageTransform",
    {{"nothing", "{}", {image}, image},
     {"to the right", R"({ "translation": [10, 0] })", {image}, moved},
     {"whole numbers", R"({ "translation": [10, 0] })", {cv::Mat_<cv::Vec3i>(image)}, cv::Mat_<cv::Vec3i>(moved)},
     {"with copies of the border", R"({ "translation": [10, 0], "border type": "Replicate" })", {image}, repeated}});

  StepTester step("lirka.processing.steps.ImageTransform");
  cv::Mat dot(20, 20, CV_32F, cv::Scalar(0));
  dot.at<float>(10, 15) = 1;
  // The dot lies 5 columns right of the centre (10, 10). A turn by 90 degrees puts it above the
  // centre, and the scale doubles 5 to 10, so it ends in row 0, column 10.
  step.input("image", dot).set("rotation (degrees)", "90").set("scaling factor", "2");
  EXPECT_NEAR(1, step.output("transformed image").at<float>(0, 10), 1e-3); // above the centre, twice as far
  step->callAction("reset to identity transformation");
  EXPECT_TRUE(equalMatrices(dot, step.output("transformed image")));
}

TEST(TemplateMatching, findsAPatchWhereItWasCutOut)
{
  const cv::Mat image = createImage(50, 60, CV_32F);
  StepTester step("lirka.proc.steps.TemplateMatching");
  step.input("image", image).input("patch", image(cv::Rect(20, 30, 10, 8)));
  const cv::Mat scores = step.output("output");
  // One score for each place where the patch fits: 60 - 10 + 1 = 51 across and 50 - 8 + 1 = 43
  // down.
  ASSERT_EQ(cv::Size(51, 43), scores.size());
  cv::Point best;
  cv::minMaxLoc(scores, nullptr, nullptr, nullptr, &best);
  EXPECT_EQ(cv::Point(20, 30), best);
  EXPECT_NEAR(1, scores.at<float>(best), 1e-5);
  // A patch of 61 columns does not fit into an image of 60. The former scores stay, and the
  // warning tells so.
  step.input("patch", createImage(50, 61, CV_32F)).trigger();
  EXPECT_TRUE(equalMatrices(scores, step.output("output")));
  EXPECT_EQ(proc::DataSlot::VALIDITY_WARNING, step->getInputValidity("patch")) << "says that these are the former ones";
  // With a wider image the same patch fits, so its warning has to go although the patch itself was
  // not set again.
  step.input("image", createImage(50, 61, CV_32F));
  EXPECT_EQ(proc::DataSlot::VALIDITY_VALID, step->getInputValidity("patch"));
}
