/*
 * Checks the step that runs a neural network on an image and gives features for each place. Before
 * the first test a Python script writes small networks into the resource directory, whose results
 * a plain formula can predict. The tests choose a network by the type parameter and compare the
 * output with that formula, or look for a text in the state annotation when a file is missing,
 * broken or unfit. All tests share the directory, so a test that moves a file has to put it back.
 * Python and the variable LIRKA_SOURCE_DIR are needed to run them.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/systemFunctions.h"
#include "tests/LogRecorder.h"
#include "tests/processing/StepRow.h"

#include <QDir>
#include <QProcess>
#include <opencv2/imgproc.hpp>

using namespace lirka;
using namespace lirka::test;

namespace
{
class DNN : public ::testing::Test
{
protected:
  static void SetUpTestSuite()
  {
    // This must come before the removal below, which deletes everything in the directory. A failed
    // assertion leaves the function at once.
    ASSERT_FALSE(QFileInfo(resources).isSymLink()) << "These are the networks of users.";
    QDir(resources).removeRecursively();
    const QString script = QString(std::getenv("LIRKA_SOURCE_DIR")) + "/tools/writeNetworks.py";
    ASSERT_EQ(0, QProcess::execute("python3", {script, resources + "/dnn"}));
  }

  /// What the small network with the given number of features sees at each place of an image of 224 x 224 pixels.
  static cv::Mat expectedFeatures(const cv::Mat& image, int places, int count)
  {
    const double meanColor[] = {123.68, 116.779, 103.939};
    cv::Mat means, features({places, places, count}, CV_32F);
    // Area interpolation averages blocks of pixels: with 7 places each one stands for 32 x 32
    // pixels, with 56 for 4 x 4.
    cv::resize(image, means, cv::Size(places, places), 0, 0, cv::INTER_AREA);
    for (int row = 0; row < places; ++row)
      for (int column = 0; column < places; ++column)
        for (int feature = 0; feature < count; ++feature)
        {
          double sum = 0;
          // Feature 0 has the factor cos(0) = 1 for each channel. In a black image it would be
          // -(123.68 + 116.779 + 103.939) = -344.398, which the maximum below turns into 0.
          for (int channel = 0; channel < 3; ++channel)
            sum += std::cos(feature * (channel + 1)) * (means.at<cv::Vec3f>(row, column)[channel] - meanColor[channel]);
          features.at<float>(row, column, feature) = static_cast<float>(std::max(sum, 0.));
        }
    return features;
  }

  static cv::Mat createImage(int rows = 224, int columns = 224)
  {
    cv::Mat image(rows, columns, CV_32FC3);
    cv::randu(image, 0, 255);
    return image;
  }

  /// A network that consists of the given operations, in the words of the script.
  static void writeNetwork(const QString& file, const QString& operations)
  {
    // The weights are 48 zero bytes, that is 12 floats in a 12 x 1 matrix. They fit an image of 1
    // x 3 x 2 x 2 = 12 values once it is flattened.
    const QString script = "import sys\nsys.path.append(sys.argv[1])\nfrom writeNetworks import *\n"
                           "weights = message((1, 12), (1, 1), (2, FLOAT), (8, 'weights'), (9, bytes(48)))\n"
                           "graph = message("
                           + operations
                           + ", (5, weights), (11, matrix('image', [1, 3, 2, 2])), (12, matrix('features', [1, 1])))\n"
                             "open(sys.argv[2], 'wb').write(message((1, 7), (7, graph), (8, message((2, 11)))))";
    const QString tools = QString(std::getenv("LIRKA_SOURCE_DIR")) + "/tools";
    // After -c the first argument is the directory to import from and the second the file to
    // write. -B keeps Python from leaving compiled modules in the source directory.
    ASSERT_EQ(0, QProcess::execute("python3", {"-B", "-c", script, tools, resources + "/dnn/" + file}));
  }

  void expectFault(const std::string& text) const
  {
    EXPECT_NE(std::string::npos, step->getStateAnnotation().find(text)) << step->getStateAnnotation();
  }

  // The address tells whether the output was made anew: as long as it stays the same, the step has
  // kept its matrix.
  const void* memoryOfOutput() const
  {
    return boost::dynamic_pointer_cast<const aux::MatData>(step->getOutput("DNN Inference"))->getData().data;
  }

  static inline const QString resources = QString::fromStdString(aux::getProgramDirectory()) + "/../Lirka_Resources";
  StepTester step{"lirka.processing.steps.DNN"};
};
}

TEST_F(DNN, showsTheFeaturesAtEachPlace)
{
  const cv::Mat image = createImage();
  step.input("image", image);
  EXPECT_TRUE(equalMatrices(expectedFeatures(image, 7, 512), step.output("DNN Inference"), 0.01));
  step.set("dnn type", "B3");
  EXPECT_TRUE(equalMatrices(expectedFeatures(image, 56, 256), step.output("DNN Inference"), 0.01));
  // The number of places belongs to the network, not to the image: 480 x 640 pixels give 56 as
  // well.
  step.input("image", createImage(480, 640));
  EXPECT_EQ(56, step.output("DNN Inference").size[1]);
}

TEST_F(DNN, saysThatAFileNamesNoNetwork)
{
  const LogRecorder log;
  step.input("image", createImage()).set("dnn type", "XL");
  EXPECT_EQ(proc::Triggerable::STATE_FAULT, step->getState());
  // Choosing a type that exists must be enough to recover; the image is not given again.
  step.set("dnn type", "B3");
  EXPECT_EQ(56, step.output("DNN Inference").size[1]);
}

TEST_F(DNN, computesOnlyForAnotherImage)
{
  cv::Mat image(224, 224, CV_32FC3, cv::Scalar::all(0));
  step.input("image", image);
  EXPECT_TRUE(equalMatrices(expectedFeatures(image, 7, 512), step.output("DNN Inference"), 0.01));
  const void* memory = memoryOfOutput();
  step.advance(0.1);
  EXPECT_EQ(memory, memoryOfOutput());

  for (const int place : {10, 200}) // The sum of the colours stays the same.
  {
    // Assigning a scalar fills the existing memory. The step sees the new pixels without another
    // call of input, so it has to notice changes of the content and not only of the matrix.
    image = cv::Scalar::all(0);
    // Both squares have the same size and colour, so a mere sum would not tell them apart. With 32
    // pixels per place, 10 falls into the first place and 200 into the last.
    image(cv::Rect(place, place, 10, 10)) = cv::Scalar(0, 255, 255);
    step.advance(0.1);
    EXPECT_TRUE(equalMatrices(expectedFeatures(image, 7, 512), step.output("DNN Inference"), 0.01)) << place;
  }
}

TEST_F(DNN, waitsForAMissingOrBrokenNetwork)
{
  const LogRecorder log;
  const QString file = resources + "/dnn/model_early_b4.onnx";
  ASSERT_TRUE(QFile::rename(file, file + ".away"));
  step->readConfiguration(parse(R"({ "dnn type": "B4" })"));
  step.input("image", createImage());
  expectFault("There is no network file");
  // The missing file must not make the step forget the chosen type, or storing it again would lose
  // the choice.
  EXPECT_EQ("B4", step->getParameterAs<aux::EnumParameter>("dnn type")->getValue().name());

  // The temporary stream closes at the end of the statement, so the text is in the file before the
  // step reads it.
  std::ofstream(file.toStdString()) << "no network";
  step->callReset();
  step.advance(0.1);
  expectFault("Cannot read the network file");

  // QFile::rename does not overwrite, so the broken file has to go first. Restoring the real one
  // also keeps the directory intact for other tests.
  QFile::remove(file);
  ASSERT_TRUE(QFile::rename(file + ".away", file));
  step->callReset();
  step.advance(0.1);
  EXPECT_EQ(28, step.output("DNN Inference").size[0]);
}

TEST_F(DNN, saysWhatNetworksMustTakeAndGive)
{
  const LogRecorder log;
  // Flattening leaves one row of numbers, in which places can no longer be told apart.
  writeNetwork("model_early_b1.onnx", "node('Flatten', ['image'], 'features')");
  // The product with the 12 weights needs a row of 12 entries, whereas 3 x 224 x 224 pixels give
  // 150528, so this network fails only when it computes.
  writeNetwork("model_early_b2.onnx",
               "node('Flatten', ['image'], 'row'), node('Gemm', ['row', 'weights'], 'features')");
  step.input("image", createImage()).set("dnn type", "B1");
  expectFault("\"model_early_b1.onnx\" does not tell features for each place");
  step.set("dnn type", "B2");
  expectFault("\"model_early_b2.onnx\" cannot compute. It must take images of 224 x 224 pixels");
}
