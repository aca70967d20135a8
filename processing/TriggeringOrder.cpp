// How a trigger's order follows from the connections. Only this source knows how a chain of computations passes into
// and out of groups.
#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/GraphTemplate.h"
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/Trigger.h"
#include "processing/computeTogether.h"
#include "processing/exceptions.h"
#include "processing/sinks/GroupSink.h"
#include "processing/sources/GroupSource.h"

#include <optional>

namespace lirka::proc
{
using TriggerGraph = aux::GraphTemplate<Triggerable*>;

class TriggeringOrderBuilder
{
public:
  /// Everything that a trigger reaches. The trigger itself is the root, apart from its owner: a chain that returns to
  /// the owner ends there, so that it computes once more.
  TriggerGraph::Id build(Trigger& trigger)
  {
    const TriggerGraph::Id root = mGraph.addNode(&trigger);
    Triggerable* source = trigger.mOwner ? trigger.mOwner : &trigger;
    mExplored.insert(source);
    explore(*source, trigger, root);
    exploreRest();
    return root;
  }

  /// What a trigger would reach if these were its listeners.
  TriggerGraph::Id build(Trigger& trigger, const std::set<TriggerablePtr>& triggerables, bool includesLooped)
  {
    const std::vector<TriggerablePtr> listeners = sortByPath(triggerables);
    const TriggerGraph::Id root = mGraph.addNode(&trigger);
    for (const TriggerablePtr& listener : listeners)
      if (!listener->isLooped() || includesLooped)
        mGraph.addEdge(root, addNode(*listener));
    exploreRest();
    if (includesLooped)
      addEdgesToLooped(listeners);
    return root;
  }

  /// The same for all triggers at once, with the owners as nodes. Groups only pass on what their elements do.
  void buildTogether(const std::vector<TriggerPtr>& triggers)
  {
    for (const TriggerPtr& trigger : triggers)
      if (!dynamic_cast<Group*>(trigger->mOwner))
        addNode(trigger->mOwner ? *trigger->mOwner : *trigger);
    exploreRest();
  }

  /// What a trigger reaches through one of its listeners.
  void buildBehind(Trigger& trigger, const TriggerablePtr& listener)
  {
    Triggerable& source = trigger.mOwner ? *trigger.mOwner : trigger;
    exploreListener(source, listener, mGraph.addNode(&source));
    exploreRest();
  }

  TriggerGraph& getGraph() { return mGraph; }
  TriggerablePtr getMember(Triggerable* triggerable) const { return mAlive.at(triggerable); }
  std::set<TriggerablePtr> getMembers(const std::set<Triggerable*>& triggerables) const
  {
    std::set<TriggerablePtr> members;
    for (Triggerable* triggerable : triggerables)
      members.insert(getMember(triggerable));
    return members;
  }

  /// The finished triggers of a trigger's listeners.
  static std::vector<TriggerPtr> triggersAfter(Trigger& trigger)
  {
    std::vector<TriggerPtr> triggers;
    for (const TriggerablePtr& listener : trigger.copyOfListeners())
    {
      const aux::ReadScope lock(listener->mFinishedTrigger.getLock());
      if (listener->mFinishedTrigger.member())
        triggers.push_back(listener->mFinishedTrigger.member());
    }
    return triggers;
  }

  /// The triggers that lead to a triggerable, also across the borders of groups.
  static std::vector<TriggerPtr> triggersBefore(Triggerable& triggerable)
  {
    std::vector<TriggerPtr> triggers;
    {
      const aux::ReadScope lock(triggerable.mTriggersListenedTo.getLock());
      for (const TriggerWeakPtr& trigger : triggerable.mTriggersListenedTo.member())
        if (const TriggerPtr alive = trigger.lock())
          triggers.push_back(alive);
    }
    for (const TriggerablePtr& sender : sendersTo(triggerable))
      triggers.push_back(sender->getFinishedTrigger());
    return triggers;
  }

  /// Whose data a triggerable gets, also across the borders of groups.
  static std::vector<TriggerablePtr> sendersTo(Triggerable& triggerable)
  {
    std::vector<TriggerablePtr> senders;
    for (const DataSlotPtr& input : inputsOf(triggerable))
      appendSendersTo(*input, senders);
    return senders;
  }

private:
  /// Loops begin with the first of them. Where each lies in memory differs from run to run.
  static std::vector<TriggerablePtr> sortByPath(const std::set<TriggerablePtr>& triggerables)
  {
    std::multimap<std::string, TriggerablePtr> byPath;
    for (const TriggerablePtr& triggerable : triggerables)
      byPath.emplace(dynamic_cast<const Element&>(*triggerable).getFullPath(), triggerable);
    std::vector<TriggerablePtr> sorted;
    for (const auto& entry : byPath)
      sorted.push_back(entry.second);
    return sorted;
  }

  static void appendSendersTo(const DataSlot& input, std::vector<TriggerablePtr>& senders)
  {
    for (const DataConnectionPtr& connection : input.copyOfDataConnections())
      if (const TriggerablePtr sender = Group::findSender(connection->lockSource()))
        senders.push_back(sender);
  }

  /// Where data arrives for a triggerable. What a group's connectors hand on arrives on their other side.
  static std::vector<DataSlotPtr> inputsOf(Triggerable& triggerable)
  {
    const auto* connectable = dynamic_cast<Connectable*>(&triggerable);
    if (!dynamic_cast<sources::GroupSource*>(&triggerable) && !dynamic_cast<Group*>(&triggerable))
      return connectable ? connectable->copyOfSlots(DataRole::INPUT) : std::vector<DataSlotPtr>();
    std::vector<DataSlotPtr> inputs;
    for (const DataSlotPtr& output : connectable->copyOfSlots(DataRole::OUTPUT))
      if (const DataSlotPtr input = output->getOtherSide())
        inputs.push_back(input);
    return inputs;
  }

  // Triggers build their orders while others may cut connections and remove elements: each is held while it is looked
  // at, and may be gone already.
  static ConnectablePtr ownerOf(const DataSlotPtr& slot) { return slot ? slot->lockParent() : ConnectablePtr(); }

  TriggerGraph::Id addNode(Triggerable& triggerable)
  {
    if (!mGraph.hasNode(&triggerable))
    {
      mToExplore.push_back(&triggerable);
      mAlive[&triggerable] = sharedFrom(triggerable);
    }
    return mGraph.addNode(&triggerable);
  }

  static TriggerablePtr sharedFrom(Triggerable& triggerable)
  {
    auto* element = dynamic_cast<aux::Configurable*>(&triggerable);
    return element ? boost::dynamic_pointer_cast<Triggerable>(element->weak_from_this().lock()) : TriggerablePtr();
  }

  void exploreRest()
  {
    while (!mToExplore.empty())
    {
      Triggerable* next = mToExplore.back();
      mToExplore.pop_back();
      if (!mExplored.insert(next).second)
        continue;
      const TriggerPtr trigger = next->getFinishedTrigger();
      noteVisit(*trigger);
      explore(*next, *trigger, mGraph.addNode(next));
    }
  }

  /// Comes before the look at what a trigger leads to, so that no change of that is missed.
  static void noteVisit(Trigger& trigger) { trigger.mIsInOrders = true; }

  void explore(Triggerable& source, Trigger& trigger, TriggerGraph::Id node)
  {
    for (const TriggerablePtr& listener : trigger.copyOfListeners())
      exploreListener(source, listener, node);
  }

  /// They listen to nobody who feeds them. Loops begin with them, so there they come before those who do.
  void addEdgesToLooped(const std::vector<TriggerablePtr>& triggerables)
  {
    TriggerGraph::Edges edges;
    for (const TriggerablePtr& triggerable : triggerables)
      if (triggerable->isLooped())
        for (const DataSlotPtr& input : inputsOf(*triggerable))
          if (triggerable->beginsWith(input->getName()))
            appendEdges(*input, mGraph.addNode(triggerable.get()), edges);
    mGraph.addEdgesOutsideLoops(edges);
  }

  void appendEdges(const DataSlot& input, TriggerGraph::Id receiver, TriggerGraph::Edges& edges)
  {
    std::vector<TriggerablePtr> senders;
    appendSendersTo(input, senders);
    for (const TriggerablePtr& sender : senders)
      if (const auto* sink = dynamic_cast<sinks::GroupSink*>(sender.get())) // Others lead past it.
        appendEdges(*sink->getInputSlot("input"), receiver, edges);
      else if (mGraph.hasNode(sender.get()))
        edges.emplace_back(mGraph.addNode(sender.get()), receiver);
  }

  void exploreListener(Triggerable& source, const TriggerablePtr& listener, TriggerGraph::Id node)
  {
    if (auto* group = dynamic_cast<Group*>(listener.get()))
      exploreGroup(dynamic_cast<Connectable*>(&source), *group, node);
    else if (auto* sink = dynamic_cast<sinks::GroupSink*>(listener.get()))
      exploreSink(*sink, node);
    else if (!listener->isLooped()) // a looped one is driven by its own trigger
      mGraph.addEdge(node, addNode(*listener));
  }

  /// A group is entered only through the connectors that the source feeds.
  void exploreGroup(Connectable* source, Group& group, TriggerGraph::Id node)
  {
    if (!source)
      return;
    for (const DataSlotPtr& output : source->copyOfSlots(DataRole::OUTPUT))
      for (const DataConnectionPtr& connection : output->copyOfDataConnections())
      {
        const ExternalDataPtr target = connection->lockTarget();
        if (ownerOf(target).get() == &group)
          enterGroup(*target, node);
      }
  }

  void enterGroup(const ExternalData& input, TriggerGraph::Id node)
  {
    const ConnectablePtr inside = ownerOf(input.getSlotBehind());
    if (auto* triggerable = dynamic_cast<Triggerable*>(inside.get()))
      mGraph.addEdge(node, addNode(*triggerable));
  }

  /// A sink leads straight to the consumers outside its group.
  void exploreSink(sinks::GroupSink& sink, TriggerGraph::Id node)
  {
    noteVisit(*sink.getFinishedTrigger());
    const OwnedDataPtr output = sink.getInputSlot("input")->getSlotBehind();
    for (const DataConnectionPtr& connection : output ? output->copyOfDataConnections() : Group::DataConnections())
    {
      const ExternalDataPtr input = connection->lockTarget();
      const ConnectablePtr target = ownerOf(input);
      if (auto* outerSink = dynamic_cast<sinks::GroupSink*>(target.get()))
        exploreSink(*outerSink, node);
      else if (dynamic_cast<Group*>(target.get()))
        enterGroup(*input, node);
      else if (auto* triggerable = dynamic_cast<Triggerable*>(target.get()); triggerable && !triggerable->isLooped())
        mGraph.addEdge(node, addNode(*triggerable));
    }
  }

  TriggerGraph mGraph;
  std::vector<Triggerable*> mToExplore;
  std::set<Triggerable*> mExplored;
  std::map<Triggerable*, TriggerablePtr> mAlive;
};

namespace
{
thread_local bool isPreparing = false;
}

bool isPreparedToCompute() { return isPreparing; }

void computeTogether(const std::set<TriggerablePtr>& triggerables,
                     const std::function<void(const TriggerablePtr&)>& prepare)
{
  const auto trigger = boost::make_shared<Trigger>();
  TriggeringOrderBuilder builder;
  const TriggerGraph::Id root = builder.build(*trigger, triggerables, bool(prepare));
  for (const auto& [level, member] : builder.getGraph().getLongestPathLevels(root))
    if (level > 0) // The trigger itself does nothing.
    {
      const TriggerablePtr triggerable = builder.getMember(member);
      if (prepare && triggerables.count(triggerable) > 0)
      {
        const aux::CallOnScopeExit end([] { isPreparing = false; });
        isPreparing = true;
        prepare(triggerable);
      }
      if (!triggerable->isLooped())
        triggerable->onTrigger(ArgumentsPtr(), trigger);
    }
}

void collectReceivers(const ExternalDataPtr& input, std::set<TriggerablePtr>& receivers)
{
  const OwnedDataPtr behind = input->getSlotBehind();
  if (behind && dynamic_cast<const Group*>(behind->getParentPtr()))
    for (const DataConnectionPtr& connection : behind->copyOfDataConnections())
      collectReceivers(connection->getTarget(), receivers);
  else if (const ConnectablePtr owner = (behind ? DataSlotPtr(behind) : input)->lockParent())
    receivers.insert(boost::dynamic_pointer_cast<Triggerable>(owner));
}

namespace
{
thread_local std::set<TriggerablePtr>* waitingReceivers = nullptr;
}

void computeAfter(const std::function<void()>& change)
{
  if (waitingReceivers) // which the outermost change lets compute
    return change();
  std::set<TriggerablePtr> receivers;
  {
    const aux::CallOnScopeExit end([] { waitingReceivers = nullptr; });
    waitingReceivers = &receivers;
    change();
  }
  computeTogether(receivers);
}

bool isToComputeLater(const ExternalDataPtr& input)
{
  if (waitingReceivers)
    collectReceivers(input, *waitingReceivers);
  return waitingReceivers != nullptr;
}

bool Triggerable::isBehindLoopedOnes()
{
  return isBehind([](const TriggerablePtr& sender) { return sender->isLooped(); });
}

bool Triggerable::isBehind(const std::function<bool(const TriggerablePtr&)>& isWanted)
{
  std::vector<TriggerablePtr> toAsk = TriggeringOrderBuilder::sendersTo(*this);
  std::set<TriggerablePtr> asked;
  while (!toAsk.empty())
  {
    const TriggerablePtr sender = toAsk.back();
    toAsk.pop_back();
    if (!asked.insert(sender).second)
      continue;
    if (isWanted(sender))
      return true;
    const std::vector<TriggerablePtr> before = TriggeringOrderBuilder::sendersTo(*sender);
    toAsk.insert(toAsk.end(), before.begin(), before.end());
  }
  return false;
}

/// While many connections change, nobody needs an order after each one.
bool Trigger::holdsUpdates() const
{
  const Element* element = mOwner ? dynamic_cast<const Element*>(mOwner) : this;
  if (!element)
    return false;
  const ConstGroupPtr group = element->getGroup();
  return group ? group->holdTriggerChainUpdates() : element->isGroupEnding();
}

const Trigger::CachedOrder& Trigger::getOrder(std::unique_ptr<OrderLock>& lock) const
{
  lock = std::make_unique<OrderLock>(mTriggeringOrder.getLock());
  const CachedOrder& order = mTriggeringOrder.member();
  while (!order.isValid() && !holdsUpdates())
  {
    const unsigned int version = order.version;
    lock.reset();
    const bool isFiring = mTriggeringOrder.getLock()->isReadByThisThread();
    if (!isFiring)
      rebuildOrder(version);
    lock = std::make_unique<OrderLock>(mTriggeringOrder.getLock());
    if (isFiring) // and would wait for its own end.
      break;
  }
  return order;
}

void Trigger::rebuildOrder(unsigned int version) const
{
  TriggeringOrderBuilder builder;
  const TriggerGraph::Id root = builder.build(const_cast<Trigger&>(*this));
  const auto reached = builder.getGraph().getLongestPathLevels(root);
  const aux::WriteScope writing(mTriggeringOrder.getLock());
  CachedOrder& order = mTriggeringOrder.member();
  order.members.clear();
  order.members.reserve(reached.size());
  for (const auto& [level, member] : reached)
    if (level > 0) // The trigger itself does nothing.
      order.members.emplace_back(level, builder.getMember(member));
  order.builtVersion = version;
}

Trigger::TriggeringOrder Trigger::getTriggeringOrder() const
{
  TriggeringOrder order;
  order[0].insert(
    boost::dynamic_pointer_cast<Triggerable>(boost::const_pointer_cast<aux::Configurable>(shared_from_this())));
  std::unique_ptr<OrderLock> lock;
  for (const auto& [level, member] : getOrder(lock).members)
    if (const TriggerablePtr triggerable = member.lock())
      order[level].insert(triggerable);
  return order;
}

bool Trigger::invalidateOrder()
{
  std::optional<aux::WriteScope<aux::ReentrantReadWriteLock>> lock;
  if (!mTriggeringOrder.getLock()->isReadByThisThread()) // else one of those whom the trigger reaches rewires.
    lock.emplace(mTriggeringOrder.getLock());            // waits for what the trigger still reaches
  ++mTriggeringOrder.member().version;
  return lock.has_value();
}

std::vector<TriggerPtr> Trigger::collectAffected(std::set<Trigger*>& visited, bool upward, bool downward)
{
  struct Visit
  {
    TriggerPtr trigger;
    bool upward;
    bool downward;
  };
  std::vector<TriggerPtr> affected;
  std::vector<Visit> visits = {{boost::dynamic_pointer_cast<Trigger>(shared_from_this()), upward, downward}};
  while (!visits.empty())
  {
    const Visit visit = visits.back();
    visits.pop_back();
    Triggerable* owner = visit.trigger->mOwner;
    // The way up leads past those that hold updates: what lies below them tells nobody a second time.
    if ((downward && visit.trigger->holdsUpdates()) || !visited.insert(visit.trigger.get()).second)
      continue;
    affected.push_back(visit.trigger);
    if (visit.downward)
      for (const TriggerPtr& next : TriggeringOrderBuilder::triggersAfter(*visit.trigger))
        visits.push_back({next, false, true});
    if (visit.upward && owner && (downward || visit.trigger->mIsInOrders.exchange(false)))
      for (const TriggerPtr& next : TriggeringOrderBuilder::triggersBefore(*owner))
        visits.push_back({next, true, false});
  }
  return affected;
}

std::vector<TriggerPtr> Trigger::invalidateOrders(std::set<Trigger*>& visited, bool upward, bool downward)
{
  if (holdsUpdates())
  {
    invalidateOrder();
    return {};
  }
  const std::vector<TriggerPtr> affected = collectAffected(visited, upward, downward);
  bool isUsed = false;
  for (const TriggerPtr& trigger : affected)
    isUsed |= !trigger->invalidateOrder();
  for (const TriggerPtr& trigger : affected)
    if (isUsed) // Then the next change has to wait for the end of that use.
      trigger->mIsInOrders = true;
  return affected;
}

void Trigger::checkForLoops(const std::vector<TriggerPtr>& triggers, const TriggerablePtr& newListener)
{
  TriggeringOrderBuilder builder;
  builder.buildTogether(triggers);
  std::vector<std::set<TriggerablePtr>> cycles;
  for (const auto& cycle : builder.getGraph().getCycles())
    // A loop that nothing leads into runs once around when one of its members fires, and is nobody's fault.
    if (builder.getGraph().isEntered(cycle) && (!newListener || leadsTo(newListener, **cycle.begin())))
      cycles.push_back(builder.getMembers(cycle));
  if (!cycles.empty())
    LIRKA_RAISE(TriggerCycleException(cycles));
}

bool Trigger::leadsIntoLoop(const TriggerablePtr& listener)
{
  TriggeringOrderBuilder builder;
  builder.buildBehind(*this, listener);
  return !builder.getGraph().getCycles().empty();
}

bool Trigger::leadsTo(const TriggerablePtr& listener, Triggerable& triggerable)
{
  TriggeringOrderBuilder builder;
  builder.buildBehind(*this, listener);
  return builder.getGraph().hasNode(&triggerable);
}

void Trigger::updateTriggeringOrder(std::set<Trigger*>& visited, bool upward, bool downward)
{
  const std::vector<TriggerPtr> affected = invalidateOrders(visited, upward, downward);
  if (downward) // else a change of data connections, which must not fail half-way
    checkForLoops(affected, TriggerablePtr());
}
}
