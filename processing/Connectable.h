#pragma once

#include "auxiliaries/Lockable.h"
#include "auxiliaries/ReentrantReadWriteLock.h"
#include "processing/DataRole.h"
#include "processing/DataSlot.h"
#include "processing/Element.h"
#include "units/Units.h"

#include <array>
#include <map>

namespace lirka::proc
{
namespace sinks
{
class GroupSink;
}
namespace sources
{
class GroupSource;
}
template<class T> class InputSlotHelper;

/// An element with named data slots: inputs refer to data of others, outputs hold data for others, and buffers hold
/// data that plots and recordings may show. Names are unique within a role.
///
/// A slot's data object and its entry in the lock sets change together, under the slot lock held for writing; the
/// change is announced afterwards. So nothing here that changes a slot may be called between lock() and unlock() of a
/// step, that is, inside its compute().
class Connectable : public Element, public aux::Lockable
{
public:
  using SlotMap = std::map<std::string, DataSlotPtr>;
  using OrderedSlots = std::vector<DataSlotPtr>;

  /// Holds the data of one lock set, and the slots, so that nobody exchanges the data meanwhile.
  class Locker : public aux::LockerBase
  {
  public:
    explicit Locker(const Connectable& connectable, unsigned int lockSet = 0);
  };

  Connectable();
  ~Connectable() override;

  // Slots. Unknown roles and names throw InvalidRoleException and aux::InvalidNameException.
  DataSlotPtr getSlot(unsigned int role, const std::string& name);
  ConstDataSlotPtr getSlot(unsigned int role, const std::string& name) const;
  ExternalDataPtr getInputSlot(const std::string& name);
  ConstExternalDataPtr getInputSlot(const std::string& name) const;
  OwnedDataPtr getOutputSlot(const std::string& name);
  ConstOwnedDataPtr getOutputSlot(const std::string& name) const;
  OwnedDataPtr getBufferSlot(const std::string& name);
  ConstOwnedDataPtr getBufferSlot(const std::string& name) const;
  aux::ConstDataPtr getData(unsigned int role, const std::string& name) const;
  aux::ConstDataPtr getInput(const std::string& name) const;
  aux::ConstDataPtr getOutput(const std::string& name) const;
  aux::ConstDataPtr getBuffer(const std::string& name) const;
  bool hasSlot(unsigned int role, const std::string& name, bool lock = true) const;
  /// Whether any slot of the role was ever declared.
  bool hasSlotForRole(unsigned int role) const;
  const SlotMap& getDataSlots(unsigned int role) const;
  const OrderedSlots& getOrderedDataSlots(unsigned int role) const;
  /// Whether an output or buffer here holds the very data object that the slot holds.
  bool ownsDataOf(ConstOwnedDataPtr slot) const;

  void setInput(const std::string& name, aux::DataPtr data);
  void freeInput(const std::string& name, aux::DataPtr data);
  /// Announces that an output's type or size, not just its values, changed.
  virtual void emitOutputPropertiesChangedSignal(const std::string& name);

  // Validity of the inputs
  DataSlot::VALIDITY updateInputValidity(DataSlotWeakPtr slot);
  DataSlot::VALIDITY checkInputValidity(ConstDataSlotPtr slot, aux::ConstDataPtr data) const;
  DataSlot::VALIDITY getInputValidity(const std::string& name);
  /// Those that the last compute cycle found invalid.
  std::vector<std::string> getInvalidInputNames() const;

  bool isRecorded() const;

  // Configuration and the data stored beside the architecture file
  void readConfiguration(const aux::ConfigurationNode& node) override;
  void writeConfiguration(aux::ConfigurationNode& node) const override;
  using Element::writeConfigurationXML;
  virtual void writeConfigurationXML(aux::ConfigurationNode& node) const;
  virtual void writeData(aux::ConfigurationNode& node) const;
  virtual void readData(const aux::ConfigurationNode& node);
  void writeDataFile(const aux::Path& path) const;
  void readDataFile(const aux::Path& path);

  const std::string& getCommentString() const { return mComment; }
  void setCommentString(const std::string& comment);
  bool hasComment() const { return !mComment.empty(); }

  /// Splits "group.element.slot" at its last dot.
  static void parseDataNameNoRole(const std::string& dataName, std::string& connectable, std::string& slot);

  using RoleAndName = boost::function<void(unsigned int, const std::string&)>;
  aux::Connection connectToSlotAddedSignal(const RoleAndName& slot) const { return mSlotAddedSignal.connect(slot); }
  aux::Connection connectToSlotRemovedSignal(const RoleAndName& slot) const { return mSlotRemovedSignal.connect(slot); }
  aux::Connection
  connectToSlotRenamedSignal(const aux::Callback<unsigned int, const std::string&, const std::string&>& slot) const
  {
    return mSlotRenamedSignal.connect(slot);
  }
  /// The callback gets "<connectable>.<output>".
  aux::Connection connectToOutputPropertiesChangedSignal(const aux::Callback<const std::string&>& slot) const
  {
    return mOutputPropertiesChangedSignal.connect(slot);
  }
  aux::Connection connectToInputConnectionChangedSignal(const aux::Callback<const std::string&>& slot) const
  {
    return mInputConnectionChangedSignal.connect(slot);
  }
  /// Emitted on any thread before any connectable follows a change of its inputs. Steps may adapt their parameters
  /// then.
  static aux::Connection connectToAdaptingSignal(const aux::Callback<const Connectable&>& slot);
  aux::Connection connectToCommentChangedSignal(const aux::Callback<>& slot) const
  {
    return mCommentChangedSignal.connect(slot);
  }

protected:
  // Declaring, filling and removing slots. An output or buffer always holds a data object.
  ExternalDataPtr declareInput(const std::string& name, bool isMandatory = true);
  ExternalDataPtr declareInputCollection(const std::string& name);
  OwnedDataPtr declareOutput(const std::string& name, aux::DataPtr data);
  /// With LOCK_TYPE_DONT_LOCK the step locks the data itself, wherever it writes it.
  OwnedDataPtr declareBuffer(const std::string& name, aux::DataPtr data,
                             aux::LOCK_TYPE lockType = aux::LOCK_TYPE_WRITE);
  void makeInputCollection(const std::string& name, bool isCollection);
  void setOutput(const std::string& name, aux::DataPtr data);
  void setBuffer(const std::string& name, aux::DataPtr data);
  void freeOutput(const std::string& name);
  void freeBuffer(const std::string& name);
  void removeSlot(unsigned int role, const std::string& name);
  void removeInputSlot(const std::string& name);
  void removeOutputSlot(const std::string& name);
  void removeBufferSlot(const std::string& name);
  void removeAllSlots(unsigned int role);
  void removeAllDataSlots();
  void renameInput(const std::string& oldName, const std::string& newName);
  void renameOutput(const std::string& oldName, const std::string& newName);
  bool hasInputSlot(const std::string& name, bool lock = true) const;
  bool hasOutputSlot(const std::string& name, bool lock = true) const;
  bool hasBufferSlot(const std::string& name, bool lock = true) const;

  /// Checks all inputs and remembers the invalid ones. May be called inside compute().
  bool allInputsValid();
  /// Whether that still holds; for asking again once the data is locked.
  bool inputsAreStillValid() const;
  void redetermineInputValidity(const std::string& name);
  virtual void revalidateInputSlot(const std::string& name);
  bool mandatoryConnectionsAreSet() const { return mMandatoryConnectionsAreSet; }

  unsigned int getLockSetForRole(unsigned int role) const;
  unsigned int getInputLockSet() const;
  unsigned int getOutputLockSet() const;
  unsigned int getBufferLockSet() const;
  void lockInputs() const;
  void unlockInputs() const;
  void lockOutputs() const;
  void unlockOutputs() const;
  void lockBuffers() const;
  void unlockBuffers() const;
  /// Guards the slot tables; a thread that reads may read again.
  aux::ReentrantReadWriteLock& getSlotLock() const { return mSlotLock; }

private:
  template<class T> friend class InputSlotHelper;
  friend class DataConnection;
  friend class DataSlot;
  friend class Group;
  friend class OwnedData;
  friend class SelectionMove;
  friend class Step;
  friend class TriggeringOrderBuilder;
  friend class sinks::GroupSink; // sets its group's output

  friend class sources::GroupSource; // declares a shared output

  /// Called whenever an input's data changed, on any thread, and more than once for one setInput(). It must be
  /// repeatable, and must not wait for a compute mutex.
  virtual void inputConnectionChanged(const std::string&) {}
  /// Judges data for inputs that have no check of their own.
  virtual DataSlot::VALIDITY determineInputValidity(ConstDataSlotPtr slot, aux::ConstDataPtr data) const;
  virtual void outputConnectionRemoved(DataSlotPtr) {}
  /// Called when a file has brought the data of a slot.
  virtual void storedDataRead() {}

  OwnedDataPtr declareSharedOutput(const std::string& name, aux::DataPtr data);
  OwnedDataPtr declareOwnedData(unsigned int role, const std::string& name, aux::DataPtr data, aux::LOCK_TYPE lockType,
                                bool isShared = false);
  void addSlot(const DataSlotPtr& slot);
  void checkNewSlotName(unsigned int role, const std::string& name) const;
  void setData(unsigned int role, const std::string& name, aux::DataPtr data);
  void freeData(unsigned int role, aux::DataPtr data, const std::string& name);
  void renameSlot(unsigned int role, const std::string& oldName, const std::string& newName);
  /// Null when there is none.
  DataSlotPtr findSlot(unsigned int role, const std::string& name) const;
  struct SlotsOfRole
  {
    SlotMap byName;
    OrderedSlots inOrder;
    unsigned int lockSet = 0;
    bool wereDeclared = false;
  };
  /// Null for a role that never had a slot. The caller has locked the slots.
  const SlotsOfRole* findSlotsOf(unsigned int role) const;
  /// In the order of their declaration; empty for a role without slots.
  OrderedSlots copyOfSlots(unsigned int role) const;
  OrderedSlots getRecordableSlots() const;

  /// A slot calls this to exchange what it holds.
  void changeData(DataSlot& slot, const boost::function<void()>& exchange);

  // The caller has locked the slots for writing.
  void updateLocks(DataSlot& slot);
  void updateMandatoryConnections();
  void release(DataSlot& slot);
  /// The slot lock, for taking it for writing. Throws where a step would wait for the end of its own computation.
  aux::ReentrantReadWriteLock* getSlotLockForWriting();

  void lockSlotsAndData(unsigned int lockSet) const;
  void unlockSlotsAndData(unsigned int lockSet) const;

  /// Lets all who use a slot's data adapt to it: this connectable, or the targets of an output or buffer.
  void reportChange(const DataSlotPtr& slot);
  /// Behind the input of a connector, this goes on with the targets of its output.
  void reportChangedInput(const DataSlotPtr& slot);
  void announceProperties(const OwnedDataPtr& output);
  struct SortedInputs
  {
    std::vector<std::string> invalid;
    std::vector<DataSlotPtr> undecided;
    std::vector<DataSlotPtr> bereft; // whose data ended without being taken out
  };
  SortedInputs sortInputs() const;
  DataSlot::VALIDITY judgeInput(const DataSlotPtr& slot) const;
  void callOutputConnectionRemoved(DataSlotPtr slot) { outputConnectionRemoved(slot); }
  /// Stops the recording of this connectable's data; returns the intervals by data path. A renamed connectable is known
  /// to the recorder by its former path.
  std::map<std::string, unit::Time> unregisterRecordedData(const std::string& formerPath) const;

  // What every computation reads lies together, behind the lock sets.
  mutable aux::ReentrantReadWriteLock mSlotLock;
  std::atomic<bool> mHasInvalidInputs{false};
  std::atomic<bool> mMandatoryConnectionsAreSet{true};
  std::array<SlotsOfRole, DataRole::BUFFER + 1> mSlots; // by role

  mutable aux::LazySignal<void(unsigned int, const std::string&)> mSlotAddedSignal;
  mutable aux::LazySignal<void(unsigned int, const std::string&, const std::string&)> mSlotRenamedSignal;
  mutable aux::LazySignal<void(unsigned int, const std::string&)> mSlotRemovedSignal;
  mutable aux::LazySignal<void(const std::string&)> mOutputPropertiesChangedSignal;
  mutable aux::LazySignal<void(const std::string&)> mInputConnectionChangedSignal;
  mutable aux::LazySignal<void()> mCommentChangedSignal;
  std::vector<std::string> mInvalidInputs;
  mutable QReadWriteLock mInvalidInputsLock;
  std::string mComment;
};
}
