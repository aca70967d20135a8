/*
 * Tests the checks that decide whether a slot may take some data: by properties of a matrix, by
 * comparison with other slots or with the members of a collection, and by several checks joined.
 * Most tests call a check directly through ask, which turns its verdict into the reason given. The
 * last two bind a check to an input of a node and let the node ask. The fixture supplies that node
 * and a stock of small matrices.
 */
#include "processing/typecheck/typecheck.h"

#include "tests/processing/TestConnectable.h"

#include <gtest/gtest.h>

using namespace lirka;
using namespace lirka::proc;
using namespace lirka::proc::typecheck;

namespace
{
const std::string VALID;
const std::string NO_MATRIX = "Expected MatData, but got something else.";
const std::string EMPTY = "Got an empty matrix, but cannot handle empty matrices.";

/// The reason of a refusal, or an empty text.
std::string ask(const TypeCheck& check, const aux::DataPtr& data, const DataSlotPtr& slot = DataSlotPtr())
{
  std::string info;
  const DataSlot::VALIDITY validity = check(slot, data, info);
  // A refusal without a reason fails here, and so does a reason given along with an acceptance.
  EXPECT_EQ(validity == check.validityOk(), info.empty());
  return info;
}

class TypeCheckTest : public testing::Test
{
protected:
  /// Puts data into a collection and returns its slot.
  DataSlotPtr collect(const std::vector<aux::DataPtr>& data)
  {
    // The counter gives each collection a name of its own, so that cases within a test do not mix
    // their members.
    const ExternalDataPtr terms = node->declareInputCollection("terms " + std::to_string(++mNumberOfCollections));
    for (const aux::DataPtr& term : data)
      node->setInput(terms->getName(), term);
    return terms;
  }

  boost::shared_ptr<TestConnectable> node{new TestConnectable};
  aux::DataPtr noMatrix{new aux::Data}, scalar = matrix(), row = matrix(1, 3), column = matrix(3, 1),
                                        longRow = matrix(1, 4), square = matrix(3, 3), bytes = matrix(3, 3, CV_8U),
                                        colours = matrix(3, 3, CV_32FC3);

private:
  int mNumberOfCollections = 0;
};
}

TEST_F(TypeCheckTest, tellsMatricesFromOtherData)
{
  const aux::DataPtr empty = matrix(0, 0);
  EXPECT_EQ(ask(IsMatrix(), square), VALID);
  // An empty matrix gets the same answer as something that is no matrix at all, whereas
  // DerivedFrom below looks only at the class and lets it pass.
  EXPECT_EQ(ask(IsMatrix(), empty), NO_MATRIX);
  EXPECT_EQ(ask(IsMatrix(), noMatrix), NO_MATRIX);
  EXPECT_EQ(ask(IsMatrix(), nullptr), NO_MATRIX);
  EXPECT_EQ(ask(DerivedFrom<aux::MatData>(), empty), VALID);
  EXPECT_EQ(ask(DerivedFrom<aux::MatData>(), noMatrix), "Expected type, but got something else.");
}

TEST_F(TypeCheckTest, comparesTheFirstPropertyThatDoesNotFit)
{
  typecheck::Matrix check;
  // A check without any demands accepts what it later refuses for its channels.
  EXPECT_EQ(ask(check, colours), VALID);
  check.addAcceptedDimensionalityRange(0, 2);
  check.addAcceptedType(CV_32F);
  check.addAcceptedType(CV_32FC3);
  check.addAcceptedNumberOfChannels(1);
  // The length of the list tells the dimensionality it is for. {2, {}} wants two rows and any
  // number of columns of a matrix, {3} wants three elements of a vector, lying or standing. So a 1
  // x 2 matrix is a vector that is too short, and a single value has no list to meet.
  check.addAcceptedMinimumSizes({2, {}});
  check.addAcceptedMinimumSizes({3});
  const int sizes[] = {2, 2, 2};
  const struct
  {
    aux::DataPtr data;
    // Data with several faults shows the order of the comparisons: the cube of bytes is refused
    // for its type, the cube of floats for its dimensionality. The colours have an accepted type
    // and fail only at the number of channels.
    std::string fault;
  } cases[] = {{scalar, VALID},
               {row, VALID},
               {column, VALID},
               {square, VALID},
               {matrix(1, 2), "The size of dimension 0 is smaller than the required minimum size of 3."},
               {noMatrix, NO_MATRIX},
               {matrix(0, 0), EMPTY},
               {bytes, "Cannot handle the matrix type \"CV_8U\"."},
               {boost::make_shared<aux::MatData>(cv::Mat(3, sizes, CV_8U)), "Cannot handle the matrix type \"CV_8U\"."},
               {boost::make_shared<aux::MatData>(cv::Mat(3, sizes, CV_32F)), "Cannot handle this dimensionality."},
               {colours, "Cannot handle this amount of channels."}};
  for (const auto& row : cases)
    EXPECT_EQ(ask(check, row.data), row.fault);
  // A second list for two dimensions takes the place of the first; otherwise the 3 rows of the
  // square would still satisfy the minimum of 2.
  check.addAcceptedMinimumSizes({4, {}});
  EXPECT_EQ(ask(check, square), "The size of dimension 0 is smaller than the required minimum size of 4.");
  check.acceptsEmptyMatrix(true);
  // Once empty matrices are welcome they skip the other demands: bytes are no accepted type here.
  EXPECT_EQ(ask(check, matrix(0, 0, CV_8U)), VALID);
}

TEST_F(TypeCheckTest, comparesSlots)
{
  DataSlotPtr other = node->declareInput("other");
  SameSize sameSize;
  SameType sameType;
  sameSize.addSlot(other);
  sameType.addSlot(other);
  sameType.addSlot(node->declareOutput("no matrix", noMatrix));
  // The other slot has no data yet, so there is nothing to differ from. Likewise the slot without
  // a matrix does not disturb the comparison of types below.
  EXPECT_EQ(ask(sameSize, row), VALID);
  node->setInput("other", row);
  // Vectors are compared by their length: 3 x 1 fits 1 x 3, but 1 x 4 does not.
  EXPECT_EQ(ask(sameSize, column), VALID);
  EXPECT_EQ(ask(sameSize, longRow), "The size of this matrix does not match the size of the matrix in slot other.");
  EXPECT_EQ(ask(sameSize, noMatrix), "Expected MatData, but got something different.");
  EXPECT_EQ(ask(sameType, square), VALID);
  EXPECT_EQ(ask(sameType, colours), "The type of this matrix does not match the type of the matrix in slot other.");
  other.reset();
  // With the node its slots go too. The same row of four that was refused above now passes, so the
  // check must cope with slots that are gone.
  node.reset();
  EXPECT_EQ(ask(sameSize, longRow), VALID);
}

TEST_F(TypeCheckTest, comparesTheMembersOfACollection)
{
  const std::string otherSize = "Not all matrices are of same size.", otherType = "Not all matrices are of same type.";
  // The first flag lets single values stand beside any size, the second lets a row of three stand
  // beside a column of three. Neither lifts the comparison with the other members: a scalar and a
  // row still refuse a square.
  const SameSizedCollection strict(false, false), withScalars(true, false), withTransposed(false, true);
  const SameTypeCollection sameType;
  const struct
  {
    const TypeCheck& check;
    std::vector<aux::DataPtr> members;
    aux::DataPtr candidate;
    std::string fault;
  } cases[] = {{strict, {square}, square, VALID},
               {strict, {square, bytes}, bytes, VALID},
               {strict, {noMatrix, column}, row, otherSize},
               {strict, {scalar, square}, square, otherSize},
               {strict, {square}, noMatrix, otherSize},
               {strict, {square}, matrix(0, 0), EMPTY},
               {withScalars, {square}, scalar, VALID},
               {withScalars, {scalar}, square, VALID},
               {withScalars, {scalar, row}, square, otherSize},
               {withTransposed, {column}, row, VALID},
               {withTransposed, {column}, longRow, otherSize},
               {sameType, {square}, square, VALID},
               {sameType, {bytes, row}, square, VALID},
               {sameType, {row, bytes}, square, otherType}};
  for (size_t i = 0; i < std::size(cases); ++i)
    EXPECT_EQ(ask(cases[i].check, cases[i].candidate, collect(cases[i].members)), cases[i].fault) << "case " << i;
}

TEST_F(TypeCheckTest, joinsChecksUntilOneRefuses)
{
  And both;
  // Without any checks there is nothing to refuse, not even data that is no matrix.
  EXPECT_EQ(ask(both, noMatrix), VALID);
  int numberOfCalls = 0;
  both.addCheck(IsMatrix());
  both.addCheck([&](const ConstDataSlotPtr&, const aux::ConstDataPtr&, const std::string&) {
    ++numberOfCalls;
    return DataSlot::VALIDITY_VALID;
  });
  EXPECT_EQ(ask(both, noMatrix), NO_MATRIX);
  // The counting check comes second and must not run after the first has refused.
  EXPECT_EQ(numberOfCalls, 0);
  EXPECT_EQ(ask(both, row), VALID);
  EXPECT_EQ(numberOfCalls, 1);
}

TEST_F(TypeCheckTest, decidesForTheInputItIsBoundTo)
{
  typecheck::Matrix check;
  check.addAcceptedDimensionality(2);
  node->declareInput("in")->setCheck(check);
  // The input keeps the check as it was when it was bound. If this later change reached it, the
  // row of one dimension would be accepted.
  check.addAcceptedDimensionality(1);
  node->setInput("in", row);
  EXPECT_FALSE(node->allInputsValid());
  EXPECT_EQ(node->getInputSlot("in")->getValidityInfo(), "Cannot handle this dimensionality.");
  node->setInput("in", square);
  EXPECT_TRUE(node->allInputsValid());
}

// A step may ask for its inputs inside its own computation, while another thread waits to write them.
TEST_F(TypeCheckTest, readsDataThatTheThreadHasLocked)
{
  node->declareInput("in")->setCheck(IsMatrix());
  node->setInput("in", square);
  // Forgets the verdict made when the input was set, so that allInputsValid has to read the data
  // again.
  node->getInputSlot("in")->setValidity(DataSlot::VALIDITY_UNKNOWN);
  std::thread writer;
  {
    const aux::ReadScope slots(&node->getSlotLock());
    const aux::Lockable::Locker locker(*node, 0);
    writer = std::thread([&] {
      square->lockForWrite();
      square->unlock();
    });
    while (square->getLock().tryLockForRead()) // fails once the writer waits
      square->unlock();
    // Another read lock would now queue behind the waiting writer, which itself waits for this
    // thread: neither would go on.
    EXPECT_TRUE(node->allInputsValid());
  }
  // The writer gets its lock only after the block has released the data; joining inside would wait
  // forever.
  writer.join();
}
