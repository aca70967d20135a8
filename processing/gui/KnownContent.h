#pragma once

#include <QByteArray>

class QString;
class QWidget;

namespace lirka::proc::gui
{
/// What a file, with the learned data beside it, held when it was read or written here. Colleagues who share it may
/// have saved it since.
class KnownContent
{
public:
  KnownContent() = default;
  explicit KnownContent(const QString& fileName);

  /// Asks before the changes of others are lost.
  bool mayReplace(QWidget* window, const QString& fileName) const;

private:
  QByteArray mDigest; // empty when there is no such file
};
}
