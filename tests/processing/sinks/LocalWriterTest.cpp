#include "processing/sinks/LocalWriter.h"

#include "auxiliaries/Exceptions.h"
#include "tests/processing/StepTester.h"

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
  StepTester writer(WRITER), reader(READER);
  cv::Mat matrix = ONES.clone();
  writer.input("input", matrix);
  EXPECT_TRUE(equalMatrices(ONES, reader.trigger().output("output"))) << "connecting publishes at once";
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
  writer->setPort("new");
  EXPECT_EQ(1u, LocalWriter::getPortCount("old"));
  EXPECT_THROW(writer->setPort("old"), aux::ValidationFailedException);
  EXPECT_THROW(writer->setPort("two words"), aux::ValidationFailedException);
  writer->callOnStart();
  EXPECT_EQ(0u, LocalWriter::getPortCount("old"));
  EXPECT_TRUE(equalMatrices(ONES, LocalWriter::getMatrix("new"))) << "before the first computation";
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
