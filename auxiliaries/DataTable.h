#pragma once

#include <boost/function.hpp>
#include <boost/smart_ptr/enable_shared_from_this.hpp>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <boost/smart_ptr/weak_ptr.hpp>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace lirka::aux
{
class Data;

/// An in-memory table of records. Each row may have texts, numbers and data objects in named columns, and free tags.
/// The names of the columns belong to the table; reading one that was never declared throws UnknownNameException,
/// reading a value that the row does not have FailedAssertionException. Hold the table by a shared pointer.
class DataTable : public boost::enable_shared_from_this<DataTable>
{
  struct Columns;

public:
  class Row
  {
  public:
    void setId(const std::string& name, const std::string& value);
    const std::string& getId(const std::string& name) const;
    bool hasId(const std::string& name) const;

    void setCounter(const std::string& name, int value);
    int getCounterValue(const std::string& name) const;
    bool hasCounterValue(const std::string& name) const;

    void setData(const std::string& name, boost::shared_ptr<Data> data);
    boost::shared_ptr<const Data> getData(const std::string& name) const;
    bool hasData(const std::string& name) const;

    void addTag(const std::string& tag) { mTags.push_back(tag); }
    bool hasTag(const std::string& tag) const;

  private:
    friend class DataTable;
    explicit Row(boost::shared_ptr<Columns> columns) : mColumns(columns) {}

    std::map<size_t, std::string> mIdValues;
    std::map<size_t, int> mCounterValues;
    std::vector<std::string> mTags;
    std::map<size_t, boost::shared_ptr<const Data>> mData;
    // Not the table itself, which owns its rows.
    boost::shared_ptr<Columns> mColumns;
  };

  /// Some rows of a table, in order; they are shared with all other collections that hold them.
  class RowCollection
  {
  public:
    using Rows = std::vector<boost::shared_ptr<Row>>;
    using Predicate = boost::function<bool(boost::shared_ptr<const Row>)>;
    using Number = boost::function<double(boost::shared_ptr<const Row>)>;

    explicit RowCollection(boost::shared_ptr<DataTable> table) : mDataTable(table) {}

    boost::shared_ptr<Row> appendNewRow();
    void appendRow(boost::shared_ptr<Row> row) { mRows.push_back(row); }
    /// Both collections must belong to the same table.
    void append(boost::shared_ptr<const RowCollection> other);

    boost::shared_ptr<const RowCollection> select(const Predicate& function) const;
    boost::shared_ptr<const RowCollection> selectById(const std::string& name, const std::string& value) const;
    boost::shared_ptr<const RowCollection> selectByCounter(const std::string& name, int value) const;
    boost::shared_ptr<const RowCollection> selectByTag(const std::string& tag) const;

    void forAll(const boost::function<void(boost::shared_ptr<const Row>)>& function) const;
    double sum(const Number& function) const;
    /// Not a number for an empty collection.
    double average(const Number& function) const;

    size_t size() const { return mRows.size(); }
    Rows::const_iterator begin() const { return mRows.begin(); }
    Rows::const_iterator end() const { return mRows.end(); }
    boost::shared_ptr<const DataTable> getTable() const { return lockTable(); }

  private:
    boost::shared_ptr<DataTable> lockTable() const;

    Rows mRows;
    boost::weak_ptr<DataTable> mDataTable;
  };

  DataTable();
  /// The copy has columns of its own, but shares the rows.
  DataTable(const DataTable& other);
  DataTable& operator=(const DataTable& other);

  /// The table's own rows.
  boost::shared_ptr<RowCollection> getTable();

  /// Each kind of column counts its names from 0. A name that is declared already keeps its index.
  size_t createId(const std::string& name);
  size_t createCounter(const std::string& name);
  size_t createDataColumn(const std::string& name);
  size_t getOrCreateIdIndex(const std::string& name) { return createId(name); }
  size_t getOrCreateCounterIndex(const std::string& name) { return createCounter(name); }
  size_t getOrCreateDataColumnIndex(const std::string& name) { return createDataColumn(name); }
  size_t getIdIndex(const std::string& name) const;
  size_t getCounterIndex(const std::string& name) const;
  size_t getDataColumnIndex(const std::string& name) const;
  std::set<std::string> listIds() const;

private:
  class ColumnMap
  {
  public:
    size_t getIndex(const std::string& indexName) const;
    size_t getOrCreateIndex(const std::string& indexName);
    std::set<std::string> list() const;

  private:
    std::map<std::string, size_t> mIndices;
  };

  struct Columns
  {
    ColumnMap ids, counters, data;
  };

  boost::shared_ptr<RowCollection> mRows;
  boost::shared_ptr<Columns> mColumns;
};
}
