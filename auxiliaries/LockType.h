#pragma once

namespace lirka::aux
{
/// How a read-write lock is taken. LOCK_TYPE_DONT_LOCK keeps an entry in a lock set without ever locking it.
enum LOCK_TYPE
{
  LOCK_TYPE_READ = 0,
  LOCK_TYPE_WRITE = 1,
  LOCK_TYPE_DONT_LOCK = 2
};
}
