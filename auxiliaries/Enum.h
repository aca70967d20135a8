#pragma once

#include <boost/smart_ptr/shared_ptr.hpp>
#include <map>
#include <string>
#include <vector>

namespace lirka::aux
{
/// One value of an enumeration: an id for code, a name for files, a pretty string for users, and a hint.
class Enum
{
public:
  /// The id of every enumeration's undefined value.
  static constexpr unsigned int UNDEFINED = 0xFFFF;

  Enum() = default;
  Enum(unsigned int id, const std::string& name, const std::string& prettyString = "",
       const std::string& explanatoryString = "");

  unsigned int id() const { return mId; }
  operator unsigned int() const { return mId; }
  const std::string& name() const { return mName; }
  /// The name when there is no pretty string.
  const std::string& prettyString() const { return mPrettyString.empty() ? mName : mPrettyString; }
  const std::string& explanatoryString() const { return mExplanatoryString; }
  bool operator==(const Enum& other) const { return mId == other.mId; }

private:
  unsigned int mId = UNDEFINED;
  std::string mName;
  std::string mPrettyString;
  std::string mExplanatoryString;
};

/// The table of one enumeration. Unknown ids and names give its undefined value, named after the prefix.
class EnumBase
{
public:
  explicit EnumBase(const std::string& prefix);
  virtual ~EnumBase() = default;

  void def(const Enum& value);
  const Enum& get(unsigned int id) const;
  const Enum& get(const std::string& name) const;
  /// Throws DuplicateNameException when two values match.
  const Enum& getFromPrettyString(const std::string& text) const;
  /// In the order of declaration, without the undefined value.
  const std::vector<Enum>& list() const { return mList; }

private:
  std::map<unsigned int, Enum> mById;
  std::map<std::string, Enum> mByName;
  std::vector<Enum> mList;
};

/// Gives the enumeration class T its table. T derives from EnumType<T> and has two static functions: prefix() names the
/// class for the undefined value, "lirka::aux::LoopMode::", and construct(table) calls table.def() for each value.
/// The table is built when it is first used, since other libraries' load-time initialisers may need it.
template<class T> class EnumType
{
public:
  static const EnumBase& type() { return *typePtr(); }
  static const boost::shared_ptr<EnumBase>& typePtr()
  {
    static const boost::shared_ptr<EnumBase> table = build();
    return table;
  }

private:
  static boost::shared_ptr<EnumBase> build()
  {
    const boost::shared_ptr<EnumBase> table(new EnumBase(T::prefix()));
    T::construct(*table);
    return table;
  }
};
}
