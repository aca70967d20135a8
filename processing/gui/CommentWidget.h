#pragma once

#include "processing/gui/classes.h"

#include <QWidget>

class QLabel;
class QPlainTextEdit;

namespace lirka::proc::gui
{
/// Shows the comment of the selected element and stores every change of it at once.
class CommentWidget : public QWidget
{
  Q_OBJECT

public:
  explicit CommentWidget(QWidget* parent = nullptr);

  /// Null shows nothing.
  void setConnectable(const ConnectablePtr& connectable, bool isReadOnly);
  void clear() { setConnectable(ConnectablePtr(), false); }

Q_SIGNALS:
  void settingsChanged();

protected:
  /// The name may have changed on another page.
  void showEvent(QShowEvent* event) override;

private:
  void updateCommentString();

  ConnectablePtr mConnectable;
  QLabel* const mName;
  QPlainTextEdit* const mText;
};
}
