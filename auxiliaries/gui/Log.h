#pragma once

#include "auxiliaries/LogInterface.h"

#include <QTabWidget>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <mutex>
#include <vector>

class QTableWidget;

namespace lirka::aux::gui
{
/// Shows the messages of the process-wide log: all of them, and in tabs of their own those that matter to users. The
/// older a message is, the darker it gets.
class Log : public QTabWidget
{
  Q_OBJECT

public:
  explicit Log(QWidget* parent = nullptr);
  ~Log() override;

  /// Begins to listen. When it removes messages, loggers that come later in the log's list get none.
  void installHandlers(bool removesMessages);
  void uninstallHandlers();
  void outdateAllMessages();
  /// From any thread.
  void message(LOG_LEVEL level, const std::string& message, const std::string& title);

Q_SIGNALS:
  void messageReceived(int type, const QString& title, const QString& message);

protected:
  void timerEvent(QTimerEvent* event) override;

private:
  class LogInterface;
  struct Message
  {
    int type;
    QString title;
    QString text;
  };

  void addPane(const QString& title, const QIcon& icon);
  QTableWidget& pane(int index) const;
  template<class Change> void changeItems(const Change& change);
  /// From any thread.
  void takeMessage(int type, const QString& title, const QString& message);
  void printWaitingMessages();
  void printMessage(const Message& message);
  void postMessage(QTableWidget& pane, const QIcon& icon, const QString& title, const QString& message);
  void updateMessageCounts();
  void showContextMenu(const QPoint& point);

  boost::shared_ptr<LogInterface> mLogger;
  std::mutex mWaitingMutex;
  std::vector<Message> mWaiting;
};
}
