/*
 * Lets users page through its own copy of the messages in a modal window. The constructor builds
 * the widgets, wires the buttons to showMessage() and shows index 0; from then on showMessage()
 * alone moves mIndex. If asked to mark as read, accepting hands over the whole list, even messages
 * never paged to, while dismissing the dialog otherwise marks none.
 */
#include "processing/gui/OneTimeMessageDialog.h"

#include <QDialogButtonBox>
#include <QTextEdit>

namespace lirka::proc::gui
{
OneTimeMessageDialog::OneTimeMessageDialog(const Settings::OneTimeMessages& messages, bool marksAsRead, QWidget* parent)
  : QDialog(parent),
    mMessages(messages),
    mpTitleLabel(new QLabel("No messages")),
    mpMessageText(new QTextEdit),
    mpPreviousButton(new QPushButton("<<")),
    mpPlaceLabel(new QLabel("n/a")),
    mpNextButton(new QPushButton(">>"))
{
  setWindowTitle("Messages");
  setModal(true);
  resize(451, 491);
  QFont font = mpTitleLabel->font();
  font.setPointSize(12);
  font.setBold(true);
  mpTitleLabel->setFont(font);
  mpMessageText->setReadOnly(true);
  auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
  auto* const places = new QHBoxLayout;
  places->addWidget(mpPreviousButton);
  places->addWidget(mpPlaceLabel, 1, Qt::AlignCenter);
  places->addWidget(mpNextButton);
  auto* const layout = new QVBoxLayout(this);
  layout->addWidget(mpTitleLabel);
  layout->addWidget(mpMessageText);
  layout->addLayout(places);
  layout->addWidget(buttons);
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  // At index 0 the subtraction would wrap around, as the index is unsigned. showMessage()
  // therefore disables this button there.
  connect(mpPreviousButton, &QPushButton::clicked, this, [this] { showMessage(mIndex - 1); });
  connect(mpNextButton, &QPushButton::clicked, this, [this] { showMessage(mIndex + 1); });
  if (marksAsRead)
    connect(this, &QDialog::accepted, this,
            [this] { lirka::aux::Singleton<Settings>::getInstance()->markAsRead(mMessages); });
  showMessage(0);
}

void OneTimeMessageDialog::showMessage(size_t index)
{
  mpPreviousButton->setEnabled(index > 0);
  // Adding on the left keeps an empty list right: size() - 1 would wrap around to a huge number.
  mpNextButton->setEnabled(index + 1 < mMessages.size());
  if (index >= mMessages.size())
    return;
  mIndex = index;
  const Settings::OneTimeMessage& message = *mMessages[index];
  // One number packs three parts, the last two of a byte each: 66051 gives 1.2.3.
  const unsigned int version = message.mVersion;
  mpTitleLabel->setText(QString::fromStdString(message.mTitle));
  mpMessageText->setHtml(QString("<p><i>relates to version %1.%2.%3</i></p>")
                           .arg(version / 65536)
                           .arg(version / 256 % 256)
                           .arg(version % 256)
                         + QString::fromStdString(message.mMessage));
  mpPlaceLabel->setText(QString("%1/%2").arg(index + 1).arg(mMessages.size()));
}
}
