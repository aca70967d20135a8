/*
 * Plays a game of pairs through the inputs of a step and judges the board by counting pixels of a
 * colour and connected areas. Guesses are pixel coordinates, which the fixture works out from a
 * debug buffer that shows the cards. Inputs take effect with the triggers that follow, so the
 * tests trigger before they look.
 */
#include "tests/processing/groups.h"

#include <opencv2/imgproc.hpp>

using namespace lirka;
using namespace lirka::test;

namespace
{
const cv::Scalar BLUE(255, 0, 0); // the first pair, when colours alone tell the pairs

cv::Mat pixelsOf(const cv::Mat& board, const cv::Scalar& color)
{
  cv::Mat pixels;
  // With the same colour as lower and upper bound, only exact matches become 255.
  cv::inRange(board, color, color, pixels);
  return pixels;
}

class pairsGameTest : public testing::Test
{
protected:
  pairsGameTest() { mGame.set("single Feature", "true"); }

  cv::Mat buffer(const std::string& name) const
  {
    // The clone keeps the picture as it is now, whatever later triggers write into the buffer.
    return boost::dynamic_pointer_cast<const aux::MatData>(mGame->getBuffer(name))->getData().clone();
  }
  void show(const std::string& input, int value) { mGame.input(input, cv::Mat(1, 1, CV_32F, cv::Scalar(value))); }

  /// Points at both cards of the first pair.
  void guessRight()
  {
    cv::Mat labels, statistics, centres;
    // Three labels are the background, which is label 0, and the two cards. The centres hold x and
    // y in a row of doubles, in the order in which the loop below shows them.
    ASSERT_EQ(3, cv::connectedComponentsWithStats(pixelsOf(buffer("[dbg]rotVis"), BLUE), labels, statistics, centres));
    for (int i = 1; i <= 2; ++i)
      for (int axis = 0; axis < 2; ++axis)
        show("guess " + std::to_string(i) + (axis == 0 ? " x" : " y"), static_cast<int>(centres.at<double>(i, axis)));
  }

  StepTester mGame{"lirka.processing.steps.pairsGame"};
};
}

TEST_F(pairsGameTest, showsAllCardsUntilTheGameStarts)
{
  const cv::Mat board = mGame.output("board");
  ASSERT_EQ(cv::Size(120, 120), board.size());
  cv::Mat labels, statistics, centres, isCard;
  cv::inRange(board, cv::Scalar(0, 0, 0), cv::Scalar(0, 0, 0), isCard);
  // Despite its name, isCard marks the black pixels between the cards; inverted, it leaves 8 areas
  // besides the background.
  ASSERT_EQ(1 + 8, cv::connectedComponentsWithStats(~isCard, labels, statistics, centres));
  for (int card = 1; card <= 8; ++card)
  {
    EXPECT_EQ(20 * 20, statistics.at<int>(card, cv::CC_STAT_AREA));
    // Cards of 20 pixels with gaps of 8 repeat every 28 pixels, so they start at 8, 36, 64 and 92,
    // and 4 * 28 + 8 makes the 120 of the board.
    EXPECT_EQ(8, statistics.at<int>(card, cv::CC_STAT_LEFT) % 28);
    EXPECT_EQ(8, statistics.at<int>(card, cv::CC_STAT_TOP) % 28);
  }
  EXPECT_TRUE(equalMatrices(board, buffer("[dbg]org")));
  show("start game", 1);
  // Once the game runs, the cards are covered and their colours gone.
  EXPECT_EQ(0, cv::countNonZero(pixelsOf(mGame.trigger().output("board"), BLUE)));
}

TEST_F(pairsGameTest, takesAPairAwayThatWasFound)
{
  mGame.set("number of pairs", "1");
  const int bars = cv::countNonZero(pixelsOf(mGame.output("board"), BLUE));
  guessRight();
  show("start game", 1);
  mGame.trigger();
  EXPECT_EQ(bars, cv::countNonZero(pixelsOf(mGame.trigger().output("board"), BLUE))) << "found pairs stay by default";
  const int cards = cv::countNonZero(pixelsOf(mGame.output("board"), cv::Scalar::all(0)));
  show("hide solved", 1);
  const cv::Mat board = mGame.trigger().trigger().output("board");
  EXPECT_EQ(0, cv::countNonZero(pixelsOf(board, BLUE)));
  // Both cards of the pair turn black as a whole: 2 * 20 * 20 = 800 more black pixels.
  EXPECT_EQ(cards + 2 * 20 * 20, cv::countNonZero(pixelsOf(board, cv::Scalar::all(0))));
  show("hide solved", 0);
  // Switching the option off again does not bring back a pair that was taken away.
  EXPECT_EQ(0, cv::countNonZero(pixelsOf(mGame.trigger().output("board"), BLUE)));
  mGame->callReset();
  guessRight();
  EXPECT_GT(cv::countNonZero(pixelsOf(mGame.output("board"), BLUE)), 0) << "a new game has all pairs";
}

TEST_F(pairsGameTest, hasABoardOfTheUsualWidthWhereFilesTellOnlyItsHeight)
{
  mGame->readConfiguration(parse(R"({ "sizes": [200] })"));
  // cv::Size takes the width first: 200 is the height from the file, 120 the width that stays.
  EXPECT_EQ(cv::Size(120, 200), mGame.output("board").size());
}
