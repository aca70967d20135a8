/*
 * Builds grabbers with one or two channels that only name a file. onCreateGrabber() logs these
 * names and gives each channel its image, and onGrab() later checks that the image is there and
 * counts. Constructors and creation also write to the standard output.
 */
#include "testingUtilities/devices/TestGrabber.h"

#include "auxiliaries/Log.h"
#include "testingUtilities/devices/TestChannel.h"

#include <iostream>

namespace lirka::test::dev
{
using namespace lirka::dev::sensors::visual;

TestGrabber::TestGrabber(const std::string& file) : Grabber("TestGrabber", boost::make_shared<TestChannel>(file))
{
  std::cout << "TestGrabber::TestGrabber()" << std::endl;
}

TestGrabber::TestGrabber(const std::string& firstFile, const std::string& secondFile)
  : Grabber("StereoTestGrabber", boost::make_shared<TestChannel>(firstFile),
            boost::make_shared<TestChannel>(secondFile))
{
  std::cout << "TestGrabber::TestGrabber() STEREO" << std::endl;
}

// Cleans up here because virtual calls from the base destructor would no longer reach the
// overrides of this class, such as onCloseGrabber().
TestGrabber::~TestGrabber() { doCleanUp(); }

std::string TestGrabber::getSourceFileName(unsigned int channel) const
{
  return getChannelAs<TestChannel>(channel)->file->getPath(true);
}

int TestGrabber::getTestParam() const { return aux::lockedValue(mTestParameter); }

void TestGrabber::setTestParam(int value) { mTestParameter->setValue(value); }

void TestGrabber::onCreateGrabber()
{
  std::cout << "TestGrabber::onCreateGrabber()" << std::endl;
  const unsigned int count = getNumChannels();
  std::string text = copyOfName() + ": Initialize test grabber with " + std::to_string(count) + " channels ...\n";
  for (unsigned int i = 0; i < count; ++i)
    text += "Channel " + std::to_string(i) + ": capture from Source: " + getSourceFileName(i) + "\n";
  aux::Singleton<aux::Log>::getInstance()->message(text, "lirka::test::dev::TestGrabber::onCreateGrabber()");
  // A single pixel is enough to make the image non-empty, which onGrab() demands.
  for (unsigned int i = 0; i < count; ++i)
    setImage(i, cv::Mat::zeros(1, 1, CV_8UC3));
}

void TestGrabber::onGrab(unsigned int channel)
{
  if (getImageMat(channel).empty())
    LIRKA_THROW(GrabberGrabException, "Channel " + std::to_string(channel) + ": An error occurred");
  // Only the first channel counts, so a stereo grab of channels 0 and 1 adds 1 and not 2.
  if (channel == 0)
    ++mCounter;
}

std::string TestGrabber::onGetSourceInfo(unsigned int channel)
{
  return copyOfName() + " Channel " + std::to_string(channel) + " : " + getSourceFileName(channel);
}
}
