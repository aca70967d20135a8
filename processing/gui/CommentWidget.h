#pragma once

#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QWidget>

class QLabel;
class QPlainTextEdit;

namespace lirka::proc::gui
{
/// What users write about an element
struct Comment
{
  bool operator==(const Comment& other) const { return path == other.path && text == other.text; }

  std::string path; // of the element
  std::string text;
};
void exchange(Scene& scene, const Comment& former, const Comment& present);

/// Shows the comment of the selected element and stores every change of it at once.
class CommentWidget : public QWidget
{
  Q_OBJECT

public:
  explicit CommentWidget(QWidget* parent = nullptr);

  /// Null shows nothing.
  void setConnectable(const ConnectablePtr& connectable, bool isReadOnly);
  void clear() { setConnectable(ConnectablePtr(), false); }

private:
  void showName();
  void showComment();
  void updateCommentString();

  ConnectablePtr mConnectable;
  QLabel* const mName;
  QPlainTextEdit* const mText;
  Relay mRelay;
};
}
