#include "processing/sources/TCPReader.h"

#include "processing/sinks/TCPWriter.h"
#include "tests/processing/StepTester.h"

#include <QCoreApplication>
#include <QThread>

using namespace lirka;
using namespace lirka::proc;
using test::StepTester;

namespace
{
template<class Condition> bool waitFor(Condition condition, int milliseconds = 10000)
{
  for (int i = 0; i < milliseconds; ++i)
  {
    if (condition())
      return true;
    QCoreApplication::processEvents();
    QThread::msleep(1);
  }
  return false;
}

/// A port that nobody uses: tests run beside each other.
unsigned int freePort()
{
  for (unsigned int port = 49152 + getpid() % 10000; port < 65535; ++port)
    if (tcp::TCPSocket::listenOn(port).isOpen())
      return port;
  throw std::runtime_error("There is no free port.");
}

class Transport : public ::testing::Test
{
protected:
  Transport()
  {
    for (StepTester* step : {&writer, &reader})
      step->set("port", port);
  }
  ~Transport() override
  {
    for (StepTester* step : {&writer, &reader})
      while ((*step)->isStarted())
        (*step)->callOnStop();
  }

  tcp::TCPSocket connectToPort() const { return tcp::TCPSocket::connectTo("127.0.0.1", std::stoul(port), isAborted); }
  tcp::TCPSocket connectToReader() const
  {
    tcp::TCPSocket peer;
    EXPECT_TRUE(waitFor([&] { return (peer = connectToPort()).isOpen(); }));
    return peer;
  }
  bool arrives(const cv::Mat& matrix)
  {
    return waitFor([&] { return bool(test::equalMatrices(matrix, reader.advance(0.01).output("output"))); });
  }

  const std::atomic<bool> isAborted{false};
  const std::string port = std::to_string(freePort());
  StepTester writer{"lirka.processing.sinks.TCPWriter"};
  StepTester reader{"lirka.processing.sources.TCPReader"};
};
}

TEST_F(Transport, bringsTheLatestMatrixAcross)
{
  reader->callOnStart();
  writer->callOnStart();
  cv::Mat image(300, 200, CV_32F); // of more than one chunk
  cv::randu(image, 0, 1);
  const auto data = boost::make_shared<aux::MatData>(image);
  writer->setInput("input", data);
  writer.advance(0.01);
  EXPECT_TRUE(arrives(image));
  EXPECT_TRUE(waitFor([&] { return writer->getStateAnnotation() == "Connected"; })) << writer->getStateAnnotation();
  EXPECT_EQ("Connected", reader->getStateAnnotation());
  reader->setName("a name that its thread meets while it is written");
  reader->getParameterAs<aux::UIntParameter>("buffer size")->setValue(50000, true);
  writer->callReset();
  writer.advance(0.01);
  EXPECT_TRUE(waitFor([&] { return writer->getStateAnnotation() == "Connected"; })) << writer->getStateAnnotation();

  // The reader goes away for a while.
  reader->callOnStop();
  EXPECT_TRUE(waitFor([&] { return writer->getStateAnnotation() == "Timeout of at least 100 ms."; }));
  reader->callOnStart();
  data->setData(cv::Mat::ones(5, 1, CV_64F));
  writer.advance(0.01);
  EXPECT_TRUE(arrives(cv::Mat::ones(5, 1, CV_64F)));
}

TEST_F(Transport, outlivesPeersThatSendRubbish)
{
  reader->callOnStart();
  const std::string good = tcp::encodeFrame(cv::Mat::ones(2, 2, CV_32F));
  for (const std::string& rubbish :
       {std::string("nonsenseE-N-D!"), good.substr(0, good.size() / 2), std::string(100000, 'x'), std::string()})
    EXPECT_TRUE(connectToReader().send(rubbish + "E-N-D!", isAborted));
  tcp::TCPSocket peer = connectToReader();
  EXPECT_TRUE(peer.send(good, isAborted));
  EXPECT_TRUE(arrives(cv::Mat::ones(2, 2, CV_32F)));
}

TEST_F(Transport, servesPeersThatNeverRead)
{
  reader->setName(std::string(10000, 'x')); // which each reply repeats
  reader.set("buffer size", "6");
  reader->callOnStart();
  tcp::TCPSocket peer = connectToReader();
  for (int i = 0; i < 2000; ++i)
    ASSERT_TRUE(peer.send("E-N-D!", isAborted));
  EXPECT_TRUE(peer.send(tcp::encodeFrame(cv::Mat::ones(2, 2, CV_32F)), isAborted));
  EXPECT_TRUE(arrives(cv::Mat::ones(2, 2, CV_32F)));
}

TEST_F(Transport, doesNotWaitForAWriterThatDied)
{
  reader->callOnStart();
  const tcp::TCPSocket silent = connectToReader();
  tcp::TCPSocket successor = connectToReader();
  EXPECT_TRUE(successor.send(tcp::encodeFrame(cv::Mat::ones(2, 2, CV_32F)), isAborted));
  EXPECT_TRUE(arrives(cv::Mat::ones(2, 2, CV_32F)));
}

TEST_F(Transport, givesUpAPeerThatNeitherReadsNorWrites)
{
  const tcp::TCPSocket listener = tcp::TCPSocket::listenOn(std::stoul(port));
  writer->callOnStart();
  const tcp::TCPSocket silent = listener.accept(5000);
  writer.input("input", cv::Mat::ones(3000, 3000, CV_32F)).advance(0.01);
  ASSERT_TRUE(silent.hasInput(5000)); // The writer is in the midst of sending.
  EXPECT_TRUE(waitFor([&] { return writer->getStateAnnotation() == "Timeout of at least 100 ms."; }));
  writer.advance(0.01);
  const tcp::TCPSocket next = listener.accept(5000);
  ASSERT_TRUE(next.hasInput(5000));
  const auto start = std::chrono::steady_clock::now();
  writer->callReset();
  writer->callOnStop();
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

TEST_F(Transport, stopsWhileItWaitsForAMachineThatIsOff)
{
  using Clock = std::chrono::steady_clock;
  const tcp::TCPSocket listener = tcp::TCPSocket::listenOn(std::stoul(port));
  const tcp::TCPSocket first = connectToReader(), second = connectToReader(); // The system answers no third one.
  Clock::duration shortest = std::chrono::hours(1);
  for (int i = 0; i < 3; ++i)
  {
    writer->callOnStart();
    QThread::msleep(20);
    const Clock::time_point start = Clock::now();
    writer->callOnStop();
    shortest = std::min(shortest, Clock::now() - start);
  }
  EXPECT_LT(shortest, std::chrono::milliseconds(500));
}

TEST_F(Transport, hearsNoOldNewsAfterAReset)
{
  writer.set("max timeouts", "0").set("timeout (ms)", "0").input("input", cv::Mat::ones(2, 2, CV_32F));
  writer->callOnStart();
  for (int i = 0; i < 5; ++i)
  {
    writer.advance(0.01);
    ASSERT_TRUE(waitFor([&] { return writer->getState() == Triggerable::STATE_FAULT; }));
    QThread::msleep(30 * i); // The thread may be anywhere in its round.
    writer->callReset();
    // Nothing is sent until the step computes, which it does not do in a fault.
    EXPECT_FALSE(waitFor([&] { return writer->getState() == Triggerable::STATE_FAULT; }, 250)) << i;
  }
}

TEST_F(Transport, followsAPortThatIsTakenBackWhileItRuns)
{
  const cv::Mat matrix = cv::Mat::ones(2, 2, CV_32F);
  for (StepTester* step : {&writer, &reader})
    (*step)->callOnStart();
  writer.input("input", matrix).advance(0.01);
  EXPECT_TRUE(arrives(matrix));
  const std::string otherPort = std::to_string(freePort());
  reader.set("port", otherPort);
  EXPECT_TRUE(waitFor([&] { return reader.advance(0.01)->getState() == Triggerable::STATE_CAUTION; }));
  writer.set("port", otherPort).input("input", 2 * matrix).advance(0.01);
  EXPECT_TRUE(arrives(2 * matrix));
}

TEST_F(Transport, sendsNothingOnceItsLineIsGone)
{
  writer.input("input", cv::Mat::ones(2, 2, CV_32F));
  writer->callOnStart();
  reader->callOnStart();
  ASSERT_TRUE(waitFor([&] { return writer.advance(0.01)->getStateAnnotation() == "Connected"; }));
  writer.disconnect("input");
  QThread::msleep(200); // The last matrix may be on its way.
  QCoreApplication::processEvents();
  writer.advance(0.01);
  EXPECT_FALSE(waitFor([&] { return writer->getStateAnnotation() == "Connected"; }, 300));
}

TEST_F(Transport, neverConnectsToItself)
{
  // The system goes through the ports that it lends to those who connect.
  for (int i = 0; i < 50000; ++i)
    ASSERT_FALSE(connectToPort().isOpen()) << "after " << i;
}

TEST_F(Transport, refusesPortsThatAreNone)
{
  writer.input("input", cv::Mat::ones(2, 2, CV_32F));
  for (StepTester* step : {&writer, &reader})
  {
    step->set("port", "0").advance(0.01);
    EXPECT_EQ(Triggerable::STATE_FAULT, (*step)->getState());
  }
}

TEST_F(Transport, saysWhyNoMatrixComes)
{
  const auto says = [](const StepTester& step, const char* text) {
    return step->getStateAnnotation().find(text) != std::string::npos;
  };
  writer.set("ip_adress", "localhost").input("input", cv::Mat::ones(2, 2, CV_32F)).advance(0.01);
  EXPECT_TRUE(says(writer, "\"localhost\" is no address")) << writer->getStateAnnotation();
  {
    const tcp::TCPSocket other = tcp::TCPSocket::listenOn(std::stoul(port));
    reader->callOnStart();
    EXPECT_TRUE(waitFor([&] { return says(reader.advance(0.01), "uses the port"); }));
  }
  EXPECT_TRUE(waitFor([&] { return !says(reader.advance(0.01), "uses the port"); }));

  reader.set("packet timeout (ms)", "0").set("buffer size", "6");
  const cv::Mat matrix = cv::Mat::ones(100, 100, CV_32F);
  EXPECT_TRUE(connectToReader().send(tcp::encodeFrame(matrix), isAborted));
  EXPECT_TRUE(waitFor([&] { return says(reader.advance(0.01), "took longer than \"packet timeout (ms)\""); }));
  reader.set("packet timeout (ms)", "100000");
  tcp::TCPSocket peer = connectToReader();
  EXPECT_TRUE(peer.send(tcp::encodeFrame(matrix), isAborted));
  EXPECT_TRUE(arrives(matrix));
  EXPECT_EQ("Connected", reader.advance(0.01)->getStateAnnotation());
}
