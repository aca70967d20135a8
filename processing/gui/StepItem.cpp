/*
 * Shows one step of the architecture as a box on the scene and offers its actions, a reset and its
 * deletion in a context menu. A state change of the step reaches updateStepState() through a relay
 * and ends as an outline and a fill. A new name is copied into the item first, and painting then
 * reads the copy. The menu and the actions dock both get their callbacks from makeCaller(), which
 * decides whether an action goes through the undo stack.
 */
#include "processing/gui/StepItem.h"

#include "processing/ElementDeclaration.h"
#include "processing/Step.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/PlotDockWidget.h"
#include "processing/gui/Scene.h"
#include "processing/gui/fitIntoTwoLines.h"
#include "processing/gui/kinematicChainWindows.h"
#include "processing/gui/milliseconds.h"
#include "processing/steps/Component.h"
#include "processing/undoRedo/commands/ChangeConnectable.h"

#include <QGraphicsSceneContextMenuEvent>
#include <QMenu>
#include <QPainter>

namespace lirka::proc::gui
{
namespace
{
struct StateLook
{
  QColor outline, fill;
  Qt::BrushStyle style;
};

/// Null for a step that works, or has not been asked to.
const StateLook* lookOf(Triggerable::State state)
{
  // Hatching marks a caution or a failure to start, a solid fill a step that is blocked or at
  // fault. STATE_START_FAULT and STATE_FAULT share their colours, so the pattern alone tells them
  // apart.
  static const std::map<Triggerable::State, StateLook> looks = {
    {Triggerable::STATE_CAUTION, {QColor(200, 200, 30), QColor(233, 233, 51), Qt::BDiagPattern}},
    {Triggerable::STATE_START_FAULT, {Qt::red, QColor(255, 175, 175), Qt::BDiagPattern}},
    {Triggerable::STATE_BLOCKED, {Qt::red, QColor(255, 175, 175), Qt::SolidPattern}},
    {Triggerable::STATE_FAULT, {Qt::red, QColor(255, 175, 175), Qt::SolidPattern}},
  };
  // The result points into the static map, so it stays valid after the return. A state without an
  // entry gives null, which updateStepState() takes as the default look.
  const auto look = looks.find(state);
  return look == looks.end() ? nullptr : &look->second;
}

bool isRobotComponent(const Step& step) { return dynamic_cast<const steps::Component*>(&step) != nullptr; }

QString shortClassNameOf(const StepPtr& step)
{
  const auto declarations = lirka::aux::Singleton<ElementDeclarationManager>::getInstance();
  return QString::fromStdString(declarations->getDeclarationOf(step)->getClassNameWithoutNamespace());
}
}

// The order matters: resetDisplayMode() comes before the wider mode for robot components, which it
// would otherwise undo.
StepItem::StepItem(const StepPtr& step, QMainWindow* mainWindow)
  : Connectable(124, 40, GRAPHICS_GROUP_STEP, mainWindow),
    mStep(step),
    mName(QString::fromStdString(step->getName())),
    mClassName(shortClassNameOf(step))
{
  setElement(step);
  setConnectable(step);
  resetDisplayMode(true);
  if (isRobotComponent(*step)) // Its name says which part of the robot it is.
    setDisplayMode(DisplayMode::ICON_AND_TEXT, true);
  mStateRelay.keep(step->connectToStateChanged(mStateRelay.latest([this] { updateStepState(); })));
  connect(step.get(), &Step::nameChanged, this, &StepItem::handleStepNameChanged);
  setFlags(flags() | ItemIsMovable | ItemIsSelectable);
  // The signal reports changes only, so the state the step already has must be fetched once by
  // hand. Fetching it after connecting leaves no gap in which a change could be missed.
  updateStepState();
  dropShadow();
}

StepItem::~StepItem()
{
  // An item that is in no scene has nothing to sign off from.
  if (Scene* const scene = getArchitectureScene())
    scene->removeStepItem(this);
}

bool StepItem::hasGuiConnection(const std::string& output, const StepItem* other, const std::string& input) const
{
  // The link runs from an output of this item to an input of the other, so swapping the two items
  // asks a different question.
  return getSlotItem(DataRole::OUTPUT, output)->hasGuiConnectionTo(other->getSlotItem(DataRole::INPUT, input));
}

void StepItem::reset() { mStep->callReset(); }

void StepItem::handleStepNameChanged()
{
  // The copy must be renewed before anything else here, since paint() and the window titles read
  // mName and not the step.
  mName = QString::fromStdString(mStep->getName());
  QGraphicsItem::update();
  for (QDockWidget* window : getChildWidgets())
    static_cast<PlotDockWidget*>(window)->setTitleLabelText(mName);
  updatePlotTitles();
}

void StepItem::updateStepState()
{
  const StateLook* const look = lookOf(mStep->getState());
  // Both overrides go first, so that a step which recovers, say from STATE_FAULT to a state
  // without a look, gets its ordinary fill back and not the red one.
  unsetOverrideFillColor(false);
  unsetOverrideFillStyle(false);
  setOutlineColor(look ? look->outline : mDefaultOutlineColor);
  if (!look)
    return;
  setOverrideFillStyle(look->style, false);
  setOverrideFillColor(look->fill, true);
}

// Drawing

void StepItem::sizeChanged()
{
  // The padding depends on the width, so the icon has to be placed again after each change of
  // size: it sits 5 from the left beside text, and at 0 when the item is no wider than the icon.
  Connectable::sizeChanged();
  displayModeChanged();
}

void StepItem::positionHasChanged()
{
  Connectable::positionHasChanged();
  stackByPlace();
}

void StepItem::displayModeChanged() { setIconBounds(getContentsPadding(), 0, M_ICON_SIZE); }

void StepItem::paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget)
{
  paintFrame(painter, option, widget);
  constexpr double READABLE = 0.25;
  // At a quarter of the full scale the 12 pixel name would be 3 pixels high, so only the frame is
  // drawn. This return comes before save(), which keeps save() and restore() paired.
  if (!showsText() || QStyleOptionGraphicsItem::levelOfDetailFromTransform(painter->worldTransform()) < READABLE)
    return;
  painter->save();
  painter->setPen(getTextColor());
  const double padding = getContentsPadding();
  const int x = static_cast<int>(2 * padding + M_ICON_SIZE);
  // Text is shown here, so the padding is 5: a width of 124 leaves 111.5 less the icon's size, cut
  // to a whole number. As x adds two paddings, the text ends about 2.5 short of the right edge.
  const int space = static_cast<int>(width() - M_ICON_SIZE - 2.5 * padding);
  QFont font = painter->font();
  font.setPixelSize(12); // Points would outgrow the step on desktops with large fonts.
  font.setWeight(QFont::DemiBold);
  // Measured at 12 pixels, before the font may shrink. A name that fills the space exactly already
  // counts as long.
  const bool isLong = QFontMetrics(font).horizontalAdvance(mName) >= space;
  if (isLong)
    font.setPixelSize(11); // Two lines of the usual size would touch the class below.
  // The font must have its final size by now, as the line breaks are worked out from it.
  const QString name = fitIntoTwoLines(mName, font, space);
  painter->setFont(font);
  const QFontMetrics nameMetrics(font);
  painter->drawText(QRect(x, isLong ? 0 : 5, space, 2 * nameMetrics.lineSpacing() + 2), Qt::AlignLeft, name);
  font.setPixelSize(9);
  font.setWeight(QFont::Light);
  painter->setFont(font);
  const QFontMetrics classMetrics(font);
  const int besideBadges = space - static_cast<int>(getDecorationsWidth());
  // A class name too wide to stand beside the badges moves up from 28 to 22 and takes the full
  // width, but only above a one-line name, since a second line would be in its way. With a space
  // of 80 and badges of 20, a class name 70 wide moves up under a short name, and is cut to 60
  // under a long one.
  const bool fitsAboveBadges = !isLong && classMetrics.horizontalAdvance(mClassName) > besideBadges;
  const int classSpace = fitsAboveBadges ? space : besideBadges;
  painter->drawText(QRect(x, fitsAboveBadges ? 22 : 28, classSpace, classMetrics.lineSpacing() + 2), Qt::AlignLeft,
                    classMetrics.elidedText(mClassName, Qt::ElideRight, classSpace));
  painter->restore();
}

// Tool tip

QString StepItem::measurementRow(unsigned int id) const
{
  // The two getters are called only if there is a measurement. All three texts are filled in by
  // one arg() call, so a "%2" within a name is not taken for a placeholder.
  const bool has = mStep->hasTimeMeasurement(id);
  return QString("<tr><td></td><td>%1</td><td align=\"right\">%2</td><td align=\"right\">%3</td></tr>")
    .arg(QString::fromStdString(mStep->getTimeMeasurementName(id)),
         has ? milliseconds(mStep->getLastTimeMeasurement(id)) : "n/a",
         has ? milliseconds(mStep->getTimeMeasurementAverage(id)) : "n/a");
}

void StepItem::updateToolTip()
{
  // The tool tip is HTML: unescaped, the "<int>" of a name would vanish as an unknown tag.
  const auto escaped = [](const std::string& text) { return QString::fromStdString(text).toHtmlEscaped(); };
  QString text = "<table><nobr><tr><td>Step: </td><td>" + mClassName + "</td></tr><tr><td>Class: </td><td><b>"
                 + escaped(mStep->getFullPath()) + "</b></td></tr><tr><td>Implementation: </td><td><div><tt>"
                 + escaped(getDeclaration()->getClassName()) + "</tt></div></td></tr></nobr>";
  if (mStep->hasComment())
    text +=
      "<tr></tr><tr><td>Comments: </td><td><div><i>" + escaped(mStep->getCommentString()) + "</i></div></td></tr>";
  text += "</table><hr /><b>Measurements:</b><table><tr><td></td><td></td><td>last</td><td>average</td></tr>";
  for (unsigned int id = 0; id < mStep->getNumberOfTimeMeasurements(); ++id)
    text += measurementRow(id);
  setToolTip(text + "</table>" + escaped(mStep->getStateAnnotation()));
}

// Menu

namespace
{
// The callbacks run long after this function has returned, so they capture step, action and scene
// by value. References would dangle.
std::function<void()> makeCaller(const StepPtr& step, const std::string& action, Scene* scene)
{
  using undoRedo::commands::ChangeConnectable;
  if (isRobotComponent(*step)) // Nobody can take back what a robot has done, and nothing may delay its brake.
    return [=] { step->callAction(action); };
  return [=] {
    const auto call = [=](proc::Connectable&) { step->callAction(action); };
    undoRedo::push(
      std::make_unique<ChangeConnectable>(*step, "Action \"" + QString::fromStdString(action) + "\"", call, scene));
  };
}
}

void StepItem::fillActionsMenu(QMenu* menu)
{
  menu->setEnabled(!mStep->getActions().empty());
  for (const auto& action : mStep->getActions())
    menu->addAction(QString::fromStdString(action.first),
                    makeCaller(mStep, action.first, getArchitectureScene()->getMainScene()));
  // A step without actions gets a grey, empty menu: the dock, the camera view and the kinematic
  // chain entries are left out as well.
  if (!menu->isEnabled())
    return;
  menu->addSeparator();
  menu->addAction("open actions dock", this, &StepItem::openActionsDock);
  if (isRobotComponent(*mStep))
    menu->addAction("open camera view on simulator", this,
                    [scene = getArchitectureScene()->getMainScene()] { scene->getRootGroup()->openSceneViewer(); });
  fillKinematicChainMenu(menu, *this);
}

void StepItem::openActionsDock()
{
  // The buttons are made from the actions the step has now; a dock that is already open does not
  // follow later changes. Each button is the context of its own connection, which therefore ends
  // with it.
  auto* const buttons = new QWidget;
  auto* const layout = new QVBoxLayout(buttons);
  for (const auto& action : mStep->getActions())
  {
    auto* const button = new QPushButton(QString::fromStdString(action.first));
    connect(button, &QPushButton::clicked, button,
            makeCaller(mStep, action.first, getArchitectureScene()->getMainScene()));
    layout->addWidget(button);
  }
  createDockWidget("Actions of step \"" + mName + "\"", buttons)->show();
}

void StepItem::contextMenuEvent(QGraphicsSceneContextMenuEvent* event)
{
  // Accepted even if no menu follows, so that the event does not go on to an item beneath.
  event->accept();
  Scene* const scene = getArchitectureScene();
  if (scene && scene->selectedItems().size() > 1)
    return;
  QMenu menu;
  fillConnectableMenu(&menu);
  menu.addSeparator();
  menu.addAction("reset", this, &StepItem::reset);
  QAction* const remove = menu.addAction("delete");
  remove->setEnabled(!isReadOnly());
  menu.addSeparator();
  QMenu* const actions = menu.addMenu(QIcon(":/menus/actions.svg"), "actions");
  fillActionsMenu(actions);
  // Read before the menu opens, so Ctrl must be down at that moment. The whole set of modifiers is
  // compared: Ctrl with Shift does not count as Ctrl.
  const bool isAsked = QGuiApplication::keyboardModifiers() != Qt::ControlModifier;
  // exec() waits for the choice and returns null if there is none, which never equals the delete
  // entry. The deletion stands last because it may destroy this item.
  if (menu.exec(event->screenPos()) == remove && scene)
    scene->deleteElements({this}, !isAsked);
}

// The file

void StepItem::readConfiguration(const lirka::aux::ConfigurationNode& node)
{
  GraphicsBase::readConfiguration(node);
  // A node without this entry keeps the current mode, such as the icon with text that the
  // constructor gives robot components.
  const auto style = node.find("display style");
  setDisplayMode(style == node.not_found() ? getDisplayMode() : DisplayMode::type().get(style->second.data()).id(),
                 true);
}

void StepItem::writeConfiguration(lirka::aux::ConfigurationNode& node) const
{
  node.put("step", mStep->getName());
  // Stored by name, as readConfiguration() looks it up, so renaming a mode makes saved names
  // unknown while renumbering does no harm.
  node.put("display style", DisplayMode::type().get(getDisplayMode()).name());
  GraphicsBase::writeConfiguration(node);
}
}

#include "processing/gui/moc_StepItem.cpp"
