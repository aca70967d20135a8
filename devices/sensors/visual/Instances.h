#pragma once

#include <functional>
#include <mutex>
#include <set>

namespace lirka::dev::sensors::visual
{
/// All living objects of a class, for what has to be done before the process ends without destroying them. The list
/// outlives them, even those that live until then.
template<class T> class Instances
{
public:
  static void add(T* instance)
  {
    const std::lock_guard<std::mutex> guard(get().mMutex);
    get().mInstances.insert(instance);
  }
  static void remove(T* instance)
  {
    const std::lock_guard<std::mutex> guard(get().mMutex);
    get().mInstances.erase(instance);
  }
  /// Visits none while the list is in use: the thread that crashed may hold it for ever.
  static void visitAfterCrash(const std::function<void(T&)>& visit)
  {
    const std::unique_lock<std::mutex> locker(get().mMutex, std::try_to_lock);
    if (locker)
      for (T* instance : get().mInstances)
        visit(*instance);
  }

private:
  static Instances& get()
  {
    static auto* const instances = new Instances;
    return *instances;
  }

  std::mutex mMutex;
  std::set<T*> mInstances;
};
}
