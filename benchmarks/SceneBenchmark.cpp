/*
 * Times editor operations on generated architectures of 1000 and 5000 steps: building the scene,
 * painting, dragging, deleting, grouping, switching a parameter and selecting. For each run the
 * fixture builds the processing group first, then a view, then the graphical group that mirrors
 * the architecture in the view's scene, and it takes them down in the opposite order of
 * dependence. The benchmarks work on that scene directly, through undo commands, or by mouse
 * events sent to the viewport. Several of them process events within the timed loop, so that
 * repaints which Qt has merely scheduled are part of the result.
 */
#include "processing/Group.h"
#include "processing/gui/Connection.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/View.h"
#include "processing/undoRedo/UndoStack.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"
#include "processing/undoRedo/commands/MoveElement.h"

#include <QApplication>
#include <QMouseEvent>
#include <benchmark/benchmark.h>

using namespace lirka;
using namespace lirka::proc;

// What users wait for in the editor, by the number of steps. More than one line for each joins them.
namespace
{
GroupPtr makeArchitecture(int steps)
{
  const auto root = boost::make_shared<proc::Group>();
  root->setName("root");
  // These names are the link between the parts of the file: makeScene, outputOf and the benchmarks
  // look steps up by them.
  const auto name = [](int number) { return "step " + std::to_string(number); };
  for (int i = 0; i < steps; ++i)
    root->create("lirka.processing.steps.Sum", name(i));
  const auto connect = [&](int source, int target) {
    root->connectSlots(name(source) + ".sum", name(target) + ".terms");
  };
  for (int i = 0; i < steps; ++i) // chains of ten, in pairs of rows
  {
    // Step 0 feeds step 1 and so on up to step 9; step 10 begins the next chain.
    if (i % 10 > 0)
      connect(i - 1, i);
    // In rows of fifty, every second row also listens to the one above: step 50 to step 0, step 99
    // to step 49, but step 100 to none. A thousand steps thus get 900 + 500 = 1400 lines.
    if (i / 50 % 2 == 1)
      connect(i - 50, i);
  }
  return root;
}

/// A window with an architecture on a grid.
class Scene : public benchmark::Fixture
{
public:
  void SetUp(const benchmark::State& state) override
  {
    // The order matters: makeScene needs both the architecture and the view's scene.
    architecture = makeArchitecture(static_cast<int>(state.range(0)));
    makeView();
    makeScene();
    QApplication::processEvents();
  }
  void TearDown(const benchmark::State&) override
  {
    // Goes before the view, as the graphical group was built in that view's scene.
    root.reset();
    view.reset();
    architecture.reset();
    // Only a running event loop does this by itself; what is left over slows down the next scene.
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  }

  /// An empty scene in a window, as after "New".
  void makeView()
  {
    // A window's event loop does so by itself.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    // This destroys the previous view, so callers must have dropped root by then.
    view = std::make_unique<gui::View>();
    view->resize(1600, 1000);
    view->show();
    QApplication::processEvents();
  }

  void makeScene()
  {
    root = boost::make_shared<gui::Group>(nullptr, view->getScene(), 250, 250, architecture);
    view->getScene()->setGroup(root);
    root->addElementsToGroup();
    root->restoreConnections();
    // Fifty steps per row, so step 123 lands in column 23 of row 2, at (3680, 180). The loop
    // counts on an architecture that holds nothing but the steps of makeArchitecture, since it
    // derives the names from the number of elements.
    for (int i = 0; i < static_cast<int>(architecture->getElements().size()); ++i)
      view->getScene()->getElementByFullPath("step " + std::to_string(i))->setPos(i % 50 * 160, i / 50 * 90);
  }

  gui::DataSlotItem& outputOf(int step) const
  {
    // The step must exist and have an output called "sum", because neither lookup is checked.
    gui::Element* const item = view->getScene()->getElementByFullPath("step " + std::to_string(step));
    return *dynamic_cast<gui::Connectable*>(item)->getSlotItem(DataRole::OUTPUT, "sum");
  }

  undoRedo::UndoStack stack{nullptr};
  GroupPtr architecture;
  // Held by pointer since fixtures are constructed before main runs, when there is no QApplication
  // yet and a widget could not be made.
  std::unique_ptr<gui::View> view;
  boost::shared_ptr<gui::Group> root;
};
}

BENCHMARK_DEFINE_F(Scene, make)(benchmark::State& state)
{
  for (auto _ : state)
  {
    // Taking down the old scene and opening an empty window is not part of what users wait for
    // here.
    state.PauseTiming();
    root.reset();
    makeView();
    state.ResumeTiming();
    makeScene();
  }
}

BENCHMARK_DEFINE_F(Scene, drawAll)(benchmark::State& state)
{
  view->fitZoomToArchitecture();
  // repaint() paints before it returns, whereas update() would merge requests and leave them to
  // the event loop.
  for (auto _ : state)
    view->viewport()->repaint();
}

BENCHMARK_DEFINE_F(Scene, zoom)(benchmark::State& state)
{
  view->fitZoomToArchitecture();
  double factor = 0.9;
  for (auto _ : state)
  {
    view->scale(factor, factor);
    // Alternates between 0.9 and 1 / 0.9, so the view returns to its size every second pass
    // instead of shrinking away.
    factor = 1 / factor;
    view->viewport()->repaint();
  }
}

BENCHMARK_DEFINE_F(Scene, drawAtFullSize)(benchmark::State& state)
{
  view->setZoomLevel(100);
  for (auto _ : state)
    view->viewport()->repaint();
}

BENCHMARK_DEFINE_F(Scene, dragOneByAPixel)(benchmark::State& state)
{
  view->setZoomLevel(100);
  gui::Connectable* const item = view->getScene()->getConnectableItems().front();
  view->centerOn(item);
  QApplication::processEvents();
  int distance = 1;
  for (auto _ : state)
  {
    item->moveBy(distance, 0);
    // The item goes back and forth by one pixel, so it stays in sight however many passes there
    // are.
    distance = -distance;
    QApplication::processEvents();
  }
}

BENCHMARK_DEFINE_F(Scene, deleteHundredAndUndo)(benchmark::State& state)
{
  for (auto _ : state)
  {
    // Fetched again in each pass, as the pointers of the last pass may belong to items that the
    // deletion destroyed.
    const auto items = view->getScene()->getConnectableItems();
    QList<QGraphicsItem*> chosen;
    std::copy_n(items.begin(), 100, std::back_inserter(chosen));
    view->getScene()->deleteElements(chosen, true);
    undoRedo::UndoStack::current()->undo(); // All fixtures exist at once, and one of them has the stack in use.
  }
}

BENCHMARK_DEFINE_F(Scene, deleteHundredLinesAndUndo)(benchmark::State& state)
{
  for (auto _ : state)
  {
    QList<QGraphicsItem*> lines;
    // Takes steps 0, 10, 20 up to 990, the heads of the first hundred chains. Each feeds its
    // successor, so front() finds a line. This needs at least 991 steps; the smallest registered
    // size is 1000.
    for (int i = 0; i < 100; ++i)
      lines.push_back(outputOf(i * 10).getConnections().front());
    view->getScene()->deleteElements(lines, true);
    undoRedo::UndoStack::current()->undo();
  }
}

BENCHMARK_DEFINE_F(Scene, dropAllIntoGroupAndUndo)(benchmark::State& state)
{
  gui::Scene* const scene = view->getScene();
  // Made once, outside the timed loop, and placed above the grid, whose rows begin at y = 0.
  const auto group = boost::dynamic_pointer_cast<proc::Group>(
    scene->createElement(architecture, "lirka.processing.Group", "group", QPointF(0, -200)));
  for (auto _ : state)
  {
    // Notes where the steps are before the command moves them. The group is left out, as it cannot
    // move into itself.
    std::vector<std::pair<gui::GraphicsBase*, QPointF>> steps;
    for (gui::Connectable* item : scene->getConnectableItems())
      if (item->getElement() != group)
        steps.emplace_back(item, item->pos());
    scene->selectAll();
    undoRedo::push(std::make_unique<undoRedo::commands::MoveElement>(steps, group, scene));
    undoRedo::UndoStack::current()->undo();
  }
}

/// Of a step that all others in the first chain follow
BENCHMARK_DEFINE_F(Scene, switchFlag)(benchmark::State& state)
{
  using Flag = lirka::aux::ParameterTemplate<bool>;
  // Feeds step 0, so the source stands ahead of the whole chain from step 0 to step 9.
  architecture->create("lirka.processing.sources.GaussInput", "source");
  architecture->connectSlots("source.Gauss input", "step 0.terms");
  const auto flag = architecture->getElement(GroupPath("source"))->getParameterAs<Flag>("cyclic");
  // Passes the current value and its opposite, so the flag flips in every pass. Nothing is undone
  // here.
  for (auto _ : state)
    undoRedo::push(std::make_unique<undoRedo::commands::ChangeParameterValue<bool, Flag>>(
      *flag, flag->getValue(), !flag->getValue(), view->getScene()));
}

BENCHMARK_DEFINE_F(Scene, selectAll)(benchmark::State& state)
{
  for (auto _ : state)
  {
    view->getScene()->selectAll();
    view->getScene()->selectNone();
  }
}

namespace
{
void sendMouse(gui::View& view, QEvent::Type type, const QPoint& place)
{
  // Qt wants the button that caused the event, and a move has none. The left button is still
  // reported as held, which is what makes the move a drag.
  const Qt::MouseButton button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
  QMouseEvent event(type, place, view.viewport()->mapToGlobal(place), button, Qt::LeftButton, Qt::NoModifier);
  QApplication::sendEvent(view.viewport(), &event);
}

/// From a place on the item at the top left.
void dragByPixels(benchmark::State& state, gui::View& view, const QPointF& start)
{
  view.setZoomLevel(100);
  view.centerOn(300, 200);
  QApplication::processEvents();
  // Converted after the zoom, the centering and the pending events, since a position in the
  // viewport depends on all of them.
  QPoint place = view.mapFromScene(start);
  sendMouse(view, QEvent::MouseButtonPress, place);
  for (auto _ : state)
  {
    // Moves one pixel further in every pass, so the distance from the press grows with the number
    // of iterations. The release afterwards happens at the last place.
    sendMouse(view, QEvent::MouseMove, place += QPoint(1, 0));
    QApplication::processEvents();
  }
  sendMouse(view, QEvent::MouseButtonRelease, place);
}
}

BENCHMARK_DEFINE_F(Scene, dragStepWithMouse)(benchmark::State& state)
{
  dragByPixels(state, *view, view->getScene()->getElementByFullPath("step 0")->sceneBoundingRect().center());
}

BENCHMARK_DEFINE_F(Scene, dragLineWithMouse)(benchmark::State& state)
{
  dragByPixels(state, *view, outputOf(0).sceneBoundingRect().center());
}

/// With one that a fifth of the others follow, whose lines cross the whole scene
BENCHMARK_DEFINE_F(Scene, dragAllWithMouse)(benchmark::State& state)
{
  // Steps 4, 9, 14 and so on: 200 more lines from step 0 for 1000 steps. None of these exists
  // already, as step 0 feeds just steps 1 and 50 before.
  for (int i = 4; i < state.range(0); i += 5)
    architecture->connectSlots("step 0.sum", "step " + std::to_string(i) + ".terms");
  view->getScene()->selectAll();
  dragByPixels(state, *view, view->getScene()->getElementByFullPath("step 0")->sceneBoundingRect().center());
}

/// Where many lines begin, behind which users look for an element.
BENCHMARK_DEFINE_F(Scene, moveMouseOverLines)(benchmark::State& state)
{
  for (int i = 4; i < state.range(0); i += 5)
    architecture->connectSlots("step 0.sum", "step " + std::to_string(i) + ".terms");
  view->setZoomLevel(100);
  const QPointF start = outputOf(0).getConnectionAnchorInScene();
  view->centerOn(start);
  QApplication::processEvents();
  // A little to the right of the anchor and below it, measured in pixels of the viewport.
  const QPoint place = view->mapFromScene(start) + QPoint(30, 15);
  int distance = 0;
  for (auto _ : state)
  {
    // No button is pressed, so this is hovering and not a drag.
    QMouseEvent event(QEvent::MouseMove, place + QPoint(distance, 0), Qt::NoButton, Qt::NoButton, Qt::NoModifier);
    QApplication::sendEvent(view->viewport(), &event);
    // Switches between 0 and 1, so that each event reports a position different from the last.
    distance = 1 - distance;
  }
}

// Several benchmarks pick a hundred items or lines and rely on the smaller size being no less than
// 1000.
#define FOR_SIZES(name) BENCHMARK_REGISTER_F(Scene, name)->Arg(1000)->Arg(5000)->Unit(benchmark::kMillisecond)
FOR_SIZES(make);
FOR_SIZES(drawAll);
FOR_SIZES(zoom);
FOR_SIZES(drawAtFullSize);
FOR_SIZES(dragOneByAPixel);
FOR_SIZES(deleteHundredAndUndo);
FOR_SIZES(deleteHundredLinesAndUndo);
FOR_SIZES(dropAllIntoGroupAndUndo);
FOR_SIZES(switchFlag);
FOR_SIZES(selectAll);
FOR_SIZES(dragStepWithMouse);
FOR_SIZES(dragLineWithMouse);
FOR_SIZES(dragAllWithMouse);
FOR_SIZES(moveMouseOverLines);

int main(int argc, char** argv)
{
  QApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
