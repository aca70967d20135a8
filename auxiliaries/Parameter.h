#pragma once

#include "auxiliaries/IntrusivePtrBase.h"
#include "auxiliaries/LazySignal.h"
#include "auxiliaries/LockType.h"
#include "auxiliaries/LockerBase.h"

#include <QObject>
#include <QReadWriteLock>
#include <atomic>
#include <boost/property_tree/ptree_fwd.hpp>
#include <boost/smart_ptr/intrusive_ptr.hpp>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <optional>
#include <string>

namespace lirka::aux
{
class Configurable;
class NamedConfigurable;
class Parameter;
class ParameterLockSet;
using ConfigurationNode = boost::property_tree::ptree;
using ConfigurablePtr = boost::shared_ptr<Configurable>;
using ConstConfigurablePtr = boost::shared_ptr<const Configurable>;
using ParameterPtr = boost::intrusive_ptr<Parameter>;
using ConstParameterPtr = boost::intrusive_ptr<const Parameter>;

/// One named, persistent setting of a configurable object. The kinds derived from it add the value.
/// A parameter registers itself with its owner while it is constructed, and the owner then holds a reference to it:
/// create owned parameters with new, never on the stack, and give them to an owner that threads use by setOwner().
class Parameter : public QObject, public IntrusivePtrBase
{
  Q_OBJECT

public:
  /// Holds the parameter's lock, and those of all objects that it holds, until the end of the scope.
  class ReadLocker : public LockerBase
  {
  public:
    explicit ReadLocker(const Parameter* parameter);
  };
  class WriteLocker : public LockerBase
  {
  public:
    explicit WriteLocker(const Parameter* parameter);
  };
  /// Holds the lock of the parameter's own value until the end of the scope, unless the thread holds it already. For
  /// ParameterValue, through which every kind reads and changes its value.
  class ValueLock
  {
  public:
    ValueLock(const Parameter& parameter, LOCK_TYPE type);
    ValueLock(const ValueLock&) = delete;
    ValueLock& operator=(const ValueLock&) = delete;
    ~ValueLock();

  private:
    QReadWriteLock* const mLock;
  };

  /// A parameter without a default must be present in every configuration that its owner reads.
  Parameter(Configurable* owner, const std::string& name, bool hasDefault);
  ~Parameter() override;

  /// Called once the owner is held by a shared pointer.
  virtual void postConstructor() {}

  /// Reads the parameter's own entry, which the owner found under its name.
  virtual void readFromNode(const ConfigurationNode& node) = 0;
  /// Adds the parameter's entry to the owner's node.
  virtual void writeToNode(ConfigurationNode& root) const = 0;
  virtual void writeToNodeXML(ConfigurationNode& root) const = 0;
  virtual void makeDefault() = 0;

  void setOwner(Configurable* owner);
  void unsetOwner();
  Configurable* getOwner() const { return mOwner; }
  /// The outermost named object that the parameter lies in, or null.
  NamedConfigurable* getNamedConfigurableOwner() const;
  void addDeprecatedName(const std::string& name);

  std::string getName() const;
  /// Throws, and changes nothing, when the owner does not allow the name.
  void setName(const std::string& name);
  Connection connectToNameChangedSignal(const Callback<const std::string&, const std::string&>& slot) const
  {
    return mNameChangedSignal.connect(slot);
  }

  bool isConstant() const { return mIsConstant; }
  void setConstant(bool isConstant);
  bool isHidden() const { return mIsHidden; }
  void setHidden(bool isHidden) { mIsHidden = isHidden; }
  bool isAdvanced() const { return mIsAdvanced; }
  void markAdvanced(bool isAdvanced) { mIsAdvanced = isAdvanced; }
  bool isLinked() const { return mLinkCount > 0; }
  /// Every link calls it when it begins and when it ends.
  void setLinked(bool isLinked) { mLinkCount += isLinked ? 1 : -1; }
  bool getHasDefault() const { return mHasDefault; }
  void setHasDefault(bool hasDefault);
  bool getReadAutomatically() const { return mReadAutomatically; }
  void setReadAutomatically(bool readAutomatically);
  bool isChanged() const { return mIsChanged; }
  virtual void setChangedFlag(bool changed);

  /// Marks the parameter changed and announces it. Call it without holding the parameter's lock.
  void emitChangedSignal();
  void emitPropertyChangedSignal();

  QReadWriteLock* getLock() const { return &mLock; }
  /// Kinds that hold configurable objects add the locks of these.
  virtual void appendLocks(ParameterLockSet& locks) const;
  virtual void removeLocks(ParameterLockSet& locks) const;
  void lockForRead() const { lock(LOCK_TYPE_READ); }
  void lockForWrite() const { lock(LOCK_TYPE_WRITE); }
  void unlock() const;

  /// Locks both parameters, one after the other.
  virtual void copyValueFrom(ConstParameterPtr other);
  virtual bool canCopyFrom(ConstParameterPtr other) const;
  /// Counts how often the value has been stored, so that links notice newer values.
  size_t countStores() const { return mStores; }

  /// The value of kinds that hold one plain number; nothing for all others.
  virtual std::optional<double> asNumber() const { return std::nullopt; }
  /// Whole numbers drop the fraction and take the nearest number that they can hold. NaN changes nothing. Throws
  /// UnhandledTypeException for kinds that hold no plain number.
  virtual void setNumber(double value);

  virtual bool canHaveConfigurableChildren() const { return false; }
  virtual bool hasSingleConfigurableChild() const { return false; }
  virtual size_t getNumberOfConfigurableChildren() const { return 0; }
  virtual std::string childIndexToString(size_t index) const;
  virtual size_t childStringToIndex(std::string text) const;
  virtual ConstConfigurablePtr getSingleConfigurableChild() const;
  ConfigurablePtr getSingleConfigurableChild();
  ConstConfigurablePtr getConfigurableChild(size_t index) const { return retrieveConfigurableChild(index); }
  ConfigurablePtr getConfigurableChild(size_t index);

Q_SIGNALS:
  void valueChanged();
  void propertyChanged();
  void changedFlagChanged();

protected:
  /// Whether the value decides how much memory the owner takes: see Configurable::declareSizing().
  bool isSizing() const { return mIsSizing; }
  virtual ConstConfigurablePtr retrieveConfigurableChild(size_t index) const;
  /// For kinds that hold objects: tells the owner that the locks below it are others now.
  void updateLockSetOfOwner();

private:
  friend class Configurable;

  void lock(LOCK_TYPE type) const;

  mutable LazySignal<void(const std::string&, const std::string&)> mNameChangedSignal;
  Configurable* mOwner = nullptr;
  std::string mName;
  mutable QReadWriteLock mNameLock;
  // Steps set values, and with them flags, beside the thread that shows them.
  std::atomic<bool> mReadAutomatically{true};
  std::atomic<bool> mHasDefault;
  std::atomic<bool> mIsConstant{false};
  std::atomic<bool> mIsHidden{false};
  std::atomic<bool> mIsChanged{false};
  std::atomic<bool> mIsAdvanced{false};
  std::atomic<int> mLinkCount{0};
  std::atomic<bool> mIsSizing{false};
  mutable std::atomic<size_t> mStores{0};
  mutable QReadWriteLock mLock;
};
}

extern template class lirka::aux::LazySignal<void(lirka::aux::ParameterPtr)>;
