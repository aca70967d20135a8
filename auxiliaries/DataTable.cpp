/*
 * Keeps records whose values are found by column name. A row stores its values in maps keyed by
 * column index and looks the index up in a Columns object that it shares with the table it was
 * made for. Setters declare an unknown name on the way, so that other rows with the same columns
 * know it too; getters, hasId(), hasCounterValue() and hasData() throw for it. Collections hold
 * shared pointers to rows, and selecting copies these pointers, not the rows.
 */
#include "auxiliaries/DataTable.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/contains.h"

#include <algorithm>
#include <boost/smart_ptr/make_shared.hpp>

namespace lirka::aux
{
size_t DataTable::ColumnMap::getIndex(const std::string& indexName) const
{
  const auto found = mIndices.find(indexName);
  if (found == mIndices.end())
    LIRKA_THROW(UnknownNameException, "The index for identifier \"" + indexName + "\" was not found in this table.");
  return found->second;
}

size_t DataTable::ColumnMap::getOrCreateIndex(const std::string& indexName)
{
  LIRKA_ASSERT(!indexName.empty());
  // ColumnMap removes no names, so its size is the next free index: the first name gets 0, the
  // second 1, and the first one again 0.
  return mIndices.emplace(indexName, mIndices.size()).first->second;
}

std::set<std::string> DataTable::ColumnMap::list() const
{
  std::set<std::string> names;
  for (const auto& entry : mIndices)
    names.insert(entry.first);
  return names;
}

DataTable::DataTable() : mColumns(new Columns()) {}

// The base starts empty, since what shared_from_this() returns belongs to one object and not to
// its copies.
DataTable::DataTable(const DataTable& other)
  : boost::enable_shared_from_this<DataTable>(),
    mRows(other.mRows),
    mColumns(new Columns(*other.mColumns))
{}

DataTable& DataTable::operator=(const DataTable& other)
{
  mRows = other.mRows;
  *mColumns = *other.mColumns;
  return *this;
}

boost::shared_ptr<DataTable::RowCollection> DataTable::getTable()
{
  // Made on first use, because shared_from_this() does not work in the constructor. A shared
  // pointer must own the table by now.
  if (!mRows)
    mRows = boost::make_shared<RowCollection>(shared_from_this());
  return mRows;
}

size_t DataTable::createId(const std::string& name) { return mColumns->ids.getOrCreateIndex(name); }
size_t DataTable::createCounter(const std::string& name) { return mColumns->counters.getOrCreateIndex(name); }
size_t DataTable::createDataColumn(const std::string& name) { return mColumns->data.getOrCreateIndex(name); }
size_t DataTable::getIdIndex(const std::string& name) const { return mColumns->ids.getIndex(name); }
size_t DataTable::getCounterIndex(const std::string& name) const { return mColumns->counters.getIndex(name); }
size_t DataTable::getDataColumnIndex(const std::string& name) const { return mColumns->data.getIndex(name); }
std::set<std::string> DataTable::listIds() const { return mColumns->ids.list(); }

// Rows

void DataTable::Row::setId(const std::string& name, const std::string& value)
{
  mIdValues[mColumns->ids.getOrCreateIndex(name)] = value;
}

// The reference points into the row, so a later setId() for the same column changes what it shows.
const std::string& DataTable::Row::getId(const std::string& name) const
{
  const auto iter = mIdValues.find(mColumns->ids.getIndex(name));
  LIRKA_ASSERT(iter != this->mIdValues.end());
  return iter->second;
}

// False means that the column is declared but this row has no value in it.
bool DataTable::Row::hasId(const std::string& name) const { return mIdValues.count(mColumns->ids.getIndex(name)) > 0; }

void DataTable::Row::setCounter(const std::string& name, int value)
{
  mCounterValues[mColumns->counters.getOrCreateIndex(name)] = value;
}

int DataTable::Row::getCounterValue(const std::string& name) const
{
  const auto iter = mCounterValues.find(mColumns->counters.getIndex(name));
  LIRKA_ASSERT(iter != this->mCounterValues.end());
  return iter->second;
}

bool DataTable::Row::hasCounterValue(const std::string& name) const
{
  return mCounterValues.count(mColumns->counters.getIndex(name)) > 0;
}

void DataTable::Row::setData(const std::string& name, boost::shared_ptr<Data> data)
{
  mData[mColumns->data.getOrCreateIndex(name)] = data;
}

boost::shared_ptr<const Data> DataTable::Row::getData(const std::string& name) const
{
  const auto iter = mData.find(mColumns->data.getIndex(name));
  LIRKA_ASSERT(iter != this->mData.end());
  return iter->second;
}

bool DataTable::Row::hasData(const std::string& name) const { return mData.count(mColumns->data.getIndex(name)) > 0; }

// Tags are not declared anywhere, so an unknown one is no error.
bool DataTable::Row::hasTag(const std::string& tag) const { return contains(mTags, tag); }

// Collections of rows

boost::shared_ptr<DataTable> DataTable::RowCollection::lockTable() const
{
  // The pointer is weak because the table owns its collection, and a strong one would keep both
  // alive forever. A collection may outlive its table: its rows can still be read, but select()
  // and appendNewRow() fail here.
  const boost::shared_ptr<DataTable> table = mDataTable.lock();
  LIRKA_ASSERT(table);
  return table;
}

// The row joins this collection alone. To add it to the table, call this on what
// DataTable::getTable() returns.
boost::shared_ptr<DataTable::Row> DataTable::RowCollection::appendNewRow()
{
  mRows.emplace_back(new Row(lockTable()->mColumns));
  return mRows.back();
}

// Duplicates stay: a collection of 3 rows appended to itself has 6 entries, and sum() counts each
// row twice.
void DataTable::RowCollection::append(boost::shared_ptr<const RowCollection> other)
{
  LIRKA_ASSERT(other->mDataTable.lock() == this->mDataTable.lock());
  const Rows added = other->mRows; // The other collection may be this one.
  mRows.insert(mRows.end(), added.begin(), added.end());
}

// Keeps the order. Rows appended to this collection later do not show up in the result, but
// changes to a selected row do.
boost::shared_ptr<const DataTable::RowCollection> DataTable::RowCollection::select(const Predicate& function) const
{
  const auto selected = boost::make_shared<RowCollection>(lockTable());
  std::copy_if(mRows.begin(), mRows.end(), std::back_inserter(selected->mRows), function);
  return selected;
}

boost::shared_ptr<const DataTable::RowCollection> DataTable::RowCollection::selectById(const std::string& name,
                                                                                       const std::string& value) const
{
  // The check comes first, since getId() asserts that the row has a value. An undeclared name
  // throws as soon as there is a row to test.
  return select([&](const auto& row) { return row->hasId(name) && row->getId(name) == value; });
}

boost::shared_ptr<const DataTable::RowCollection> DataTable::RowCollection::selectByCounter(const std::string& name,
                                                                                            int value) const
{
  return select([&](const auto& row) { return row->hasCounterValue(name) && row->getCounterValue(name) == value; });
}

boost::shared_ptr<const DataTable::RowCollection> DataTable::RowCollection::selectByTag(const std::string& tag) const
{
  return select([&](const auto& row) { return row->hasTag(tag); });
}

void DataTable::RowCollection::forAll(const boost::function<void(boost::shared_ptr<const Row>)>& function) const
{
  // The algorithm works on a copy of the function, so results must leave it through references or
  // pointers.
  std::for_each(mRows.begin(), mRows.end(), function);
}

// Gives 0 for an empty collection. The function is called for each row and must cope with those
// that lack the value.
double DataTable::RowCollection::sum(const Number& function) const
{
  double sum = 0;
  for (const auto& row : mRows)
    sum += function(row);
  return sum;
}

double DataTable::RowCollection::average(const Number& function) const
{
  // Divides by the number of all rows, also those for which the function gives 0: 4, 0 and 2 have
  // the average 2.
  return sum(function) / static_cast<double>(size());
}
}
