/*
 * Lets users choose a resource file from one tree that merges several root folders. The
 * constructor collects the files by their paths below the roots and builds the tree from that map.
 * Selecting or activating a file copies its path into a text field, and openResource() makes its
 * result from that text, not from the selection.
 */
#include "auxiliaries/gui/ResourceDialog.h"

#include "auxiliaries/systemFunctions.h"
#include "ui_ResourceDialog.h"

#include <QFileIconProvider>
#include <filesystem>

namespace lirka::aux::gui
{
namespace fs = std::filesystem;

namespace
{
/// Collects files by their paths below several roots. Where two roots hold the same path, the first one counts.
class ResourceSearch
{
public:
  explicit ResourceSearch(const std::vector<std::string>& extensions) : mExtensions(extensions) {}

  void addRoot(const fs::path& root)
  {
    std::error_code error;
    const fs::path real = fs::canonical(root, error);
    // Searching a whole disk or home folder would take too long. A root that cannot be resolved
    // gives an empty path, which equals its own root path and is left out too.
    const bool isTooLarge = real == real.root_path() || real == fs::canonical(QDir::homePath().toStdString(), error);
    if (!isTooLarge && mRoots.insert(real).second)
      addFolder(root, "");
  }
  const std::map<std::string, std::string>& getFiles() const { return mFiles; }

private:
  /// Passes over folders that may not be read, and links that lead back to a folder around them.
  void addFolder(const fs::path& folder, const fs::path& shownPath)
  {
    std::error_code error;
    const fs::path real = fs::canonical(folder, error);
    if (error || !mFoldersAround.insert(real).second)
      return;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, error))
    {
      const fs::path name = entry.path().filename();
      // Both tests follow links. emplace() leaves an existing entry alone, which lets the first
      // root win.
      if (entry.is_directory(error))
        addFolder(entry, shownPath / name);
      else if (entry.is_regular_file(error) && isWanted(name))
        mFiles.emplace(shownPath / name, entry.path());
    }
    // Only the folders around this one mark a loop. Once removed, it can still appear again
    // through a link elsewhere.
    mFoldersAround.erase(real);
  }

  bool isWanted(const fs::path& name) const
  {
    // An extension includes its dot, and only the last one counts: "a.tar.gz" has ".gz". An empty
    // list accepts every file.
    return mExtensions.empty() || std::count(mExtensions.begin(), mExtensions.end(), name.extension()) > 0;
  }

  // Only a reference, so the list must outlive the search.
  const std::vector<std::string>& mExtensions;
  std::set<fs::path> mRoots;
  std::set<fs::path> mFoldersAround;
  std::map<std::string, std::string> mFiles;
};

std::map<std::string, std::string> findResources(const std::vector<std::string>& extensions)
{
  ResourceSearch search(extensions);
  search.addRoot(Path("resource://").absolute().toString()); // the only one that such paths are looked up in
  for (const std::string& root : listResourcePaths())
    search.addRoot(root);
  return search.getFiles();
}

QTreeWidgetItem* createItem(const std::string& shownPath, QFileIconProvider::IconType icon)
{
  auto* const item = new QTreeWidgetItem({QString::fromStdString(fs::path(shownPath).filename())});
  item->setIcon(0, QFileIconProvider().icon(icon));
  return item;
}
}

ResourceDialog::ResourceDialog(QWidget* parent, const std::vector<std::string>& extensions)
  : QDialog(parent),
    mForm(std::make_unique<Ui::ResourceDialog>()),
    mFiles(findResources(extensions))
{
  mForm->setupUi(this);
  connect(mForm->mpResourceList, &QTreeWidget::itemSelectionChanged, this, &ResourceDialog::itemSelected);
  connect(mForm->mpResourceList, &QTreeWidget::itemActivated, this, &ResourceDialog::itemActivated);
  fill();
}

ResourceDialog::~ResourceDialog() = default;

Path ResourceDialog::openResource(QWidget* parent, const std::vector<std::string>& extensions)
{
  ResourceDialog dialog(parent, extensions);
  // A cancelled dialog gives a default Path.
  return dialog.exec() == Accepted ? dialog.getSelectedPath() : Path();
}

void ResourceDialog::fill()
{
  // This entry ends the recursion of getFolder() and must exist before its first call.
  mFolders[""] = mForm->mpResourceList->invisibleRootItem();
  for (const auto& file : mFiles)
    getFolder(fs::path(file.first).parent_path()); // All folders stand above the files beside them.
  for (const auto& [shownPath, file] : mFiles)
  {
    QTreeWidgetItem* const item = createItem(shownPath, QFileIconProvider::File);
    // Only files carry this path; itemActivated() tells them from folders by it.
    item->setData(0, Qt::UserRole, QString::fromStdString(shownPath));
    getFolder(fs::path(shownPath).parent_path())->addChild(item);
  }
}

QTreeWidgetItem* ResourceDialog::getFolder(const std::string& shownPath)
{
  // std::map does not move its elements, so the reference survives what the recursion adds. For
  // "a/b" this creates b, then asks for "a", whose parent is the root item.
  QTreeWidgetItem*& folder = mFolders[shownPath];
  if (!folder)
  {
    folder = createItem(shownPath, QFileIconProvider::Folder);
    folder->setFlags(folder->flags() & ~Qt::ItemIsSelectable);
    getFolder(fs::path(shownPath).parent_path())->addChild(folder);
  }
  return folder;
}

void ResourceDialog::itemSelected()
{
  const QList<QTreeWidgetItem*> items = mForm->mpResourceList->selectedItems();
  // When nothing is selected any more, the text stays as it was.
  if (items.size() == 1)
    mForm->mpSelectedText->setText(items.front()->data(0, Qt::UserRole).toString());
}

void ResourceDialog::itemActivated(const QTreeWidgetItem* item)
{
  const QString shownPath = item->data(0, Qt::UserRole).toString();
  if (shownPath.isEmpty())
    return;
  mForm->mpSelectedText->setText(shownPath);
  accept();
}

Path ResourceDialog::getSelectedPath() const
{
  const std::string text = mForm->mpSelectedText->text().toStdString();
  const Path resource("resource://" + text);
  const auto chosen = mFiles.find(text);
  std::error_code error;
  // The short resource path is returned if it leads to the chosen file, or if the text names no
  // file found. A file from another root, or a failed comparison, gives the full path instead.
  if (chosen == mFiles.end() || fs::equivalent(resource.absolute().toString(), chosen->second, error))
    return resource;
  return Path(chosen->second);
}
}

#include "moc_ResourceDialog.cpp"
