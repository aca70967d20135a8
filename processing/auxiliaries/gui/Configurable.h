#pragma once

#include "auxiliaries/Configurable.h"
#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QWidget>

class QTreeWidget;
class QTreeWidgetItem;

namespace lirka::proc::aux::gui
{
/// Shows the parameters of objects, and of all objects inside them, as a tree with an editor in each row. It follows
/// them while it shows them.
class Configurable : public QWidget
{
  Q_OBJECT

public:
  explicit Configurable(QWidget* parent = nullptr);
  ~Configurable() override;

  void display(const lirka::aux::ConfigurablePtr& configurable, bool readOnly);
  void display(const std::vector<lirka::aux::ConfigurablePtr>& configurables, bool readOnly = false);
  void clear();

Q_SIGNALS:
  /// Somebody, not only the user, has changed a shown parameter.
  void settingsChanged();

private:
  void exchange(const std::vector<lirka::aux::ConfigurablePtr>& configurables, bool readOnly);
  void rebuild();
  void append(const lirka::aux::ConfigurablePtr& configurable, QTreeWidgetItem* row);
  void append(const lirka::aux::ParameterPtr& parameter, QTreeWidgetItem* row);
  void appendObjects(const lirka::aux::ParameterPtr& list, QTreeWidgetItem* row);
  QTreeWidgetItem* addHeading(QTreeWidgetItem* row, const QString& text, bool isRoot = false) const;
  void follow(const lirka::aux::ParameterPtr& parameter, QTreeWidgetItem* row);
  void rebuildLater();
  void makeRoomForNames();

  QTreeWidget* const mTree;
  int mNameWidth = 150; // Users may have chosen another one.
  std::vector<lirka::aux::ConfigurablePtr> mRoots;
  bool mIsReadOnly = false;
  std::unique_ptr<QObject> mContext; // ends the connections to what was shown before
  std::unique_ptr<proc::gui::Relay> mRelay;
};
}
