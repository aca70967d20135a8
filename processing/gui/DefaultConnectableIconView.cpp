#include "processing/gui/DefaultConnectableIconView.h"

#include "processing/Connectable.h"
#include "processing/ElementDeclaration.h"
#include "processing/gui/changingIcons.h"

#include <QCoreApplication>
#include <QHash>
#include <QPainter>
#include <QPixmapCache>
#include <QPointer>
#include <QSvgRenderer>

namespace lirka::proc::gui
{
ConnectableIconView* makeDefaultIconView() { return new DefaultConnectableIconView(); }

QRectF DefaultConnectableIconView::boundingRect() const
{
  const QSizeF size = mRenderer ? mRenderer->defaultSize() : QSize();
  return size.isEmpty() ? QRectF() : QRectF(QPointF(), size * mSize / std::max(size.width(), size.height()));
}

void DefaultConnectableIconView::setBounds(const double x, const double y, const double size)
{
  prepareGeometryChange();
  mSize = size;
  setPos(x, y);
}

namespace
{
/// All steps of a class share one, or each new zoom level would have to draw thousands.
QPixmap pictureOf(const QString& path, QSvgRenderer& renderer, const QSize& size)
{
  const QString key = QString("%1 %2 %3").arg(path).arg(size.width()).arg(size.height());
  QPixmap picture;
  if (QPixmapCache::find(key, &picture))
    return picture;
  picture = QPixmap(size);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  renderer.render(&painter);
  painter.end();
  QPixmapCache::insert(key, picture);
  return picture;
}
}

void DefaultConnectableIconView::paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*)
{
  if (!mRenderer || boundingRect().isEmpty())
    return;
  if (mIsExported)
    return mRenderer->render(painter, boundingRect());
  const QRectF place = painter->worldTransform().mapRect(boundingRect());
  const double density = painter->device()->devicePixelRatioF();
  const QSize size(std::max(1, qRound(place.width() * density)), std::max(1, qRound(place.height() * density)));
  if (mPicture.size() != size)
    mPicture = pictureOf(mPath, *mRenderer, size);
  painter->setWorldTransform(QTransform()); // Pixels that lie between those of the screen would be blurred.
  painter->drawPixmap(QRect(place.topLeft().toPoint(), size / density), mPicture);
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
  if (path == mPath) // as running fields say often
    return;
  prepareGeometryChange();
  mPath = path;
  mRenderer = rendererOf(path);
  mPicture = QPixmap();
  update();
}
}
