/*
 * Exercises undo and redo on an architecture shown in a scene. The randomized test makes up to
 * sixty rounds of random edits for each seed, notes a text of the whole architecture for each
 * place in the undo history, then goes back to the first place and forward to the last and
 * compares the texts. The tests after it each play one short sequence: build something directly,
 * push an edit or delete items, undo and perhaps redo, then compare texts or single values. What
 * is built directly on the root group adds nothing that a later undo has to take back, while
 * commands and scene deletions do. All share a scene fixture that offers the root group, its item,
 * the scene and the undo stack.
 */
#include "processing/undoRedo/UndoStack.h"

#include "auxiliaries/DirectParameterLink.h"
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/EquationParameterLink.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/LastingValue.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/ObjectListParameter.h"
#include "auxiliaries/ObjectParameter.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "devices/ComponentParameter.h"
#include "processing/DataConnection.h"
#include "processing/DataPath.h"
#include "processing/ElementDeclaration.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/exceptions.h"
#include "processing/gui/AutoPositionStepsDialog.h"
#include "processing/gui/Connection.h"
#include "processing/gui/ConnectionAnchor.h"
#include "processing/gui/CouplingCollection.h"
#include "processing/gui/GroupContainerItem.h"
#include "processing/gui/GroupWidget.h"
#include "processing/gui/Settings.h"
#include "processing/gui/StepItem.h"
#include "processing/gui/StickyNote.h"
#include "processing/gui/TriggerItem.h"
#include "processing/gui/copySelection.h"
#include "processing/gui/describeItems.h"
#include "processing/sources/GaussInput.h"
#include "processing/undoRedo/commands/AddElement.h"
#include "processing/undoRedo/commands/ChangeConnectable.h"
#include "processing/undoRedo/commands/ChangeConnectors.h"
#include "processing/undoRedo/commands/ChangeGroupParameter.h"
#include "processing/undoRedo/commands/ChangeLink.h"
#include "processing/undoRedo/commands/ChangeLook.h"
#include "processing/undoRedo/commands/ChangeObjectListParameterValue.h"
#include "processing/undoRedo/commands/ChangeObjectParameterValue.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"
#include "processing/undoRedo/commands/CreateDeleteConnection.h"
#include "processing/undoRedo/commands/CreateDeleteElement.h"
#include "processing/undoRedo/commands/MoveElement.h"
#include "processing/undoRedo/commands/Paste.h"
#include "tests/processing/RobotSet.h"
#include "tests/processing/experiment/ExperimentTester.h"
#include "tests/processing/gui/SceneFixture.h"
#include "tests/processing/gui/architectureDescription.h"
#include "tests/waitWithEvents.h"

#include <QGraphicsProxyWidget>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTemporaryFile>
#include <boost/property_tree/json_parser.hpp>
#include <fstream>
#include <numeric>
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
  // The seed picks two modes on its own: multiples of 3 snap to the grid and odd ones run the
  // triggers. Seed 3 does both, 4 neither, 6 only snaps and 7 only runs.
  UndoTest()
  {
    snapToGrid(GetParam() % 3 == 0);
    root()->create("lirka.dynamics.NeuralField", "field"); // With it comes the thread that stays when all fields go.
    for (const std::string text : {"cue", "memory", "decision"})
      scene()->addStickyNote(10, 300, 120, 70, text, 10, Qt::yellow);
    item("source")->plotAll();
    recordSomething();
    item("field")->setPos(350, 0);
    item("part")->setPos(0, 250);
    item("part.inner")->setPos(60, 50);
    // linkGroup() later loads the group "part" from this file, so it is written once the group has
    // its step and connector, and before any random edit can rename or delete it.
    rootItem->writeJson(file());
    hideInConnections();
    // Triggers start last, when the steps, recordings and file are complete.
    if (isRunning())
      root()->startTriggers(true);
  }
  // The settings are a singleton that outlives this test, so snapping must be off again for the
  // tests that follow. The scene still exists here, because the base class is destroyed after this
  // body has run.
  ~UndoTest() override { snapToGrid(false); }
  // Sets the shared settings and the scene together. Changing one alone would leave the two with
  // different ideas of the grid, so edits such as snap() go through here as well.
  void snapToGrid(bool snaps) const
  {
    lirka::aux::Singleton<gui::Settings>::getInstance()->snapToGrid(snaps);
    scene()->setSnapToGrid(snaps);
  }
  // Odd seeds run. Then changeParameter() and pasteConfiguration() do nothing, and the test leaves
  // out the comparisons of supplies and of the reopened file, since values and shapes go on
  // changing by themselves.
  static bool isRunning() { return GetParam() % 2; }
  std::string file() const { return (folder.path() + "/model.json").toStdString(); }
  /// What a group puts out belongs to a step in it, too.
  void recordSomething() const
  {
    // The inner step's output leaves the group through the connector "out". Recording the outputs
    // of "part" thus also concerns data that the step inside produces, so that edits of either one
    // touch a recording.
    root()->create("lirka.processing.Group", "part");
    const auto part = root()->getElementAs<Group>(GroupPath("part"));
    part->create("lirka.processing.sources.GaussInput", "inner");
    part->addConnector("out", false);
    part->connectSlots("inner.Gauss input", "out.input");
    const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
    // The recorder is a singleton too, so what earlier tests registered has to go before this one
    // registers its own data.
    recorder->clear();
    for (const char* path : {"part", "field"})
      for (const auto& [name, slot] :
           root()->getElementAs<Connectable>(GroupPath(path))->getDataSlots(DataRole::OUTPUT))
        recorder->registerData(slot->getData(), lirka::unit::Time::from_value(0.1), slot->getDataPath().toString());
  }

  // Draws from 0 to number - 1, so random(3) gives 0, 1 or 2. The number must not be 0, since the
  // subtraction would wrap round to the largest size_t. The generator's state advances with each
  // draw, so adding or leaving out a call changes all later choices of a seed.
  size_t random(size_t number) { return std::uniform_int_distribution<size_t>(0, number - 1)(generator); }
  // An empty list gives a default value, which is null for pointers and "" for strings, and uses
  // up no draw. Callers rely on this and check the result instead of the list.
  template<class T> T oneOf(const std::vector<T>& candidates)
  {
    return candidates.empty() ? T() : candidates[random(candidates.size())];
  }

  /// Whose contents no other file tells, as those of linked groups
  static bool isOwn(const QGraphicsItem* item)
  {
    // Items of other kinds than GraphicsBase count as own. Read-only ones are left out, so the
    // random edits are not offered the contents of linked groups.
    const auto* const base = dynamic_cast<const gui::GraphicsBase*>(item);
    return !base || !base->isReadOnly();
  }
  template<class T> std::vector<T*> items() const { return itemsOf<T>(*scene()); }
  /// In an order that is the same in each run
  template<class T> static std::vector<T*> itemsOf(const gui::Scene& scene)
  {
    std::vector<T*> found;
    for (QGraphicsItem* item : scene.items())
      if (auto* const match = dynamic_cast<T*>(item); match && isOwn(item))
        found.push_back(match);
    // The scene may list its items in any order, yet the same draw has to pick the same item when
    // a seed is run again. Hence the sort by name rather than by address.
    std::sort(found.begin(), found.end(), [](const T* left, const T* right) { return nameOf(left) < nameOf(right); });
    return found;
  }
  // The sort in itemsOf() picks one of these overloads by the static type, so a new type used
  // there must convert to one of them: elements go by their full path, slots by their data path
  // and lines by the names of both slots.
  static std::string nameOf(const gui::Element* item) { return item->getElement()->getFullPath(); }
  static std::string nameOf(const gui::DataSlotItem* item) { return item->getSlot()->getDataPath().toString(); }
  static std::string nameOf(const gui::Connection* line)
  {
    return (line->getSourceSlotName() + line->getTargetSlotName()).toStdString();
  }

  // Gives a random group, and root() whenever the draw says so, there is no group, or the chosen
  // one is defined elsewhere. The result can therefore be used as a target without a check, and
  // root comes up at least half of the time.
  GroupPtr someGroup()
  {
    const gui::Group* const item = random(2) ? oneOf(items<gui::Group>()) : nullptr;
    const bool isOpen = item && !item->getGroup()->isDefinedElsewhere();
    return isOpen ? boost::dynamic_pointer_cast<Group>(item->getElement()) : root();
  }

  void create()
  {
    static const std::vector<std::string> classes = {
      "lirka.processing.sources.GaussInput", "lirka.processing.steps.Sum",   "lirka.processing.StaticGain",
      "lirka.processing.steps.Stack",        "lirka.processing.Projection",  "lirka.dynamics.RateToSpaceCode",
      "lirka.dynamics.NeuralField",          "lirka.processing.Group",       "lirka.processing.LoopedTrigger",
      "lirka.processing.SynapticConnection", "lirka.processing.steps.Delay", "lirka.dynamics.HebbianConnection",
      "lirka.processing.TransferFunction"};
    // Noted before the push, because the new step is recognized afterwards as the one that is
    // missing from this list.
    const std::vector<gui::StepItem*> others = items<gui::StepItem>();
    undoRedo::push(
      std::make_unique<CreateDeleteElement>(oneOf(classes), someGroup(), scene(), QPointF(random(500), random(500))));
    // Steps that were there before keep their display mode, which an earlier edit may have chosen
    // for them.
    hideInConnections(others);
  }
  void hideInConnections(const std::vector<gui::StepItem*>& others = {}) const
  {
    // Picks steps with exactly one input and one output, which can sit upon a line between two
    // others. Without an argument the list of exceptions is empty, and the constructor thus treats
    // all steps that fit.
    for (gui::StepItem* item : items<gui::StepItem>())
      if (!std::count(others.begin(), others.end(), item) && item->getNumberOfSlotsFor(DataRole::INPUT) == 1
          && item->getNumberOfSlotsFor(DataRole::OUTPUT) == 1)
        item->setDisplayMode(gui::Connectable::DisplayMode::HIDE_IN_CONNECTIONS, true);
  }
  // Filters the sorted list by role. The erase-remove idiom keeps the order of what stays, so a
  // draw from the result is repeatable, too.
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
    // The inner sides of connectors are slots as well, so lines may begin or end at the edge of a
    // group. Either pointer is null when no slot of that role exists.
    gui::DataSlotItem *const output = oneOf(slotsOf(DataRole::OUTPUT)), *const input = oneOf(slotsOf(DataRole::INPUT));
    // An input takes at most three lines here, and no second one from the same output. The last
    // argument is true in one of four cases. The catch belongs to the whole function, so a
    // deadlock ends this edit and not the test.
    if (output && input && output->canConnectTo(input) != gui::CONNECT_NO
        && input->getSlot()->getDataConnections().size() < 3 && !output->hasGuiConnectionTo(input))
      undoRedo::push(std::make_unique<CreateDeleteConnection>(output, input, true, random(4) == 0));
  }
  catch (const DeadlockException&) // which users are told of
  {}
  // Uses the same command as connect(), but with a thread as the source and a whole element as the
  // target instead of two slots.
  void drive()
  {
    gui::TriggerItem* const thread = oneOf(items<gui::TriggerItem>());
    gui::Connectable* const element = oneOf(items<gui::Connectable>());
    if (thread && element && thread->canConnectTo(element) != gui::CONNECT_NO)
      undoRedo::push(std::make_unique<CreateDeleteConnection>(thread, element, true, false));
  }
  void disconnect()
  {
    QList<QGraphicsItem*> lines;
    // The limit is drawn anew before each pass. The first pass takes place in any case, a second
    // follows with a chance of 2/3 and a third with 1/3, so one, two and three passes have chances
    // of 3/9, 4/9 and 2/9. A line that is drawn twice is taken once, so fewer may be deleted.
    for (size_t i = 0; i < 1 + random(3); ++i)
      if (auto* const line = oneOf(items<gui::Connection>()); line && !lines.contains(line))
        lines.push_back(line);
    scene()->deleteElements(lines, true);
  }
  void remove()
  {
    // One time in ten everything goes at once, so that undo has to rebuild the architecture from
    // nothing but its own memory.
    if (random(10) == 0)
    {
      scene()->selectAll();
      return scene()->deleteSelectedElements(true);
    }
    // A group and a step inside it may be chosen together. The deletion then has to cope with an
    // item that would go with its parent anyway.
    QList<QGraphicsItem*> chosen;
    for (size_t i = 0; i < 1 + random(3); ++i)
      if (gui::Connectable* const item = oneOf(items<gui::Connectable>()); item && !chosen.contains(item))
        chosen.push_back(item);
    scene()->deleteElements(chosen, true);
  }
  /// Some at once, perhaps from several groups
  void move()
  {
    // Whatever an earlier edit left selected would otherwise move, too, since the loop below asks
    // the scene for its selection.
    scene()->selectNone();
    for (size_t i = 0; i < 1 + random(3); ++i)
      if (gui::Element* const item = oneOf(items<gui::Element>()))
        item->setSelected(true);
    // In half of the cases there is no target, which leaves the choice of a group to the command.
    // In the others the elements are to go into this group, which may be the root.
    GroupPtr target = random(2) ? someGroup() : GroupPtr();
    std::vector<std::pair<gui::GraphicsBase*, QPointF>> moved;
    for (QGraphicsItem* item : scene()->getSelectedParents())
      if (auto* const element = dynamic_cast<gui::Element*>(item))
      {
        // The command wants each item with its former place, so the place is noted before moveBy()
        // shifts the item by 10 in both directions.
        moved.emplace_back(element, element->pos());
        element->moveBy(10, 10);
        const gui::Element* const targetItem = target ? scene()->getGraphicsItemFor(target) : nullptr;
        // A group cannot go into itself or into a group within it. The target is then dropped for
        // the whole move, also for the elements that were handled before, while their shift
        // remains.
        if (targetItem && (element == targetItem || element->isAncestorOf(targetItem)))
          target.reset();
      }
    // Without a match there is nothing to move, and no entry is added to the history.
    if (!moved.empty())
      undoRedo::push(std::make_unique<MoveElement>(moved, target, scene()));
  }

  /// With the mouse, onto whatever lies there
  void drop()
  {
    scene()->selectNone();
    // The pointer is null when there are no notes left. It is taken out further below together
    // with the other nulls.
    std::vector<gui::GraphicsBase*> chosen = {oneOf(scene()->getStickyNotes())};
    // Resizing to 0 drops the note again and resizing to 1 keeps it, so a note takes part in at
    // most half of the cases.
    chosen.resize(random(2));
    for (size_t i = 0; i < 1 + random(3); ++i)
      chosen.push_back(oneOf(items<gui::Element>()));
    // oneOf() gives null for empty lists. An element that was drawn twice may stay in the list
    // twice, as selecting it again changes nothing.
    chosen.erase(std::remove(chosen.begin(), chosen.end(), nullptr), chosen.end());
    for (gui::GraphicsBase* item : chosen)
      item->setSelected(true);
    if (chosen.empty())
      return;
    // In one of three cases the nodes of some line are selected as well, so that they travel with
    // the items, whether or not the line belongs to these.
    if (const gui::Connection* const line = random(3) ? nullptr : oneOf(items<gui::Connection>()))
      for (gui::ConnectionAnchor* node : line->getConnectionAnchorPoints())
        node->setSelected(true);
    // The mouse presses on one of the chosen items, and the others follow as part of the
    // selection.
    const gui::GraphicsBase* const grip = oneOf(chosen);
    const gui::GraphicsBase* const target = oneOf(items<gui::Element>());
    // Each coordinate lies between -100 and 99. The cast comes before the subtraction because
    // random() returns an unsigned number, which would wrap round below 100.
    const QPointF distance(static_cast<double>(random(200)) - 100, static_cast<double>(random(200)) - 100);
    const bool isNote = dynamic_cast<const gui::StickyNote*>(grip); // whose middle takes text
    // Items are gripped at their centre, and notes 4 units inside their upper left corner. The way
    // leads to the neighbourhood of some element, which can also be one of those that are dragged,
    // or to that of the scene's origin if there is none.
    drag(isNote ? grip->scenePos() + QPointF(4, 4) : grip->sceneBoundingRect().center(),
         (target ? target->sceneBoundingRect().center() : QPointF()) + distance);
  }

  void resizeByCorner()
  {
    std::vector<gui::GraphicsBase*> candidates(scene()->getStickyNotes().begin(), scene()->getStickyNotes().end());
    for (gui::Connectable* item : items<gui::Connectable>())
      candidates.push_back(item);
    // Notes and elements share one list, so that each has the same chance of being drawn.
    gui::GraphicsBase* const item = oneOf(candidates);
    if (!item)
      return;
    scene()->selectNone();
    item->setSelected(true);
    const QRectF area = item->sceneBoundingRect();
    const bool isNote = dynamic_cast<const gui::StickyNote*>(item);
    const QPointF corner = isNote || random(2) ? area.bottomRight() : area.topLeft();
    // The mouse ends between 50 units before and 49 units behind the corner in both directions.
    // With notes it starts 3 units inside the corner, so the way it covers there runs from -47 to
    // 52.
    drag(corner - (isNote ? QPointF(3, 3) : QPointF()), corner + QPointF(random(100), random(100)) - QPointF(50, 50));
  }
  /// Draws a line, or pulls one off and leads it elsewhere.
  void leadLine()
  try
  {
    // The first slot may have any role: from an output a new line is drawn, and from an input an
    // existing one may be pulled off. It can also be the very slot where the drag ends.
    gui::DataSlotItem *const from = oneOf(items<gui::DataSlotItem>()), *const to = oneOf(slotsOf(DataRole::INPUT));
    // Unlike connect(), this does not ask whether the slots fit. The drag thus also covers lines
    // that the scene has to refuse.
    if (from && to && to->getSlot()->getDataConnections().size() < 3)
      drag(from->getConnectionAnchorInScene(), to->getConnectionAnchorInScene());
  }
  catch (const DeadlockException&) // which users are told of
  {}
  void dragNode()
  {
    const gui::Connection* const line = oneOf(items<gui::Connection>());
    // Without a line, or with one that has no nodes, the pointer is null and no drag takes place.
    if (const gui::ConnectionAnchor* const node = line ? oneOf(line->getConnectionAnchorPoints()) : nullptr)
      drag(node->sceneBoundingRect().center(), QPointF(random(500), random(500)));
  }
  void linkGroup()
  {
    // The command receives a function instead of a finished group. The file is thus read whenever
    // that function is called, so the temporary folder has to last as long as the commands can be
    // used.
    if (random(3) == 0)
      undoRedo::push(std::make_unique<AddElement>(
        "Linked group", [this](const GroupPtr& group) { return group->createLinkedGroup("part", file()); }, root(),
        scene(), QPointF(random(500), random(500))));
  }
  /// What no dialog asks about
  void chooseFromMenu()
  {
    // Entries are matched by their exact text, capitals included. One that gets another text in
    // the menu drops out of this test silently, so the list must follow the menus. Entries that
    // open a dialog must stay out, as nobody would answer it.
    static const std::set<QString> choices = {"collapse",
                                              "lock size/position",
                                              "prune unused connectors",
                                              "white",
                                              "deactivate",
                                              "activate",
                                              "add drag node",
                                              "Icon Only",
                                              "un-hide contents",
                                              "no thread",
                                              "default thread",
                                              "large",
                                              "xl"};
    const gui::Element* const item = oneOf(items<gui::Element>());
    const gui::Connection* const line = oneOf(items<gui::Connection>());
    const gui::StickyNote* const note = random(5) ? nullptr : oneOf(scene()->getStickyNotes());
    // The first of these that exists decides on the place: a note in one of five cases, then in
    // half of the others a line at 0.3 of its length, then an element, and at last the origin. The
    // small offsets lead from an item's origin to its inside.
    const QPointF place = note                ? note->scenePos() + QPointF(4, 4)
                          : line && random(2) ? line->mapToScene(line->path().pointAtPercent(0.3))
                          : item              ? item->scenePos() + QPointF(8, 8)
                                              : QPointF();
    openMenu(place, [&](const QMenu& menu) {
      std::vector<QAction*> offered;
      // findChildren() searches recursively, so entries of submenus are found, too. Disabled ones
      // are passed over as users could not choose them, and if none is left, the menu closes
      // without a choice.
      for (QAction* action : menu.findChildren<QAction*>())
        if (action->isEnabled() && choices.count(action->text()))
          offered.push_back(action);
      if (!offered.empty())
        oneOf(offered)->trigger();
    });
  }

  /// There, or out of it
  void dragInContainer()
  {
    // Each container shows its group in a scene of its own with a view of its own. These views are
    // collected because the mouse has to act in one of them and not in the main view.
    std::vector<gui::View*> views;
    for (const QGraphicsItem* item : scene()->items())
      if (const auto* const container = dynamic_cast<const gui::GroupContainerItem*>(item))
        views.push_back(container->getGroupWidget()->getGroup()->getScene()->getParentView());
    gui::View* const shown = oneOf(views);
    // The item comes from the container's scene, where it is the twin of the one in the main
    // scene. Without any container there is neither view nor item, and the edit does nothing.
    const gui::Connectable* const item = shown ? oneOf(itemsOf<gui::Connectable>(*shown->getScene())) : nullptr;
    if (!item)
      return;
    const QPointF place = item->sceneBoundingRect().center();
    // The way covers -200 to 199 in both directions, which can lead out of the container.
    drag(place, place + QPointF(random(400), random(400)) - QPointF(200, 200), shown);
  }

  /// With that, stacks get and lose inputs, and fields another convolution.
  void changeDimensionality()
  {
    using Number = lirka::aux::UIntParameter;
    // Collected from all steps, whatever their type, so that any kind with such a parameter takes
    // part.
    std::vector<boost::intrusive_ptr<Number>> numbers;
    for (const gui::StepItem* item : items<gui::StepItem>())
      for (const lirka::aux::ParameterPtr& parameter : item->getElement()->getParameters())
        if (parameter->getName() == "dimensionality")
          numbers.push_back(boost::dynamic_pointer_cast<Number>(parameter));
    const auto number = oneOf(numbers);
    // Three changes of one parameter follow directly upon each other, so they may merge into a
    // single entry of the history. An undo then has to go back over numbers that existed only in
    // between. The same number may come up again, and unlike set(), this pushes it all the same.
    for (size_t i = 0; number && i < 3; ++i)
      undoRedo::push(std::make_unique<ChangeParameterValue<unsigned int, lirka::aux::ParameterTemplate<unsigned int>>>(
        *number, number->getValue(), 1 + random(3), scene()));
  }

  /// One that the property pane offers, or null
  lirka::aux::ParameterPtr someParameter()
  {
    const gui::Element* const item = oneOf(items<gui::Element>());
    const std::string path = item ? oneOf(item->getElement()->listAllParameters()) : "";
    // The name is left to rename(), which takes care that it is unique.
    if (path.empty() || path == "name" || path.find("engine") != std::string::npos) // which not all dimensions allow
      return nullptr;
    const lirka::aux::ParameterPtr parameter = item->getElement()->getParameter(path);
    // Constant and hidden parameters count as absent, since users could not edit them either.
    return parameter->isConstant() || parameter->isHidden() ? nullptr : parameter;
  }
  // Pushes nothing if the value stays the same. P is the parameter class that the command is built
  // for; list, enum and flag parameters each need their own, so callers name it where the default
  // does not fit.
  template<class T, class P = lirka::aux::ParameterTemplate<T>>
  void set(const P& parameter, const T& old, const T& value)
  {
    if (!(old == value))
      undoRedo::push(std::make_unique<ChangeParameterValue<T, P>>(parameter, old, value, scene()));
  }
  // The result tells whether the parameter has this type, not whether its value has changed.
  // changeParameter() tries one type after the other and stops at the first that fits.
  template<class T> bool changeNumber(const lirka::aux::ParameterPtr& parameter)
  {
    const auto number = boost::dynamic_pointer_cast<lirka::aux::NumericParameter<T>>(parameter);
    if (number)
      set<T>(*number, number->getValue(), someNumber(*number));
    return bool(number);
  }
  template<class T> bool changeList(const lirka::aux::ParameterPtr& parameter)
  {
    const auto list = boost::dynamic_pointer_cast<lirka::aux::NumericVectorParameter<T>>(parameter);
    // An empty list has no entry to change, but its type has been found, so the search for a type
    // ends here as well.
    if (!list || list->size() == 0)
      return bool(list);
    std::vector<T> values = list->getValue();
    // One entry gets a new value within the limits of the list, and the others stay. The command
    // then receives the old and the new list as a whole.
    values[random(values.size())] = someNumber(*list);
    set<std::vector<T>, lirka::aux::VectorParameter<T>>(*list, list->getValue(), values);
    return true;
  }
  template<class P> auto someNumber(const P& parameter)
  {
    using T = decltype(parameter.getLowerLimit());
    // Takes 1, 2 or 3 and moves it into the allowed range: a parameter from 0 to 1 turns 3 into 1,
    // and one that begins at 5 gets 5. The lower limit must not exceed the upper one, as
    // std::clamp demands. Returning by value copies the result before the temporaries end.
    return std::clamp<T>(static_cast<T>(1 + random(3)), parameter.getLowerLimit(), parameter.getUpperLimit());
  }
  void changeParameter()
  {
    // While triggers run, no parameter is chosen, and the edit ends at the check below.
    const lirka::aux::ParameterPtr parameter = isRunning() ? nullptr : someParameter();
    // The chain ends with the first type that fits. What remains after it is none of the numeric
    // kinds, and the branches below try flags, choices, objects and lists of objects.
    if (!parameter || changeNumber<double>(parameter) || changeNumber<unsigned int>(parameter)
        || changeNumber<int>(parameter) || changeList<double>(parameter) || changeList<unsigned int>(parameter)
        || changeList<int>(parameter))
      return;
    if (const auto flag = boost::dynamic_pointer_cast<lirka::aux::BoolParameter>(parameter))
      set<bool>(*flag, flag->getValue(), !flag->getValue());
    if (const auto choice = boost::dynamic_pointer_cast<lirka::aux::EnumParameter>(parameter))
    {
      // Only values that are enabled at the moment can be chosen. Drawing the present one again
      // has no effect, as set() compares the names.
      std::vector<std::string> names;
      for (const lirka::aux::Enum& value : choice->getEnumDeclaration()->list())
        if (choice->isEnabled(value.id()))
          names.push_back(value.name());
      set<std::string, lirka::aux::EnumParameter>(*choice, choice->getValue().name(), oneOf(names));
    }
    if (const auto object = boost::dynamic_pointer_cast<lirka::aux::ObjectParameter>(parameter))
    {
      std::vector<std::string> types;
      object->listTypes(types);
      // Another type replaces the object together with its parameters, which the undo has to bring
      // back with their values.
      if (const std::string type = oneOf(types); type != object->getTypeId())
        undoRedo::push(std::make_unique<ChangeObjectParameterValue>(*object, type, scene()));
    }
    if (const auto list = boost::dynamic_pointer_cast<lirka::aux::ObjectListParameter>(parameter))
    {
      std::vector<std::string> types;
      list->listTypes(types);
      // The command takes away the object at an index, or adds one of the type that is named. A
      // removal needs an entry, so an empty list goes on to the addition, which stops at five
      // objects to keep the architecture small.
      if (random(2) && list->size() > 0)
        undoRedo::push(std::make_unique<ChangeObjectListParameterValue>(*list, random(list->size()), scene()));
      else if (!types.empty() && list->size() < 5)
        undoRedo::push(std::make_unique<ChangeObjectListParameterValue>(*list, oneOf(types), scene()));
    }
  }

  void rename()
  {
    using Name = lirka::aux::StringParameter;
    // Elements in inner groups are renamed, too, and with them the paths by which other commands
    // in the history know them. The new name is made unique among those of the root group.
    if (const gui::Connectable* const item = oneOf(items<gui::Connectable>()))
      undoRedo::push(std::make_unique<ChangeParameterValue<std::string, Name>>(
        *item->getElement()->getParameterAs<Name>("name"), item->getElement()->getName(),
        root()->getUniqueIdentifier("renamed"), scene()));
  }
  void paste()
  {
    // Only what is chosen here shall be copied, so the selection of earlier edits has to go first.
    scene()->selectNone();
    for (size_t i = 0; i < 3; ++i)
      if (gui::Connectable* const item = oneOf(items<gui::Connectable>()))
        item->setSelected(true);
    if (gui::StickyNote* const note = oneOf(scene()->getStickyNotes()); note && random(2))
      note->setSelected(true);
    // The copy is a text, and an empty one means that nothing was selected. The target is any open
    // group and need not be the one that the originals are in.
    if (const std::string text = gui::copySelection(*scene()); !text.empty())
      undoRedo::push(std::make_unique<Paste>(text, someGroup(), QPointF(random(500), random(500)), scene()));
  }

  void changeConnectors()
  {
    const GroupPtr group = someGroup();
    // Connectors belong to groups within the architecture, so the root, which someGroup() returns
    // at least every second time, ends the edit.
    if (group == root())
      return;
    const std::map<std::string, bool> connectors = group->getConnectorMap();
    // The iterator stays at the end if the group has no connectors yet. The lines below test for
    // that before they look at it.
    const auto chosen =
      connectors.empty() ? connectors.end() : std::next(connectors.begin(), random(connectors.size()));
    // Additions and removals leave the way back to the command. Renaming passes its own reversal,
    // as the exchange of both names undoes it exactly.
    const auto push = [&](const ChangeConnectors::Change& change, const ChangeConnectors::Change& takeBack = {}) {
      undoRedo::push(std::make_unique<ChangeConnectors>(*group, "", change, scene(), takeBack));
    };
    const bool isInput = chosen == connectors.end() ? random(2) : chosen->second;
    const std::string former = chosen == connectors.end() ? "" : chosen->first;
    const std::string name = group->getNewConnectorName(isInput);
    // With a connector at hand, one third of the cases add another one; the remaining two thirds
    // are halved into renaming and removing. Without one, an addition is all that is possible. The
    // functions copy the names because the command may call them after this method has returned.
    if (former.empty() || random(3) == 0)
      push([=](Group& changed) { changed.addConnector(name, isInput); });
    else if (random(2))
      push([=](Group& changed) { changed.renameConnector(former, name, isInput); },
           [=](Group& changed) { changed.renameConnector(name, former, isInput); });
    else
      push([=](Group& changed) { changed.removeConnector(former, isInput); });
  }
  void changeGroupParameters()
  {
    const gui::Group* const group = oneOf(items<gui::Group>());
    if (!group || group->getGroup()->isDefinedElsewhere())
      return;
    const auto parameter = oneOf(group->getGroup()->getCustomParameters());
    // An empty former name means an addition and an empty new one a removal, while two names mean
    // renaming. If the group has a parameter, each of the three has a chance of one third; if not,
    // only the addition is left, as the new name is then filled in.
    const std::string former = parameter && random(3) ? parameter->getName() : "";
    const std::string name = former.empty() || random(2) ? group->getGroup()->getUniqueParameterName("own") : "";
    static const std::vector<std::string> kinds = {"lirka.aux.DoubleParameter", "lirka.aux.BoolParameter"};
    undoRedo::push(std::make_unique<ChangeGroupParameter>(*group, former, name, oneOf(kinds)));
  }
  void resize()
  {
    if (const gui::Group* const item = oneOf(items<gui::Group>()); item && item->canResize() && !item->isToBeHidden())
      undoRedo::push(std::make_unique<ChangeLook>(
        *item, "", [former = item->width(), width = 200 + random(100)](gui::Element& resized, bool isNew) {
          resized.setSize(isNew ? width : former, resized.height());
        }));
  }
  void collapse()
  {
    if (const gui::Group* const item = oneOf(items<gui::Group>()); item && !item->isToBeHidden())
      undoRedo::push(
        std::make_unique<ChangeLook>(*item, "", [former = item->isCollapsed()](gui::Element& changed, bool isNew) {
          // With isNew the group gets the opposite of its former state, and without it that state
          // again: if it was open, true != false collapses it and false != false opens it.
          dynamic_cast<gui::Group&>(changed).setCollapsed(isNew != former);
        }));
  }
  /// Along drag nodes
  void bend()
  {
    gui::Connection* const line = oneOf(items<gui::Connection>());
    // Lines whose ends have no description are not bent, just as describeNodes() leaves them out
    // of the comparison.
    if (!line || gui::describeEnds(line->getStored()).empty())
      return;
    const std::vector<gui::ConnectionAnchor*> nodes = line->getConnectionAnchorPoints();
    // The nodes are changed within edit(), so that the line can make an undoable step of it. The
    // function refers to local variables and is therefore bound to this call.
    line->edit("", [&] {
      if (nodes.empty() || random(2))
        line->addConnectionAnchor(QPointF(random(500), random(500)), true);
      else
        line->deleteAnchor(oneOf(nodes));
    });
  }
  void changeNotes()
  {
    gui::StickyNote* const note = oneOf(scene()->getStickyNotes());
    // One third of the cases add a note, or all if none is left. Of the remaining two thirds, one
    // third deletes, which makes 2/9 in all, and 4/9 go on writing.
    if (!note || random(3) == 0)
      return scene()->addStickyNote();
    if (random(3) == 0)
      return scene()->deleteElements({note}, true);
    // Writes into the widget itself, as typing would, and pushes no command here.
    textOf(*note).append(QString::number(random(100)));
  }
  // The editor is inside a proxy item among the children of the note, and the first proxy counts.
  // Another kind of widget in it makes the cast throw, so a note that is built differently shows
  // up at once.
  static QTextEdit& textOf(const gui::StickyNote& note)
  {
    for (const QGraphicsItem* child : note.childItems())
      if (const auto* const proxy = dynamic_cast<const QGraphicsProxyWidget*>(child))
        return dynamic_cast<QTextEdit&>(*proxy->widget());
    throw std::logic_error("A note has no text.");
  }
  /// A press on selected text would drag that, and wait for a real mouse to drop it.
  void selectNoText() const
  {
    // Moving the cursor without keeping its anchor drops the selection, and the text itself stays.
    for (const gui::StickyNote* note : scene()->getStickyNotes())
      textOf(*note).moveCursor(QTextCursor::End);
  }
  void arrange()
  {
    // The dialog is not shown. Its button is found by the label, so with another label this edit
    // would silently do nothing.
    gui::AutoPositionStepsDialog dialog;
    dialog.setGroup(rootItem);
    for (auto* const button : dialog.findChildren<QPushButton*>())
      if (button->text() == "Arrange")
        button->click();
  }
  void linkParameters()
  {
    const GroupPtr group = someGroup();
    const auto& links = group->getParameterLinks();
    // If the group has links, every second time one of them is removed. The command takes this
    // form when it gets a link without ends.
    if (!links.empty() && random(2))
      return undoRedo::push(
        std::make_unique<ChangeLink>(scene(), group, std::next(links.begin(), random(links.size()))->link));
    const auto someEnd = [&]() -> ChangeLink::End {
      std::vector<std::string> sources;
      // Looks for Gauss inputs that the group can reach, as a step outside of it has an empty
      // path. Both ends therefore have the parameters named below.
      for (const gui::StepItem* item : items<gui::StepItem>())
        if (const std::string path = group->findPath(ConstElementPtr(item->getElement()));
            !path.empty() && dynamic_cast<const sources::GaussInput*>(item->getElement().get()))
          sources.push_back(path);
      return {oneOf(sources), oneOf<std::string>({"amplitude", "dimensionality"})};
    };
    const ChangeLink::End source = someEnd(), target = someEnd();
    // A step is not linked with itself, nor an amplitude with a number of dimensions. Without any
    // Gauss input both paths are empty and thus equal, which ends the edit, too.
    if (source.element == target.element || source.parameter != target.parameter)
      return;
    const auto link = boost::make_shared<lirka::aux::DirectParameterLink>();
    link->postConstructor();
    // The link joins the group without ends at first, as when users add one, and the command then
    // sets both ends. The push needs a link that is in the group already.
    group->addParameterLink(nullptr, nullptr, link);
    undoRedo::push(std::make_unique<ChangeLink>(scene(), group, link, source, target));
  }
  void pasteConfiguration()
  {
    const std::vector<gui::StepItem*> steps = items<gui::StepItem>();
    const gui::StepItem *const from = oneOf(steps), *const to = oneOf(steps);
    // Both steps must have the same dynamic type, so that the configuration fits. They may be the
    // same step. One check for null is enough, as both come from the same list.
    if (!from || isRunning() || typeid(*from->getStep()) != typeid(*to->getStep()))
      return;
    // Lasts until the end of the method and so covers both the writing of the configuration and
    // the push that applies it.
    const lirka::aux::Configurable::CopyingScope copying;
    lirka::aux::ConfigurationNode configuration;
    from->getStep()->writeConfiguration(configuration);
    undoRedo::push(std::make_unique<ChangeConnectable>(*to->getStep(), "",
                                                       ChangeConnectable::toConfiguration(configuration), scene()));
  }
  void snap()
  {
    // Items are aligned once with snapping on. After that the seed's own mode returns, or else
    // later moves would snap in tests that should not.
    snapToGrid(true);
    scene()->snapAllItemsToGrid();
    snapToGrid(GetParam() % 3 == 0);
  }

  /// In which users see all further edits, too.
  void openContainer()
  {
    if (gui::Group* const item = oneOf(items<gui::Group>()))
      scene()->addItem(new gui::GroupContainerItem(item));
  }

  /// What files hold and users see
  static std::string describe(const gui::Group& architecture)
  {
    QApplication::processEvents(); // Lines hide elements later.
    std::ostringstream text;
    text << test::describe(architecture);
    // A map puts the items in the order of their names, so two texts can be compared line by line
    // although the scenes list their items differently.
    std::map<std::string, const gui::Connectable*> shown;
    for (const gui::Connectable* item : architecture.getScene()->getConnectableItems())
      shown.emplace(nameOf(item), item);
    // Counts elements that should be hidden in a line and are still visible. Only the number
    // enters the text, as it may be one or another of a ring that stays.
    const auto isLeft = [](const auto& entry) { return entry.second->isToBeHidden() && entry.second->isVisible(); };
    text << std::count_if(shown.begin(), shown.end(), isLeft) << " remain of rings\n"; // whichever they are
    // An element that hides in lines is reported like a visible one, since its visibility may
    // change without an edit. For the others, isVisibleTo() asks about the item itself, so that a
    // collapsed group around it makes no difference.
    for (const auto& [name, item] : shown)
      text << name << (item->isToBeHidden() || item->isVisibleTo(item->parentItem()) ? " at " : " hidden at ")
           << test::describePlace(item->scenePos().x()) << " " << test::describePlace(item->scenePos().y()) << ", "
           << item->width() << " x " << item->height() << "\n";
    return text.str();
  }
  // The nodes are added only here and not in describe(), which also serves the comparison with a
  // reopened file. That one would differ by rounding alone.
  std::string state() const { return describe(*rootItem) + describeNodes(); }
  /// Files keep whole numbers of their places.
  std::string describeNodes() const
  {
    // The set sorts the lines and drops equal ones, so the order in which the scene holds its
    // connections has no influence.
    std::set<std::string> nodes;
    for (const gui::Connection* line : items<gui::Connection>())
      if (const auto ends = gui::describeEnds(*line); !ends.empty()) // which files leave out
        for (const gui::ConnectionAnchor* node : line->getConnectionAnchorPoints())
        {
          // Compares places in the scene. A node whose parent has moved would otherwise look
          // unchanged in its own coordinates.
          const QPointF place = node->mapToScene(node->rect().center());
          nodes.insert("node from " + ends.get("group", "") + "." + ends.get<std::string>("source slot") + " to "
                       + ends.get<std::string>("target slot") + " at " + test::describePlace(place.x()) + " "
                       + test::describePlace(place.y()) + "\n");
        }
    return std::accumulate(nodes.begin(), nodes.end(), std::string());
  }
  /// As after saving and opening
  std::string reopened() const
  {
    // Declared before the group that is shown in it, so that the view outlives it at the end of
    // the method.
    gui::View otherView;
    const auto other = boost::make_shared<gui::Group>(nullptr, otherView.getScene(), 250, 250, GroupPtr());
    other->getGroup()->setName("root");
    otherView.getScene()->setGroup(other);
    lirka::aux::ConfigurationNode file = rootItem->describeArchitecture();
    file.erase("records"); // which would end those of this architecture
    try
    {
      // The group reads the elements first, and its item then reads the same node, as it can
      // arrange only what exists. After a loading exception the comparison goes on with what has
      // been loaded.
      other->getGroup()->readConfiguration(file);
    }
    catch (const ArchitectureLoadingException&) // of steps that trigger each other
    {}
    other->readConfiguration(file);
    return describe(*other);
  }

  /// Each element and each connection has its item, and nothing else has one. Returns the number of connections.
  size_t expectItemsOf(const GroupPtr& group) const
  {
    const gui::Group* const groupItem = group == root() ? rootItem.get() : scene()->getGroupFor(group);
    // Begins with the connections of this group, to which those of inner groups are added: with
    // two in the root and one in a group, the result is 3.
    size_t numberOfLines = group->getDataConnections().size();
    for (const auto& [name, element] : group->getElements())
    {
      // Connectors are elements of their group as well, but get no item of their own checked here.
      if (group->hasConnector(name))
        continue;
      const gui::Element* const item = scene()->getGraphicsItemFor(element);
      // Elements of the root have no parent item, and others must lie in the item of their group.
      // An element that came back into the wrong item would show up here although the data are
      // right.
      EXPECT_TRUE(item && item->parentItem() == (group == root() ? nullptr : groupItem)) << element->getFullPath();
      if (const auto* const connectable = dynamic_cast<const gui::Connectable*>(item))
        expectSlotsOf(*connectable);
      if (const auto inner = boost::dynamic_pointer_cast<Group>(element))
        numberOfLines += expectItemsOf(inner);
    }
    for (const DataConnectionPtr& connection : group->getDataConnections())
      EXPECT_TRUE(groupItem->findLine(connection->getSource(), connection->getTarget()))
        << connection->getTarget()->getDataPath().toString();
    return numberOfLines;
  }
  static void expectSlotsOf(const gui::Connectable& item)
  {
    const ConstConnectablePtr connectable = item.getConnectable();
    // The number of slot items must follow the number of slots. A role that the step does not have
    // counts as 0.
    for (const unsigned int role : {DataRole::INPUT, DataRole::OUTPUT})
      EXPECT_EQ(connectable->hasSlotForRole(role) ? connectable->getDataSlots(role).size() : 0,
                item.getNumberOfSlotsFor(role))
        << item.getElement()->getFullPath();
  }
  /// Groups need no room for it.
  static bool isHiddenAtTimes(const gui::Element& item)
  {
    const auto* const connectable = dynamic_cast<const gui::Connectable*>(&item);
    return connectable && connectable->getDisplayMode() == gui::Connectable::DisplayMode::HIDE_IN_CONNECTIONS;
  }
  /// Groups hold what they show, their containers show the same, and no step lies exactly upon another.
  void expectPlaces() const
  {
    // The parent is part of the key, so equal coordinates in different groups are no clash. Places
    // are compared exactly, and a step that was pasted or brought back onto another one fails.
    std::set<std::tuple<const QGraphicsItem*, double, double>> places;
    for (const gui::StepItem* item : items<gui::StepItem>())
      if (item->isVisible() && !isHiddenAtTimes(*item))
      {
        EXPECT_TRUE(places.emplace(item->parentItem(), item->x(), item->y()).second) << nameOf(item);
      }
    for (const gui::Element* item : items<gui::Element>())
      if (const auto* const group = dynamic_cast<const gui::Group*>(item->parentItem());
          group && !group->isGeometryLocked() && item->isVisible() && !isHiddenAtTimes(*item))
      {
        // The margin of 0.001 allows for rounding in the coordinates. Groups with a locked
        // geometry are left out, as they do not grow with their contents.
        const QRectF area = group->boundingRect().adjusted(-0.001, -0.001, 0.001, 0.001);
        EXPECT_TRUE(area.contains(item->mapRectToParent(item->boundingRect()))) << nameOf(item);
      }
    for (const auto* line : items<gui::CouplingCollection>())
    {
      // A collection of couplings shows a line of its own besides the one it stores, and both must
      // have the same nodes.
      EXPECT_EQ(line->getStored().getLook().nodes, line->getLook().nodes);
    }
    for (QGraphicsItem* shown : scene()->items())
      if (const auto* const container = dynamic_cast<const gui::GroupContainerItem*>(shown))
        for (const auto& [name, element] : container->getGroupWidget()->getGroup()->getGroup()->getElements())
        {
          const gui::Element* const item = scene()->getGraphicsItemFor(element);
          const gui::Element* const twin =
            container->getGroupWidget()->getGroup()->getScene()->getGraphicsItemFor(element);
          // An element has an item in both scenes or in neither. Comparing the negated pointers
          // turns each into a yes or no, as the items themselves are different objects.
          EXPECT_EQ(!item, !twin) << element->getFullPath();
          if (item && twin)
          {
            EXPECT_EQ(item->pos(), twin->pos()) << nameOf(item);
            EXPECT_EQ(item->boundingRect(), twin->boundingRect()) << nameOf(item);
          }
        }
  }
  void expectItems() const
  {
    const std::vector<gui::Connection*> all = items<gui::Connection>();
    const auto isDataLine = [](const gui::Connection* line) {
      return !dynamic_cast<const gui::CouplingCollection*>(line) && !line->isTriggerConnection();
    };
    // The walk through the groups proves that each connection has its line. Comparing the numbers
    // also finds lines that were left over without a connection. Couplings and lines of triggers
    // are taken out first because they are no data connections.
    EXPECT_EQ(expectItemsOf(root()), std::count_if(all.begin(), all.end(), isDataLine));
  }

  static void addSlots(const Group& group, unsigned int role, std::vector<ConstDataSlotPtr>& slots)
  {
    // Goes down into groups and collects only slots of real steps. Connectors are left out, since
    // they come and go when a step moves to another group while the step still gets the same data.
    for (const auto& [name, element] : group.getElements())
      if (const auto inner = boost::dynamic_pointer_cast<const Group>(element))
        addSlots(*inner, role, slots);
      else if (const auto step = boost::dynamic_pointer_cast<const Step>(element);
               step && !group.hasConnector(name) && step->hasSlotForRole(role))
        for (const auto& [slotName, slot] : step->getDataSlots(role))
          slots.push_back(slot);
  }
  /// What each step gets from others, by slots that stay when it moves or gets another name
  using Supply = std::map<ConstDataSlotPtr, std::vector<lirka::aux::ConstDataPtr>>;
  Supply supply() const
  {
    std::vector<ConstDataSlotPtr> inputs, outputs;
    addSlots(*root(), DataRole::INPUT, inputs);
    addSlots(*root(), DataRole::OUTPUT, outputs);
    // Data are compared by their address. What passes through connectors is thus recognized as the
    // output of the step that made it, however many groups lie between them.
    std::set<lirka::aux::ConstDataPtr> sent;
    for (const ConstDataSlotPtr& output : outputs)
      sent.insert(output->getData());
    Supply all;
    // Inputs that get nothing from a step have no entry at all, so an input without lines looks
    // the same as one that has come anew. The order of the data counts.
    for (const ConstDataSlotPtr& slot : inputs)
      if (const auto input = boost::dynamic_pointer_cast<const ExternalData>(slot))
        for (unsigned int i = 0; i < input->getDataCount(); ++i)
          if (sent.count(input->getData(i)))
            all[slot].push_back(input->getData(i));
    return all;
  }

  std::string history() const
  {
    QStringList edits;
    // The mark stands before the edit that a redo would make next. After two of three undos this
    // reads "a, HERE, b, c"; if nothing is undone, there is no mark.
    for (int i = 0; i < stack.count(); ++i)
      edits += (i == stack.index() ? "HERE, " : "") + stack.text(i);
    return edits.join(", ").toStdString();
  }

  const QTemporaryDir folder;
  // The seed is the number in the name of the test, so a failing case can be repeated by itself.
  std::mt19937 generator{GetParam()};
};
}

TEST_P(UndoTest, bringsBackEveryStateOfAnArchitecture)
{
  using Edit = void (UndoTest::*)();
  // An edit that is listed several times is drawn more often: changeParameter has 4 chances in 23,
  // and connect has 3. New edits belong here if they may alter what steps get from others.
  const std::vector<Edit> edits = {&UndoTest::create,
                                   &UndoTest::create,
                                   &UndoTest::connect,
                                   &UndoTest::connect,
                                   &UndoTest::connect,
                                   &UndoTest::leadLine,
                                   &UndoTest::drive,
                                   &UndoTest::disconnect,
                                   &UndoTest::remove,
                                   &UndoTest::paste,
                                   &UndoTest::linkGroup,
                                   &UndoTest::changeDimensionality,
                                   &UndoTest::chooseFromMenu,
                                   &UndoTest::chooseFromMenu,
                                   &UndoTest::changeParameter,
                                   &UndoTest::changeParameter,
                                   &UndoTest::changeParameter,
                                   &UndoTest::changeParameter,
                                   &UndoTest::changeConnectors,
                                   &UndoTest::changeGroupParameters,
                                   &UndoTest::linkParameters,
                                   &UndoTest::pasteConfiguration,
                                   &UndoTest::pasteConfiguration};
  // These must leave the data that steps get as they are, which is checked after each one. An edit
  // that connects or removes steps would break this rule here.
  const std::vector<Edit> rearrangements = {
    &UndoTest::move,     &UndoTest::rename,      &UndoTest::drop,           &UndoTest::drop,
    &UndoTest::collapse, &UndoTest::resize,      &UndoTest::resizeByCorner, &UndoTest::bend,
    &UndoTest::dragNode, &UndoTest::changeNotes, &UndoTest::openContainer,  &UndoTest::dragInContainer,
    &UndoTest::arrange,  &UndoTest::snap};
  // Entry 0 is the state before any edit, so the history has to be empty when the test begins.
  std::vector<std::string> states = {state()}; // by the place in the history; empty amid an edit of several steps
  const auto expectState = [&](const QString& edit) {
    std::string& known = states[stack.index()];
    // Such a gap is filled by the first visit, and later visits are compared with it.
    if (known.empty())
      known = state();
    // A fatal failure leaves only this function, so the callers have to ask HasFailure()
    // themselves.
    ASSERT_EQ("", test::differences(known, state())) << edit.toStdString() << " of " << history();
  };
  for (int i = 0; i < 60; ++i)
  {
    // Every eighth round on average goes back by up to five steps first. The next edit then starts
    // in the middle of the history and replaces what could have been redone.
    if (random(8) == 0)
      for (size_t steps = 1 + random(5); steps > 0 && stack.canUndo(); --steps)
      {
        stack.undo();
        expectState("undoing " + stack.redoText());
        if (HasFailure())
          return;
      }
    const bool isRearranging = random(3) == 0;
    // Taken after those undos, so that the check below concerns the edit alone.
    const Supply before = supply();
    const int former = stack.index();
    selectNoText();
    (this->*oneOf(isRearranging ? rearrangements : edits))();
    QApplication::processEvents();
    // Deletions that were put off do not come with processEvents() here, so they are carried out
    // explicitly. Else containers would still refer to groups that are gone when the places are
    // checked.
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // containers of groups that have gone
    expectPlaces();
    // An item that is dropped upon a slot may get a line, which rightly changes what steps get.
    // The title of the latest edit tells whether that has happened.
    const bool hasMetSlot = stack.undoText().contains("connection"); // by which the mouse draws lines
    if (isRearranging && !isRunning() && !hasMetSlot)
    {
      EXPECT_TRUE(before == supply()) << "Steps get something else.";
    }
    if (HasFailure())
      FAIL() << "after " << history();
    // States beyond the place where the edit began are no longer valid, and resizing cuts them
    // off. If the edit began at 4 and pushed three commands, this keeps 0 to 4, the next line adds
    // 5 to 7 as empty, and the last one fills 7.
    states.resize(former + 1);
    states.resize(stack.count() + 1); // Some may still be redone.
    // Also written if the edit pushed nothing or merged with the entry before it, so that the text
    // fits what is there now.
    states[stack.index()] = state();
  }
  expectItems();
  if (!isRunning()) // else shapes that steps adapt to go on changing
  {
    EXPECT_EQ("", test::differences(describe(*rootItem), reopened())) << "after saving and opening";
  }
  // The way back fills the gaps that edits of several commands have left. On the way forward each
  // place therefore has a text to be compared with.
  while (stack.canUndo() && !HasFailure())
  {
    stack.undo();
    // After an undo, the edit that was just taken back is the next to redo, so its title is found
    // there. After a redo it is the other way round.
    expectState("undoing " + stack.redoText());
  }
  expectItems();
  while (stack.canRedo() && !HasFailure())
  {
    stack.redo();
    expectState("redoing " + stack.undoText());
  }
}

namespace
{
/// More when somebody looks for faults
unsigned int numberOfSeeds()
{
  // The variable must hold a number, as std::stoul throws otherwise.
  const char* const wanted = std::getenv("LIRKA_SEEDS");
  return wanted ? std::stoul(wanted) : 17;
}
}

// The end of the range is excluded: 17 seeds mean 0 to 16, of which eight run their triggers and
// six snap to the grid.
INSTANTIATE_TEST_SUITE_P(, UndoTest, testing::Range(0u, numberOfSeeds()));

using MergedUndoTest = SceneFixture;

TEST_F(MergedUndoTest, bringsBackTheNodesOfAllLinesThatEndOneAfterTheOther)
{
  using Number = lirka::aux::ParameterTemplate<unsigned int>;
  root()->create("lirka.processing.steps.Stack", "stack");
  const auto number = root()->getElement(GroupPath("stack"))->getParameterAs<Number>("dimensionality");
  // Set directly and thus not part of the history, so the undo below ends at 4 inputs.
  number->setValue(4);
  for (const auto& [name, slot] : item("stack")->getSlotItems(DataRole::INPUT))
    root()->connectSlots("source.Gauss input", "stack." + name);
  for (gui::Connection* line : output()->getConnections())
    line->addConnectionAnchor(QPointF(150, 40), true);
  const auto nodes = gui::describeLines(*scene());
  // From 4 to 3 and then to 2, so the lines are lost in two different steps.
  for (const unsigned int fewer : {3, 2})
    undoRedo::push(
      std::make_unique<ChangeParameterValue<unsigned int, Number>>(*number, number->getValue(), fewer, scene()));
  // Both changes have to merge into one entry, as the single undo below must bring back lines that
  // went at 3 as well as those that went at 2.
  ASSERT_EQ(1, stack.count());
  stack.undo();
  EXPECT_EQ(nodes, gui::describeLines(*scene()));
}

/// Others than the one that is edited
class FollowerUndoTest : public SceneFixture
{
protected:
  using Number = lirka::aux::ParameterTemplate<unsigned int>;

  // Sets both ends before the group gets the link. Without another name for the target, both
  // parameters have the same one. This adds nothing to the history.
  static void link(const GroupPtr& group, const ElementPtr& source, const ElementPtr& target, const std::string& name,
                   const std::string& targetName = "")
  {
    const auto link = boost::make_shared<lirka::aux::DirectParameterLink>();
    link->postConstructor();
    link->setLinkedParameters(source->getParameter(name), target->getParameter(targetName.empty() ? name : targetName));
    group->addParameterLink(source, target, link);
  }
  /// Connects the source with the sum by a group that passes everything on.
  GroupPtr leadThroughGroup()
  {
    // The way leads from the source to the connector "in", through the group to "out", and on to
    // the sum. Tests use it as a second way besides a direct line.
    root()->create("lirka.processing.Group", "part");
    const auto part = root()->getElementAs<Group>(GroupPath("part"));
    part->addConnector("in", true);
    part->addConnector("out", false);
    part->connectSlots("in.output", "out.input");
    for (const auto& [from, to] : {std::pair("source.Gauss input", "part.in"), {"part.out", "sum.terms"}})
      root()->connectSlots(from, to);
    return part;
  }
  void expectSourceToComeBackFrom(const GroupPtr& group)
  {
    const std::string before = test::describe(*rootItem);
    gui::GraphicsBase* const moved = item("source");
    // The command gets the present place as the former one, so the source changes its group but
    // not its position. One undo must then restore the whole text, including lines and connectors.
    undoRedo::push(std::make_unique<MoveElement>(
      std::vector<std::pair<gui::GraphicsBase*, QPointF>>{{moved, moved->pos()}}, group, scene()));
    stack.undo();
    EXPECT_EQ("", test::differences(before, test::describe(*rootItem)));
  }
  // Leaves the copy in place, after it has been taken away and made a second time. The redo is
  // what could reach for the wrong steps.
  void pasteUndoAndRedo(const std::string& element)
  {
    scene()->selectNone();
    item(element)->setSelected(true);
    undoRedo::push(std::make_unique<Paste>(gui::copySelection(*scene()), root(), QPointF(), scene()));
    stack.undo();
    stack.redo();
  }
  // Goes through the history, unlike a plain setValue(), and reads the old value at the moment of
  // the push.
  void setDimensionality(const std::string& element, unsigned int value)
  {
    const auto number = root()->getElement(GroupPath(element))->getParameterAs<Number>("dimensionality");
    undoRedo::push(
      std::make_unique<ChangeParameterValue<unsigned int, Number>>(*number, number->getValue(), value, scene()));
  }
  // Writes the parameter with all that is in it as JSON. Objects and lists can thus be compared as
  // a whole, not just by their type.
  std::string valueOf(const std::string& element, const std::string& parameter) const
  {
    lirka::aux::ConfigurationNode node;
    root()->getElement(GroupPath(element))->getParameter(parameter)->writeToNode(node);
    std::ostringstream text;
    write_json(text, node);
    return text.str();
  }
};

TEST_F(FollowerUndoTest, bringsBackWhatAnEditHasLedToOnlyInItsMiddle)
{
  root()->create("lirka.processing.steps.Convolution", "convolution");
  root()->connectSlots("source.Gauss input", "convolution.matrix");
  const std::string before = valueOf("convolution", "convolution.engine");
  // The way leads over three dimensions and back. Both changes merge, and the engine that was
  // replaced on the way stays replaced at the end, so the undo cannot find the reason in the first
  // and the last number alone.
  setDimensionality("source", 3);
  setDimensionality("source", 2);
  ASSERT_EQ(1, stack.count());
  const std::string after = valueOf("convolution", "convolution.engine");
  ASSERT_NE(before, after) << "which no plane had needed";
  stack.undo();
  EXPECT_EQ(before, valueOf("convolution", "convolution.engine"));
  stack.redo();
  EXPECT_EQ(after, valueOf("convolution", "convolution.engine"));
}

TEST_F(FollowerUndoTest, bringsBackTheDimensionsOfKernelsWhoseStepIsInFault)
{
  root()->create("lirka.processing.Projection", "projection");
  root()->create("lirka.processing.SynapticConnection", "synapse");
  const ElementPtr synapse = root()->getElement(GroupPath("synapse"));
  synapse->getParameterAs<lirka::aux::BoolParameter>("projection.enabled")->setValue(true); // without a mapping
  synapse->getParameterAs<lirka::aux::ObjectListParameter>("PointWiseWeight.kernels")
    ->pushBack("lirka.aux.kernel.Gauss");
  // Noted before the line exists, because the new line is the first edit and the amplitude the
  // second. Undoing both has to lead back to exactly this text.
  const std::string before = valueOf("synapse", "PointWiseWeight.kernels");
  undoRedo::push(std::make_unique<CreateDeleteConnection>(item("projection")->getSlotItem(DataRole::OUTPUT, "output"),
                                                          item("synapse")->getSlotItem(DataRole::INPUT, "matrix"), true,
                                                          false));
  const auto amplitude = synapse->getParameterAs<lirka::aux::DoubleParameter>("PointWiseWeight.kernels[0].amplitude");
  undoRedo::push(std::make_unique<ChangeParameterValue<double, lirka::aux::DoubleParameter>>(
    *amplitude, amplitude->getValue(), 3, scene()));
  // Makes sure that the edits have had an effect, or else the comparison at the end would prove
  // nothing.
  ASSERT_NE(before, valueOf("synapse", "PointWiseWeight.kernels"));
  stack.undo();
  stack.undo();
  EXPECT_EQ(before, valueOf("synapse", "PointWiseWeight.kernels"));
}

TEST_F(FollowerUndoTest, bringsBackTheSettingsOfDeletedSteps)
{
  root()->create("lirka.processing.steps.Convolution", "convolution");
  root()->create("lirka.processing.TransferFunction", "function");
  root()->create("lirka.dynamics.RateToSpaceCode", "code");
  root()->connectSlots("function.sigmoided output", "code.input");
  const std::string sizes = valueOf("code", "output sizes");
  // The deletion is the only entry in the history. The connecting and disconnecting below happens
  // on the group itself, so one undo brings back the step.
  scene()->deleteElements({item("code")}, true);
  root()->connectSlots("convolution.result", "function.input");
  root()->disconnectSlots("convolution.result", "function.input"); // which leaves the function another shape
  // The sizes must be those from before the deletion, although the function that feeds the step
  // again has another shape by now.
  stack.undo();
  EXPECT_EQ(sizes, valueOf("code", "output sizes"));
}

TEST_F(FollowerUndoTest, findsFormerFilesFromTheNewPlaceOfTheArchitecture)
{
  using lirka::aux::PathParameter;
  const QTemporaryDir folder;
  for (const char* name : {"here", "there"})
    QDir(folder.path()).mkdir(name);
  const auto path = [&](const std::string& name) { return folder.path().toStdString() + "/" + name; };
  for (const char* name : {"here/former.csv", "here/newer.csv"})
    std::ofstream(path(name)) << " ";
  // A relative path is resolved from the folder of this file. The name is global, which is why it
  // is emptied again at the end.
  lirka::aux::setCurrentArchitectureFileName(path("here/model.json"));
  root()->create("lirka.processing.Group", "part");
  const auto file = boost::dynamic_pointer_cast<lirka::aux::FileParameter>(
    root()->getElementAs<Group>(GroupPath("part"))->addCustomParameter("lirka.aux.FileParameter", "file"));
  lirka::aux::ConfigurationNode former;
  former.put("path", "former.csv");
  former.put("isRelative", true);
  // The former path is relative and the newer one absolute. Both files exist in the first folder
  // and not in the second, so a path that followed the architecture would lead nowhere.
  file->readFromNode(former);
  undoRedo::push(std::make_unique<ChangeParameterValue<QDir, PathParameter>>(
    *file, QDir("former.csv"), QDir(QString::fromStdString(path("here/newer.csv"))), scene()));
  scene()->deleteElements({item("part")}, true);
  lirka::aux::setCurrentArchitectureFileName(path("there/model.json")); // by "Save as..."
  // The order is that of the undos: the first brings the group back with the newer file, and the
  // second takes back the change of that file.
  for (const char* name : {"newer.csv", "former.csv"})
  {
    stack.undo();
    EXPECT_EQ(path("here/") + name,
              root()->getElement(GroupPath("part"))->getParameterAs<PathParameter>("file")->getAbsolutePath());
  }
  lirka::aux::setCurrentArchitectureFileName("");
}

TEST_F(FollowerUndoTest, bringsStepsBackWithAllThatJoinsThemWhileTheirRobotIsMissing)
{
  const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
  const std::string recorded = "arm[OUTPUT].Joint Velocities";
  {
    // The robot exists within this block only. The steps and their lines are made with its slots,
    // and everything after the block happens while it is missing.
    const lirka::test::RobotSet robot{{"arm", "'test.Arm': {}"}};
    for (const std::string name : {"arm", "other arm"})
    {
      root()->create("lirka.processing.steps.Component", name);
      root()
        ->getElement(GroupPath(name))
        ->getParameterAs<lirka::dev::ComponentParameter>("component")
        ->setValue("r.arm");
    }
    root()->connectSlots("arm.Joint Angles", "other arm.Joint Angles");
    root()->connectSlots("arm.Joint Angles", "sum.terms");
    const auto arm = root()->getElementAs<Connectable>(GroupPath("arm"));
    recorder->registerData(arm->getSlot(DataRole::OUTPUT, "Joint Velocities")->getData(),
                           lirka::unit::Time::from_value(0.1), recorded);
  }
  // Three things have to be remembered without the slots being there: the line between both steps,
  // the line to the sum and the recording.
  scene()->deleteElements({item("arm"), item("other arm")}, true);
  ASSERT_EQ(0u, root()->getDataConnections().size());
  stack.undo();
  EXPECT_EQ(2u, root()->getDataConnections().size());
  EXPECT_TRUE(recorder->isRegistered(recorded));
  scene()->selectNone();
  for (const char* name : {"arm", "other arm"})
    item(name)->setSelected(true);
  undoRedo::push(std::make_unique<Paste>(gui::copySelection(*scene()), root(), QPointF(), scene()));
  // The two lines that came back and one between the copies. The sum was not selected, so the line
  // to it has no copy.
  EXPECT_EQ(3u, root()->getDataConnections().size());
  recorder->clear();
}

TEST_F(FollowerUndoTest, bringsStepsBackWithWhatTheyKeepForAFormerComponent)
{
  const lirka::test::RobotSet::Slots arm{{"part", "'test.Arm': {}"}}, base{{"part", lirka::test::VEHICLE}};
  lirka::test::RobotSet robot(arm);
  root()->create("lirka.processing.steps.Component", "robot");
  root()->getElement("robot")->getParameterAs<lirka::dev::ComponentParameter>("component")->setValue("r.part");
  root()->connectSlots("robot.Joint Angles", "sum.terms");
  const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
  const std::string recorded = "robot[OUTPUT].Joint Angles";
  const auto step = root()->getElementAs<Connectable>(GroupPath("robot")); // held beyond its end, as by a thread
  recorder->registerData(step->getData(DataRole::OUTPUT, "Joint Angles"), lirka::unit::Time::from_value(0.1), recorded);
  // From here on the robot has another component, and the step keeps its line and its recording
  // only as a memory of the former one.
  robot.load(base);
  // Both ends are deleted in turn, since either one may have to bring back a line that cannot be
  // seen at the moment.
  for (const char* end : {"robot", "sum"})
  {
    scene()->deleteElements({item(end)}, true);
    stack.undo();
  }
  scene()->selectNone();
  for (const char* end : {"robot", "sum"})
    item(end)->setSelected(true);
  undoRedo::push(std::make_unique<Paste>(gui::copySelection(*scene()), root(), QPointF(), scene()));
  robot.load(arm);
  // Only with the former component can the lines be looked at again. The copies must have taken
  // the remembered line along, too.
  EXPECT_TRUE(root()->isConnected("robot.Joint Angles", "sum.terms"));
  EXPECT_TRUE(root()->isConnected("robot 2.Joint Angles", "sum 2.terms"));
  EXPECT_TRUE(recorder->isRegistered(recorded));

  // The same the other way round: the sum goes while the arm is there and comes back while the
  // base is there. Each component must find its own line again.
  robot.load(base);
  root()->connectSlots("robot.Wheel Velocities", "sum.terms");
  robot.load(arm);
  scene()->deleteElements({item("sum")}, true);
  robot.load(base);
  stack.undo();
  EXPECT_TRUE(root()->isConnected("robot.Wheel Velocities", "sum.terms"));
  robot.load(arm);
  EXPECT_TRUE(root()->isConnected("robot.Joint Angles", "sum.terms"));
  recorder->clear();
}

TEST_F(FollowerUndoTest, takesEditsBackThatWereMadeWithAnotherComponentOfARobot)
{
  const lirka::test::RobotSet::Slots arm{{"part", "'test.Arm': {}"}}, base{{"part", lirka::test::VEHICLE}};
  lirka::test::RobotSet robot(arm);
  root()->create("lirka.processing.steps.Component", "robot");
  root()->getElement("robot")->getParameterAs<lirka::dev::ComponentParameter>("component")->setValue("r.part");
  root()->connectSlots("robot.Joint Angles", "sum.terms");
  robot.load(base);
  // The line is drawn with the base, and the undo comes while the arm is there, when its slot does
  // not exist. The base must not bring the line back afterwards.
  undoRedo::push(
    std::make_unique<CreateDeleteConnection>(item("robot")->getSlotItem(DataRole::OUTPUT, "Wheel Velocities"),
                                             item("sum")->getSlotItem(DataRole::INPUT, "terms"), true, false));
  robot.load(arm);
  stack.undo();
  robot.load(base);
  EXPECT_FALSE(root()->isConnected("robot.Wheel Velocities", "sum.terms"));

  root()->create("lirka.processing.Group", "inner");
  const auto inner = root()->getElementAs<Group>(GroupPath("inner"));
  // The robot changes its group outside the history, so the line that the sum had must be found by
  // the step and not by its former path.
  inner->add(std::list{root()->getElement("robot")});
  scene()->deleteElements({item("sum")}, true);
  robot.load(arm);
  stack.undo();
  EXPECT_EQ(1u, inner->getElementAs<Connectable>("robot")->getOutputSlot("Joint Angles")->getDataConnections().size());
}

TEST_F(FollowerUndoTest, bringsLinesBetweenGroupsBackWhileTheRobotHasAnotherComponent)
{
  const lirka::test::RobotSet::Slots arm{{"part", "'test.Arm': {}"}}, base{{"part", lirka::test::VEHICLE}};
  lirka::test::RobotSet robot(arm);
  for (const std::string name : {"sender", "receiver"})
    root()->create("lirka.processing.Group", name);
  const auto sender = root()->getElementAs<Group>(GroupPath("sender"));
  sender->create("lirka.processing.steps.Component", "robot");
  sender->getElement("robot")->getParameterAs<lirka::dev::ComponentParameter>("component")->setValue("r.part");
  root()->getElementAs<Group>(GroupPath("receiver"))->create("lirka.processing.steps.Sum", "sum");
  undoRedo::push(
    std::make_unique<CreateDeleteConnection>(item("sender.robot")->getSlotItem(DataRole::OUTPUT, "Joint Angles"),
                                             item("receiver.sum")->getSlotItem(DataRole::INPUT, "terms"), true, false));
  stack.undo();
  ASSERT_EQ(0u, root()->getDataConnections().size());
  // The redo happens while the slot is missing. The line between both groups has to be remembered
  // until the arm is there again.
  robot.load(base);
  stack.redo();
  robot.load(arm);
  EXPECT_EQ(1u, root()->getDataConnections().size());
}

TEST_F(FollowerUndoTest, bringsNoValueBackThatAnExperimentHasSetForATrial)
{
  const auto amplitude = root()->getElement("source")->getParameterAs<lirka::aux::DoubleParameter>("amplitude");
  const lirka::aux::ParameterPtr own(new lirka::aux::DoubleParameter(nullptr, "amplitude", 2));
  {
    // While this object exists, the amplitude counts as changed for a time, with 2 as its own
    // value. The deletion takes place within the block and the undo after it, so the step must
    // come back with 2 and not with 9.
    const lirka::aux::LastingValue lasting(amplitude, own);
    amplitude->setValue(9);
    scene()->deleteElements({item("source")}, true);
  }
  stack.undo();
  EXPECT_EQ(2, root()->getElement("source")->getParameter("amplitude")->asNumber());
}

TEST_F(FollowerUndoTest, takesEditsBackThatUsersMadeDuringATrialWithOtherNumbersOfDimensionsAndOutputs)
{
  root()->create("lirka.processing.VectorToScalars", "parts");
  for (const char* const part : {"parts.scalar 0", "parts.scalar 2"})
    root()->connectSlots(part, "sum.terms");
  root()->create("lirka.dynamics.NeuralField", "field");
  root()->create("lirka.processing.steps.Convolution", "convolution");
  root()->connectSlots("source.Gauss input", "convolution.matrix");
  // The function that is returned copies the name, since the parameter is gone when the edit is
  // made.
  const auto remove = [&](const std::string& name) { return [=] { scene()->deleteElements({item(name)}, true); }; };
  const auto removeKernel = [&] {
    const auto kernels =
      root()->getElement("field")->getParameterAs<lirka::aux::ObjectListParameter>("lateral kernels");
    undoRedo::push(std::make_unique<ChangeObjectListParameterValue>(*kernels, 0, scene()));
  };
  const auto shiftKernel = [&] {
    using Shifts = lirka::aux::NumericVectorParameter<double>;
    const auto shifts = root()->getElement("field")->getParameterAs<Shifts>("lateral kernels[0].shifts");
    // The list has as many entries as the kernel has dimensions during the trial, which are fewer
    // than those at the time of the undo.
    undoRedo::push(std::make_unique<ChangeParameterValue<std::vector<double>, lirka::aux::VectorParameter<double>>>(
      *shifts, shifts->getValue(), std::vector<double>(shifts->size(), 4), scene()));
  };
  const auto rename = [&] {
    using Name = lirka::aux::StringParameter;
    undoRedo::push(std::make_unique<ChangeParameterValue<std::string, Name>>(
      *root()->getElement("convolution")->getParameterAs<Name>("name"), "convolution", "renamed", scene()));
  };
  const auto drawLine = [&] {
    undoRedo::push(std::make_unique<CreateDeleteConnection>(output(), input(), true, false));
  };
  const auto linkNumbers = [&] {
    const auto link = boost::make_shared<lirka::aux::DirectParameterLink>();
    root()->addParameterLink(nullptr, nullptr, link);
    const ChangeLink::End ends[] = {{"field", "dimensionality"}, {"source", "dimensionality"}};
    undoRedo::push(std::make_unique<ChangeLink>(scene(), root(), link, ends[0], ends[1]));
  };
  // Each edit begins with the architecture that the undo of the one before has left, so an
  // incomplete undo would also disturb those that follow.
  for (const std::function<void()>& edit :
       std::vector<std::function<void()>>{remove("field"), remove("source"), remove("convolution"), remove("parts"),
                                          remove("sum"), removeKernel, shiftKernel, rename, drawLine, linkNumbers})
  {
    const std::string before = test::describe(*rootItem);
    lirka::test::ExperimentTester experiment(root());
    // For the trial the field gets one dimension, the source three, and the vector one entry,
    // which leaves the line of "scalar 2" without its slot.
    for (const std::string set : {R"("field", "parameter path": "dimensionality", "PropertyParameter": "1")",
                                  R"("source", "parameter path": "dimensionality", "PropertyParameter": "3")",
                                  R"("parts", "parameter path": "number of vector entries", "PropertyParameter": "1")"})
      experiment.sequence(R"("type": "OnEachTrial")",
                          R"("action.SetParameterValue": {"Step Parameter": {"element path": )" + set + "}}");
    // This sequence is added last and reports that the trial has begun. The flag is atomic as it
    // need not be set by the thread that waits for it.
    std::atomic<bool> isSet{false};
    experiment.sequence(R"("type": "OnEachTrial")", [&] { isSet = true; });
    experiment->startExperiment();
    ASSERT_TRUE(waitWithEvents([&] { return isSet.load(); }));
    edit();
    // The experiment ends between the edit and the undo. The command was thus made with the
    // numbers of the trial and is taken back with the usual ones.
    experiment->stopExperiment();
    root()->stopTriggers(true);
    // Read before the undo, after which the stack would name another edit.
    const std::string edited = stack.undoText().toStdString();
    stack.undo();
    EXPECT_EQ("", test::differences(before, test::describe(*rootItem))) << edited;
  }
}

TEST_F(FollowerUndoTest, leavesLinesAsTheyWereThatAreMissingOnlyForATrial)
{
  root()->create("lirka.processing.VectorToScalars", "parts");
  for (const char* const part : {"parts.scalar 0", "parts.scalar 1", "parts.scalar 2"})
    root()->connectSlots(part, "sum.terms");
  for (const auto& [name, slot] : item("parts")->getSlotItems(DataRole::OUTPUT))
    slot->getConnections().front()->addConnectionAnchor(QPointF(150, 40), true);
  // One of the lines that go missing is inactive, and all three have a node. Lines that were
  // simply drawn anew would lose both.
  item("parts")->getSlotItem(DataRole::OUTPUT, "scalar 1")->getConnections().front()->setActivated(false);
  const auto lines = gui::describeLines(*scene(), gui::Digits::ALL);
  lirka::test::ExperimentTester experiment(root());
  // With one entry left, the outputs "scalar 1" and "scalar 2" and their lines are missing during
  // the trial.
  experiment.sequence(R"("type": "OnEachTrial")", R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "parts", "parameter path": "number of vector entries", "PropertyParameter": "1"}})");
  experiment.sequence(R"("type": "AtTime", "Time": "0 s")", R"("action.EndTrial": {"Reset type": "None"})");
  // Two trials, so that the lines go and come back more than once.
  experiment->setTrialCount(2);
  experiment->startExperiment();
  ASSERT_TRUE(waitWithEvents([&] { return !experiment->isRunning(); }));
  EXPECT_EQ(lines, gui::describeLines(*scene(), gui::Digits::ALL));
}

TEST_F(FollowerUndoTest, passesOverALineThatIsMissingForATrial)
{
  root()->create("lirka.processing.VectorToScalars", "parts");
  undoRedo::push(std::make_unique<CreateDeleteConnection>(item("parts")->getSlotItem(DataRole::OUTPUT, "scalar 2"),
                                                          input(), true, false));
  lirka::test::ExperimentTester experiment(root());
  experiment.sequence(R"("type": "OnEachTrial")", R"("action.SetParameterValue": {"Step Parameter":
    {"element path": "parts", "parameter path": "number of vector entries", "PropertyParameter": "1"}})");
  std::atomic<bool> isSet{false};
  experiment.sequence(R"("type": "OnEachTrial")", [&] { isSet = true; });
  experiment->startExperiment();
  ASSERT_TRUE(waitWithEvents([&] { return isSet.load(); }));
  // The command would take back a line whose slot does not exist at the moment, as the trial still
  // runs.
  EXPECT_NO_THROW(stack.undo());
}

TEST_F(FollowerUndoTest, linksParametersAgainOnlyWithThoseThatWereLinked)
{
  root()->create("lirka.processing.sources.GaussInput", "second");
  const ElementPtr source = root()->getElement(GroupPath("source")), second = root()->getElement(GroupPath("second"));
  link(root(), source, second, "amplitude");
  scene()->deleteElements({item("second")}, true);
  root()->create("lirka.processing.steps.Sum", "second"); // Another one, which only has the name
  scene()->deleteElements({item("source")}, true);
  // Takes back the deletion of the source. Its link may get this end again, but must not take the
  // new step for the former target, as that one has neither the same identity nor an amplitude.
  stack.undo();
  const Group::ParameterLinkInfo& info = root()->getParameterLinks().front();
  EXPECT_EQ("source", info.getSourceElementPath());
  EXPECT_EQ("(not set)", info.getTargetElementPath());
}

TEST_F(FollowerUndoTest, bringsALinkBackThatUsersRemovedTwiceAfterBothOfItsSteps)
{
  root()->create("lirka.processing.sources.GaussInput", "second");
  link(root(), root()->getElement(GroupPath("source")), root()->getElement(GroupPath("second")), "amplitude");
  const std::string before = test::describe(*rootItem);
  // The link stays in the group without its ends, which is why it can be removed by itself below.
  scene()->deleteElements({item("source"), item("second")}, true);
  const auto remove = [&] {
    undoRedo::push(std::make_unique<ChangeLink>(scene(), root(), root()->getParameterLinks().front().link));
  };
  // The place in the history goes 1, 2, 1, 2, 1, 0. The link is taken away twice and returns
  // twice, and the last undo must join it with both steps again.
  remove();
  stack.undo();
  remove();
  stack.undo();
  stack.undo();
  EXPECT_EQ("", test::differences(before, test::describe(*rootItem)));
}

TEST_F(FollowerUndoTest, linksParametersAgainWithinAGroupOfAnotherFile)
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("parts.json").toStdString();
  root()->create("lirka.processing.Group", "part");
  root()->getElementAs<Group>(GroupPath("part"))->create("lirka.processing.sources.GaussInput", "cue");
  // The file is written while the group is there, and the root then gets a linked copy of it as
  // "part 2". When that is deleted and comes back, its step is made anew.
  root()->writeJson(file);
  root()->createLinkedGroup("part", file);
  const ElementPtr source = root()->getElement(GroupPath("source"));
  link(root(), source, root()->getElement(GroupPath("part 2.cue")), "amplitude");
  scene()->deleteElements({item("part 2")}, true);
  stack.undo();
  // A value that arrives in the linked group proves that the link works, which its mere presence
  // would not.
  source->getParameter("amplitude")->setNumber(7);
  EXPECT_EQ(7, root()->getElement(GroupPath("part 2.cue"))->getParameter("amplitude")->asNumber());
}

TEST_F(FollowerUndoTest, linksObjectsAgainThatComeBack)
{
  for (const char* const name : {"field", "follower"})
    root()->create("lirka.dynamics.NeuralField", name);
  const ElementPtr field = root()->getElement(GroupPath("field"));
  for (const char* const parameter : {"lateral kernels[0].amplitude", "sigmoid.beta"})
    link(root(), field, root()->getElement(GroupPath("follower")), parameter);
  // Removing the kernel and exchanging the sigmoid both end objects whose parameters are linked.
  // The undos create such objects again, and the links must refer to parameters of these.
  undoRedo::push(std::make_unique<ChangeObjectListParameterValue>(
    *field->getParameterAs<lirka::aux::ObjectListParameter>("lateral kernels"), size_t(0), scene()));
  undoRedo::push(std::make_unique<ChangeObjectParameterValue>(
    *field->getParameterAs<lirka::aux::ObjectParameter>("sigmoid"), "lirka.aux.math.HeavisideSigmoid", scene()));
  stack.undo();
  stack.undo();
  // Both ends had the same path from the beginning, so an end that is missing shows up as a
  // difference.
  for (const Group::ParameterLinkInfo& info : root()->getParameterLinks())
    EXPECT_EQ(info.getTargetParameterPath(), info.getSourceParameterPath());
}

TEST_F(FollowerUndoTest, passesOverAnObjectThatAnExperimentHasTakenBackAlready)
{
  root()->create("lirka.dynamics.NeuralField", "field");
  const auto kernels =
    root()->getElement(GroupPath("field"))->getParameterAs<lirka::aux::ObjectListParameter>("lateral kernels");
  undoRedo::push(std::make_unique<ChangeObjectListParameterValue>(*kernels, "lirka.aux.kernel.Gauss", scene()));
  // The list grows from one kernel to two, and the new one goes again without the history knowing.
  // The undo must leave the remaining kernel alone and still count as done.
  kernels->removeObject(1);
  EXPECT_NO_THROW(stack.undo());
  EXPECT_EQ(1u, kernels->size());
  EXPECT_FALSE(stack.canUndo());
}

TEST_F(FollowerUndoTest, bringsAGroupBackWhoseStepsTriggerEachOther)
{
  root()->create("lirka.processing.Group", "inner");
  const auto inner = root()->getElementAs<Group>(GroupPath("inner"));
  for (const char* const name : {"first", "second", "third"})
    inner->create("lirka.processing.steps.Sum", name);
  // The second and the third step feed each other, and the first leads into that ring.
  inner->connectSlots("first.sum", "second.terms");
  inner->connectSlots("second.sum", "third.terms");
  inner->connectSlots("third.sum", "second.terms");
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  const std::string before = test::describe(*rootItem);
  scene()->deleteElements({item("inner"), item("sum")}, true);
  EXPECT_NO_THROW(stack.undo());
  EXPECT_EQ("", test::differences(before, test::describe(*rootItem)));
}

TEST_F(FollowerUndoTest, letsLoopedChainsBeginWhereTheyDidBefore)
{
  root()->create("lirka.processing.steps.Sum", "second");
  // The order of these connections matters, as it decides where the ring of both sums begins.
  // Deleting "sum" takes three of the four lines away, and the last one stays and must not become
  // the new beginning.
  for (const auto& [from, to] : std::vector<std::pair<std::string, std::string>>{
         {"source.Gauss input", "sum"}, {"sum.sum", "second"}, {"second.sum", "sum"}, {"source.Gauss input", "second"}})
    root()->connectSlots(from, to + ".terms");
  const std::string before = test::describe(*rootItem);
  scene()->deleteElements({item("sum")}, true);
  stack.undo();
  EXPECT_EQ("", test::differences(before, test::describe(*rootItem)));
}

TEST_F(FollowerUndoTest, bringsStepsBackWhoseLinksLackAnEnd)
{
  const ElementPtr source = root()->getElement(GroupPath("source"));
  const auto unfinished = boost::make_shared<lirka::aux::DirectParameterLink>(); // as users have just added it
  unfinished->postConstructor();
  root()->addParameterLink(source, ElementPtr(), unfinished);
  root()->addCustomParameter("lirka.aux.DoubleParameter", "width");
  link(root(), root(), source, "width", "amplitude");
  scene()->deleteElements({item("source")}, true);
  // The parameter at the other end of the second link goes while the step is away. The undo then
  // finds two links that cannot be completed, and still has to give each the end that belongs to
  // the step.
  root()->removeCustomParameter("width");
  EXPECT_NO_THROW(stack.undo());
  EXPECT_EQ("source", root()->getParameterLinks().front().getSourceElementPath());
  EXPECT_EQ("amplitude", root()->getParameterLinks().back().getTargetParameterPath());
}

TEST_F(FollowerUndoTest, bringsALinkBackFromAGroupThatHasComeBackItself)
{
  root()->create("lirka.processing.Group", "part");
  const auto part = root()->getElementAs<Group>(GroupPath("part"));
  for (const char* name : {"first", "second"})
    part->create("lirka.processing.sources.GaussInput", name);
  link(root(), part->getElement(GroupPath("first")), part->getElement(GroupPath("second")), "amplitude");
  // The sum takes no part in the link, but moving it into the group takes the link along from the
  // root.
  undoRedo::push(std::make_unique<MoveElement>(
    std::vector<std::pair<gui::GraphicsBase*, QPointF>>{{item("sum"), item("sum")->pos()}}, part, scene()));
  ASSERT_TRUE(root()->getParameterLinks().empty()) << "It has gone into the group, too.";
  scene()->deleteElements({item("part")}, true);
  stack.undo();
  // The first undo makes the group anew, so the second one deals with another object than the one
  // that its command was made for.
  stack.undo();
  EXPECT_EQ(1, root()->getParameterLinks().size());
}

TEST_F(FollowerUndoTest, movesTheDefaultThreadIntoNoGroup) // since another one would have its name by the undo
{
  root()->create("lirka.dynamics.NeuralField", "field");
  root()->create("lirka.processing.Group", "part");
  const auto part = root()->getElementAs<Group>(GroupPath("part"));
  part->create("lirka.processing.LoopedTrigger", "default thread");
  // The thread came with the field. The group already has one with the same name, so the thread
  // would need another name in there.
  const std::pair<gui::GraphicsBase*, QPointF> moved = {scene()->getElementByFullPath("default thread"), QPointF()};
  undoRedo::push(std::make_unique<MoveElement>(std::vector{moved}, part, scene()));
  // The one element is the group's own thread, so the other one has not gone in.
  EXPECT_EQ(1, part->getElements().size());
  EXPECT_NE(std::string::npos, log.warnings().back().find("stays there")) << "It lies upon the group, as if inside.";
  EXPECT_NO_THROW(stack.undo());
}

TEST_F(FollowerUndoTest, bringsAValueBackWhoseLinkHasAnotherEquationByNow)
{
  using Amplitude = lirka::aux::DoubleParameter;
  root()->create("lirka.processing.sources.GaussInput", "other");
  const ElementPtr source = root()->getElement(GroupPath("source")), other = root()->getElement(GroupPath("other"));
  const auto amplitude = source->getParameterAs<Amplitude>("amplitude");
  const auto link = boost::make_shared<lirka::aux::EquationParameterLink>();
  link->postConstructor();
  link->setLinkedParameters(amplitude, other->getParameter("amplitude"));
  root()->addParameterLink(source, other, link);
  undoRedo::push(std::make_unique<ChangeParameterValue<double, Amplitude>>(*amplitude, 1, 5, scene()));
  // The equation changes outside the history. The undo sets the source to 1, and the target must
  // follow the present equation: -2 * 1 = -2.
  link->getParameterAs<lirka::aux::StringParameter>("equation")->setValue("target = -2 * source");
  stack.undo();
  EXPECT_EQ(1, amplitude->getValue());
  EXPECT_EQ(-2, other->getParameterAs<Amplitude>("amplitude")->getValue());
  stack.redo();
  EXPECT_EQ(5, amplitude->getValue());
}

/// Of the step itself, or of another one whose parameter follows by a link
TEST_F(FollowerUndoTest, bringsBackLearnedWeightsThatAnEditReplaced)
{
  using Flag = lirka::aux::ParameterTemplate<bool>;
  for (const std::string name : {"learner", "follower"})
  {
    root()->create("lirka.dynamics.HebbianConnection", name);
    root()->getElement(GroupPath(name))->getParameterAs<lirka::aux::UIntParameter>("source dimension")->setValue(0);
  }
  const ElementPtr learner = root()->getElement(GroupPath("learner"));
  // The edit concerns the flag of the learner, and the follower gets the same value by the link.
  // Its weights are replaced without being edited themselves.
  link(root(), learner, root()->getElement(GroupPath("follower")), "manual weights");
  // Asks for the slot again with each call, as an edit may have replaced the data.
  const auto weightsOf = [&](const std::string& name) {
    const auto slots = root()->getElementAs<Step>(GroupPath(name))->getDataSlots(DataRole::BUFFER);
    return boost::dynamic_pointer_cast<lirka::aux::MatData>(slots.at("weights")->getData());
  };
  const cv::Mat learned(50, 50, CV_32F, cv::Scalar(0.7)), learnedSince(50, 50, CV_32F, cv::Scalar(0.9));
  // Four passes: each step once at rest and once while triggers run. The last undo of a pass
  // resets the flag, so that the next pass can set it again.
  for (const bool isRunning : {false, true})
    for (const std::string name : {"learner", "follower"})
    {
      if (isRunning)
        root()->startTriggers(true);
      weightsOf(name)->setData(learned);
      undoRedo::push(std::make_unique<ChangeParameterValue<bool, Flag>>(
        *learner->getParameterAs<Flag>("manual weights"), false, true, scene()));
      EXPECT_NE(0, cv::norm(learned, weightsOf(name)->getData()));
      // Stands for learning that goes on after the edit. The undo returns to 0.7 from before the
      // edit, and the redo to 0.9, which was there when the undo came.
      weightsOf(name)->setData(learnedSince);
      stack.undo();
      EXPECT_EQ(0, cv::norm(learned, weightsOf(name)->getData())) << name << (isRunning ? ", running" : "");
      stack.redo();
      EXPECT_EQ(0, cv::norm(learnedSince, weightsOf(name)->getData())) << name << (isRunning ? ", running" : "");
      stack.undo();
    }
  root()->stopTriggers(true);
}

/// Steps have other outputs, and memories of another size, as soon as they follow others.
TEST_F(FollowerUndoTest, bringsBackWhatANewLinkHasReplaced)
{
  for (const std::string name : {"first", "second"})
    root()->create("lirka.dynamics.NeuralField", name);
  root()->create("lirka.dynamics.Preshape", "trace");
  const auto sizesOf = [&](const std::string& name) {
    return root()->getElement(GroupPath(name))->getParameterAs<lirka::aux::UIntVectorParameter>("sizes");
  };
  sizesOf("first")->setValue({50, 60});
  using Flag = lirka::aux::ParameterTemplate<bool>;
  root()->getElement(GroupPath("second"))->getParameterAs<Flag>("activation as output")->setValue(true);
  root()->connectSlots("second.activation", "sum.terms");
  const auto trace = root()->getElementAs<Step>(GroupPath("trace"));
  const auto memory =
    boost::dynamic_pointer_cast<lirka::aux::MatData>(trace->getDataSlots(DataRole::OUTPUT).at("activation")->getData());
  const cv::Mat learned(50, 50, CV_32F, cv::Scalar(0.7));
  // The memory has 50 x 50 values, and the first field 50 x 60. By following its sizes the trace
  // gets another shape and loses what it has learned.
  memory->setData(learned);
  const auto link = [&](const ChangeLink::End& source, const ChangeLink::End& target) {
    const auto link = boost::make_shared<lirka::aux::DirectParameterLink>();
    root()->addParameterLink(nullptr, nullptr, link);
    undoRedo::push(std::make_unique<ChangeLink>(scene(), root(), link, source, target));
  };
  link({"first", "sizes"}, {"trace", "sizes"});
  EXPECT_EQ(60, memory->getData().cols);
  stack.undo();
  // The pointer was fetched before the link, so the same data object must hold the old values
  // again.
  EXPECT_EQ(0, cv::norm(learned, memory->getData()));
  // This time the second field gives up its output by the link, and the line to the sum goes with
  // it.
  link({"first", "activation as output"}, {"second", "activation as output"});
  EXPECT_FALSE(root()->isConnected("second.activation", "sum.terms"));
  stack.undo();
  EXPECT_TRUE(root()->isConnected("second.activation", "sum.terms"));
}

TEST_F(FollowerUndoTest, bringsBackLinesOfStepsThatFollowByALink)
{
  for (const std::string name : {"first", "second"})
    root()->create("lirka.processing.VectorToScalars", name);
  root()->connectSlots("second.scalar 2", "sum.terms");
  item("second")
    ->getSlotItem(DataRole::OUTPUT, "scalar 2")
    ->getConnections()
    .front()
    ->addConnectionAnchor({150, 40}, true);
  const ElementPtr first = root()->getElement(GroupPath("first"));
  // The edit below changes the first step, but the line with the node belongs to the second, which
  // only follows.
  link(root(), first, root()->getElement(GroupPath("second")), "number of vector entries");
  const std::string before = test::describe(*rootItem);
  const auto number = first->getParameterAs<Number>("number of vector entries");
  undoRedo::push(std::make_unique<ChangeParameterValue<unsigned int, Number>>(*number, number->getValue(), 1, scene()));
  EXPECT_FALSE(root()->isConnected("second.scalar 2", "sum.terms"));
  stack.undo();
  EXPECT_EQ("", test::differences(before, test::describe(*rootItem)));
}

TEST_F(FollowerUndoTest, linksParametersAgainInAGroupThatHasComeBack)
{
  root()->create("lirka.processing.Group", "group");
  // Looks the group up each time, since the undo of its deletion creates another object with that
  // name.
  const auto group = [this] { return root()->getElementAs<Group>(GroupPath("group")); };
  for (const std::string name : {"cue", "copy"})
    group()->create("lirka.processing.sources.GaussInput", name);
  link(group(), group()->getElement(GroupPath("cue")), group()->getElement(GroupPath("copy")), "amplitude");
  // The step goes first and then its group. The first undo thus brings back a group without the
  // step, in which the second has to complete the link.
  for (const std::string path : {"group.copy", "group"})
    scene()->deleteElements({item(path)}, true);
  stack.undo();
  stack.undo();
  const Group::ParameterLinkInfo& info = group()->getParameterLinks().front();
  EXPECT_EQ("copy", info.getTargetElementPath());
  // Compares the parameters themselves, as a path could be right while the link still holds the
  // parameter of the deleted step.
  EXPECT_EQ(group()->getElement(GroupPath("copy"))->getParameter("amplitude"), info.link->getTarget());
}

TEST_F(FollowerUndoTest, givesEachStepItsOwnLinkAgainInAGroupThatHasComeBack)
{
  root()->create("lirka.processing.Group", "group");
  const auto group = [this] { return root()->getElementAs<Group>(GroupPath("group")); };
  group()->addCustomParameter("lirka.aux.DoubleParameter", "strength");
  const std::vector<std::string> names = {"first", "second", "third"};
  for (const std::string& name : names)
  {
    group()->create("lirka.processing.sources.GaussInput", name);
    link(group(), group(), group()->getElement(GroupPath(name)), "strength", "amplitude");
  }
  // Two links have lost their targets before the group goes, and the third still has its own. All
  // three come from the same parameter, so only the target tells them apart.
  for (const std::string path : {"group.first", "group.second", "group"})
    scene()->deleteElements({item(path)}, true);
  for (int i = 0; i < 3; ++i)
    stack.undo();
  std::vector<std::string> linked;
  for (const Group::ParameterLinkInfo& info : group()->getParameterLinks())
    linked.push_back(info.getTargetElementPath());
  // Also checks the order: each link must return to its former place among the others.
  EXPECT_EQ(names, linked);
}

TEST_F(FollowerUndoTest, bringsLinksBackToTheGroupWhoseStepsMovedBack) // else a copy of it would lack them
{
  root()->create("lirka.processing.Group", "group");
  const auto group = root()->getElementAs<Group>(GroupPath("group"));
  for (const std::string name : {"cue", "copy"})
    group->create("lirka.processing.sources.GaussInput", name);
  const ElementPtr cue = group->getElement(GroupPath("cue")), copy = group->getElement(GroupPath("copy"));
  link(group, cue, copy, "amplitude");
  group->addCustomParameter("lirka.aux.DoubleParameter", "amplitude");
  link(group, group, cue, "amplitude"); // as users give each copy of a group values of its own
  gui::GraphicsBase* const moved = item("group.cue");
  undoRedo::push(std::make_unique<MoveElement>(
    std::vector<std::pair<gui::GraphicsBase*, QPointF>>{{moved, moved->pos()}}, root(), scene()));
  // One link joins the step that moves with one that stays, the other leads from the group's own
  // parameter. Both go to the root with the step, and the undo must return both in their former
  // order.
  ASSERT_EQ(2, root()->getParameterLinks().size());
  stack.undo();
  EXPECT_EQ(0, root()->getParameterLinks().size());
  ASSERT_EQ(2, group->getParameterLinks().size());
  EXPECT_EQ("cue", group->getParameterLinks().front().getSourceElementPath());
}

TEST_F(FollowerUndoTest, drawsNoLineTwiceWhenAStepLeavesTheConnectorOfItsOtherLine)
{
  root()->create("lirka.processing.Group", "connector");
  const auto connector = root()->getElementAs<Group>(GroupPath("connector"));
  connector->addConnector("output", false);
  root()->connectSlots("connector.output", "sum." + input()->getName());
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  // The source reaches the sum in two ways, directly and through the connector. When it moves into
  // the connector and out again, the undo must not draw the direct line a second time.
  Group::connectAcrossGroups(boost::dynamic_pointer_cast<OwnedData>(output()->getSlot()),
                             connector->getElementAs<Connectable>(GroupPath("output"))->getInputSlot("input"));
  expectSourceToComeBackFrom(connector);
}

TEST_F(FollowerUndoTest, leavesTheDragNodesOfALineWhoseSourceComesBackFromItsConnector)
{
  const GroupPtr connector = scene()->createConnection(output(), input(), true);
  // The node is on the line behind the connector, whose source does not move. It must stay
  // although the step in front is connected anew.
  gui::Connection* const line = rootItem->findLine(connector->getOutputSlot("output"), input()->getSlot());
  line->addConnectionAnchor({30, 40}, true);
  expectSourceToComeBackFrom(connector);
}

TEST_F(FollowerUndoTest, leavesDragNodesInPlaceWhenTheirSourceHasMetTheGridInAGroup)
{
  root()->create("lirka.processing.Group", "group");
  item("group")->setPos(140, 280);
  root()->connectSlots("source.Gauss input", "sum.terms");
  output()->getConnections().front()->addConnectionAnchor({30, 40}, true);
  std::vector<std::pair<gui::GraphicsBase*, QPointF>> moved;
  for (const std::string path : {"source", "sum"})
  {
    // The places are off the grid on purpose, and snapping is switched on afterwards. The move
    // then aligns the steps, and the undo has to return to places that are not aligned.
    item(path)->setPos(item(path)->pos() + QPointF(5, 3));
    moved.emplace_back(item(path), item(path)->pos());
  }
  scene()->setSnapToGrid(true);
  const auto before = gui::describeLines(*scene());
  undoRedo::push(std::make_unique<MoveElement>(moved, root()->getElementAs<Group>(GroupPath("group")), scene()));
  const auto after = gui::describeLines(*scene());
  stack.undo();
  EXPECT_EQ(before, gui::describeLines(*scene()));
  stack.redo();
  EXPECT_EQ(after, gui::describeLines(*scene()));
}

TEST_F(FollowerUndoTest, bringsStepsOfSeveralGroupsBackToTheirOwnOnes)
{
  root()->create("lirka.processing.Group", "group");
  const auto group = root()->getElementAs<Group>(GroupPath("group"));
  group->create("lirka.processing.steps.Sum", "inner");
  std::vector<std::pair<gui::GraphicsBase*, QPointF>> moved;
  // One step is in the root already and the other comes from a group, yet both are moved to the
  // root by one command. It must remember the former group of each.
  for (const std::string path : {"source", "group.inner"})
    moved.emplace_back(item(path), item(path)->pos());
  undoRedo::push(std::make_unique<MoveElement>(moved, root(), scene()));
  ASSERT_TRUE(root()->contains("inner"));
  stack.undo();
  EXPECT_TRUE(root()->contains("source"));
  EXPECT_TRUE(group->contains("inner"));
}

TEST_F(FollowerUndoTest, keepsTheNamesOfStepsThatCannotMove)
{
  std::vector<std::pair<gui::GraphicsBase*, QPointF>> moved;
  for (const std::string name : {"first", "second", "third"})
  {
    root()->create("lirka.processing.Group", name);
    root()->getElementAs<Group>(GroupPath(name))->create("lirka.processing.steps.Sum", "sum");
    // Both steps are called "sum", and so is the one in the third group. They come from different
    // groups, so the command refuses, and a refusal must not leave them renamed.
    if (name != "third")
      moved.emplace_back(item(name + ".sum"), QPointF());
  }
  const auto third = root()->getElementAs<Group>(GroupPath("third"));
  undoRedo::push(std::make_unique<MoveElement>(moved, third, scene()));
  EXPECT_EQ(1, third->getElements().size()) << "Only those of one group move at once.";
  EXPECT_TRUE(item("first.sum") && item("second.sum"));
}

TEST_F(FollowerUndoTest, bringsBackWhatStepsHaveLostByALink)
{
  root()->create("lirka.processing.sources.GaussInput", "second");
  const ElementPtr source = root()->getElement(GroupPath("source")), second = root()->getElement(GroupPath("second"));
  link(root(), source, second, "dimensionality");
  // Two centres for two dimensions. With one dimension the second centre is lost, and the link
  // makes the step lose it although only the source is edited.
  second->getParameterAs<lirka::aux::DoubleVectorParameter>("centers")->setValue({7, 8});
  const std::string centers = valueOf("second", "centers");
  const auto expectToComeBack = [&] {
    scene()->deleteElements({item("second")}, true); // With it goes its memory of the second centre.
    stack.undo();
    // The first undo brings the step back with one centre, and the second must restore the other
    // from the command, as the step that comes back knows nothing of it.
    stack.undo();
    EXPECT_EQ(centers, valueOf("second", "centers"));
  };
  setDimensionality("source", 1);
  expectToComeBack();
  lirka::aux::ConfigurationNode line;
  line.put("dimensionality", 1);
  // The same loss by way of a pasted configuration, which uses another command.
  undoRedo::push(std::make_unique<ChangeConnectable>(dynamic_cast<const Step&>(*source), "",
                                                     ChangeConnectable::toConfiguration(line), scene()));
  expectToComeBack();
}

TEST_F(FollowerUndoTest, leavesOutLinesOfConnectorsWithAnotherName)
{
  root()->create("lirka.processing.Group", "group");
  const auto group = root()->getElementAs<Group>(GroupPath("group"));
  group->addConnector("cue", true);
  root()->connectSlots("source.Gauss input", "group.cue");
  root()->connectSlots("source.Gauss input", "sum.terms");
  scene()->deleteElements({item("source")}, true);
  // The connector gets its new name outside the history, so the undo looks for one that no longer
  // exists. It has to leave out that line and still draw the other.
  group->renameConnector("cue", "hint", true);
  stack.undo();
  EXPECT_TRUE(root()->isConnected("source.Gauss input", "sum.terms"));
}

TEST_F(FollowerUndoTest, leavesStepsThatAreCalledLikeOthersInAGroup)
{
  root()->create("lirka.processing.Group", "group");
  const auto group = root()->getElementAs<Group>(GroupPath("group"));
  for (const GroupPtr& place : {root(), group})
    place->create("lirka.dynamics.NeuralField", "field");
  group->create("lirka.processing.sources.GaussInput", "cue");
  group->connectSlots("cue.Gauss input", "field.input");
  // Concerns the field in the root. The group's field has the same name and gets its input from a
  // step inside, so mixing them up would change the dimensions of this one.
  setDimensionality("field", 1);
  pasteUndoAndRedo("group");
  EXPECT_EQ(1, root()->getElement(GroupPath("field"))->getParameterAs<Number>("dimensionality")->getValue());
}

TEST_F(FollowerUndoTest, leavesStepsThatAreCalledLikeOthersInAnInnerGroup)
{
  root()->create("lirka.processing.Group", "outer");
  const auto outer = root()->getElementAs<Group>(GroupPath("outer"));
  outer->create("lirka.processing.Group", "inner");
  const auto inner = outer->getElementAs<Group>(GroupPath("inner"));
  outer->create("lirka.processing.sources.GaussInput", "cue");
  for (const GroupPtr& place : {root(), inner})
    place->create("lirka.dynamics.NeuralField", "field");
  inner->addConnector("in", true);
  inner->connectSlots("in.output", "field.input");
  // Here the line crosses the edge of the inner group by a connector, so the name has to be
  // resolved one level deeper than in the test before.
  outer->connectSlots("cue.Gauss input", "inner.in");
  setDimensionality("field", 1);
  pasteUndoAndRedo("outer");
  EXPECT_EQ(1, root()->getElement(GroupPath("field"))->getParameterAs<Number>("dimensionality")->getValue());
}

TEST_F(FollowerUndoTest, keepsWhatPastedStepsHaveBecome)
{
  item("source")->setSelected(true);
  undoRedo::push(std::make_unique<Paste>(gui::copySelection(*scene()), root(), QPointF(), scene()));
  // The comment is written after the pasting and outside the history. A redo that read the copied
  // text again would lose it.
  root()->getElementAs<Connectable>(GroupPath("source 2"))->setCommentString("left target");
  stack.undo();
  EXPECT_FALSE(root()->contains("source 2"));
  stack.redo();
  EXPECT_EQ("left target", root()->getElementAs<Connectable>(GroupPath("source 2"))->getCommentString());
}

TEST_F(FollowerUndoTest, leavesWhatOtherStepsHaveGathered)
{
  root()->create("lirka.processing.steps.OverTime", "highest");
  root()->connectSlots("source.Gauss input", "highest.input");
  const auto amplitude =
    root()->getElement(GroupPath("source"))->getParameterAs<lirka::aux::DoubleParameter>("amplitude");
  const auto highest = [&] {
    const auto output = root()->getElementAs<Step>(GroupPath("highest"))->getOutput("output");
    double value = 0;
    cv::minMaxIdx(boost::dynamic_pointer_cast<const lirka::aux::MatData>(output)->getData(), nullptr, &value);
    return value;
  };
  amplitude->setValue(5);
  const double before = highest();
  // The highest value remains from the amplitude of 5 even though the source is lower now.
  // Initializing the step again would lose that memory.
  amplitude->setValue(1);
  ASSERT_EQ(before, highest());
  // A step without any connection to the others goes and comes back, which must not start them
  // anew.
  root()->create("lirka.processing.steps.Sum", "other");
  scene()->deleteElements({item("other")}, true);
  stack.undo();
  EXPECT_EQ(before, highest());
}

TEST_F(FollowerUndoTest, bringsBackTheParametersOfAGroupWithAllThatFollowsThem)
{
  using Amplitude = lirka::aux::DoubleParameter;
  root()->create("lirka.processing.Group", "group");
  const auto group = root()->getElementAs<Group>(GroupPath("group"));
  group->create("lirka.processing.sources.GaussInput", "cue");
  const auto* const item = dynamic_cast<const gui::Group*>(this->item("group"));
  const auto change = [&](const std::string& from, const std::string& to) {
    undoRedo::push(std::make_unique<ChangeGroupParameter>(*item, from, to, "lirka.aux.DoubleParameter"));
  };
  // Adds both parameters, as the former name is empty. These are the first two entries of the
  // history; value, new name and removal follow.
  for (const char* name : {"strength", "other"})
    change("", name);
  link(group, group, group->getElement(GroupPath("cue")), "strength", "amplitude");
  const auto strength = group->getParameterAs<Amplitude>("strength");
  undoRedo::push(std::make_unique<ChangeParameterValue<double, Amplitude>>(*strength, 0, 3, scene()));
  change("strength", "force");
  change("force", "");
  const auto names = [&] {
    std::string text;
    for (const lirka::aux::ParameterPtr& parameter : group->getCustomParameters())
      text += parameter->getName() + " ";
    return text;
  };
  const auto amplitude = group->getElement(GroupPath("cue"))->getParameterAs<Amplitude>("amplitude");
  stack.undo();
  // The parameter returns to its former place before "other", and the link to the step must work
  // again, as the 4 shows.
  EXPECT_EQ("force other ", names());
  group->getParameterAs<Amplitude>("force")->setValue(4);
  EXPECT_EQ(4, amplitude->getValue());
  // Takes back the new name and then the value. The change of the value was made under the old
  // name and with a parameter that has been removed since, but must still find it.
  stack.undo();
  stack.undo();
  EXPECT_EQ("strength other ", names());
  EXPECT_EQ(0, amplitude->getValue()) << "the change from before the new name";
  while (stack.canUndo())
    stack.undo();
  EXPECT_EQ("", names());
}

TEST_F(FollowerUndoTest, activatesLinesAgainAndLeadsThemAsBefore)
{
  root()->create("lirka.processing.sources.GaussInput", "other");
  for (const std::string source : {"source", "other"})
    root()->connectSlots(source + ".Gauss input", "sum.terms");
  const auto sum = [this] {
    const auto output = root()->getElementAs<Step>(GroupPath("sum"))->getOutput("sum");
    return cv::sum(boost::dynamic_pointer_cast<const lirka::aux::MatData>(output)->getData())[0];
  };
  gui::Connection& line = *this->output()->getConnections().front();
  const double whole = sum();
  // The line is made inactive and gets a node in a single edit. The former look is passed along,
  // as it is what the undo has to restore.
  line.changeLook("", line.getLook(), {{QPointF(50, 50)}, false});
  // An inactive line contributes nothing, so the sum of the output tells whether the data follow
  // what the line looks like.
  EXPECT_NE(whole, sum());
  stack.undo();
  EXPECT_EQ(whole, sum());
  EXPECT_TRUE(line.isActivated() && line.getConnectionAnchorPoints().empty());
  stack.redo();
  EXPECT_FALSE(line.isActivated() || line.getConnectionAnchorPoints().empty());
}

TEST_F(FollowerUndoTest, leavesWhatElseAGroupFeedsWhenAStepComesBackElsewhereInMemory)
{
  undoRedo::push(std::make_unique<CreateDeleteElement>("lirka.processing.steps.Sum", root(), scene(), QPointF()));
  root()->create("lirka.processing.Group", "part");
  const auto part = root()->getElementAs<Group>(GroupPath("part"));
  part->create("lirka.processing.sources.GaussInput", "cue");
  part->addConnector("out", false);
  part->connectSlots("cue.Gauss input", "out.input");
  // Made directly and not part of the history. No undo or redo may remove this line.
  root()->connectSlots("part.out", "sum.terms");
  for (const auto& [path, slot] : {std::pair("part", "out"), {"part.cue", "Gauss input"}})
    undoRedo::push(std::make_unique<CreateDeleteConnection>(item(path)->getSlotItem(DataRole::OUTPUT, slot),
                                                            item("Sum")->getSlotItem(DataRole::INPUT, "terms"), true,
                                                            false));
  while (stack.canUndo())
    stack.undo();
  // The new step may get the memory that the undone one has freed. Commands that recognize steps
  // by their address alone would take it for the former one when they are redone.
  root()->create("lirka.processing.steps.Sum", "other"); // where the first one was
  while (stack.canRedo())
    stack.redo();
  EXPECT_TRUE(root()->isConnected("part.out", "sum.terms"));
}

TEST_F(FollowerUndoTest, leavesOtherWaysBetweenTheEndsOfADeletedLine)
{
  leadThroughGroup();
  const std::string before = test::describe(*rootItem);
  root()->connectSlots("source.Gauss input", "sum.terms");
  // Source and sum stay connected through the group. Only the direct line may go, although the
  // other way has the same ends.
  scene()->deleteElements({output()->findLineTo(input())}, true);
  EXPECT_EQ("", test::differences(before, test::describe(*rootItem)));
}

TEST_F(FollowerUndoTest, leavesDragNodesBeforeAGroupWhoseOutputGetsAnotherName)
{
  const GroupPtr part = leadThroughGroup();
  // The node is on the line into the group, while the renaming concerns the connector behind it.
  output()->getConnections().front()->addConnectionAnchor({30, 40}, true);
  const auto before = gui::describeLines(*scene());
  const auto rename = [](const char* from, const char* to) {
    return [=](Group& group) { group.renameConnector(from, to, false); };
  };
  undoRedo::push(
    std::make_unique<ChangeConnectors>(*part, "", rename("out", "result"), scene(), rename("result", "out")));
  EXPECT_EQ(before, gui::describeLines(*scene()));
}

using TextUndoTest = SceneFixture;

TEST_F(TextUndoTest, bringsBackATextThatNoUserMayEnter)
{
  using Port = lirka::aux::StringParameter;
  root()->create("lirka.processing.sinks.LocalWriter", "writer");
  const auto port = root()->getElement(GroupPath("writer"))->getParameterAs<Port>("port");
  // The present text may be one that the input field would refuse, and the undo has to set it
  // nevertheless.
  const std::string former = port->getValue();
  undoRedo::push(std::make_unique<ChangeParameterValue<std::string, Port>>(*port, former, "mine", scene()));
  stack.undo();
  EXPECT_EQ(former, port->getValue());
}

TEST_F(TextUndoTest, takesBackADelimiterByWhichAStepCannotReadItsFile)
{
  using Delimiter = lirka::aux::StringParameter;
  QTemporaryFile list;
  // Flushed so that the step can read the contents while the file is still open here.
  ASSERT_TRUE(list.open() && list.write("1,a,0,1") && list.flush());
  root()->create("lirka.dynamics.CSVToPhoneme", "phonemes");
  const ElementPtr phonemes = root()->getElement("phonemes");
  phonemes->getParameterAs<lirka::aux::FileParameter>("csv file path")->setValue(list.fileName().toStdString());
  const auto delimiter = phonemes->getParameterAs<Delimiter>("delimiter");
  undoRedo::push(std::make_unique<ChangeParameterValue<std::string, Delimiter>>(*delimiter, ",", "|", scene()));
  // The step reads its file in a queued call, so the exception does not come with the push but
  // when the call is delivered. The delimiter keeps the new value, and the undo must work although
  // the step could not read anything.
  EXPECT_THROW(QCoreApplication::sendPostedEvents(qApp, QEvent::MetaCall), lirka::aux::ParseException);
  EXPECT_EQ("|", delimiter->getValue());
  stack.undo();
  EXPECT_EQ(",", delimiter->getValue());
}
