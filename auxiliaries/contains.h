#pragma once

#include <algorithm>

namespace lirka::aux
{
/// For lists. Sets and maps find a value faster by themselves.
template<class List, class Value> bool contains(const List& list, const Value& value)
{
  return std::find(list.begin(), list.end(), value) != list.end();
}
}
