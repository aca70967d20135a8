#pragma once

#include "auxiliaries/Path.h"

#include <QDialog>
#include <map>
#include <memory>

class QTreeWidgetItem;

namespace Ui
{
class ResourceDialog;
}

namespace lirka::aux::gui
{
/// Lets users choose among the files of all resource folders, which are shown as one.
class ResourceDialog : public QDialog
{
  Q_OBJECT

public:
  /// Extensions begin with their dot; without any, all files are shown.
  explicit ResourceDialog(QWidget* parent = nullptr, const std::vector<std::string>& extensions = {});
  ~ResourceDialog() override;

  /// An empty path when the user cancels.
  static Path openResource(QWidget* parent, const std::vector<std::string>& extensions);

private:
  void fill();
  /// Creates it when there is none yet.
  QTreeWidgetItem* getFolder(const std::string& shownPath);
  void itemSelected();
  void itemActivated(const QTreeWidgetItem* item);
  Path getSelectedPath() const;

  const std::unique_ptr<Ui::ResourceDialog> mForm;
  /// Where each file is, by the path that is shown.
  const std::map<std::string, std::string> mFiles;
  std::map<std::string, QTreeWidgetItem*> mFolders;
};
}
