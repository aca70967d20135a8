/*
 * Shows the comment of one element and writes what users type back to it, with a record for undo.
 * Changes run both ways: typing goes through updateCommentString(), while changes made elsewhere
 * reach showComment() by a signal of the element. The recorded comments name their element by
 * path, and exchange() looks it up again.
 */
#include "processing/gui/CommentWidget.h"

#include "processing/gui/Connectable.h"
#include "processing/gui/Scene.h"
#include "processing/gui/headline.h"
#include "processing/undoRedo/commands/ExchangeState.h"

#include <QPlainTextEdit>
#include <QSignalBlocker>
#include <QVBoxLayout>

namespace lirka::proc::gui
{
CommentWidget::CommentWidget(QWidget* parent) : QWidget(parent), mName(makeHeadline()), mText(new QPlainTextEdit)
{
  auto* const layout = new QVBoxLayout(this);
  layout->addWidget(mName);
  layout->addWidget(mText);
  connect(mText, &QPlainTextEdit::textChanged, this, &CommentWidget::updateCommentString);
  clear();
}

void CommentWidget::setConnectable(const ConnectablePtr& connectable, bool isReadOnly)
{
  // Needs the former element as well as the new one, so it must run before mConnectable is
  // replaced.
  followName(mConnectable, connectable, this, &CommentWidget::showName);
  mConnectable = connectable;
  mText->setReadOnly(isReadOnly);
  mText->setVisible(connectable != nullptr);
  showName();
  showComment();
  mRelay.dropConnections();
  if (connectable)
    mRelay.keep(connectable->connectToCommentChangedSignal(mRelay.latest([this] { showComment(); })));
}

void CommentWidget::showName() { mName->setText(mConnectable ? QString::fromStdString(mConnectable->getName()) : ""); }

void CommentWidget::showComment()
{
  const QString comment = mConnectable ? QString::fromStdString(mConnectable->getCommentString()) : "";
  // Otherwise text that is merely shown would be stored as if users had typed it, and after
  // clear() updateCommentString() would use a null element.
  const QSignalBlocker blocker(mText);
  if (mText->toPlainText() != comment) // else the cursor would jump while users write
    mText->setPlainText(comment);
}

void CommentWidget::updateCommentString()
{
  using Edit = undoRedo::commands::ExchangeState<Comment>;
  // The former text has to be read before the next line overwrites it.
  const std::string path = mConnectable->getFullPath(), former = mConnectable->getCommentString();
  mConnectable->setCommentString(mText->toPlainText().toStdString());
  undoRedo::commands::changeState<Comment>(QString::fromStdString("Comment changed: " + path), {path, former},
                                           {path, mConnectable->getCommentString()}, nullptr, Edit::JOINED);
}

void exchange(Scene& scene, const Comment&, const Comment& present)
{
  auto* const item = dynamic_cast<Connectable*>(scene.getElementByFullPath(present.path));
  // The path may lead to no element by now, or to one without a comment. If the text is there
  // already, the selection stays untouched.
  if (!item || item->getConnectable()->getCommentString() == present.text)
    return;
  item->getConnectable()->setCommentString(present.text);
  scene.selectNone();
  item->setSelected(true); // else users would not see what has changed
}
}

#include "processing/gui/moc_CommentWidget.cpp"
