#pragma once

#include <QListView>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <map>
#include <string>
#include <vector>

namespace lirka::aux
{
class PluginDeclaration;
}

namespace lirka::proc::gui
{
/// A tab of the palette: icons of elements and group templates, which users drag into an architecture.
class ElementTab : public QListView
{
public:
  using DeclarationPtr = boost::shared_ptr<const lirka::aux::PluginDeclaration>;
  /// By their lower-case names.
  using Declarations = std::multimap<std::string, DeclarationPtr>;

  explicit ElementTab(QWidget* parent);

  /// Leaves out what users have hidden, and deprecated classes unless they want to see these.
  void fill(const Declarations& declarations);
  bool isEmpty() const { return mShown.empty(); }
  /// Shows only those whose full class names hold the text, in whatever case.
  void filter(const std::string& text);
  /// That of the icon which is being dragged; null when there is none.
  DeclarationPtr getDragged() const;

  static void add(Declarations& declarations, const DeclarationPtr& declaration);

protected:
  void contextMenuEvent(QContextMenuEvent* event) override;

private:
  static bool isOffered(const lirka::aux::PluginDeclaration& declaration);
  DeclarationPtr getDeclaration(const QModelIndex& index) const;

  std::vector<DeclarationPtr> mShown; // by row, kept while they are shown
};
}
