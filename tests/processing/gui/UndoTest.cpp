#include "processing/undoRedo/UndoStack.h"

#include "auxiliaries/NumericParameter.h"
#include "processing/DataPath.h"
#include "processing/ElementDeclaration.h"
#include "processing/Step.h"
#include "processing/exceptions.h"
#include "processing/gui/Connection.h"
#include "processing/gui/GroupContainerItem.h"
#include "processing/gui/StepItem.h"
#include "processing/gui/TriggerItem.h"
#include "processing/gui/copySelection.h"
#include "processing/gui/describeItems.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"
#include "processing/undoRedo/commands/CreateDeleteConnection.h"
#include "processing/undoRedo/commands/CreateDeleteElement.h"
#include "processing/undoRedo/commands/MoveElement.h"
#include "processing/undoRedo/commands/Paste.h"
#include "tests/processing/gui/SceneFixture.h"

#include <boost/property_tree/json_parser.hpp>
#include <random>
#include <sstream>

using namespace lirka::proc;
using namespace lirka::proc::undoRedo::commands;

namespace
{
/// Edits an architecture at random, as users do.
class UndoTest : public SceneFixture, public testing::WithParamInterface<unsigned int>
{
public:
  UndoTest()
  {
    root()->create("lirka.dynamics.NeuralField", "field"); // With it comes the thread that stays when all fields go.
    hideInConnections();
    if (GetParam() % 2)
      root()->startTriggers(true);
  }

  size_t random(size_t number) { return std::uniform_int_distribution<size_t>(0, number - 1)(generator); }
  template<class T> T oneOf(const std::vector<T>& candidates)
  {
    return candidates.empty() ? T() : candidates[random(candidates.size())];
  }

  template<class T> std::vector<T*> items() const
  {
    std::vector<T*> found;
    for (QGraphicsItem* item : scene()->items())
      if (auto* const match = dynamic_cast<T*>(item))
        found.push_back(match);
    std::sort(found.begin(), found.end(), [](const T* left, const T* right) { return nameOf(left) < nameOf(right); });
    return found;
  }
  static std::string nameOf(const gui::Element* item) { return item->getElement()->getFullPath(); }
  static std::string nameOf(const gui::DataSlotItem* item) { return item->getSlot()->getDataPath().toString(); }
  static std::string nameOf(const gui::Connection* line)
  {
    return (line->getSourceSlotName() + line->getTargetSlotName()).toStdString();
  }

  GroupPtr someGroup()
  {
    const gui::Group* const item = random(2) ? oneOf(items<gui::Group>()) : nullptr;
    return item ? boost::dynamic_pointer_cast<Group>(item->getElement()) : root();
  }

  void create()
  {
    static const std::vector<std::string> classes = {
      "lirka.processing.sources.GaussInput", "lirka.processing.steps.Sum",  "lirka.processing.StaticGain",
      "lirka.processing.steps.Stack",        "lirka.processing.Projection", "lirka.dynamics.RateToSpaceCode",
      "lirka.dynamics.NeuralField",          "lirka.processing.Group",      "lirka.processing.LoopedTrigger"};
    undoRedo::push(
      std::make_unique<CreateDeleteElement>(oneOf(classes), someGroup(), scene(), QPointF(random(500), random(500))));
    hideInConnections();
  }
  void hideInConnections() const
  {
    for (gui::StepItem* item : items<gui::StepItem>())
      if (item->getNumberOfSlotsFor(DataRole::INPUT) == 1 && item->getNumberOfSlotsFor(DataRole::OUTPUT) == 1)
        item->setDisplayMode(gui::Connectable::DisplayMode::HIDE_IN_CONNECTIONS, true);
  }
  std::vector<gui::DataSlotItem*> slotsOf(unsigned int role) const
  {
    std::vector<gui::DataSlotItem*> slots = items<gui::DataSlotItem>();
    slots.erase(std::remove_if(slots.begin(), slots.end(),
                               [&](gui::DataSlotItem* item) { return item->getSlot()->getRole() != role; }),
                slots.end());
    return slots;
  }
  /// Steps, groups and the inner sides of connectors
  void connect()
  try
  {
    gui::DataSlotItem *const output = oneOf(slotsOf(DataRole::OUTPUT)), *const input = oneOf(slotsOf(DataRole::INPUT));
    if (output && input && output->canConnectTo(input) != gui::CONNECT_NO
        && input->getSlot()->getDataConnections().size() < 3 && !output->hasGuiConnectionTo(input))
      undoRedo::push(std::make_unique<CreateDeleteConnection>(output, input, true, false));
  }
  catch (const DeadlockException&) // which users are told of
  {}
  void drive()
  {
    gui::TriggerItem* const thread = oneOf(items<gui::TriggerItem>());
    gui::Connectable* const element = oneOf(items<gui::Connectable>());
    if (thread && element && thread->canConnectTo(element) != gui::CONNECT_NO)
      undoRedo::push(std::make_unique<CreateDeleteConnection>(thread, element, true, false));
  }
  void disconnect()
  {
    const gui::Connection* const line = oneOf(items<gui::Connection>());
    if (line && line->isDeleteable())
      undoRedo::push(std::make_unique<CreateDeleteConnection>(line, false, false));
  }
  void remove()
  {
    if (random(10) == 0)
    {
      scene()->selectAll();
      return scene()->deleteSelectedElements(true);
    }
    QList<QGraphicsItem*> chosen;
    for (size_t i = 0; i < 1 + random(3); ++i)
      if (gui::Connectable* const item = oneOf(items<gui::Connectable>()); item && !chosen.contains(item))
        chosen.push_back(item);
    scene()->deleteElements(chosen, true);
  }
  void move()
  {
    gui::StepItem* const item = oneOf(items<gui::StepItem>());
    if (!item)
      return;
    const QPointF before = item->pos();
    item->moveBy(10, 10);
    const GroupPtr target = random(2) ? someGroup() : GroupPtr();
    undoRedo::push(std::make_unique<MoveElement>(std::vector<std::pair<gui::GraphicsBase*, QPointF>>{{item, before}},
                                                 target, scene()));
  }

  /// With that, stacks get and lose inputs, and fields another convolution.
  void changeDimensionality()
  {
    using Number = lirka::aux::UIntParameter;
    std::vector<boost::intrusive_ptr<Number>> numbers;
    for (const gui::StepItem* item : items<gui::StepItem>())
      for (const lirka::aux::ParameterPtr& parameter : item->getElement()->getParameters())
        if (parameter->getName() == "dimensionality")
          numbers.push_back(boost::dynamic_pointer_cast<Number>(parameter));
    const auto number = oneOf(numbers);
    for (size_t i = 0; number && i < 3; ++i)
      undoRedo::push(std::make_unique<ChangeParameterValue<unsigned int, lirka::aux::ParameterTemplate<unsigned int>>>(
        *number, number->getValue(), 1 + random(3), scene()));
  }

  void rename()
  {
    using Name = lirka::aux::StringParameter;
    if (const gui::StepItem* const item = oneOf(items<gui::StepItem>()))
      undoRedo::push(std::make_unique<ChangeParameterValue<std::string, Name>>(
        *item->getElement()->getParameterAs<Name>("name"), item->getElement()->getName(),
        root()->getUniqueIdentifier("renamed"), scene()));
  }
  void paste()
  {
    scene()->selectNone();
    for (size_t i = 0; i < 3; ++i)
      if (gui::Connectable* const item = oneOf(items<gui::Connectable>()))
        item->setSelected(true);
    if (const std::string text = gui::copySelection(*scene()); !text.empty())
      undoRedo::push(std::make_unique<Paste>(text, someGroup(), QPointF(random(500), random(500)), scene()));
  }

  /// In which users see all further edits, too.
  void openContainer()
  {
    if (gui::Group* const item = oneOf(items<gui::Group>()))
      scene()->addItem(new gui::GroupContainerItem(item));
  }

  std::string state() const
  {
    std::ostringstream text;
    lirka::aux::ConfigurationNode architecture = rootItem->describeArchitecture();
    architecture.erase("ui view"); // which follows new containers
    write_json(text, architecture);
    return text.str();
  }

  std::mt19937 generator{GetParam()};
};
}

TEST_P(UndoTest, bringsBackEveryStateOfAnArchitecture)
{
  using Edit = void (UndoTest::*)();
  const std::vector<Edit> edits = {&UndoTest::create,       &UndoTest::create,  &UndoTest::connect,
                                   &UndoTest::connect,      &UndoTest::connect, &UndoTest::drive,
                                   &UndoTest::disconnect,   &UndoTest::remove,  &UndoTest::move,
                                   &UndoTest::rename,       &UndoTest::paste,   &UndoTest::changeDimensionality,
                                   &UndoTest::openContainer};
  std::vector<std::string> states = {state()};
  for (int i = 0; i < 60; ++i)
  {
    const int former = stack.count();
    (this->*oneOf(edits))();
    QApplication::processEvents();
    if (stack.count() > former)
      states.push_back(state());
    else // A number that changes twice is one edit.
      states.back() = state();
  }
  ASSERT_EQ(stack.count() + 1, states.size());
  for (size_t i = states.size() - 1; i > 0; --i)
  {
    stack.undo();
    ASSERT_EQ(states[i - 1], state()) << "undoing edit " << i << ": " << stack.text(i - 1).toStdString();
  }
  for (size_t i = 1; i < states.size(); ++i)
  {
    stack.redo();
    ASSERT_EQ(states[i], state()) << "redoing edit " << i << ": " << stack.text(i - 1).toStdString();
  }
}

INSTANTIATE_TEST_SUITE_P(, UndoTest, testing::Range(0u, 17u));

using MergedUndoTest = SceneFixture;

TEST_F(MergedUndoTest, bringsBackTheNodesOfAllLinesThatEndOneAfterTheOther)
{
  using Number = lirka::aux::ParameterTemplate<unsigned int>;
  root()->create("lirka.processing.steps.Stack", "stack");
  const auto number = root()->getElement(GroupPath("stack"))->getParameterAs<Number>("dimensionality");
  number->setValue(4);
  for (const auto& [name, slot] : item("stack")->getSlotItems(DataRole::INPUT))
    root()->connectSlots("source.Gauss input", "stack." + name);
  for (gui::Connection* line : output()->getConnections())
    line->addConnectionAnchor(QPointF(150, 40), true);
  const auto nodes = gui::describeLines(*scene());
  for (const unsigned int fewer : {3, 2})
    undoRedo::push(
      std::make_unique<ChangeParameterValue<unsigned int, Number>>(*number, number->getValue(), fewer, scene()));
  ASSERT_EQ(1, stack.count());
  stack.undo();
  EXPECT_EQ(nodes, gui::describeLines(*scene()));
}

using TextUndoTest = SceneFixture;

TEST_F(TextUndoTest, bringsBackATextThatNoUserMayEnter)
{
  using Port = lirka::aux::StringParameter;
  root()->create("lirka.processing.sinks.LocalWriter", "writer");
  const auto port = root()->getElement(GroupPath("writer"))->getParameterAs<Port>("port");
  const std::string former = port->getValue();
  undoRedo::push(std::make_unique<ChangeParameterValue<std::string, Port>>(*port, former, "mine", scene()));
  stack.undo();
  EXPECT_EQ(former, port->getValue());
}
