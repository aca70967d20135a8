/*
 * Checks the columns, rows and selections of a data table. The fixture fills a table with the
 * numbers 0 to 3 and their parity, and the cases select, append or average these rows and compare
 * the numbers that result. Rows refer back to their table for the columns, so several cases look
 * at what still works once a column, a value or the table itself is gone.
 */
#include "auxiliaries/DataTable.h"

#include "auxiliaries/Exceptions.h"

#include <boost/smart_ptr/make_shared.hpp>
#include <cmath>
#include <gtest/gtest.h>

using namespace lirka::aux;
using RowPtr = boost::shared_ptr<DataTable::Row>;

namespace
{
class DataTableTest : public ::testing::Test
{
protected:
  DataTableTest()
  {
    for (int i = 0; i < 4; ++i)
    {
      const RowPtr row = rows->appendNewRow();
      // The table is new, so the first row also creates the columns "number" and "parity". The
      // later rows find them in place.
      row->setCounter("number", i);
      row->setId("parity", i % 2 ? "odd" : "even");
    }
  }
  // Reads the numbers in the order of the rows. It needs a number in each row visited, since a
  // missing one throws.
  static std::vector<int> numbersIn(const DataTable::RowCollection& collection)
  {
    std::vector<int> numbers;
    collection.forAll([&](const auto& row) { numbers.push_back(row->getCounterValue("number")); });
    return numbers;
  }
  // Runs the action and returns the message of the library's own exception. Other exceptions pass
  // through and fail the test, and the fixed text at the end cannot be mistaken for an expected
  // message.
  static std::string messageOf(const std::function<void()>& action)
  {
    try
    {
      action();
    }
    catch (const ExceptionBase& exception)
    {
      return exception.getMessage();
    }
    return "nothing thrown";
  }

  // Must be declared before rows, which is initialised from it.
  boost::shared_ptr<DataTable> table = boost::make_shared<DataTable>();
  boost::shared_ptr<DataTable::RowCollection> rows = table->getTable();
};
}

TEST_F(DataTableTest, countsTheColumnsOfEachKind)
{
  DataTable columns;
  EXPECT_EQ(0u, columns.createId("b"));
  EXPECT_EQ(1u, columns.createId("a"));
  // Identifiers, counters and data are numbered separately from 0, so "a" can be identifier 1 and
  // counter 0 at once.
  EXPECT_EQ(0u, columns.createCounter("a"));
  EXPECT_EQ(0u, columns.createDataColumn("x"));
  EXPECT_EQ(0u, columns.getOrCreateIdIndex("b"));
  EXPECT_EQ(1u, columns.getIdIndex("a"));
  EXPECT_EQ((std::set<std::string>{"a", "b"}), columns.listIds());
  EXPECT_EQ("Assertion failed: !indexName.empty()", messageOf([&] { columns.createId(""); }));
  EXPECT_EQ("The index for identifier \"x\" was not found in this table.", messageOf([&] { columns.getIdIndex("x"); }));
}

TEST_F(DataTableTest, rowsTellMissingValuesFromMissingColumns)
{
  const RowPtr row = rows->appendNewRow();
  // The column exists thanks to the fixture, but this row has no value in it: that is false, not
  // an error. Asking for a column that was never created throws, as the last line shows.
  EXPECT_FALSE(row->hasId("parity"));
  row->setId("parity", "first");
  row->setId("parity", "second");
  EXPECT_EQ("second", row->getId("parity"));
  // A stored null pointer counts as a value. It also creates the column "data", which the bare row
  // then lacks a value for.
  row->setData("data", nullptr);
  EXPECT_TRUE(row->hasData("data"));

  const RowPtr bare = rows->appendNewRow();
  EXPECT_EQ("Assertion failed: iter != this->mIdValues.end()", messageOf([&] { bare->getId("parity"); }));
  EXPECT_EQ("Assertion failed: iter != this->mCounterValues.end()",
            messageOf([&] { bare->getCounterValue("number"); }));
  EXPECT_EQ("Assertion failed: iter != this->mData.end()", messageOf([&] { bare->getData("data"); }));
  EXPECT_THROW(bare->hasId("never declared"), UnknownNameException);
}

TEST_F(DataTableTest, selectsRowsInOrder)
{
  // Selections have to pass over this row quietly, although asking it directly for its parity
  // would throw. A selection that accepts everything includes it, which makes 5. The tag set twice
  // on the first row must not select that row twice.
  rows->appendNewRow(); // without any value
  (*rows->begin())->addTag("t");
  (*rows->begin())->addTag("t");
  EXPECT_EQ((std::vector<int>{1, 3}), numbersIn(*rows->selectById("parity", "odd")));
  EXPECT_EQ((std::vector<int>{2}), numbersIn(*rows->selectByCounter("number", 2)));
  EXPECT_EQ((std::vector<int>{0}), numbersIn(*rows->selectByTag("t")));
  EXPECT_EQ(5u, rows->select([](const auto&) { return true; })->size());
  EXPECT_THROW(rows->selectById("unknown", ""), UnknownNameException);
  // Without rows no column is looked up, so even an unknown name yields an empty selection instead
  // of an exception.
  EXPECT_EQ(0u, DataTable::RowCollection(table).selectById("unknown", "")->size());
}

TEST_F(DataTableTest, addsUpAndAverages)
{
  const auto number = [](const auto& row) { return row->getCounterValue("number"); };
  EXPECT_EQ(6, rows->sum(number));
  // (0 + 1 + 2 + 3) / 4 = 1.5, so the integer counters must not lead to an integer division. An
  // empty collection has no average and gives NaN.
  EXPECT_EQ(1.5, rows->average(number));
  EXPECT_TRUE(std::isnan(DataTable::RowCollection(table).average(number)));
}

TEST_F(DataTableTest, appendsCollectionsOfTheSameTable)
{
  rows->append(rows->selectById("parity", "odd"));
  EXPECT_EQ((std::vector<int>{0, 1, 2, 3, 1, 3}), numbersIn(*rows));
  // Appending a collection to itself doubles it from 6 to 12 rows. The rows to add must be settled
  // beforehand, or the loop would chase its own growing end.
  rows->append(rows);
  EXPECT_EQ(12u, rows->size());
  const std::string refusal = "Assertion failed: other->mDataTable.lock() == this->mDataTable.lock()";
  // The temporary table lives until the end of the expression, so the refusal is due to two
  // different tables and not to an expired one.
  EXPECT_EQ(refusal, messageOf([&] { boost::make_shared<DataTable>()->getTable()->append(rows); }));
}

TEST_F(DataTableTest, isFreedWithItsLastPointer)
{
  // Rows and their collection refer to the table weakly, so they do not keep it alive. Values
  // already stored in a row stay readable, but a new row needs the table.
  const boost::weak_ptr<DataTable> watched = table;
  const RowPtr row = *rows->begin();
  table.reset();
  EXPECT_TRUE(watched.expired());
  EXPECT_EQ("even", row->getId("parity"));
  EXPECT_EQ("Assertion failed: table", messageOf([&] { rows->appendNewRow(); }));
}

TEST_F(DataTableTest, copiesShareRowsButNotColumns)
{
  const auto copy = boost::make_shared<DataTable>(*table);
  EXPECT_EQ(rows, copy->getTable());
  // The copy has the same collection of rows but its own list of columns, so the new column must
  // not appear in the original.
  copy->createId("new");
  EXPECT_THROW(table->getIdIndex("new"), UnknownNameException);
  // The copy has to know its own shared pointer, not that of the table it was copied from.
  EXPECT_EQ(copy, copy->shared_from_this());
}
