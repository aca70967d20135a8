#include "processing/gui/CommentWidget.h"

#include "processing/Connectable.h"
#include "processing/gui/headline.h"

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
  mConnectable = connectable;
  mText->setReadOnly(isReadOnly);
  const QSignalBlocker blocker(mText);
  mName->setText(connectable ? QString::fromStdString(connectable->getName()) : "");
  mText->setPlainText(connectable ? QString::fromStdString(connectable->getCommentString()) : "");
  mText->setVisible(connectable != nullptr);
}

void CommentWidget::showEvent(QShowEvent* event)
{
  QWidget::showEvent(event);
  setConnectable(mConnectable, mText->isReadOnly());
}

void CommentWidget::updateCommentString()
{
  mConnectable->setCommentString(mText->toPlainText().toStdString());
  Q_EMIT settingsChanged();
}
}

#include "processing/gui/moc_CommentWidget.cpp"
