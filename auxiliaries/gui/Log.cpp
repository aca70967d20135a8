#include "auxiliaries/gui/Log.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/gui/Settings.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QScrollBar>
#include <QTableWidget>
#include <QThread>
#include <QTimer>
#include <map>

namespace lirka::aux::gui
{
namespace
{
struct Level
{
  LOG_LEVEL level;
  const char* name;

  QIcon icon() const { return QIcon(QString(":/lirka/auxiliaries/gui/%1.svg").arg(name)); }
};
/// Their tabs follow that of all messages.
constexpr Level LEVELS[] = {{LEVEL_ERROR, "error"}, {LEVEL_WARNING, "warning"}, {LEVEL_MESSAGE, "message"}};
constexpr int ALL = 0, FIRST_LEVEL = 1;

constexpr int NEW = 255, OLD = 200;
int getCurrentness(const QTableWidgetItem& item) { return item.background().color().red(); }
void setCurrentness(QTableWidgetItem& item, int value) { item.setBackground(QColor(value, value, value)); }

/// Items take no more than plain text. They are far quicker than labels, of which a hasty step could make thousands.
QTableWidgetItem* createItem(const QIcon& icon, const QString& text)
{
  auto* const item = new QTableWidgetItem(icon, text);
  item->setFlags(Qt::ItemIsSelectable | Qt::ItemIsEnabled);
  item->setToolTip("<p>" + text.toHtmlEscaped() + "</p>");
  item->setForeground(Qt::black);
  setCurrentness(*item, NEW);
  return item;
}

class Pane : public QTableWidget
{
public:
  Pane() : QTableWidget(0, 2)
  {
    setVerticalScrollMode(ScrollPerPixel); // Else long messages could not be read to their end.
    connect(verticalScrollBar(), &QScrollBar::rangeChanged, this, &Pane::followNewMessages);
    connect(model(), &QAbstractItemModel::rowsAboutToBeRemoved, this, &Pane::keepInPlace);
    // The range may stay the same when an old message makes room for a new one.
    connect(model(), &QAbstractItemModel::rowsRemoved, this, &Pane::followNewMessages);
  }

private:
  /// Unless users have scrolled up to read something.
  bool isFollowing() const { return verticalScrollBar()->value() == mEnd || verticalScrollBar()->value() == mFollowed; }

  /// A message that is taller than the pane shows how it begins.
  void followNewMessages()
  {
    const QScrollBar& bar = *verticalScrollBar();
    const bool follows = isFollowing();
    mEnd = bar.maximum();
    if (follows)
      scrollTo(model()->index(rowCount() - 1, 0));
    mFollowed = follows ? bar.value() : mEnd;
  }

  /// What users read must not move up with each old message that makes room.
  void keepInPlace()
  {
    if (!isFollowing())
      verticalScrollBar()->setValue(verticalScrollBar()->value() - rowHeight(0));
  }

  /// Users copy messages to ask somebody about them, where the menu would select and copy steps.
  bool event(QEvent* event) override
  {
    const auto* const key = event->type() == QEvent::ShortcutOverride ? static_cast<QKeyEvent*>(event) : nullptr;
    if (!key || !(key->matches(QKeySequence::Copy) || key->matches(QKeySequence::SelectAll)))
      return QTableWidget::event(event);
    event->accept();
    return true;
  }

  /// The table itself would copy a single one.
  void keyPressEvent(QKeyEvent* event) override
  {
    if (!event->matches(QKeySequence::Copy))
      return QTableWidget::keyPressEvent(event);
    QStringList lines;
    for (int row = 0; row < rowCount(); ++row)
      if (const QString line = selectedTextIn(row); !line.isEmpty())
        lines << line;
    if (!lines.isEmpty())
      QGuiApplication::clipboard()->setText(lines.join('\n'));
  }

  QString selectedTextIn(int row) const
  {
    QStringList texts;
    for (int column = 0; column < columnCount(); ++column)
      if (item(row, column)->isSelected())
        texts << item(row, column)->text();
    return texts.join('\t').trimmed(); // Many messages have no title.
  }

  int mEnd = 0;
  int mFollowed = 0;
};
}

class Log::LogInterface : public aux::LogInterface
{
public:
  explicit LogInterface(Log& widget) : mWidget(widget) {}
  void message(LOG_LEVEL level, const std::string& message, const std::string& title) override
  {
    mWidget.message(level, message, title);
  }

private:
  Log& mWidget;
};

Log::Log(QWidget* parent) : QTabWidget(parent)
{
  // They tell the log when their file cannot be read. A widget that listened by then would wait for them for good.
  Singleton<Settings>::getInstance();
  addPane("all", {});
  for (const Level& level : LEVELS)
    addPane(level.name, level.icon());
  updateMessageCounts();
  connect(this, &Log::messageReceived, this, &Log::takeMessage, Qt::DirectConnection);
  setContextMenuPolicy(Qt::CustomContextMenu);
  connect(this, &QWidget::customContextMenuRequested, this, &Log::showContextMenu);
  startTimer(3000, Qt::CoarseTimer);
}

Log::~Log() { uninstallHandlers(); }

void Log::installHandlers(bool removesMessages)
{
  if (mLogger)
    return;
  mLogger = boost::make_shared<LogInterface>(*this);
  const auto filter = boost::make_shared<logFilter::All>();
  filter->setRemovesMessages(removesMessages);
  Singleton<aux::Log>::getInstance()->addLogger(mLogger, filter);
}

void Log::uninstallHandlers()
{
  if (mLogger)
    Singleton<aux::Log>::getInstance()->removeLogger(mLogger);
  mLogger.reset();
}

void Log::message(LOG_LEVEL level, const std::string& message, const std::string& title)
{
  Q_EMIT messageReceived(level, QString::fromStdString(title), QString::fromStdString(message));
}

void Log::addPane(const QString& title, const QIcon& icon)
{
  auto* const pane = new Pane;
  pane->setHorizontalHeaderLabels({"title", "message"});
  pane->horizontalHeader()->setStretchLastSection(true);
  pane->setColumnWidth(0, 160);
  pane->setTextElideMode(Qt::ElideLeft); // Paths end with the name of the step or file that is meant.
  pane->verticalHeader()->hide();
  connect(pane->horizontalHeader(), &QHeaderView::sectionResized, pane, &QTableView::resizeRowsToContents,
          Qt::QueuedConnection);
  addTab(pane, icon, title);
}

QTableWidget& Log::pane(int index) const { return dynamic_cast<QTableWidget&>(*widget(index)); }

void Log::takeMessage(int type, const QString& title, const QString& message)
{
  if (type == LEVEL_MEMORY_DEBUG)
    return;
  bool isFirst = false;
  {
    const std::lock_guard<std::mutex> guard(mWaitingMutex);
    isFirst = mWaiting.empty();
    mWaiting.push_back({type, title, message});
  }
  if (thread() == QThread::currentThread())
    return printWaitingMessages();
  // Steps can write faster than tables grow. The pause is for everything else that users do meanwhile.
  constexpr int PAUSE = 100;
  const auto printSoon = [this] { QTimer::singleShot(PAUSE, this, &Log::printWaitingMessages); };
  if (isFirst)
    QMetaObject::invokeMethod(this, printSoon, Qt::QueuedConnection);
}

void Log::printWaitingMessages()
{
  std::vector<Message> messages;
  {
    const std::lock_guard<std::mutex> guard(mWaitingMutex);
    messages.swap(mWaiting);
  }
  std::map<int, unsigned int> left;
  for (const Message& message : messages)
    ++left[message.type];
  const unsigned int mostRows = Singleton<Settings>::getInstance()->getMaximumNumberOfLogEntries();
  for (const Message& message : messages)
    if (left[message.type]-- <= mostRows) // Later ones would push it out at once.
      printMessage(message);
  updateMessageCounts();
}

void Log::printMessage(const Message& message)
{
  const auto* const level = std::find_if(std::begin(LEVELS), std::end(LEVELS),
                                         [&](const Level& candidate) { return candidate.level == message.type; });
  const bool hasPane = level != std::end(LEVELS);
  const int index = FIRST_LEVEL + (level - LEVELS);
  const QIcon icon = hasPane ? tabIcon(index) : QIcon(); // A new one would be drawn anew for each message.
  if (hasPane)
    postMessage(pane(index), icon, message.title, message.text);
  postMessage(pane(ALL), icon, message.title, message.text);
}

void Log::postMessage(QTableWidget& pane, const QIcon& icon, const QString& title, const QString& message)
{
  const int row = pane.rowCount();
  pane.insertRow(row);
  pane.setItem(row, 0, createItem(icon, title));
  pane.setItem(row, 1, createItem({}, message));
  pane.resizeRowToContents(row);
  const unsigned int mostRows = Singleton<Settings>::getInstance()->getMaximumNumberOfLogEntries();
  pane.setAutoScroll(false); // It would scroll to the oldest messages once the one goes that users have clicked.
  while (static_cast<unsigned int>(pane.rowCount()) > mostRows)
    pane.removeRow(0);
  pane.setAutoScroll(true);
}

void Log::updateMessageCounts()
{
  for (int i = FIRST_LEVEL; i < count(); ++i)
    setTabText(i, QString("%1 (%2)").arg(LEVELS[i - FIRST_LEVEL].name).arg(pane(i).rowCount()));
}

template<class Change> void Log::changeItems(const Change& change)
{
  for (int i = 0; i < count(); ++i)
    for (int row = 0; row < pane(i).rowCount(); ++row)
      for (int column = 0; column < pane(i).columnCount(); ++column)
        change(*pane(i).item(row, column));
}

void Log::outdateAllMessages()
{
  changeItems([](QTableWidgetItem& item) { setCurrentness(item, OLD); });
}

void Log::timerEvent(QTimerEvent*)
{
  changeItems([](QTableWidgetItem& item) {
    const int value = getCurrentness(item);
    setCurrentness(item, std::max(OLD, value - (value > 240 ? 5 : 1)));
  });
}

void Log::showContextMenu(const QPoint& point)
{
  if (point.isNull())
    return;
  auto* const menu = new QMenu(this);
  menu->setAttribute(Qt::WA_DeleteOnClose);
  menu->addAction(tr("Delete messages in this tab"), [this] {
    pane(currentIndex()).setRowCount(0);
    updateMessageCounts();
  });
  menu->addAction(tr("Delete all messages"), [this] {
    for (int i = 0; i < count(); ++i)
      pane(i).setRowCount(0);
    updateMessageCounts();
  });
  menu->popup(mapToGlobal(point));
}
}

#include "moc_Log.cpp"
