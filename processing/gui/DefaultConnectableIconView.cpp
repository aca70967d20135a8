#include "processing/gui/DefaultConnectableIconView.h"

#include "processing/Connectable.h"
#include "processing/ElementDeclaration.h"
#include "processing/gui/changingIcons.h"

#include <QCoreApplication>
#include <QGraphicsSvgItem>
#include <QHash>
#include <QPointer>
#include <QSvgRenderer>

namespace lirka::proc::gui
{
ConnectableIconView* makeDefaultIconView() { return new DefaultConnectableIconView(); }

QRectF DefaultConnectableIconView::boundingRect() const { return mIcon ? mIcon->boundingRect() : QRectF(); }

void DefaultConnectableIconView::setBounds(const double x, const double y, const double size)
{
  if (!mIcon)
    return;
  const QRectF bounds = mIcon->boundingRect();
  mIcon->setPos(x, y);
  mIcon->setScale(size / std::max(bounds.width(), bounds.height()));
}

void DefaultConnectableIconView::prepareSvgExport()
{
  if (mIcon)
    mIcon->setCacheMode(QGraphicsItem::NoCache); // the export wants the drawing, not its pixels
}

void DefaultConnectableIconView::unprepareSvgExport()
{
  if (mIcon)
    mIcon->setCacheMode(QGraphicsItem::DeviceCoordinateCache);
}

namespace
{
/// Read once for all that show the icon, and kept while the editor runs.
QSvgRenderer* rendererOf(const QString& path)
{
  static QHash<QString, QPointer<QSvgRenderer>> renderers;
  QPointer<QSvgRenderer>& renderer = renderers[path];
  if (!renderer)
    renderer = new QSvgRenderer(path, QCoreApplication::instance());
  return renderer;
}

/// The declaration reads a whole picture to find out, which would take most of the time when a file is opened.
QString iconPathOf(const aux::PluginDeclaration& declaration)
{
  static QHash<QString, QString> determinedPaths;
  const QString path = QString::fromStdString(declaration.getIconPath());
  if (!determinedPaths.contains(path))
    determinedPaths[path] = declaration.determinedIconPath();
  return determinedPaths[path];
}
}

void DefaultConnectableIconView::connectableChanged()
{
  const ConnectablePtr element = boost::const_pointer_cast<Connectable>(getConnectable());
  setIconPath(iconPathOf(*aux::Singleton<ElementDeclarationManager>::getInstance()->getDeclarationOf(element)));
  followIcon(element, &mFollower, [this](const QString& path) { setIconPath(path); });
}

void DefaultConnectableIconView::setIconPath(const QString& path)
{
  if (!mIcon)
  {
    mIcon = new QGraphicsSvgItem(this);
    mIcon->setCacheMode(QGraphicsItem::DeviceCoordinateCache);
  }
  mIcon->setSharedRenderer(rendererOf(path));
}
}
