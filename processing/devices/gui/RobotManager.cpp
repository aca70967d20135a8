/*
 * Builds the window in which robots are set up: a list of templates to drag from, a row of cards
 * to drop them on, and a second tab for parts and parameters. Cards for robots that exist already
 * are made directly, later ones only when the device-side manager signals a new name. When a card
 * stops being blank, a new blank robot is requested from that manager, and its signal brings the
 * next card. Changes from cards, parts and manager are merged into robotsChanged().
 */
#include "processing/devices/gui/RobotManager.h"

#include "auxiliaries/gui/boxAround.h"
#include "devices/RobotManager.h"
#include "processing/devices/gui/RobotCard.h"
#include "processing/devices/gui/RobotParts.h"

#include <QKeyEvent>
#include <QListWidget>
#include <QScrollBar>
#include <QTimer>

namespace lirka::proc::dev::gui
{
namespace
{
QListWidget* listTemplates()
{
  auto* const list = new QListWidget;
  list->setViewMode(QListView::IconMode);
  list->setIconSize(QSize(128, 128));
  list->setMovement(QListView::Static);
  list->setResizeMode(QListView::Adjust);
  list->setUniformItemSizes(true);
  list->setTextElideMode(Qt::ElideMiddle);
  list->setVerticalScrollMode(QListView::ScrollPerPixel);
  // Has to come after setMovement(), which switches dragging off for a static list.
  list->setDragEnabled(true);
  for (const std::string& templateName : robotManager()->getRobotTemplateNames())
  {
    // The name is stored under Qt::UserRole as well, because that is where the icon holder of a
    // card looks it up on a drop.
    const QString name = QString::fromStdString(templateName);
    const QString icon = QString::fromStdString(robotManager()->getTemplate(templateName).getIconPath());
    (new QListWidgetItem(QIcon(icon), name, list))->setData(Qt::UserRole, name);
  }
  return list;
}
}

RobotManager::RobotManager() : mCards(new QHBoxLayout)
{
  mCards->addStretch();
  for (const std::string& name : robotManager()->getRobotNames())
    addRobotName(name);
  // Connected after the loop, and before a blank robot is requested: addBlankRobotIfNeeded() makes
  // no card itself, so without this connection the new robot would have none.
  followManager();
  addBlankRobotIfNeeded();

  auto* const done = new QPushButton("Done");
  connect(done, &QPushButton::clicked, this, &RobotManager::closeRobotManager);
  auto* const modes = new QTabWidget;
  modes->setTabPosition(QTabWidget::South);
  modes->addTab(buildVisualTab(), "visual");
  auto* const parts = new RobotParts;
  connect(parts, &RobotParts::parametersChanged, this, &RobotManager::robotsChanged);
  modes->addTab(parts, "advanced");
  auto* const layout = new QVBoxLayout(this);
  layout->addWidget(modes);
  layout->addWidget(done, 0, Qt::AlignRight);
}

// Return and Enter stay accepted and stop here, whereas QWidget's handler would ignore them and so
// pass them on to the parent.
void RobotManager::keyPressEvent(QKeyEvent* event)
{
  // It has ended an entry, and would press a button of the dialog besides.
  if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
    QWidget::keyPressEvent(event);
}

void RobotManager::followManager()
{
  // Takes any arguments, so that it fits both the signal with an old and a new name and the one
  // with a single name.
  const auto changed = mRelay.each([this](const auto&...) { Q_EMIT robotsChanged(); });
  mRelay.keep(robotManager()->connectToRobotNameAddedSignal(
    mRelay.each([this](const std::string& name) { addRobotName(name); })));
  mRelay.keep(robotManager()->connectToRobotNameChangedSignal(changed));
  mRelay.keep(robotManager()->connectToRobotRemovedSignal(changed));
  // robotsChanged() goes out at once, the manager's own signal only from the event loop. The inner
  // lambda captures nothing, so it does not depend on this window still being there.
  mRelay.keep(robotManager()->connectToRobotConfigurationChangedSignal(mRelay.each([this](const std::string&) {
    // Afterwards, or steps of an architecture that is being replaced would miss robots that the file is yet to name.
    QTimer::singleShot(0, [] { robotManager()->emitConfigurationChanged(); });
    Q_EMIT robotsChanged();
  })));
}

QWidget* RobotManager::buildVisualTab()
{
  auto* const cards = new QWidget;
  // Gives the layout an owner, and makes the cards that it holds already children of this widget.
  cards->setLayout(mCards);
  auto* const area = new QScrollArea;
  area->setFrameShape(QFrame::NoFrame);
  area->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  area->setWidgetResizable(true);
  area->setWidget(cards);
  // Vertical scrolling is off, so the area must be high enough for a whole card plus the
  // horizontal bar: 300 for the cards and 15 for the bar make 315.
  area->setMinimumHeight(cards->minimumSizeHint().height() + area->horizontalScrollBar()->sizeHint().height());

  auto* const tab = new QWidget;
  tab->setMinimumWidth(800);
  auto* const layout = new QVBoxLayout(tab);
  layout->addWidget(lirka::aux::gui::boxAround("Robots", listTemplates()));
  layout->addWidget(lirka::aux::gui::boxAround("Setup Area", area));
  return tab;
}

void RobotManager::addRobotName(const std::string& name)
{
  auto* const card = new RobotCard(QString::fromStdString(name));
  connect(card, &RobotCard::addBlankCard, this, &RobotManager::addBlankRobotIfNeeded);
  connect(card, &RobotCard::connectOnPlayChanged, this, &RobotManager::robotsChanged);
  // With two cards and the stretch the count is 3, so the new card goes to index 2 and the stretch
  // moves to 3. This needs the stretch to be there first.
  mCards->insertWidget(mCards->count() - 1, card); // before the stretch
}

void RobotManager::addBlankRobotIfNeeded()
{
  if (!robotManager()->hasBlankRobot())
    robotManager()->addRobotName(robotManager()->getNewRobotName());
}
}

#include "processing/devices/gui/moc_RobotManager.cpp"
