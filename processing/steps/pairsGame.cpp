/*
 * Draws a memory game with up to eight pairs of cards. deal() shuffles the places, picks a turn of
 * the layout and forgets the solved pairs; it runs at construction, on a reset and after a change
 * of a parameter. Each computation redraws the board and three buffers from that state. During the
 * game drawGame() makes points of the guesses, uncovers the cards they touch and, if solved pairs
 * are to be hidden, remembers those whose two cards were found.
 */
#include "auxiliaries/MatData.h"
#include "auxiliaries/VectorParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/Step.h"
#include "processing/matrices.h"
#include "processing/typecheck/typecheck.h"

#include <numeric>
#include <opencv2/imgproc.hpp>

namespace lirka::proc::steps
{
namespace
{
const char* const START_GAME = "start game";
const char* const HIDE_SOLVED = "hide solved";

constexpr int PAIRS = 8;
constexpr int PLACES_IN_ROW = 4;

const cv::Scalar CARD = cv::Scalar::all(255);
const cv::Scalar GUESS(99, 99, 99);
// Blue, green and red
const cv::Scalar CONJUNCTION_COLOURS[] = {{0, 255, 0}, {0, 0, 255}};
const cv::Scalar SINGLE_COLOURS[PAIRS] = {{255, 0, 0},   {0, 255, 0},   {0, 0, 255},   {0, 255, 255},
                                          {255, 255, 0}, {255, 0, 255}, {125, 0, 125}, {125, 125, 0}};
}

/// Draws a game of finding pairs of cards, which the architecture plays by its guesses. All cards lie face up until the
/// game starts; then the whole layout is turned, and only cards under a guess show their face.
class pairsGame : public Step
{
public:
  pairsGame()
  {
    // An empty matrix is let through, and a missing number counts as 0 where it is read: no start,
    // no hiding, a guess in the board's corner.
    for (const char* input : {START_GAME, "guess 1 x", "guess 1 y", "guess 2 x", "guess 2 y", HIDE_SOLVED})
      declareInput(input, false)->setCheck(typecheck::number().addAcceptedType(CV_32F).acceptsEmptyMatrix(true));
    declareBuffer("[dbg]org", mLayout);
    declareBuffer("[dbg]rotVis", mTurnedLayout);
    declareBuffer("[dbg]rotHid", mHiddenLayout);
    // deal() merely swaps entries, so each place must be in the list once before its first call.
    std::iota(mPlaces.begin(), mPlaces.end(), 0);
    deal();
    declareSizing({mTileSize, mPadding}); // Cards of any size from a file would take forever to draw.
    onChangeOf({mSizes}, [this] { mSizes->resizeWithDefault(2); }); // Files may hold another number of them.
    // A change of any of these begins a new game: the cards are shuffled and solved pairs return.
    onChangeOf({mSizes, mTileSize, mPadding, mNumberOfPairs, mHasSingleFeature},
               [this] { changeData([this] { deal(); }); });
    triggerOnChangeOf({mSizes, mTileSize, mPadding, mNumberOfPairs, mHasSingleFeature});
    recompute();
  }

private:
  void deal()
  {
    // Each entry from the last down is swapped with one at or before it, itself included. Stopping
    // above 0 also keeps the unsigned index from wrapping round.
    for (size_t i = mPlaces.size() - 1; i > 0; --i)
      std::swap(mPlaces[i], mPlaces[static_cast<size_t>(std::rand()) % (i + 1)]);
    // One to three quarter turns, never none or four, so the game's layout is always turned
    // against the one shown before it.
    mQuarterTurns = std::rand() % 3 + 1;
    mSolved.fill(false);
  }

  void reset() override
  {
    deal();
    draw();
  }

  void compute(const Arguments&) override { draw(); }
  // A new or cut connection changes what the inputs read as, so the pictures have to follow.
  void inputConnectionChanged(const std::string&) override { callComputeWithoutTriggering(); }

  void draw()
  {
    // A value just above 0.99 is enough, so a 1 that lost a little on its way still starts the
    // game.
    mBoard->setData(getNumberInput(START_GAME).value_or(0) > 0.99 ? drawGame() : drawLayout(false, true));
    mLayout->setData(drawLayout(false, true));
    mTurnedLayout->setData(drawLayout(true, true));
    mHiddenLayout->setData(drawLayout(true, false));
  }

  cv::Mat emptyBoard() const
  {
    // The detour through a matrix turns the list, rows first, into a cv::Size, which has the width
    // first.
    return cv::Mat(zerosOfShape(2, mSizes->getValue()).size(), CV_8UC3, cv::Scalar::all(0));
  }
  // The cap keeps a pair a valid index of mSolved and SINGLE_COLOURS. Fewer pairs are still spread
  // over all 16 places, so there are gaps between the cards.
  int countPairs() const { return static_cast<int>(std::min<unsigned int>(mNumberOfPairs->getValue(), PAIRS)); }

  cv::Mat drawLayout(bool isTurned, bool isFaceUp) const
  {
    cv::Mat board = emptyBoard();
    for (int pair = 0; pair < countPairs(); ++pair)
      for (const int card : {pair, pair + PAIRS})
        drawCard(board, placeOf(card, board.size(), isTurned), pair, isFaceUp);
    return board;
  }

  cv::Mat drawGame()
  {
    cv::Mat board = emptyBoard();
    const Guesses guesses = {cv::Point(getCoordinate("guess 1 x"), getCoordinate("guess 1 y")),
                             cv::Point(getCoordinate("guess 2 x"), getCoordinate("guess 2 y"))};
    const bool hidesSolved = getNumberInput(HIDE_SOLVED).value_or(0) > 0.99;
    // The order of the conditions matters: drawGuessedPair() has to run for its drawing even if
    // nothing is to be hidden. A pair once marked stays off the board until the next deal(), also
    // when hiding is switched off.
    for (int pair = 0; pair < countPairs(); ++pair)
      if (!mSolved[pair] && drawGuessedPair(board, pair, guesses) && hidesSolved)
        mSolved[pair] = true; // It is seen once more, now.
    return board;
  }

  using Guesses = std::array<cv::Point, 2>;

  /// Whether both cards have been found.
  bool drawGuessedPair(cv::Mat& board, int pair, const Guesses& guesses) const
  {
    const cv::Rect cards[] = {placeOf(pair, board.size(), true), placeOf(pair + PAIRS, board.size(), true)};
    for (const cv::Rect& card : cards)
      drawCard(board, card, pair, false);
    // The marks come after the backs, which would cover them, and again with each further pair,
    // whose backs may lie over the earlier ones.
    for (const cv::Point& guess : guesses)
      cv::rectangle(board, cv::Rect(guess, cv::Size(2, 2)), GUESS, cv::FILLED);
    int found = 0;
    // It counts cards and not guesses: two guesses on the same card find one.
    for (const cv::Rect& card : cards)
      if (std::any_of(guesses.begin(), guesses.end(), [&](const cv::Point& guess) { return hits(guess, card); }))
      {
        drawCard(board, card, pair, true);
        ++found;
      }
    return found == 2;
  }

  /// The edges on all sides belong to the card.
  static bool hits(const cv::Point& guess, const cv::Rect& card)
  {
    // A card at x = 8 with a width of 20 is hit from 8 to 28, although its pixels end at 27.
    return card.x <= guess.x && guess.x <= card.x + card.width && card.y <= guess.y && guess.y <= card.y + card.height;
  }

  int getCoordinate(const std::string& input) const
  {
    const double value = getNumberInput(input).value_or(0);
    // The cast of a double beyond the range of int is undefined, and 1e9 lies within it. Fractions
    // are cut off: 12.9 becomes 12.
    return std::abs(value) < 1e9 ? static_cast<int>(value) : 0; // also for not-a-number
  }

  cv::Rect placeOf(int card, const cv::Size& board, bool isTurned) const
  {
    const int tile = static_cast<int>(mTileSize->getValue()), padding = static_cast<int>(mPadding->getValue());
    // Half the side of the grid, with padding on both sides of each card. Tiles of 20 and a
    // padding of 8 give (80 + 40) / 2 = 60, which just fills a board of 120; the corners then lie
    // at 8, 36, 64 and 92.
    const int half = (PLACES_IN_ROW * tile + (PLACES_IN_ROW + 1) * padding) / 2;
    const cv::Point place(mPlaces[card] % PLACES_IN_ROW, mPlaces[card] / PLACES_IN_ROW);
    cv::Point corner =
      cv::Point(board.width / 2 - half + padding, board.height / 2 - half + padding) + place * (tile + padding);
    // The corner that a card in the very middle would have. Corners can be turned about it in
    // place of centres because the cards are square.
    const cv::Point centre(board.width / 2 - tile / 2, board.height / 2 - tile / 2);
    // Each pass is a quarter turn clockwise on the screen, where y points down: about (50, 50) the
    // corner (8, 8) goes to (92, 8), then to (92, 92).
    for (int i = 0; isTurned && i < mQuarterTurns; ++i)
      corner = centre + cv::Point(centre.y - corner.y, corner.x - centre.x);
    return cv::Rect(corner, cv::Size(tile, tile));
  }

  /// Its face is a bar, whose colour and direction tell the pair.
  void drawCard(cv::Mat& board, const cv::Rect& card, int pair, bool isFaceUp) const
  {
    cv::rectangle(board, card, CARD, cv::FILLED);
    if (!isFaceUp)
      return;
    const bool isSingle = mHasSingleFeature->getValue();
    const cv::Point centre(card.x + card.width / 2, card.y + card.height / 2);
    // A tile of 20 gets a bar of 5 by 16. Half its diagonal is 8.4, less than 10, so it stays
    // within the card at any angle.
    const cv::Size size(card.width / 4, static_cast<int>(0.8 * card.height));
    cv::Point2f corners[4];
    // Two successive pairs share a direction and differ in colour: pair 5 is red at 90 degrees.
    // Four directions and two colours tell eight pairs apart. The bar does not turn with the
    // layout, as that would change its meaning.
    cv::RotatedRect(centre, size, isSingle ? 0 : 45.0F * static_cast<float>(pair / 2)).points(corners);
    const cv::Point rounded[] = {corners[0], corners[1], corners[2], corners[3]};
    cv::fillConvexPoly(board, rounded, 4, isSingle ? SINGLE_COLOURS[pair] : CONJUNCTION_COLOURS[pair % 2]);
  }

  const aux::MatDataPtr mBoard = declareMatrixOutput("board");
  const aux::MatDataPtr mLayout = boost::make_shared<aux::MatData>();
  const aux::MatDataPtr mTurnedLayout = boost::make_shared<aux::MatData>();
  const aux::MatDataPtr mHiddenLayout = boost::make_shared<aux::MatData>();
  const boost::intrusive_ptr<aux::UIntVectorParameter> mSizes =
    new aux::UIntVectorParameter(this, "sizes", 2, 120, 80, 800);
  const boost::intrusive_ptr<aux::UIntParameter> mTileSize = new aux::UIntParameter(this, "tile size", 20, 10, 200, 1);
  const boost::intrusive_ptr<aux::UIntParameter> mPadding = new aux::UIntParameter(this, "padding", 8, 1, 80, 1);
  const boost::intrusive_ptr<aux::UIntParameter> mNumberOfPairs =
    new aux::UIntParameter(this, "number of pairs", 4, 0, PAIRS, 1);
  const boost::intrusive_ptr<aux::BoolParameter> mHasSingleFeature =
    new aux::BoolParameter(this, "single Feature", false);

  std::array<int, 2 * PAIRS> mPlaces; // of the cards, row by row; those of a pair are PAIRS apart
  int mQuarterTurns = 1;              // of the layout while the game goes on
  std::array<bool, PAIRS> mSolved;    // and taken off the board
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<pairsGame>({"lirka.processing.steps.pairsGame", "Sources", ":/steps/pairsGame.svg",
                             "Pairs Game. TODO: This needs more description, here."});
}
}
