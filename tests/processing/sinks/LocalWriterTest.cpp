/*
 * Tries the LocalWriter step together with the LocalReader step, which gets its matrices through a
 * named port instead of a connection. The tests cover what is published and when, how a port is
 * renamed, how writers and readers in several threads share one port, and the messages for ports
 * that cannot be used.
 */
#include "processing/sinks/LocalWriter.h"

#include "auxiliaries/Exceptions.h"
#include "tests/processing/StepTester.h"

#include <atomic>
#include <thread>

using namespace lirka;
using namespace lirka::test;
using proc::sinks::LocalWriter;

namespace
{
const std::string WRITER = "lirka.processing.sinks.LocalWriter", READER = "lirka.processing.sources.LocalReader";
const cv::Mat ONES = cv::Mat::ones(3, 4, CV_32F);
}

TEST(LocalWriter, reachesReadersWithoutAConnection)
{
  // Neither gets a port name, so both must come with the same default.
  StepTester writer(WRITER), reader(READER);
  cv::Mat matrix = ONES.clone();
  writer.input("input", matrix);
  EXPECT_TRUE(equalMatrices(ONES, reader.trigger().output("output"))) << "connecting publishes at once";
  // Overwrites the buffer that the input shares, so the writer sees 5 at its next trigger while
  // the port still holds 1.
  matrix = 5;
  EXPECT_TRUE(equalMatrices(ONES, reader.trigger().output("output"))) << "the port keeps a copy";
  writer.trigger();
  EXPECT_TRUE(equalMatrices(5 * ONES, reader.trigger().output("output")));
}

TEST(LocalWriter, takesItsPortAlongWhenItIsRenamed)
{
  StepTester tester(WRITER);
  const auto writer = tester.as<LocalWriter>();
  tester.set("port", "old");
  writer->callOnStart();
  EXPECT_FALSE(writer->getParameter("port")->isConstant()) << "without an input there is nothing to show";
  writer->callOnStop();
  tester.input("input", ONES);
  writer->callOnStart();
  EXPECT_TRUE(writer->getParameter("port")->isConstant());
  writer->callOnStop();
  // The old port lives on until the next start, which swaps it for the new one. The names refused
  // below leave "new" in place.
  writer->setPort("new");
  EXPECT_EQ(1u, LocalWriter::getPortCount("old"));
  EXPECT_THROW(writer->setPort("old"), aux::ValidationFailedException);
  EXPECT_THROW(writer->setPort("two words"), aux::ValidationFailedException);
  writer->callOnStart();
  EXPECT_EQ(0u, LocalWriter::getPortCount("old"));
  EXPECT_TRUE(equalMatrices(ONES, LocalWriter::getMatrix("new"))) << "before the first computation";
}

TEST(LocalWriter, mayComeAndGoWhileOthersUseItsPort)
{
  const std::string port = "crossing";
  // All entries are equal, so a matrix mixed from two writers would differ from one filled with
  // its first entry.
  const auto plane = [](int value) { return cv::Mat(50, 50, CV_32F, cv::Scalar(value)); };
  std::atomic<bool> isOver{false};
  std::thread writing([&] {
    StepTester writer(WRITER);
    for (writer.set("port", port).input("input", plane(-1)); !isOver;)
      writer.trigger();
  });
  std::thread reading([&] {
    StepTester reader(READER);
    for (reader.set("port", port); !isOver; reader->callReset())
    {
      // May be empty, as the reader can come before a writer has published.
      const cv::Mat matrix = reader.trigger().output("output");
      EXPECT_TRUE(matrix.empty() || equalMatrices(plane(static_cast<int>(matrix.at<float>(0))), matrix));
    }
  });
  for (int i = 0; i < 200; ++i)
  {
    StepTester writer(WRITER);
    writer.set("port", port).input("input", plane(i));
    // With i = 7 the writer goes from "crossing" to "aside7", and so gives up the shared port
    // while the others use it.
    for (const std::string& name : {port, "aside" + std::to_string(i)})
    {
      writer.set("port", name)->callOnStart();
      writer.trigger()->callOnStop();
    }
  }
  // Must come before the joins, since both loops run until they see it.
  isOver = true;
  writing.join();
  reading.join();
}

TEST(LocalWriter, tellsOfPortsThatCannotBeUsed)
{
  StepTester reader(READER), writer(WRITER);
  reader.set("port", "nowhere").trigger();
  EXPECT_EQ("Local port does not exist!", reader->getStateAnnotation());
  reader->callReset();
  reader.set("port", "").trigger();
  EXPECT_EQ("Local port name is empty!", reader->getStateAnnotation());
  writer.set("port", "").input("input", ONES).trigger();
  EXPECT_EQ("Local port name is empty!", writer->getStateAnnotation());
}
