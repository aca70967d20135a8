#pragma once

#include <utility>
#include <vector>

namespace lirka::aux::detail
{
/// The calling thread's own list of T. It can be used until the very end of the process: objects that are destroyed
/// there still take locks, when ordinary thread-local objects are gone already. A plain pointer is not.
template<class T> std::vector<T>& threadLocalList()
{
  thread_local std::vector<T>* list = nullptr;
  struct Cleaner
  {
    ~Cleaner() { delete std::exchange(list, nullptr); }
  };
  if (!list)
  {
    thread_local const Cleaner cleaner;
    list = new std::vector<T>;
  }
  return *list;
}
}
