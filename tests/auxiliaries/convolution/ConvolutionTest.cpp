/*
 * Checks the object that combines a kernel list, a border type, a mode and an exchangeable engine.
 * The engine decides which border types and modes are enabled, and current settings move to
 * enabled ones when it changes. Changes to a kernel travel through the list to the combined
 * kernel, and Qt signals report them. Configurations are written to and read from property trees,
 * and the last test changes all this while another thread convolves.
 */
#include "auxiliaries/convolution/Convolution.h"

#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/convolution/BorderType.h"
#include "auxiliaries/convolution/FFTW.h"
#include "auxiliaries/convolution/Mode.h"
#include "auxiliaries/convolution/OpenCV.h"
#include "auxiliaries/kernel/Gauss.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>
#include <opencv2/core.hpp>
#include <thread>

using namespace lirka::aux;
using namespace lirka::aux::conv;

namespace
{
// Goes through the declared values in order and keeps those the parameter currently enables, so
// the result shows the restrictions set by the engine or by the allowed modes.
std::vector<unsigned int> enabledValues(Convolution& convolution, const std::string& name)
{
  const auto parameter = convolution.getParameterAs<EnumParameter>(name);
  std::vector<unsigned int> ids;
  for (const Enum& value : parameter->getEnumDeclaration()->list())
    if (parameter->isEnabled(value.id()))
      ids.push_back(value.id());
  return ids;
}
}

TEST(Convolution, startsWithAllThatItsEngineOffers)
{
  Convolution convolution;
  EXPECT_TRUE(boost::dynamic_pointer_cast<const OpenCV>(convolution.getEngine()));
  EXPECT_EQ(BorderType::Zero, convolution.getBorderType());
  EXPECT_EQ(Mode::Same, convolution.getMode());
  EXPECT_EQ(4u, enabledValues(convolution, "borderType").size());
  EXPECT_EQ(3u, enabledValues(convolution, "mode").size());
  EXPECT_TRUE(convolution.getCombinedKernel()->isEmpty());
  // A number that is no border type falls back to this constant.
  EXPECT_EQ(cv::BORDER_REFLECT_101, BorderType::toCvConstant(7));
}

TEST(Convolution, modesMoveToAllowedOnesInOneStep)
{
  Convolution convolution;
  convolution.setMode(Mode::Valid);
  std::vector<unsigned int> modes;
  // Records the mode at the moment of each signal, so a detour through another mode would leave an
  // extra entry.
  QObject::connect(&convolution, &Convolution::configurationChanged, [&] { modes.push_back(convolution.getMode()); });
  // The current mode stays allowed, so nothing is reported. Once only Full remains, the mode must
  // move there with a single signal.
  convolution.setAllowedModes({Mode::Valid, Mode::Full});
  EXPECT_TRUE(modes.empty());
  convolution.setAllowedModes({Mode::Full});
  EXPECT_EQ((std::vector<unsigned int>{Mode::Full}), modes);
  // An empty list lifts the restriction instead of forbidding all modes.
  convolution.setAllowedModes({});
  EXPECT_EQ(3u, enabledValues(convolution, "mode").size());
}

TEST(Convolution, settingsFollowTheEngine)
{
  Convolution convolution;
  convolution.getKernelList()->append(boost::make_shared<kernel::Gauss>());
  int changes = 0;
  QObject::connect(&convolution, &Convolution::configurationChanged, [&] { ++changes; });
  // This engine offers only cyclic borders and the mode Same, so the border type has to leave
  // Zero.
  convolution.setEngine(boost::make_shared<FFTW>());
  EXPECT_GT(changes, 0);
  EXPECT_EQ((std::vector<unsigned int>{BorderType::Cyclic}), enabledValues(convolution, "borderType"));
  EXPECT_EQ((std::vector<unsigned int>{Mode::Same}), enabledValues(convolution, "mode"));
  EXPECT_EQ(BorderType::Cyclic, convolution.getBorderType());
  const cv::Mat solid(std::vector<int>{15, 15, 15}, CV_32F, cv::Scalar(1));
  // Smoothing a solid of ones with a kernel that sums to 1 gives 1 again.
  EXPECT_NEAR(1, convolution.convolve(solid).at<float>(7, 7, 7), 1e-5);

  ConfigurationNode node;
  convolution.writeConfiguration(node);
  Convolution read;
  read.readConfiguration(node);
  EXPECT_TRUE(boost::dynamic_pointer_cast<const FFTW>(read.getEngine()));
  // The engine created while reading must share the convolution's list, otherwise kernels added
  // later would not reach it.
  EXPECT_EQ(read.getKernelList(), read.getEngine()->getKernelList());
}

TEST(Convolution, combinedKernelFollowsTheKernels)
{
  Convolution convolution;
  int updates = 0;
  QObject::connect(&convolution, &Convolution::combinedKernelUpdated, [&] { ++updates; });
  const auto gauss = boost::make_shared<kernel::Gauss>();
  convolution.getKernelList()->append(gauss);
  EXPECT_EQ(1, updates);
  // The list passes on changes made to a kernel after it was added. The amplitude equals the sum
  // of the kernel's values.
  gauss->setAmplitude(7);
  EXPECT_EQ(2, updates);
  EXPECT_NEAR(7, cv::sum(convolution.getCombinedKernel()->getData())[0], 1e-5);
}

TEST(Convolution, readsEngineAndSettings)
{
  Convolution written;
  written.setMode(Mode::Valid);
  written.setBorderType(BorderType::Reflect);
  ConfigurationNode node;
  written.writeConfiguration(node);
  EXPECT_EQ("lirka.aux.conv.OpenCV", node.get<std::string>("engine.type"));

  Convolution read;
  read.getKernelList()->append(boost::make_shared<kernel::Gauss>(2, 1, 0.5));
  const auto engine = read.getEngine();
  read.readConfiguration(node);
  EXPECT_NE(engine, read.getEngine());
  // The kernel added before reading is still in use: in mode Valid a width of 3 reduces 10 to 10 -
  // 3 + 1 = 8.
  EXPECT_EQ(cv::Size(8, 8), read.convolve(cv::Mat::ones(10, 10, CV_32F)).size());

  node.put("engine.type", "no.such.engine");
  // An unknown engine makes reading fail, and the convolution must go on working with its former
  // engine and settings.
  EXPECT_THROW(read.readConfiguration(node), UnknownTypeException);
  EXPECT_EQ(cv::Size(8, 8), read.convolve(cv::Mat::ones(10, 10, CV_32F)).size());
}

TEST(Convolution, convolvesWhileEverythingAboutItChanges)
{
  Convolution convolution;
  const auto gauss = boost::make_shared<kernel::Gauss>(2, 1, 0.5);
  convolution.getKernelList()->append(gauss);
  std::atomic<bool> finished{false};
  // In mode Same the result is as large as the input whichever engine, border or kernel is in use,
  // so the size can be checked amid the changes.
  std::thread computing([&] {
    while (!finished)
      EXPECT_EQ(cv::Size(20, 20), convolution.convolve(cv::Mat::ones(20, 20, CV_32F)).size());
  });
  for (int i = 0; i < 100; ++i)
  {
    convolution.setEngine(boost::make_shared<OpenCV>());
    convolution.setBorderType(i % 4);
    // Sigma runs from 0.5 to 4.5. The second kernel is appended and removed again, so the list is
    // never empty.
    gauss->setSigma(0, 0.5 + i % 5);
    convolution.getKernelList()->append(boost::make_shared<kernel::Gauss>(2, 1, 1));
    convolution.getKernelList()->remove(1);
  }
  // Must precede join(), since the other thread loops until it sees the flag.
  finished = true;
  computing.join();
}
