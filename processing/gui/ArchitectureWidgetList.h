#pragma once

#include "processing/gui/classes.h"

#include <QDialog>

class QLineEdit;
class QTableWidget;

namespace lirka::aux
{
class Path;
}

namespace lirka::proc::gui
{
namespace detail
{
class ArchitectureWidgetInfo;
}

/// Edits the list of an architecture's dashboards: their names and the files that describe them. The architecture gets
/// the list when the user saves it.
class ArchitectureWidgetList : public QDialog
{
public:
  ArchitectureWidgetList(QWidget* parent, const boost::shared_ptr<Group>& group);

private:
  using InfoPtr = boost::shared_ptr<detail::ArchitectureWidgetInfo>;

  void buildLayout();
  void addArchitectureWidgetInfo(const std::string& name, const lirka::aux::Path& path);
  void architectureWidgetNameChanged(const detail::ArchitectureWidgetInfo* info);
  bool isTaken(const std::string& name) const;
  void checkCurrentName(const QString& text);
  void addRowClicked();
  void removeRowClicked();
  void itemSelected();
  void dialogAccepted();

  const boost::shared_ptr<Group> mGroup;
  std::vector<InfoPtr> mInfos; // one for each row
  QLineEdit* const mpLineEdit;
  QTableWidget* const mpTable;
  lirka::proc::aux::gui::Configurable* const mpConfigurationEditor;
};
}
