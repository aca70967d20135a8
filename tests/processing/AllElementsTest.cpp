// Each registered element meets what users and other elements may do to it. New elements need no line here.
#include "auxiliaries/GlobalClock.h"
#include "processing/DataConnection.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Trigger.h"
#include "processing/exceptions.h"
#include "processing/sources/GroupSource.h"
#include "tests/LogRecorder.h"
#include "tests/processing/groups.h"
#include "tests/processing/parameterExtremes.h"

#include <QDir>
#include <QTemporaryDir>
#include <atomic>
#include <csignal>
#include <cstring>
#include <fstream>
#include <thread>
#include <unistd.h>

using namespace lirka;
using namespace lirka::proc;
using namespace lirka::test;

namespace
{
/// Elements and parameters that cannot be driven here, each with the reason.
const std::map<std::string, std::string> LEFT_OUT = {
  {"lirka.dynamics.HarmonicOscillator: D", "The stiffness and the damping follow it only when a file is read."},
  {"lirka.processing.steps.pairsGame: trials", "Each reset mixes the pairs further."},
  {"lirka.processing.steps.NumericalIntegration: trials with another initialize on reset", "It goes on then."},
  {"lirka.processing.steps.Threshold: trials with another apply lower threshold", "The buffer keeps its last marks."},
  {"lirka.processing.steps.Threshold: trials with another apply upper threshold", "The same."},
  {"lirka.processing.sinks.GroupSink", "Only groups make it, for their connectors."},
  {"lirka.processing.sources.GroupSource", "Only groups make it, for their connectors."},
#ifdef __SANITIZE_THREAD__
  // The sanitizer follows the locks of a thousand inputs for many minutes.
  {"lirka.processing.ScalarsToVector: number of vector entries", ""},
  {"lirka.processing.sources.VirtualCamera: provide pixel to world transformation input/output pairs", ""},
#endif
};

/// What is being tried, for the message of a crash or a hang.
char attempt[500] = "";

/// Each attempt has a minute.
void note(const std::string& text)
{
  std::strncpy(attempt, text.c_str(), sizeof attempt - 1);
  alarm(60);
}

void tellOfEnd(int signal)
{
  for (const char* text : {"\nThis ended the test: ", static_cast<const char*>(attempt), "\n"})
    if (::write(STDERR_FILENO, text, std::strlen(text)) < 0)
      break;
  std::signal(signal, SIG_DFL);
  std::raise(signal);
}

/// In MiB: "VmRSS" is what the process uses now, "VmHWM" the most that it has used since startMeasuringMemory().
double memory(const std::string& name)
{
  std::ifstream status("/proc/self/status");
  for (std::string key, rest; status >> key && std::getline(status, rest);)
    if (key == name + ":")
      return std::stod(rest) / 1024;
  return 0;
}
void startMeasuringMemory() { std::ofstream("/proc/self/clear_refs") << 5; }

/// The first line that differs; empty when there is none.
std::string findDifference(const std::string& first, const std::string& second)
{
  std::istringstream firstLines(first), secondLines(second);
  for (std::string line, other; std::getline(firstLines, line);)
    if (!std::getline(secondLines, other) || line != other)
      return "\"" + line + "\" has become \"" + other + "\"";
  return "";
}

struct Kind
{
  const char* name;
  cv::Mat matrix;
};

const std::vector<Kind>& kindsOfMatrices()
{
  const auto ones = [](const std::vector<int>& sizes, int type) { return cv::Mat(sizes, type, cv::Scalar::all(1)); };
  static const std::vector<Kind> kinds = {
    {"50x50 floats", ones({50, 50}, CV_32F)},
    {"one number", ones({1, 1}, CV_32F)},
    {"a column", ones({50, 1}, CV_32F)},
    {"a row", ones({1, 50}, CV_32F)},
    {"two numbers", ones({2, 1}, CV_32F)},
    {"three numbers", ones({3, 1}, CV_32F)},
    {"three dimensions", ones({3, 4, 5}, CV_32F)},
    {"8-bit colours", ones({30, 40}, CV_8UC3)},
    {"8-bit numbers", ones({30, 40}, CV_8U)},
    {"doubles", ones({3, 3}, CV_64F)},
    {"three channels of floats", ones({50, 50}, CV_32FC3)},
    {"not-a-numbers", cv::Mat(50, 50, CV_32F, cv::Scalar(std::nan("")))},
    {"infinities", cv::Mat(50, 50, CV_32F, cv::Scalar(INFINITY))},
    {"a part of a larger matrix", ones({60, 60}, CV_32F)(cv::Rect(5, 5, 50, 50))},
    {"an empty matrix", cv::Mat()},
  };
  return kinds;
}

/// The step before an input.
class Feeder : public Step
{
public:
  void show(const cv::Mat& matrix)
  {
    mTold = matrix;
    changeData([&] { mOutput->setData(matrix); });
    getFinishedTrigger()->trigger(ArgumentsPtr());
  }

  const cv::Mat& told() const { return mTold; }
  /// By up to the whole of what it was told to show.
  void swing(double part)
  {
    const cv::Mat told = mTold;
    if (!told.empty())
      show(told * (1 + part));
    mTold = told;
  }

private:
  void compute(const Arguments&) override {}

  const aux::MatDataPtr mOutput = declareMatrixOutput("output");
  cv::Mat mTold;
};
using FeederPtr = boost::shared_ptr<Feeder>;

const bool isDeclared = declareElement<Feeder>({"lirka.test.Feeder", "Test", "", "Shows what it is told to."});

/// One element in an architecture, with a feeder before each input and two before one that takes several.
class Specimen
{
public:
  explicit Specimen(const std::string& type)
  {
    mRoot->create(type, "element");
    findElement();
    feedAll();
  }
  /// The same element in the same architecture, saved with what was learned and opened again.
  Specimen(const Specimen& other)
  {
    aux::ConfigurationNode learned;
    other.mRoot->writeData(learned);
    mRoot->readConfiguration(parse(other.file()));
    mRoot->readData(learned);
    findElement();
    for (const auto& [input, feeder] : other.mFeeders)
    {
      mFeeders.emplace_back(input, mRoot->getElementAs<Feeder>(GroupPath(feeder->getName())));
      mFeeders.back().second->show(feeder->told());
    }
  }

  aux::ConfigurablePtr operator->() const { return mElement; }
  /// With the names of their inputs.
  const std::vector<std::pair<std::string, FeederPtr>>& feeders() const { return mFeeders; }

  /// Lets all inputs have something that they accept, also those that have come lately.
  void feedAll()
  {
    if (!mConnectable || !mConnectable->hasSlotForRole(DataRole::INPUT))
      return;
    const Connectable::SlotMap inputs = mConnectable->getDataSlots(DataRole::INPUT);
    for (const auto& [name, slot] : inputs)
      for (const size_t most = static_cast<const ExternalData&>(*slot).isCollection() ? 2 : 1;
           slot->getDataConnections().size() < most;)
        connectFeeder(name);
    feedTogether(inputs);
    for (const auto& [input, feeder] : mFeeders)
      if (inputs.count(input))
        feedFitting(input);
  }

  void compute()
  {
    if (!mTriggerable)
      return;
    mTime += 0.01;
    mTriggerable->onTrigger(boost::make_shared<StepTime>(unit::Time::from_value(0.01), unit::Time::from_value(mTime)),
                            TriggerPtr());
  }
  void reset() { mElement->callReset(); }
  /// Lets the inputs swing for a while and then resets the element. Returns what it has shown after each computation.
  std::vector<cv::Mat> runTrial()
  {
    const auto clock = aux::globalClock();
    clock->reset();
    mTime = 0;
    std::srand(1);
    cv::theRNG().state = 1;
    std::vector<cv::Mat> shown;
    for (int cycle = 1; cycle <= 30; ++cycle)
    {
      clock->addTime(unit::Time::from_value(0.01));
      for (const auto& [input, feeder] : mFeeders)
        feeder->swing(std::sin(0.7 * cycle));
      compute();
      for (const cv::Mat& matrix : ownMatrices())
        shown.push_back(matrix.clone());
    }
    for (const auto& [input, feeder] : mFeeders)
      feeder->swing(0);
    clock->reset();
    reset();
    return shown;
  }

  std::string file() const { return write(mRoot); }
  void expectSameFileTwice() const
  {
    const std::string text = write(mRoot);
    const GroupPtr copy = createGroup();
    try
    {
      copy->readConfiguration(parse(text));
    }
    catch (const ArchitectureLoadingException&) // Users are told, and keep the element.
    {}
    EXPECT_EQ("", findDifference(text, write(copy)));
  }

  /// Those of the outputs and buffers themselves, not copies.
  std::vector<cv::Mat> ownMatrices() const
  {
    std::vector<cv::Mat> matrices;
    for (const unsigned int role : {DataRole::OUTPUT, DataRole::BUFFER})
      if (mConnectable && mConnectable->hasSlotForRole(role))
        for (const auto& [name, slot] : Connectable::SlotMap(mConnectable->getDataSlots(role)))
          if (const auto data = boost::dynamic_pointer_cast<const aux::MatData>(slot->getData()))
          {
            const QReadLocker locker(&data->getLock());
            matrices.push_back(data->getData());
          }
    return matrices;
  }
  /// In MiB, of all matrices that the element holds.
  double sizeOfData() const
  {
    size_t size = 0;
    for (const cv::Mat& matrix : ownMatrices())
      size += matrix.total() * matrix.elemSize();
    return static_cast<double>(size >> 20);
  }

  /// Puts a step behind each output, which computes only when the element lets it.
  void addFollowers()
  {
    if (!mConnectable || !mConnectable->hasSlotForRole(DataRole::OUTPUT) || mTriggerable->isLooped())
      return;
    for (const auto& [output, slot] : Connectable::SlotMap(mConnectable->getDataSlots(DataRole::OUTPUT)))
    {
      const std::string name = "follower " + std::to_string(mFollowers.size());
      mRoot->create("lirka.processing.steps.Noop", name);
      mRoot->connectSlots("element." + output, name + ".input");
      mFollowers.push_back(mRoot->getElementAs<Step>(GroupPath(name)));
    }
  }
  void expectFollowed() const
  {
    for (const StepPtr& follower : mFollowers)
      if (const auto shown = boost::dynamic_pointer_cast<const aux::MatData>(follower->getInput("input"));
          shown && !shown->isEmpty()) // else it cannot follow
      {
        const auto followed = boost::dynamic_pointer_cast<const aux::MatData>(follower->getOutput("output"));
        EXPECT_TRUE(equalMatrices(shown->getData(), followed->getData())) << attempt;
      }
  }

private:
  void findElement()
  {
    mElement = mRoot->getElement(GroupPath("element"));
    mTriggerable = boost::dynamic_pointer_cast<Triggerable>(mElement);
    mConnectable = boost::dynamic_pointer_cast<Connectable>(mElement);
  }

  void connectFeeder(const std::string& input)
  {
    const std::string name = "feeder " + std::to_string(mFeeders.size());
    mRoot->create("lirka.test.Feeder", name);
    mRoot->connectSlots(name + ".output", "element." + input);
    mFeeders.emplace_back(input, mRoot->getElementAs<Feeder>(GroupPath(name)));
  }

  bool isAccepted(const std::string& input) const
  {
    return mConnectable->getInputValidity(input) != DataSlot::VALIDITY_ERROR;
  }

  std::vector<cv::Mat> listCandidates() const
  {
    std::vector<cv::Mat> candidates = ownMatrices(); // Many steps compare their inputs with them.
    for (const Kind& kind : kindsOfMatrices())
      candidates.push_back(kind.matrix);
    return candidates;
  }

  /// The same to all inputs, which many steps compare with each other.
  void feedTogether(const Connectable::SlotMap& inputs)
  {
    const auto areAccepted = [&] {
      return std::all_of(inputs.begin(), inputs.end(), [&](const auto& input) { return isAccepted(input.first); });
    };
    const std::vector<cv::Mat> candidates = listCandidates();
    for (size_t i = 0; i < candidates.size() && !areAccepted(); ++i)
      for (const auto& [input, feeder] : mFeeders)
        feeder->show(candidates[i].clone());
  }

  void feedFitting(const std::string& input)
  {
    const std::vector<cv::Mat> candidates = listCandidates();
    for (size_t i = 0; i < candidates.size() && !isAccepted(input); ++i)
      for (const auto& [other, feeder] : mFeeders)
        if (other == input)
          feeder->show(candidates[i].clone());
  }

  const GroupPtr mRoot = createGroup();
  ElementPtr mElement;
  TriggerablePtr mTriggerable;
  ConnectablePtr mConnectable;
  std::vector<std::pair<std::string, FeederPtr>> mFeeders;
  std::vector<StepPtr> mFollowers;
  double mTime = 0;
};

/// Computes on a thread of its own. As triggers do, it leaves others a moment for the data between two computations:
/// one that goes on at once takes the locks back before a waiting thread is awake.
class Computing
{
public:
  explicit Computing(Specimen& specimen)
    : mThread([this, &specimen] {
        for (; !mIsEnding; ++mCycles)
        {
          specimen.compute();
          std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
      })
  {}
  ~Computing()
  {
    mIsEnding = true;
    mThread.join();
  }

  /// Until a computation has ended that began later than now.
  void awaitCycle() const
  {
    for (const size_t start = mCycles; mCycles < start + 2;)
      std::this_thread::yield();
  }

private:
  std::atomic<bool> mIsEnding{false};
  std::atomic<size_t> mCycles{0};
  std::thread mThread;
};

class AllElementsTest : public testing::TestWithParam<std::string>
{
protected:
  static void SetUpTestSuite()
  {
    static const QTemporaryDir folder; // for what elements write under relative names
    QDir::setCurrent(folder.path());
  }
  void SetUp() override
  {
    if (const auto reason = LEFT_OUT.find(GetParam()); reason != LEFT_OUT.end())
      GTEST_SKIP() << reason->second;
    for (const int signal : {SIGABRT, SIGALRM, SIGSEGV, SIGFPE})
      std::signal(signal, tellOfEnd);
    note(GetParam());
  }
  void TearDown() override { alarm(0); }

  void attemptChanges(Specimen& specimen, const std::string& path, const aux::ParameterPtr& parameter) const
  {
    if (parameter->isConstant() || LEFT_OUT.count(GetParam() + ": " + path)) // Users cannot set constant ones.
      return;
    for (const ParameterChange& change : listExtremesOf(parameter))
    {
      attemptChange(specimen, path + " is set to " + change.value, change.make);
      if (!boost::dynamic_pointer_cast<aux::ObjectParameter>(parameter))
        continue;
      const aux::ConfigurablePtr object = parameter->getSingleConfigurableChild();
      for (const std::string& name : object->listAllParameters())
        attemptChanges(specimen, path + "." + name, object->getParameter(name));
    }
  }

private:
  void attemptChange(Specimen& specimen, const std::string& what, const std::function<void()>& make) const
  {
    const std::string text = GetParam() + ": " + what;
    note(text);
    SCOPED_TRACE(text);
    startMeasuringMemory();
    [[maybe_unused]] const double before = memory("VmRSS");
    const Computing computing(specimen);
    try
    {
      make();
    }
    catch (const aux::ExceptionBase&) // as an empty name is refused
    {}
    computing.awaitCycle();
    specimen.feedAll();
    computing.awaitCycle();
    specimen.expectSameFileTwice();
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) // which need memory of their own
    EXPECT_LT(memory("VmHWM") - before, 300 + 30 * specimen.sizeOfData()) << "MiB of memory";
#endif
    specimen.reset();
  }

  const LogRecorder mLog; // keeps the console quiet
};

std::string nameOf(const testing::TestParamInfo<std::string>& info) { return aux::replaceAll(info.param, ".", "_"); }
}

TEST_P(AllElementsTest, bearAllInputs)
{
  Specimen specimen(GetParam());
  for (const auto& [input, feeder] : specimen.feeders())
    for (const Kind& kind : kindsOfMatrices())
    {
      note(GetParam() + ": the input \"" + input + "\" gets " + kind.name);
      feeder->show(kind.matrix);
      specimen.compute();
      specimen.reset();
      specimen.feedAll();
      specimen.compute();
    }
}

TEST_P(AllElementsTest, beginEachTrialAsWhenTheirFileIsOpened)
{
  if (LEFT_OUT.count(GetParam() + ": trials"))
    return;
  const auto expectSameTrials = [](Specimen& specimen) {
    specimen.runTrial();
    Specimen opened(specimen);
    const std::vector<cv::Mat> first = opened.runTrial(), second = specimen.runTrial();
    ASSERT_EQ(first.size(), second.size()) << attempt;
    for (size_t i = 0; i < first.size(); ++i)
      ASSERT_TRUE(equalMatrices(first[i], second[i])) << attempt << ": matrix " << i << " of " << first.size();
  };
  Specimen usual(GetParam());
  expectSameTrials(usual);
  for (const std::string& path : usual->listAllParameters())
  {
    Specimen specimen(GetParam());
    const auto flag = boost::dynamic_pointer_cast<aux::BoolParameter>(specimen->getParameter(path));
    if (!flag || LEFT_OUT.count(GetParam() + ": trials with another " + path))
      continue;
    note(GetParam() + ": trials with another " + path);
    flag->setValue(!flag->getValue(), true);
    specimen.feedAll();
    expectSameTrials(specimen);
  }
}

/// Steps that are not connected yet often show one, and users save groups as they are then.
TEST_P(AllElementsTest, keepTheirSettingsWhileInputsAreSingleNumbers)
{
  for (const std::vector<int>& sizes : {std::vector<int>{50, 50}, {3, 4, 5}, {3, 1}})
  {
    Specimen specimen(GetParam());
    const auto fileAfter = [&](const cv::Mat& matrix) {
      for (const auto& [input, feeder] : specimen.feeders())
        feeder->show(matrix);
      specimen.compute();
      return specimen.file();
    };
    const std::string file = fileAfter(cv::Mat(sizes, CV_32F, cv::Scalar(1)));
    EXPECT_EQ("", findDifference(file, fileAfter(cv::Mat::ones(1, 1, CV_32F)))) << cv::Mat(sizes).t();
  }
}

TEST_P(AllElementsTest, leaveToOthersWhatTheyHaveShown)
{
  Specimen specimen(GetParam());
  const auto goOnWith = [&](const std::function<void()>& change) {
    specimen.compute();
    const std::vector<cv::Mat> shown = specimen.ownMatrices(); // as a step behind shows them that makes no copy
    std::vector<cv::Mat> copies;
    std::transform(shown.begin(), shown.end(), std::back_inserter(copies), [](const cv::Mat& m) { return m.clone(); });
    change();
    specimen.compute();
    specimen.reset();
    for (size_t i = 0; i < shown.size(); ++i)
      EXPECT_TRUE(equalMatrices(copies[i], shown[i])) << attempt;
  };
  note(GetParam());
  goOnWith([] {});
  for (const auto& [input, feeder] : specimen.feeders())
    for (const Kind& kind : kindsOfMatrices())
      if (!kind.matrix.empty())
      {
        note(GetParam() + ": the input \"" + input + "\" has had " + kind.name);
        feeder->show(kind.matrix);
        goOnWith([&, &next = feeder, &kind = kind] { next->show(0.5 * kind.matrix); });
        goOnWith([&] { specimen.reset(); });
        specimen.feedAll();
      }
}

/// Users do not need all that a group can do, such as learning.
TEST_P(AllElementsTest, takeWhatNobodyGivesTheirGroupForUnconnected)
{
  const auto connector = boost::make_shared<sources::GroupSource>();
  const GroupPtr root = createGroup();
  std::vector<std::string> states;
  for (const std::string name : {"unconnected", "in a group"})
  {
    root->create(GetParam(), name);
    const auto step = boost::dynamic_pointer_cast<Step>(root->getElement(GroupPath(name)));
    if (!step || !step->hasSlotForRole(DataRole::INPUT))
      return;
    if (!states.empty())
      for (const auto& [input, slot] : Connectable::SlotMap(step->getDataSlots(DataRole::INPUT)))
        if (!slot->isMandatory())
          step->setInput(input, connector->getOutputSlot("output")->getData());
    note(GetParam() + " is " + name);
    step->callReset();
    const unit::Time time = unit::Time::from_value(0.01);
    step->onTrigger(boost::make_shared<StepTime>(time, time), TriggerPtr());
    states.push_back(std::to_string(step->getState()) + step->getStateAnnotation());
  }
  EXPECT_EQ(states[0], states[1]);
}

/// Where all inputs rest, nothing else would make the steps behind compute.
TEST_P(AllElementsTest, passOnWhatChangesWithTheirParameters)
{
  for (const std::string& path : Specimen(GetParam())->listAllParameters())
  {
    Specimen specimen(GetParam());
    specimen.addFollowers();
    for (const ParameterChange& change : listExtremesOf(specimen->getParameter(path)))
    {
      note(GetParam() + ": " + path + " is set to " + change.value);
      try
      {
        change.make();
      }
      catch (const aux::ExceptionBase&) // as an empty name is refused
      {}
      specimen.expectFollowed();
    }
  }
}

TEST_P(AllElementsTest, bearAllParameters)
{
  for (const std::string& path : Specimen(GetParam())->listAllParameters())
  {
    Specimen specimen(GetParam());
    attemptChanges(specimen, path, specimen->getParameter(path));
  }
}

INSTANTIATE_TEST_SUITE_P(, AllElementsTest,
                         testing::ValuesIn(aux::Singleton<ElementFactory>::getInstance()->listTypes()), nameOf);
