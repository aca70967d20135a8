#pragma once

#include "auxiliaries/annotation/Annotatable.h"

#include <QReadWriteLock>
#include <atomic>
#include <iosfwd>

namespace lirka::aux
{
class Configurable;

/// A value that steps exchange, plots show and the recorder writes; held by a shared pointer.
/// Whoever touches the value holds the lock, normally through a lock set. Operations that read a whole object for
/// somebody else (clone, serialize, getDescription) take it themselves: call them without holding it, even for reading,
/// since a writer that waits blocks a second reader.
class Data : public annotation::Annotatable
{
public:
  Data() = default;
  Data(const Data&) = delete;
  Data& operator=(const Data&) = delete;

  /// The mode is an id of SerializationFormat. Kinds of data that have no serialised form throw
  /// NotImplementedException.
  virtual void serializeData(std::ostream& stream, unsigned int mode) const;
  virtual void serializeHeader(std::ostream& stream, unsigned int mode) const;
  virtual void serialize(std::ostream& stream, unsigned int mode) const;
  virtual void deserialize(std::istream& stream, unsigned int mode);
  /// The caller holds both locks. Annotations and owner stay.
  virtual void copyValueFrom(boost::shared_ptr<const Data> other);
  /// The clone has neither owner nor annotations.
  virtual boost::shared_ptr<Data> clone() const;

  QReadWriteLock& getLock() const { return mLock; }
  void lockForRead() const { mLock.lockForRead(); }
  void lockForWrite() const { mLock.lockForWrite(); }
  void unlock() const { mLock.unlock(); }

  /// The object, usually a step, whose slot holds this data. It must clear the pointer before it goes.
  void setOwner(Configurable* owner) { mOwner = owner; }
  Configurable* getOwner() const { return mOwner; }

private:
  mutable QReadWriteLock mLock;
  std::atomic<Configurable*> mOwner{nullptr};
};

using DataPtr = boost::shared_ptr<Data>;
using ConstDataPtr = boost::shared_ptr<const Data>;
}
