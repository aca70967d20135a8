#pragma once

#include "processing/gui/GraphicsBase.h"

#include <QPointer>
#include <QTextEdit>

class QGraphicsProxyWidget;

namespace lirka::proc::gui
{
/// A free text that users put on the canvas.
class StickyNote : public GraphicsBase
{
public:
  /// The scene, which may be null, hears of every change.
  StickyNote(Scene* scene, float x, float y, float width, float height, const std::string& text);
  ~StickyNote() override;

  std::string getText() const { return mText->toPlainText().toStdString(); }
  int getFontSize() const { return mFontSize; }
  void setFontSize(int size);
  const QColor& getColor() const { return mColor; }
  void setColor(const QColor& color);

  bool canDuplicate() const override { return false; }
  void sizeChanged() override;

protected:
  void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) override;
  void contextMenuEvent(QGraphicsSceneContextMenuEvent* event) override;
  void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseMoveEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseReleaseEvent(QGraphicsSceneMouseEvent* event) override;

private:
  void fillColorMenu(QMenu* menu);
  void fillFontMenu(QMenu* menu);
  void tellScene() const;

  QTextEdit* const mText; // owned by its proxy
  QGraphicsProxyWidget* const mProxy;
  QColor mColor{255, 255, 110};
  int mFontSize = 10;
  const QPointer<Scene> mScene;
  bool mIsResizing = false;
  QRectF mFormerArea; // when the mouse was pressed
};
}
