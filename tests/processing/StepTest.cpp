/*
 * Tests how a step computes, locks its data, reports faults and changes, and is started and
 * stopped. A configurable Worker calls a replaceable function at each of these points and counts
 * what happens, so a test can throw, block or look at the lock from inside. Most tests trigger the
 * worker directly, without a trigger object, and then compare its counters, state and
 * announcements. Others use threads to show that triggers are dropped during a computation and
 * that inputs are checked under the lock. Groups appear only where connections or paths matter.
 */
#include "processing/Step.h"

#include "auxiliaries/Lockable.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/exceptions.h"
#include "processing/typecheck/typecheck.h"
#include "tests/LogRecorder.h"
#include "tests/processing/groups.h"

#include <QCoreApplication>
#include <future>
#include <opencv2/core/utils/fp_control_utils.hpp>

using namespace lirka;
using namespace lirka::proc;

namespace
{
/// Does what a test tells it to, and counts.
class Worker : public Step
{
public:
  explicit Worker(bool isLooped = false) : Step(isLooped)
  {
    // The input is optional, so a worker computes without any connection.
    declareInput("in", false);
    output = declareMatrixOutput("out", cv::Mat::zeros(1, 1, CV_32F));
  }

  using Step::changeData;
  using Step::computeOnChangeOf;
  using Step::declareInput;
  using Step::onChangeOf;
  using Step::registerFunction;
  using Step::registerTimeMeasurement;
  using Step::setState;
  using Step::setTimeMeasurement;
  using Step::triggerOnChangeOf;

  QReadWriteLock& outputLock() { return getOutput("out")->getLock(); }
  /// Whether another thread can write the output.
  bool isOutputFree()
  {
    // Asked from a thread of its own, because the answer for the calling thread could differ if
    // that thread holds the lock itself. get() waits for the result, so the lock is released again
    // before this returns.
    return std::async(std::launch::async,
                      [&lock = outputLock()] {
                        const bool isFree = lock.tryLockForWrite();
                        if (isFree)
                          lock.unlock();
                        return isFree;
                      })
      .get();
  }

  // The hooks do nothing by default. An empty boost::function would throw when called.
  boost::function<void()> whenComputing = [] {};
  boost::function<void()> whenStarting = [] {};
  boost::function<void()> whenReset = [] {};
  boost::function<void()> whenJudging = [] {};
  aux::MatDataPtr output;
  std::atomic<int> computations{0};
  int starts = 0;
  int stops = 0;

private:
  void compute(const Arguments&) override
  {
    // Counted before the hook runs, so computations that throw are included and the hook already
    // sees its own number.
    ++computations;
    whenComputing();
  }
  void reset() override { whenReset(); }
  void onStart() override
  {
    // If the hook throws, the start is not counted.
    whenStarting();
    ++starts;
  }
  void onStop() override { ++stops; }
  DataSlot::VALIDITY determineInputValidity(ConstDataSlotPtr, aux::ConstDataPtr) const override
  {
    // Any input passes here unless the hook throws.
    whenJudging();
    return DataSlot::VALIDITY_VALID;
  }
};
using WorkerPtr = boost::shared_ptr<Worker>;

WorkerPtr makeWorker(const std::string& name = "worker")
{
  const auto worker = boost::make_shared<Worker>();
  worker->setName(name);
  return worker;
}

// Passes no trigger object, and by default no arguments either.
void trigger(const StepPtr& step, const ArgumentsPtr& arguments = ArgumentsPtr())
{
  step->onTrigger(arguments, TriggerPtr());
}

// The step size is always 0.01 s; only the moment varies.
ArgumentsPtr at(double seconds)
{
  return boost::make_shared<StepTime>(unit::Time::from_value(0.01), unit::Time::from_value(seconds));
}

// Catches just the given type. Any other exception passes through and fails the test.
template<class Exception> std::string messageOf(const boost::function<void()>& call)
{
  try
  {
    call();
  }
  catch (const Exception& exception)
  {
    return exception.getMessage();
  }
  return "nothing thrown";
}
}

TEST(Step, turnsExceptionsIntoItsFaultUntilItIsReset)
{
  // A standard exception, a thrown value of another type and an exception of the library itself,
  // each with the text that the annotation must contain.
  const std::pair<boost::function<void()>, std::string> cases[] = {
    {[] { throw std::runtime_error("x"); }, "An exception occurred:\nx"},
    {[] { throw 7; }, "An unknown exception type occurred."},
    {[] { LIRKA_THROW(aux::RangeException, "too much"); }, "too much"},
  };
  for (const auto& [fault, annotation] : cases)
  {
    const WorkerPtr worker = makeWorker();
    worker->whenComputing = fault;
    trigger(worker);
    // The second trigger must have no effect, because a step in fault does not compute until it is
    // reset. The count therefore stays at 1.
    trigger(worker);
    EXPECT_EQ(1, worker->computations) << annotation;
    EXPECT_EQ(Triggerable::STATE_FAULT, worker->getState());
    EXPECT_NE(std::string::npos, worker->getStateAnnotation().find(annotation)) << worker->getStateAnnotation();
    EXPECT_TRUE(worker->hasRunTimeMeasurement());
    // Takes away the cause before the reset, so that the next computation can succeed and the
    // state becomes active.
    worker->whenComputing = [] {};
    worker->callReset();
    trigger(worker);
    EXPECT_EQ(2, worker->computations);
    EXPECT_EQ(Triggerable::STATE_ACTIVE, worker->getState());
  }
}

TEST(Step, tellsInWhichGroupItHasFailed) // The steps of copied groups have the same names.
{
  const GroupPtr root = test::createGroup();
  const WorkerPtr worker = makeWorker();
  test::addGroup(root, "left")->add(worker, "worker");
  worker->whenComputing = [] { throw std::runtime_error("x"); };
  // Created right before the trigger, so it records just the error of this computation. The path
  // in it distinguishes equal names in different groups.
  const LogRecorder log;
  trigger(worker);
  EXPECT_EQ(std::vector<std::string>{"An exception occurred in step \"left.worker\": x"}, log.errors());
}

TEST(Step, triesAgainWhenAParameterThatItFollowsIsCorrected)
{
  const WorkerPtr worker = makeWorker();
  const boost::intrusive_ptr<aux::UIntParameter> size(new aux::UIntParameter(worker.get(), "size", 1));
  worker->triggerOnChangeOf({size});
  // Accepts sizes up to 5: setting 6 causes a fault, and setting 5 starts a second computation
  // without any reset.
  worker->whenComputing = [&] {
    if (size->getValue() > 5)
      throw std::runtime_error("too large");
  };
  size->setValue(6);
  EXPECT_EQ(Triggerable::STATE_FAULT, worker->getState());
  size->setValue(5);
  EXPECT_EQ(Triggerable::STATE_ACTIVE, worker->getState());
  EXPECT_EQ(2, worker->computations);
}

TEST(Step, neverMissesAChangedParameter)
{
  for (const bool triggersOthers : {true, false})
  {
    const WorkerPtr worker = makeWorker();
    const boost::intrusive_ptr<aux::UIntParameter> size(new aux::UIntParameter(worker.get(), "size", 1));
    // Both ways of following a parameter must cope with a change that comes this late.
    triggersOthers ? worker->triggerOnChangeOf({size}) : worker->computeOnChangeOf({size});
    unsigned int used = 0;
    // Remembers the value that the latest computation used. It must be 7 in the end, so the change
    // must lead to another computation.
    worker->whenComputing = [&] { used = size->getValue(); };
    // The computation is over then, but the step not yet free for the next one.
    worker->connectToStateChanged([&] { size->setValue(7); });
    trigger(worker);
    EXPECT_EQ(7u, used);
  }
}

TEST(Step, containsWhatItThrowsWhenItFollowsAnotherThread)
{
  const WorkerPtr worker = makeWorker();
  const boost::intrusive_ptr<aux::UIntParameter> size(new aux::UIntParameter(worker.get(), "size", 1));
  worker->onChangeOf({size}, [] { throw std::runtime_error("x"); });
  // On the thread that made the worker, the exception reaches whoever sets the parameter.
  EXPECT_THROW(size->setValue(2), std::runtime_error);
  // From another thread, the same failure must become a fault of the step. wait() does not
  // rethrow, and the events queued for this thread are handled before the state is examined.
  std::async(std::launch::async, [&] { size->setValue(3); }).wait();
  QCoreApplication::processEvents();
  EXPECT_EQ(Triggerable::STATE_FAULT, worker->getState());
}

TEST(Step, containsWhatOthersThrowAroundItsComputation)
{
  const auto fail = [] { throw std::runtime_error("x"); };
  const WorkerPtr judging = makeWorker();
  const auto data = boost::make_shared<aux::MatData>(cv::Mat::zeros(1, 1, CV_32F));
  judging->setInput("in", data);
  judging->whenJudging = fail;
  // Marks the input as not yet judged, so the trigger has to judge it again and runs into the
  // exception before computing.
  judging->getInputSlot("in")->setValidity(DataSlot::VALIDITY_UNKNOWN);
  trigger(judging);
  EXPECT_EQ(0, judging->computations);
  EXPECT_EQ(Triggerable::STATE_FAULT, judging->getState());

  const WorkerPtr resetting = makeWorker();
  resetting->whenReset = fail;
  resetting->callReset();
  EXPECT_EQ(Triggerable::STATE_FAULT, resetting->getState());
  // The failed reset must not leave the data locked, or the next one to use it would wait forever.
  EXPECT_TRUE(resetting->isOutputFree());
}

TEST(Step, waitsForItsMandatoryInputs)
{
  const WorkerPtr worker = makeWorker();
  // Declared without the second argument, these inputs are mandatory, unlike the one from the
  // constructor, which is missing from the message.
  worker->declareInput("first");
  worker->declareInput("second");
  trigger(worker);
  EXPECT_EQ(0, worker->computations);
  EXPECT_EQ(Triggerable::STATE_BLOCKED, worker->getState());
  EXPECT_EQ("Invalid inputs prevent the step from running. These are: \"first\", \"second\"",
            worker->getStateAnnotation());
  const auto data = boost::make_shared<aux::MatData>(cv::Mat::zeros(1, 1, CV_32F));
  worker->setInput("first", data);
  worker->setInput("second", data);
  trigger(worker);
  EXPECT_EQ(1, worker->computations);
}

TEST(Step, computesOnceForEachMoment)
{
  const WorkerPtr worker = makeWorker();
  // Triggers once and returns the total so far, so a number that stays the same means that the
  // trigger was ignored.
  const auto computations = [&](const ArgumentsPtr& arguments) {
    trigger(worker, arguments);
    return worker->computations.load();
  };
  EXPECT_EQ(1, computations(at(0)));
  EXPECT_EQ(2, computations(at(0.5)));
  // The same moment again is ignored.
  EXPECT_EQ(2, computations(at(0.5)));
  // Arguments without a time always lead to a computation, and they do not erase the remembered
  // moment: 0.5 is still ignored afterwards.
  EXPECT_EQ(3, computations(boost::make_shared<Arguments>()));
  EXPECT_EQ(3, computations(at(0.5)));
  // A reset forgets the moment, so time may start again at 0.
  worker->callReset();
  EXPECT_EQ(4, computations(at(0)));
}

#if OPENCV_SUPPORTS_FP_DENORMALS_HINT
TEST(Step, computesWithoutNumbersThatAreSoSmallThatTheySlowItDown)
{
  const WorkerPtr worker = makeWorker();
  // Volatile, so that the division really happens at run time and is not folded by the compiler.
  const volatile float smallest = std::numeric_limits<float>::min();
  volatile float half = 1;
  // Half of the smallest normal float can only be represented as a denormal. During a computation
  // it must be flushed to 0, whereas the same division outside gives a positive number.
  worker->whenComputing = [&] { half = smallest / 2; };
  trigger(worker);
  EXPECT_EQ(0, half);
  half = smallest / 2;
  EXPECT_LT(0, half) << "others compute as before";
}
#endif

TEST(Step, dropsTriggersWhileItComputes)
{
  const WorkerPtr worker = makeWorker();
  // The first promise tells that the computation has begun, the second lets it end. Between them
  // the worker is certain to be busy.
  std::promise<void> isComputing, mayEnd;
  worker->whenComputing = [&] {
    isComputing.set_value();
    mayEnd.get_future().wait();
  };
  const auto first = std::async(std::launch::async, [&] { trigger(worker); });
  isComputing.get_future().wait();
  // A trigger that waited for its turn would block here, before the line that lets the first
  // computation end.
  trigger(worker); // returns, or the test never ends
  mayEnd.set_value();
  first.wait();
  EXPECT_EQ(1, worker->computations);
}

TEST(Step, announcesWhatItsComputationChangedWhenItsDataIsFree)
{
  const WorkerPtr worker = makeWorker();
  std::vector<std::string> announced;
  // Also notes whether the output was locked at that time, which shows that listeners may use the
  // data.
  const auto note = [&](const std::string& what) {
    announced.push_back(what + (worker->isOutputFree() ? "" : " while locked"));
  };
  worker->connectToOutputPropertiesChangedSignal(note);
  worker->connectToStateChanged([&] { note("state"); });
  worker->whenComputing = [&] {
    worker->emitOutputPropertiesChangedSignal("out");
    worker->setState(Triggerable::STATE_CAUTION, "careful");
    worker->emitOutputPropertiesChangedSignal("out");
    // Nothing may be announced while the computation is still going on, since the data is locked
    // then.
    EXPECT_TRUE(announced.empty());
  };
  trigger(worker);
  // The state comes first, and the two equal announcements are not merged into one.
  EXPECT_EQ((std::vector<std::string>{"state", "worker.out", "worker.out"}), announced);
  worker->emitOutputPropertiesChangedSignal("out");
  // Outside a computation the announcement comes at once, as the fourth entry.
  EXPECT_EQ(4u, announced.size());
}

TEST(Step, neverComputesWithAnInputThatBecameUnfitWhileItWaitedForIt)
{
  const auto group = boost::make_shared<Group>();
  group->postConstructor();
  const WorkerPtr source = makeWorker("source"), target = makeWorker("target");
  for (const WorkerPtr& worker : {source, target})
    group->add(worker);
  target->getInputSlot("in")->setCheck(typecheck::Matrix().addAcceptedType(CV_32F));
  group->connectSlots("source.out", "target.in");

  // setData() replaces the matrix inside this object, so the reference stays usable for both
  // hooks.
  auto& output = dynamic_cast<aux::MatData&>(*source->getOutputSlot("out")->getData());
  // Odd computations give CV_8U, which the target does not accept, and even ones CV_32F. The type
  // can thus change between the target's trigger and its computation.
  source->whenComputing = [&] { output.setData(cv::Mat::zeros(1, 1, source->computations % 2 ? CV_8U : CV_32F)); };
  std::atomic<int> unfit{0};
  target->whenComputing = [&] { unfit += output.getCvType() != CV_32F; };
  std::atomic<bool> isEnding{false};
  // Triggers the target from a second thread while this one triggers the source, so the two
  // compete for the output.
  const auto others = std::async(std::launch::async, [&] {
    while (!isEnding)
      trigger(target);
  });
  while (source->computations < 5000)
    trigger(source);
  isEnding = true;
  others.wait();
  // The target checks its input again once it has the lock, otherwise some of its runs would have
  // seen CV_8U.
  EXPECT_EQ(0, unfit);
}

TEST(Step, announcesOutputsThatHaveAnotherShapeOnce)
{
  const WorkerPtr worker = makeWorker();
  int announcements = 0;
  worker->connectToOutputPropertiesChangedSignal([&](const std::string&) { ++announcements; });
  const auto show = [&](int rows, int type) { worker->output->setData(cv::Mat::zeros(rows, 1, type)); };
  worker->whenComputing = [&] { show(3, CV_32F); };
  trigger(worker);
  // The same shape again, hence no second announcement. The first one came from the change from
  // 1x1 to 3x1.
  trigger(worker);
  EXPECT_EQ(1, announcements);
  // Another element type counts as another shape, also outside a computation.
  worker->changeData([&] { show(3, CV_8U); });
  EXPECT_EQ(2, announcements);
  worker->whenReset = [&] {
    worker->changeData([&] { show(2, CV_8U); }); // must not wait for its own lock
    // Still 2, because the announcement waits until the reset has released the data. After the
    // reset it is 3.
    EXPECT_EQ(2, announcements);
  };
  worker->callReset();
  EXPECT_EQ(3, announcements);
}

// Actions and resets do what sets parameters, changes outputs and computes, and must not wait for themselves.
TEST(Step, leavesForLaterWhatNeedsTheDataThatItHasLocked)
{
  const WorkerPtr worker = makeWorker();
  std::vector<std::string> events;
  const auto note = [&](const std::string& what) {
    events.push_back(what + (worker->isOutputFree() ? "" : " while locked"));
  };
  worker->connectToOutputPropertiesChangedSignal(note);
  worker->connectToStateChanged([&] { note("state"); });
  // Each call in here would notify others or lock the data again, so each must be put off. "end"
  // therefore comes first in the expected events.
  worker->whenReset = [&] {
    worker->setState(Triggerable::STATE_ACTIVE, "");
    worker->emitOutputPropertiesChangedSignal("out");
    worker->callComputeWithoutTriggering();
    events.push_back("end");
  };
  const std::vector<std::string> expected = {"end", "state", "worker.out"};
  worker->callReset();
  EXPECT_EQ(expected, events);
  EXPECT_EQ(1, worker->computations);

  // The same function now runs as an action with the data locked and must show the same order.
  worker->registerFunction("reset", worker->whenReset, true);
  // Leaves the active state, so that the action changes it again. What this call itself announces
  // is cleared afterwards.
  worker->setState(Triggerable::STATE_CLEAR, "");
  events.clear();
  worker->callAction("reset");
  EXPECT_EQ(expected, events);
  EXPECT_EQ(2, worker->computations);
}

TEST(Step, runsActionsWithItsDataLockedIfTheyWantThat)
{
  const WorkerPtr worker = makeWorker();
  std::vector<bool> wasFree;
  // The last argument decides whether the data is locked during the action: the first call finds
  // the output taken, the second finds it free.
  worker->registerFunction(
    "locked", [&] { wasFree.push_back(worker->isOutputFree()); }, true);
  worker->registerFunction(
    "free", [&] { wasFree.push_back(worker->isOutputFree()); }, false);
  worker->registerFunction(
    "failing", [] { throw std::runtime_error("x"); }, true);
  worker->callAction("locked");
  worker->callAction("free");
  // Unlike a fault in a computation, the exception reaches the caller, but the lock must have been
  // released on the way.
  EXPECT_THROW(worker->callAction("failing"), std::runtime_error);
  EXPECT_TRUE(worker->isOutputFree());
  EXPECT_EQ((std::vector<bool>{false, true}), wasFree);
  EXPECT_EQ("Unknown action name: missing",
            messageOf<aux::InvalidNameException>([&] { worker->callAction("missing"); }));
  EXPECT_EQ("Duplicate action name: free",
            messageOf<aux::InvalidNameException>([&] { worker->registerFunction("free", [] {}); }));
}

TEST(Step, averagesItsTimeMeasurements)
{
  const WorkerPtr worker = makeWorker();
  EXPECT_EQ("No measurements, yet.", messageOf<NoMeasurementException>([&] { worker->getRunTimeAverage(); }));
  trigger(worker, at(0));
  // The same moment again, so this does not compute. The time of a round needs two computations,
  // and the trigger without a time below provides the second.
  trigger(worker, at(0));
  EXPECT_TRUE(worker->hasLockTimeMeasurement());
  EXPECT_FALSE(worker->hasRoundTimeMeasurement()) << "It has computed once.";
  trigger(worker);
  EXPECT_TRUE(worker->hasRoundTimeMeasurement());

  const unsigned int id = worker->registerTimeMeasurement("own");
  EXPECT_EQ("own", worker->getTimeMeasurementName(id));
  for (int i = 0; i < 250; ++i)
    worker->setTimeMeasurement(id, unit::Time::from_value(i < 150 ? 0.001 : 0.003));
  // Of the 250 values the last 100 are 0.003, and the average shows nothing of the 150 before
  // them. It covers just the latest 100.
  EXPECT_NEAR(0.003, worker->getTimeMeasurementAverage(id).value(), 1e-9);
  worker->setTimeMeasurement(id, unit::Time::from_value(0.001));
  // The new value pushes out one of 0.003: (99 * 0.003 + 0.001) / 100 = 0.00298.
  EXPECT_NEAR(0.00298, worker->getTimeMeasurementAverage(id).value(), 1e-9);
  EXPECT_NEAR(0.001, worker->getLastTimeMeasurement(id).value(), 1e-9);
}

TEST(Step, isStartedAndStoppedWithTheStepsThatLeadToIt)
{
  const auto root = boost::make_shared<Group>();
  const WorkerPtr first = makeWorker(), second = makeWorker(), late = makeWorker();
  root->add(first, "first");
  root->add(second, "second");
  root->add(late, "late");
  root->connectSlots("first.out", "second.in");
  // A step counts as started only after its onStart() has returned.
  first->whenStarting = [&] { EXPECT_FALSE(first->isStarted()); };
  first->callOnStart();
  // Starts are counted, but onStart() runs only for the first. Two stops are needed later, and the
  // first of them must leave the step running.
  first->callOnStart();
  EXPECT_EQ(1, first->starts);
  EXPECT_EQ(1, second->starts);
  // Connecting to a step that is running starts the new follower too, and disconnecting stops it.
  root->connectSlots("first.out", "late.in");
  EXPECT_TRUE(late->isStarted());
  root->disconnectSlots("first.out", "late.in");
  EXPECT_EQ(1, late->stops);
  first->callOnStop();
  EXPECT_TRUE(first->isStarted());
  first->callOnStop();
  EXPECT_EQ(1, first->stops);
  EXPECT_EQ(1, second->stops);
  EXPECT_FALSE(second->isStarted());
  EXPECT_EQ(Triggerable::STATE_CLEAR, first->getState());
}

TEST(Step, doesNotComputeWhenItsStartHasFailed)
{
  const WorkerPtr worker = makeWorker();
  // Not a standard exception, so the annotation can only call its type unknown.
  worker->whenStarting = [] { throw 7; };
  worker->callOnStart();
  EXPECT_FALSE(worker->isStarted());
  EXPECT_EQ(Triggerable::STATE_START_FAULT, worker->getState());
  EXPECT_EQ("An exception occurred while calling onStart(). You can try to fix this by restarting the trigger. The "
            "exception is: Unknown exception type.",
            worker->getStateAnnotation());
  // A reset does not remove a start fault, so the trigger after it is ignored.
  worker->callReset();
  trigger(worker);
  EXPECT_EQ(0, worker->computations);
  // A step that was not started gets no onStop(), but the stop ends the fault, and the next
  // trigger computes.
  worker->callOnStop();
  EXPECT_EQ(0, worker->stops);
  trigger(worker);
  EXPECT_EQ(1, worker->computations);
}
