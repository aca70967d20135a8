#pragma once

#include "processing/gui/GraphicsBase.h"

#include <QPointer>
#include <QTextEdit>

class QGraphicsProxyWidget;

namespace lirka::proc::gui
{
/// What users see of a sticky note
struct Note
{
  bool operator==(const Note& other) const
  {
    return number == other.number && area == other.area && text == other.text && fontSize == other.fontSize
           && color == other.color;
  }

  int number; // The note bears it again when it comes back.
  QRectF area;
  std::string text;
  int fontSize;
  QColor color;
};

/// A free text that users put on the canvas.
class StickyNote : public GraphicsBase
{
public:
  /// The scene, which may be null, hears of every change.
  StickyNote(Scene* scene, const Note& look);
  ~StickyNote() override;

  Note getLook() const;
  void setLook(const Note& look);
  /// After users have changed it: what they did can be undone.
  void keepEdit(const QString& text, bool isTyping = false);

  std::string getText() const { return mText->toPlainText().toStdString(); }
  int getFontSize() const { return mFontSize; }
  void setFontSize(int size);
  const QColor& getColor() const { return mColor; }
  void setColor(const QColor& color);

  bool canDuplicate() const override { return false; }
  void sizeChanged() override;
  void positionHasChanged() override;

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
  Note mKept; // after the last edit
  int mWrittenSteps = 0;
};

/// Those that an edit concerns
using Notes = std::vector<Note>;
void exchange(Scene& scene, const Notes& former, const Notes& present);
}
