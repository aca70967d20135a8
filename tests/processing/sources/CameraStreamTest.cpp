/*
 * Plays a CameraStream step against a small HTTP server on this machine, against a video file and
 * against a port where nobody is expected to answer. The server runs in its own thread and sends
 * JPEG pictures as a multipart stream. Meanwhile the test advances the step until the wanted color
 * or state shows, and gives up when waitFor does.
 */
#include "tests/devices/sensors/VideoFile.h"
#include "tests/processing/StepTester.h"
#include "tests/waitFor.h"

#include <atomic>
#include <boost/asio.hpp>
#include <opencv2/imgcodecs.hpp>

using namespace lirka;
using boost::asio::ip::tcp;
using test::StepTester;

namespace
{
/// A camera on this machine. It sends each visitor as many pictures as it is told, the first red, all others green, and
/// then keeps him waiting.
class WebCamera
{
public:
  explicit WebCamera(int pictures) : mPictures(pictures) {}
  ~WebCamera()
  {
    // The thread looks at this between visitors, not while it sends, so the join waits until
    // sendPictures is through. Where more is sent than the system buffers, the reader has to be
    // destroyed first, as it is in the test with 20'000 pictures.
    mIsOn = false;
    mThread.join();
  }

  std::string url() const
  {
    return "http://127.0.0.1:" + std::to_string(mAcceptor.local_endpoint().port()) + "/?action=stream&file=stream.mjpg";
  }
  // Ends serve, whose sockets close as it returns, and this is how the visitor learns of it.
  void hangUp() { mIsOn = false; }
  bool hasSentAll() const { return mHasSentAll; }

private:
  void serve()
  {
    // Accepting must not wait, or the thread would not notice that mIsOn has changed.
    mAcceptor.non_blocking(true);
    std::vector<tcp::socket> visitors;
    for (; mIsOn; std::this_thread::sleep_for(std::chrono::milliseconds(1)))
    {
      boost::system::error_code error;
      tcp::socket visitor(mService);
      if (mAcceptor.accept(visitor, error))
        continue;
      // Kept until serve returns, since a destroyed socket closes its connection and the visitor
      // would not be left waiting.
      visitors.push_back(std::move(visitor));
      sendPictures(visitors.back());
    }
  }

  void sendPictures(tcp::socket& visitor)
  {
    // Opens the first part already. Each picture ends with the next boundary, so a reader can tell
    // that it is complete without waiting for another.
    send(visitor, "HTTP/1.0 200 OK\r\nContent-Type: multipart/x-mixed-replace;boundary=next\r\n\r\n--next\r\n");
    for (int i = 0; i < mPictures; ++i)
      send(visitor, picture(i == 0 ? cv::Scalar(0, 0, 200) : cv::Scalar(0, 200, 0)));
    mHasSentAll = true;
  }

  static void send(tcp::socket& visitor, const std::string& text)
  {
    boost::system::error_code error;
    boost::asio::write(visitor, boost::asio::buffer(text), error);
  }

  static std::string picture(const cv::Scalar& color)
  {
    std::vector<unsigned char> bytes;
    cv::imencode(".jpg", cv::Mat(48, 64, CV_8UC3, color), bytes);
    return "Content-Type: image/jpeg\r\nContent-Length: " + std::to_string(bytes.size()) + "\r\n\r\n"
           + std::string(bytes.begin(), bytes.end()) + "\r\n--next\r\n";
  }

  const int mPictures;
  std::atomic<bool> mIsOn{true};
  std::atomic<bool> mHasSentAll{false};
  boost::asio::io_service mService;
  // Port 0 lets the system choose a free one, which url() asks for.
  tcp::acceptor mAcceptor{mService, tcp::endpoint(boost::asio::ip::address_v4::loopback(), 0)};
  // Comes last, because the thread starts at once and uses the members above.
  std::thread mThread{[this] { serve(); }};
};

/// 'r' for red, 'g' for green, '-' without a picture.
char colorOf(const StepTester& stream)
{
  const cv::Mat image = stream.output("stream");
  if (image.type() != CV_8UC3)
    return '-';
  // The middle of 48 rows and 64 columns. JPEG shifts colors a little, so the channels are
  // compared with each other and not with 200.
  const cv::Vec3b color = image.at<cv::Vec3b>(24, 32);
  return color[2] > color[1] ? 'r' : 'g';
}
}

TEST(CameraStream, showsNewPicturesUntilTheCameraHangsUp)
{
  WebCamera camera(50);
  StepTester stream("lirka.processing.sources.CameraStream");
  EXPECT_TRUE(test::equalMatrices(cv::Mat::zeros(1, 1, CV_32F), stream.output("stream")));
  stream.set("URL", camera.url());
  EXPECT_TRUE(waitFor([&] { return colorOf(stream.advance(0.01)) == 'g'; })) << stream->getStateAnnotation();

  camera.hangUp();
  EXPECT_TRUE(waitFor([&] { return stream.advance(0.01)->getState() == proc::Triggerable::STATE_FAULT; }));
  EXPECT_EQ(stream->getStateAnnotation(), "Error reading video stream");
  EXPECT_EQ(colorOf(stream), 'g');
}

TEST(CameraStream, showsNoOldPicturesAfterAPause)
{
  WebCamera camera(20'000); // more than the system keeps for those who do not read them
  StepTester stream("lirka.processing.sources.CameraStream");
  stream.set("URL", camera.url());
  // The step is not advanced meanwhile, so the stream must read on by itself. The picture it shows
  // next must not be the red one from the beginning.
  EXPECT_TRUE(waitFor([&] { return camera.hasSentAll(); }));
  EXPECT_EQ(colorOf(stream.advance(0.01)), 'g');
}

TEST(CameraStream, playsAllPicturesOfAFile)
{
  const QTemporaryDir folder;
  StepTester stream("lirka.processing.sources.CameraStream");
  stream.set("URL", writeVideo(folder, "video.avi", 20));
  int last = -1;
  EXPECT_TRUE(waitFor([&] {
    const int frame = stream.output("stream").type() == CV_8UC3 ? frameOf(stream.output("stream")) : -1;
    // Allows the same frame again or the next one, but no gap.
    EXPECT_LE(frame, last + 1);
    last = frame;
    return stream.advance(0.01)->getState() == proc::Triggerable::STATE_FAULT;
  }));
  EXPECT_EQ(last, 19);
}

TEST(CameraStream, triesAgainWhenItIsReset)
{
  StepTester stream("lirka.processing.sources.CameraStream");
  stream.set("URL", "http://127.0.0.1:1/");
  EXPECT_TRUE(waitFor([&] { return stream.advance(0.01)->getState() == proc::Triggerable::STATE_FAULT; }));
  EXPECT_EQ(stream->getStateAnnotation(), "Error opening video stream");
  WebCamera camera(50);
  // A new address alone does not bring a picture; it takes the reset.
  stream.set("URL", camera.url()).advance(0.01);
  EXPECT_EQ(colorOf(stream), '-');
  stream->callReset();
  EXPECT_TRUE(waitFor([&] { return colorOf(stream.advance(0.01)) != '-'; })) << stream->getStateAnnotation();
}

TEST(CameraStream, holdsNobodyUpWhenTheCameraStalls)
{
  // Sends the header and no picture. The time is taken after the step is destroyed, so a
  // destructor that waited for the camera would count too.
  const WebCamera camera(0);
  const auto begin = std::chrono::steady_clock::now();
  {
    StepTester stream("lirka.processing.sources.CameraStream");
    stream.set("URL", camera.url());
    for (int i = 0; i < 100; ++i)
      stream.advance(0.01);
    EXPECT_EQ(stream->getState(), proc::Triggerable::STATE_ACTIVE);
  }
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(3));
}
