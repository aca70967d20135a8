#pragma once

#include "processing/gui/classes.h"

#include <QWidget>
#include <vector>

class QTableWidget;

namespace lirka::proc
{
class ConsistencyIssue;
}

namespace lirka::proc::gui
{
/// Lists what keeps elements of the architecture from being driven, and leads to these elements.
class ArchitectureConsistencyCheck : public QWidget
{
public:
  explicit ArchitectureConsistencyCheck(View* view);
  void setGroup(const boost::shared_ptr<Group>& group);
  QSize sizeHint() const override { return {400, 300}; }

protected:
  /// An empty table would look like an architecture without issues.
  void showEvent(QShowEvent*) override { recheck(); }

private:
  void recheck();
  void addRow(const QString& number, const QString& text);
  void itemAction(int row);

  View* const mView;
  boost::shared_ptr<Group> mGroup;
  std::vector<boost::shared_ptr<ConsistencyIssue>> mIssues; // in the order of the rows
  QTableWidget* const mpIssueTable;
};
}
