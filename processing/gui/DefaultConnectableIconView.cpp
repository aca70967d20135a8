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

void DefaultConnectableIconView::connectableChanged()
{
  const ElementPtr element = boost::const_pointer_cast<Connectable>(getConnectable());
  const auto declarations = aux::Singleton<ElementDeclarationManager>::getInstance();
  setIconPath(declarations->getDeclarationOf(element)->determinedIconPath());
  followIcon(boost::const_pointer_cast<Connectable>(getConnectable()), &mFollower,
             [this](const QString& path) { setIconPath(path); });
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
