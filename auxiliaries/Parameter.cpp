/*
 * Gives every kind of parameter its name, owner, flags, signals and locks. Locking has two levels:
 * lock() takes the parameter's lock, with those of the objects below it, until unlock(), whereas
 * ValueLock guards a single access to the value and takes account of what the thread already
 * holds. Setters store first and emit afterwards, so slots see the new state.
 */
#include "auxiliaries/Parameter.h"

#include "auxiliaries/ChangeAnnouncement.h"
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/NamedConfigurable.h"
#include "auxiliaries/ParameterLocks.h"
#include "auxiliaries/detail/takeLock.h"
#include "auxiliaries/stringFunctions.h"

template class lirka::aux::LazySignal<void(lirka::aux::ParameterPtr)>;

namespace lirka::aux
{
Parameter::ReadLocker::ReadLocker(const Parameter* parameter)
  : LockerBase([parameter] { parameter->lockForRead(); }, [parameter] { parameter->unlock(); }, true)
{}

Parameter::WriteLocker::WriteLocker(const Parameter* parameter)
  : LockerBase([parameter] { parameter->lockForWrite(); }, [parameter] { parameter->unlock(); }, true)
{}

namespace
{
/// A step that computes holds the locks of its parameters for reading, and may still change one, as when its kernels
/// follow the input. It writes alone, while all others who read or change a value elsewhere share this lock.
QReadWriteLock& changeWhileReading()
{
  static auto* const lock = new QReadWriteLock; // Settings are still read while the process ends.
  return *lock;
}

// Not held by this thread: the parameter's own lock. Held, and about to write: the shared one.
// Held, and only reading: null, so nothing is taken. Asking again for the own lock, which is not
// recursive, could block the thread on itself.
QReadWriteLock* findLockFor(QReadWriteLock& own, LOCK_TYPE type)
{
  if (!heldParameterLocks::isHeld(&own))
    return &own;
  return type == LOCK_TYPE_WRITE ? &changeWhileReading() : nullptr;
}
}

Parameter::ValueLock::ValueLock(const Parameter& parameter, LOCK_TYPE type) : mLock(findLockFor(parameter.mLock, type))
{
  if (mLock)
    detail::takeLock(mLock, type);
  // Needed for reading and writing alike: a thread that holds this parameter for reading may
  // change the value under the shared lock alone, and this keeps it out.
  if (mLock == &parameter.mLock)
    changeWhileReading().lockForRead();
  // Counted under the lock but before the caller stores, and also when the value stays equal.
  if (type == LOCK_TYPE_WRITE)
    ++parameter.mStores;
}

Parameter::ValueLock::~ValueLock()
{
  if (!mLock)
    return;
  // When mLock is the shared lock itself, it was taken just once and the last line releases it.
  if (mLock != &changeWhileReading())
    changeWhileReading().unlock();
  mLock->unlock();
}

Parameter::Parameter(Configurable* owner, const std::string& name, bool hasDefault)
  : mName(name),
    mHasDefault(hasDefault)
{
  // The derived part does not exist yet, so a virtual call made during registration would not
  // reach the derived kind.
  if (owner)
    owner->registerParameter(this);
}

Parameter::~Parameter() = default;

void Parameter::setOwner(Configurable* owner)
{
  // Bridges the gap between the two owners, as the former may hold the last reference. The new
  // owner must not be null.
  const ParameterPtr self(this);
  unsetOwner();
  owner->registerParameter(this);
}

void Parameter::unsetOwner()
{
  if (!mOwner)
    return;
  const ParameterPtr self(this); // The owner may hold the last reference.
  Configurable* owner = mOwner;
  // Cleared first, so that a nested call returns at once and getOwner() is already null while the
  // owner unregisters the parameter.
  mOwner = nullptr;
  owner->unregisterParameter(this);
}

NamedConfigurable* Parameter::getNamedConfigurableOwner() const
{
  LIRKA_ASSERT(this != nullptr);
  NamedConfigurable* outermost = nullptr;
  // Parents are known only weakly; this holds the one being examined until its own parent has been
  // locked.
  ConfigurablePtr keptAlive;
  for (Configurable* configurable = mOwner; configurable; configurable = keptAlive.get())
  {
    if (auto* named = dynamic_cast<NamedConfigurable*>(configurable))
      outermost = named;
    keptAlive = configurable->getParent().lock();
  }
  return outermost;
}

void Parameter::addDeprecatedName(const std::string& name) { mOwner->addDeprecatedName(ParameterPtr(this), name); }

std::string Parameter::getName() const
{
  const QReadLocker locker(&mNameLock);
  return mName;
}

void Parameter::setName(const std::string& name)
{
  const std::string oldName = getName();
  if (mOwner)
    mOwner->parameterNameChanged(oldName, name); // throws when the name is not allowed
  {
    // Released before the signal, since a slot that calls getName() would otherwise wait for its
    // own thread.
    const QWriteLocker locker(&mNameLock);
    mName = name;
  }
  mNameChangedSignal(oldName, name);
}

void Parameter::setConstant(bool isConstant)
{
  // Silence without a change is what ends the echo between linked parameters, which pass this
  // property to each other.
  if (mIsConstant.exchange(isConstant) != isConstant)
    Q_EMIT propertyChanged();
}

void Parameter::setHasDefault(bool hasDefault)
{
  mHasDefault = hasDefault;
  Q_EMIT propertyChanged();
}

void Parameter::setReadAutomatically(bool readAutomatically)
{
  mReadAutomatically = readAutomatically;
  Q_EMIT propertyChanged();
}

void Parameter::setChangedFlag(bool changed)
{
  // The exchange is atomic, so of two threads that set the same flag at once only one announces
  // it.
  if (mIsChanged.exchange(changed) != changed)
    Q_EMIT changedFlagChanged();
}

void Parameter::emitChangedSignal()
{
  setChangedFlag(true);
  // Whatever rethrowFailure() throws reaches the caller only after the directly connected slots
  // have run; the new value and the mark stay.
  const ChangeAnnouncement announcement;
  Q_EMIT valueChanged();
  announcement.rethrowFailure();
}

void Parameter::emitPropertyChangedSignal()
{
  setChangedFlag(true);
  Q_EMIT propertyChanged();
}

void Parameter::setNumber(double)
{
  LIRKA_THROW(UnhandledTypeException, "Cannot set " + objectTypeToString(*this) + " to a number.");
}

void Parameter::appendLocks(ParameterLockSet& locks) const { locks.add(&mLock, this); }

void Parameter::removeLocks(ParameterLockSet& locks) const { locks.remove(&mLock); }

void Parameter::unlock() const { heldParameterLocks::unlock(this); }

void Parameter::lock(LOCK_TYPE type) const
{
  if (!hasSingleConfigurableChild() && !canHaveConfigurableChildren())
    return heldParameterLocks::lock(this, &mLock, type);
  // Gathered afresh on each call, because the held objects can be exchanged between calls.
  const auto locks = boost::make_shared<ParameterLockSet>();
  appendLocks(*locks);
  heldParameterLocks::lock(this, locks, type);
}

void Parameter::updateLockSetOfOwner()
{
  if (mOwner)
    mOwner->updateLockSet();
}

void Parameter::copyValueFrom(ConstParameterPtr)
{
  LIRKA_THROW(NotImplementedException, "Copying values from this type of parameter (" + objectTypeToString(*this)
                                         + ") is not supported because the parameter type does not implement the "
                                           "copyValueFrom method.");
}

bool Parameter::canCopyFrom(ConstParameterPtr) const { return false; }

std::string Parameter::childIndexToString(size_t index) const { return toString(index); }

size_t Parameter::childStringToIndex(std::string text) const { return fromString<size_t>(text); }

ConstConfigurablePtr Parameter::getSingleConfigurableChild() const { return {}; }

ConfigurablePtr Parameter::getSingleConfigurableChild()
{
  // as_const selects the virtual const overload; without it this method would call itself
  // endlessly.
  return boost::const_pointer_cast<Configurable>(std::as_const(*this).getSingleConfigurableChild());
}

ConfigurablePtr Parameter::getConfigurableChild(size_t index)
{
  return boost::const_pointer_cast<Configurable>(retrieveConfigurableChild(index));
}

ConstConfigurablePtr Parameter::retrieveConfigurableChild(size_t) const { return {}; }
}

#include "moc_Parameter.cpp"
