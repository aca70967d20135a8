#include "auxiliaries/Data.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/lockedValue.h"
#include "processing/DataRole.h"
#include "processing/DataRoute.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/Trigger.h"
#include "processing/sources/GroupSource.h"

namespace lirka::proc::steps
{
/// Shows a buffer of another step, the very object and no copy, as an output that can be connected. Steps behind
/// compute when the other step has.
class BufferReader : public Step
{
public:
  BufferReader();
  ~BufferReader() override { mNothing->setOwner(nullptr); }

  void afterArchitectureLoaded() override
  {
    followStep();
    bufferPathChanged();
  }

private:
  void compute(const Arguments&) override {}
  void bufferPathChanged();
  /// Whose path has changed when users have renamed or moved it.
  void followStep();
  /// The reader's own, or the nearest around it that fulfils this: users may put a reader into a group without the step
  /// that it shows. Null when there is none.
  GroupPtr findGroup(const std::function<bool(const Group&)>& isSought);
  void show(const OwnedDataPtr& buffer);
  void follow(const TriggerPtr& trigger);
  /// While a file is being read, the step that is sought may be still to come.
  bool isBeingRead() const;

  static constexpr const char* SOURCE = "void utilities::BufferReader::bufferPathChanged()";

  const boost::intrusive_ptr<aux::StringParameter> mPath = new aux::StringParameter(this, "buffer path", "");
  const aux::DataPtr mNothing = boost::make_shared<aux::Data>();
  boost::weak_ptr<const OwnedData> mFound; // by the present path
  TriggerWeakPtr mFollowed; // fires when the buffer has changed
  const OwnedDataPtr mOutput = sources::GroupSource::declareSharedOutput(*this, "buffer value", mNothing);
};

BufferReader::BufferReader()
{
  onChangeOf({mPath}, &BufferReader::bufferPathChanged);
  connectToGroupChanged([this] {
    if (!isBeingRead())
      afterArchitectureLoaded();
  });
}

bool BufferReader::isBeingRead() const
{
  ConstGroupPtr group = getGroup();
  while (group && !group->holdTriggerChainUpdates())
    group = group->getGroup();
  return group != nullptr;
}

void BufferReader::bufferPathChanged()
{
  if (!getGroup())
    return;
  follow(mFollowed.lock()); // Who leaves a group follows nobody.
  mFound.reset();
  const std::string path = aux::lockedValue(mPath);
  const size_t dot = path.rfind('.');
  if (dot == std::string::npos || dot == 0 || dot + 1 == path.size())
    return;
  const std::string stepPath = path.substr(0, dot), buffer = path.substr(dot + 1);
  const GroupPtr base = findGroup([&](const Group& group) { return group.nameExists(stepPath); });
  const auto step = base ? base->getElementAs<Connectable>(stepPath) : ConnectablePtr();
  if (!step)
    return logError("BufferReader could not find the step: '" + stepPath + "'.", SOURCE);
  if (!step->hasSlot(DataRole::BUFFER, buffer))
    return logError("BufferReader could not find the buffer '" + buffer + "' of the step '" + stepPath + "'.", SOURCE);
  mFound = step->getBufferSlot(buffer);
  for (GroupPtr holder = step->getGroup(); holder; holder = holder->getGroup())
    connect(holder.get(), &Group::stepNameChanged, this, &BufferReader::followStep, Qt::UniqueConnection);
  show(step->getBufferSlot(buffer));
}

GroupPtr BufferReader::findGroup(const std::function<bool(const Group&)>& isSought)
{
  GroupPtr group = getGroup();
  while (group && !isSought(*group))
    group = group->getGroup();
  return group;
}

void BufferReader::followStep()
{
  const auto buffer = mFound.lock();
  const ConstElementPtr step = buffer ? buffer->lockParent() : ConnectablePtr();
  if (!step)
    return;
  if (const auto base = findGroup([&](const Group& group) { return !group.findPath(step).empty(); }))
    mPath->setValue(base->findPath(step) + "." + buffer->getName());
}

void BufferReader::show(const OwnedDataPtr& buffer)
{
  if (mOutput->getData() == buffer->getData())
    return;
  if (DataRoute::reaches(mOutput, *buffer->getParentPtr()))
    return logError("This connection would lead to a deadlock.", SOURCE);
  setOutput(mOutput->getName(), buffer->getData());
  if (auto* owner = dynamic_cast<Triggerable*>(buffer->getParentPtr()))
    follow(owner->getFinishedTrigger());
  aux::Singleton<aux::Log>::getInstance()->message("Buffer successfully stolen.", SOURCE, getName());
}

void BufferReader::follow(const TriggerPtr& trigger)
{
  const auto self = boost::dynamic_pointer_cast<Triggerable>(shared_from_this());
  const TriggerPtr former = mFollowed.lock();
  if (former && former != trigger && former->isListener(self))
    getGroup()->disconnectTrigger(former, self);
  if (trigger && !trigger->isListener(self))
    getGroup()->connectTrigger(trigger, self);
  mFollowed = trigger;
}

namespace
{
[[maybe_unused]] const bool declared = declareElement<BufferReader>(
  {"lirka.processing.steps.BufferReader", "Programming", ":/steps/buffer_reader.svg",
   "A step that reads a buffer from a neural field and outputs it. NOTE: the syntax to adress buffers is to separate "
   "elements via dots, example: 'Neural Field 2.activation'."});
}
}
