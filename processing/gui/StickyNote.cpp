/*
 * Draws a coloured frame on the canvas and puts a text editor into it through a proxy. What users
 * do passes through keepEdit(), which pairs the look held in mKept with the present one and hands
 * both on as an edit. exchange() goes from one set of looks to another, finding notes by their
 * numbers, and setLook() applies a look without recording it. Setters must therefore run before
 * keepEdit(), which reads what they have left behind.
 */
#include "processing/gui/StickyNote.h"

#include "processing/gui/Scene.h"
#include "processing/gui/Settings.h"
#include "processing/gui/addUserColors.h"
#include "processing/undoRedo/commands/ExchangeState.h"

#include <QColorDialog>
#include <QGraphicsProxyWidget>
#include <QGraphicsSceneContextMenuEvent>
#include <QKeyEvent>
#include <QMenu>
#include <QPainter>
#include <QSignalBlocker>

namespace lirka::proc::gui
{
namespace
{
constexpr int MARGIN = 10;

/// Leaves Ctrl+Z and Ctrl+Y to those of all edits, which also know what stood on a note that has gone.
class NoteText : public QTextEdit
{
protected:
  bool event(QEvent* event) override
  {
    // QTextEdit would accept such an override and so claim the key for its own undo history.
    // Returning false without asking it leaves the key to the shortcuts of the window.
    const auto* const key = event->type() == QEvent::ShortcutOverride ? static_cast<const QKeyEvent*>(event) : nullptr;
    const bool isForOthers = key && (key->matches(QKeySequence::Undo) || key->matches(QKeySequence::Redo));
    return !isForOthers && QTextEdit::event(event);
  }
};

/// With the cursor before the same letters as until now
void replaceText(QTextEdit& text, const QString& replacement)
{
  // Counts from the end, as setPlainText() moves the cursor to the start. With "abcd" and the
  // cursor at 3, one letter is behind it; in "abXcd" it goes to 5 - 1 = 4, again before the "d". A
  // replacement shorter than what was behind gives a negative number, which becomes 0.
  QTextCursor cursor = text.textCursor();
  const int behind = text.toPlainText().size() - cursor.position();
  text.setPlainText(replacement);
  cursor.setPosition(std::max(0, replacement.size() - behind));
  text.setTextCursor(cursor);
}
}

StickyNote::StickyNote(Scene* scene, const Note& look)
  : GraphicsBase(look.area.width(), look.area.height(), GRAPHICS_GROUP_UNKNOWN, GRAPHICS_GROUP_NONE, BASE_SHAPE_RECT),
    mText(new NoteText),
    mProxy(new QGraphicsProxyWidget(this)),
    mScene(scene),
    mKept(look)
{
  mText->setAcceptRichText(false); // Files keep the letters only.
  mText->setFrameStyle(QFrame::NoFrame);
  mText->setContextMenuPolicy(Qt::NoContextMenu); // Its own menu would hide that of the note.
  mText->setFocus(); // whenever the note has it, or else the space key would start and stop the simulation
  mProxy->setWidget(mText);
  mProxy->setPos(MARGIN, MARGIN);
  setFlags(flags() | ItemIsMovable | ItemIsSelectable | ItemIsFocusable);
  setLook(look);
  // Connected to the editor as context, so the connection ends with it. Each change of the letters
  // counts as typing, which lets keepEdit() join it to the one before.
  QObject::connect(mText, &QTextEdit::textChanged, mText, [this] {
    tellScene();
    keepEdit("Wrote on note", true);
  });
}

StickyNote::~StickyNote() { tellScene(); }

void StickyNote::tellScene() const
{
  // Null if no scene was given, or once it has been destroyed.
  if (mScene)
    mScene->emitSceneChanged();
}

// The number comes from mKept because no other member holds it. The rest is read from the live
// item.
Note StickyNote::getLook() const { return {mKept.number, getBorder(), getText(), mFontSize, mColor}; }

void StickyNote::setLook(const Note& look)
{
  // Without the blocker, putting in a text would come back through textChanged and be recorded as
  // a new edit.
  const QSignalBlocker blocker(mText); // What it tells are edits of users.
  if (getText() != look.text)
  {
    replaceText(*mText, QString::fromStdString(look.text));
    // setPlainText() has emptied the undo history of the document, so the count that keepEdit()
    // compares with starts again. An equal text is left alone and keeps its history.
    mWrittenSteps = 0;
  }
  setStoredPos(look.area.topLeft());
  setSize(look.area.width(), look.area.height());
  setFontSize(look.fontSize);
  setColor(look.color);
  mKept = look;
}

void StickyNote::keepEdit(const QString& text, bool isTyping)
{
  using Edit = undoRedo::commands::ExchangeState<Notes>;
  Edit::Steps steps = Edit::SINGLE;
  if (isTyping)
  {
    // A letter that the document merges into its latest step leaves the count as it was, and the
    // edit is joined. If the first letter takes the count from 0 to 1, it begins an edit; a second
    // one that leaves it at 1 belongs to the same.
    const int written = mText->document()->availableUndoSteps(); // It knows which letters belong together.
    steps = written == std::exchange(mWrittenSteps, written) ? Edit::JOINED : Edit::FIRST;
  }
  // getLook() is evaluated before mKept is overwritten, so the number carries over. Afterwards
  // mKept is where the next edit starts from.
  const Note former = std::exchange(mKept, getLook());
  undoRedo::commands::changeState<Notes>(text, {former}, {mKept}, mScene, steps);
}

void exchange(Scene& scene, const Notes& former, const Notes& present)
{
  // With notes 1 and 2 before and 2 and 3 after, 1 is removed, 2 gets its new look and 3 is added.
  // A former note that the scene no longer finds is skipped.
  const auto isPresent = [&](const Note& look) {
    return std::any_of(present.begin(), present.end(), [&](const auto& other) { return other.number == look.number; });
  };
  for (const Note& look : former)
    if (StickyNote* const note = isPresent(look) ? nullptr : scene.findStickyNote(look.number))
      scene.removeStickyNote(note);
  for (const Note& look : present)
    if (StickyNote* const note = scene.findStickyNote(look.number))
      note->setLook(look);
    else
      scene.addStickyNote(look);
}

void StickyNote::sizeChanged()
{
  // A note of 200 by 100 holds a text of 180 by 80. The margin around it belongs to the note
  // itself, which gets the mouse there.
  mText->setFixedSize(static_cast<int>(width()) - 2 * MARGIN, static_cast<int>(height()) - 2 * MARGIN);
  mProxy->setMinimumSize(mText->size()); // Text would like to have more room than small notes have.
  mProxy->resize(mText->size());
  stackBySize();
}

void StickyNote::positionHasChanged()
{
  GraphicsBase::positionHasChanged();
  stackBySize();
}

void StickyNote::setFontSize(int size)
{
  mFontSize = size;
  QFont font = mText->font();
  // 10 points become 13 pixels. mFontSize keeps the points, so that rounding does not creep into
  // what getLook() returns.
  font.setPixelSize(qRound(size * 4 / 3.0)); // Points would outgrow the note on desktops with large fonts.
  mText->setFont(font);
  tellScene();
}

void StickyNote::setColor(const QColor& color)
{
  mColor = color;
  QPalette palette = mText->palette();
  // The editor covers all but the margin, which paint() fills with mColor. Both need the same
  // colour, and the item an update of its own.
  palette.setBrush(QPalette::Base, color);
  mText->setPalette(palette);
  QGraphicsItem::update();
  tellScene();
}

void StickyNote::paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*)
{
  const QRectF bounds = boundingRect();
  painter->setBrush(mColor);
  painter->setPen(isSelected() ? Qt::DashLine : Qt::SolidLine);
  painter->drawRect(bounds);
  // The black triangle marks the corner that mousePressEvent() takes for resizing.
  painter->setBrush(Qt::black);
  painter->drawPolygon(QPolygonF(
    {bounds.bottomRight(), bounds.bottomRight() - QPointF(MARGIN, 0), bounds.bottomRight() - QPointF(0, MARGIN)}));
}

// The mouse resizes the note by its lower right corner.

void StickyNote::mousePressEvent(QGraphicsSceneMouseEvent* event)
{
  const QPointF distance = event->pos() - boundingRect().bottomRight();
  // Less than 8 units from the corner in both directions. The base class does not hear of such a
  // press, or it would begin to move the note.
  mIsResizing = std::abs(distance.x()) < 8 && std::abs(distance.y()) < 8;
  if (!mIsResizing)
    GraphicsBase::mousePressEvent(event);
}

void StickyNote::mouseMoveEvent(QGraphicsSceneMouseEvent* event)
{
  if (!mIsResizing)
    return GraphicsBase::mouseMoveEvent(event);
  // Positions count from the note's own origin, so the place of the mouse is the new size. Each
  // direction has its own limit: at (100, 90) the width stays and the height becomes 90.
  const double newWidth = std::trunc(event->pos().x()), newHeight = std::trunc(event->pos().y());
  setSize(newWidth > 120 ? newWidth : width(), newHeight > 70 ? newHeight : height());
}

void StickyNote::mouseReleaseEvent(QGraphicsSceneMouseEvent* event)
{
  // Reads and clears the flag at once. The edit is kept only here, so that a whole drag is undone
  // in one step.
  if (!std::exchange(mIsResizing, false))
    return GraphicsBase::mouseReleaseEvent(event);
  tellScene();
  keepEdit("Resized note");
}

// Menu

void StickyNote::fillColorMenu(QMenu* menu)
{
  const auto choose = [this](const QColor& color) {
    setColor(color);
    keepEdit("Coloured note");
  };
  addUserColors(menu, choose);
  menu->addAction("other", [this, choose] {
    // A dialog that was cancelled returns an invalid colour; the note then stays as it is and no
    // edit is kept.
    if (const QColor color = QColorDialog::getColor(mColor); color.isValid())
      choose(color);
  });
}

void StickyNote::fillFontMenu(QMenu* menu)
{
  const std::pair<const char*, int> sizes[] = {{"xs", 6},     {"small", 8}, {"normal", 10},
                                               {"large", 14}, {"xl", 20},   {"xxl", 40}};
  // Names from a structured binding cannot be captured directly, hence the copy of the size.
  for (const auto& [name, size] : sizes)
    menu->addAction(name, [this, size = size] {
      setFontSize(size);
      keepEdit("Font size of note");
    });
}

void StickyNote::contextMenuEvent(QGraphicsSceneContextMenuEvent* event)
{
  QMenu menu;
  fillColorMenu(menu.addMenu("color"));
  fillFontMenu(menu.addMenu("font size"));
  menu.exec(event->screenPos());
  event->accept();
}
}
