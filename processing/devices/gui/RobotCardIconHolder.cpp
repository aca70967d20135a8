/*
 * Accepts templates dragged out of a list widget onto a picture and passes on their names. Both
 * drag handlers share one check, which turns an event into the name of a known template or an
 * empty string, and an empty string refuses the drag. A drop only emits robotDropped(); changing
 * the picture is left to the icon setters.
 */
#include "processing/devices/gui/RobotCardIconHolder.h"

#include "devices/RobotManager.h"

#include <QDragEnterEvent>
#include <QListWidget>
#include <QMimeData>

namespace lirka::proc::dev::gui
{
namespace
{
/// Empty for all that is no template.
QString templateIn(const QDropEvent& event)
{
  const auto* const list = qobject_cast<const QListWidget*>(event.source());
  const QByteArray rows = event.mimeData()->data("application/x-qabstractitemmodeldatalist");
  if (!list || rows.isEmpty())
    return "";
  // The encoded items begin with the row of the first one, so only that item counts if several are
  // dragged.
  int row = -1;
  QDataStream(rows) >> row;
  const QListWidgetItem* const item = list->item(row);
  const QString name = item ? item->data(Qt::UserRole).toString() : "";
  const std::vector<std::string> known = robotManager()->getRobotTemplateNames();
  // Other list widgets can be dragged from too, so the text must also name a template.
  return std::count(known.begin(), known.end(), name.toStdString()) > 0 ? name : "";
}
}

RobotCardIconHolder::RobotCardIconHolder()
{
  setAcceptDrops(true);
  setAlignment(Qt::AlignCenter);
  setBackgroundRole(QPalette::Light);
  setMinimumHeight(200);
  setPixmap(QIcon(":/lirka/dev/gui/icons/drop_robot.png").pixmap(190, 190));
}

void RobotCardIconHolder::setIconFromTemplate(const std::string& templateName)
{
  setIcon(QString::fromStdString(robotManager()->getTemplate(templateName).getIconPath()));
}

void RobotCardIconHolder::setIcon(const QString& path) { setPixmap(QIcon(path).pixmap(200, 200)); }

void RobotCardIconHolder::dragEnterEvent(QDragEnterEvent* event)
{
  if (!templateIn(*event).isEmpty())
    event->acceptProposedAction();
}

void RobotCardIconHolder::dropEvent(QDropEvent* event)
{
  const QString name = templateIn(*event);
  if (name.isEmpty())
    return;
  event->setDropAction(Qt::CopyAction); // A move would take the template out of its list.
  event->accept();
  Q_EMIT robotDropped(name);
}
}

#include "processing/devices/gui/moc_RobotCardIconHolder.cpp"
