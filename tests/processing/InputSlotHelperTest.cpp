/*
 * Follows one input slot through connecting, replacing, freeing and a wrong type of data, and
 * checks that the related outputs take over size and type. The handler of the announcements also
 * proves that the outputs are unlocked by then.
 */
#include "processing/InputSlotHelper.h"

#include "processing/CopyMatrixProperties.h"
#include "tests/processing/TestConnectable.h"

#include <gtest/gtest.h>

using namespace lirka;
using namespace lirka::proc;
using Helper = InputSlotHelper<aux::MatData>;

TEST(InputSlotHelper, shapesOutputsAfterItsInput)
{
  const boost::shared_ptr<TestConnectable> node(new TestConnectable("node"));
  const aux::MatDataPtr same = matrix(0, 0), bytes = matrix(0, 0);
  std::vector<std::string> announced;
  node->connectToOutputPropertiesChangedSignal([&](const std::string& path) {
    // A write lock can be had only if nobody holds the data, so a listener may access it at once.
    EXPECT_TRUE(same->getLock().tryLockForWrite()) << "announced while the data is locked";
    same->unlock();
    announced.push_back(path);
  });
  {
    Helper helper(node.get(), "in", true);
    helper.addOutputRelation(boost::make_shared<CopyMatrixProperties>(node->declareOutput("same", same)));
    helper.addOutputRelation(
      boost::make_shared<CopyMatrixProperties>(node->declareOutput("bytes", bytes), true, CV_8UC3));

    // A running step may compute with new data before the change is announced.
    node->onInputChange = [&](const std::string&) { EXPECT_EQ(helper.getData(), node->getInput("in")); };
    const aux::MatDataPtr input = matrix(2, 3);
    node->setInput("in", input);
    node->onInputChange.clear();
    EXPECT_EQ(helper.getData(), input);
    // cv::Size names the width first: 2 rows and 3 columns become (3, 2).
    EXPECT_EQ(same->getData().size(), cv::Size(3, 2));
    EXPECT_EQ(same->getCvType(), CV_32F);
    EXPECT_EQ(bytes->getCvType(), CV_8UC3);
    EXPECT_EQ(announced, (std::vector<std::string>{"node.same", "node.bytes"}));

    const aux::MatDataPtr alike = matrix(2, 3), larger = matrix(3, 3, CV_64F);
    // Filled with ones, so that the zeros below prove that an input of equal shape clears the
    // output too.
    same->getData().setTo(1);
    announced.clear();
    node->setInput("in", alike);
    EXPECT_EQ(cv::countNonZero(same->getData()), 0);
    node->freeInput("in", alike);
    EXPECT_EQ(helper.getData(), nullptr);
    EXPECT_TRUE(same->isEmpty());
    node->setInput("in", boost::make_shared<aux::Data>());
    EXPECT_EQ(helper.getData(), nullptr);
  }
  // Counts from the clearing of the list, so the equal input, the release, the unsuitable data and
  // the end of the helper make two announcements together.
  EXPECT_EQ(announced.size(), 2u);
  node->setInput("in", matrix()); // reaches no helper any more
  EXPECT_EQ(messageOf<aux::FailedAssertionException>([] { Helper(nullptr, "in", true); }),
            "Assertion failed: this->mpConnectable != nullptr");
}
