#pragma once

#include "processing/gui/ElementTab.h"

#include <QPointer>
#include <QTabWidget>
#include <boost/signals2/connection.hpp>

class QDropEvent;
class QGraphicsSceneDragDropEvent;
class QLineEdit;

namespace lirka::proc::gui
{
/// The palette: everything that can be put into an architecture, in one tab for each category, with tabs for favourites
/// and for what users search. It follows the editor's settings and the plug-ins that are loaded.
class ElementList : public QTabWidget
{
public:
  explicit ElementList(QWidget* parent = nullptr);

  /// What a drag from a palette carries; null for all other drags.
  static ElementTab::DeclarationPtr declarationFromDrop(const QDropEvent& event);
  static ElementTab::DeclarationPtr declarationFromDrop(const QGraphicsSceneDragDropEvent& event);

protected:
  void resizeEvent(QResizeEvent* event) override;

private:
  void reset();
  void updateCategory(const QString& name, const ElementTab::Declarations& declarations);
  void updateSearchResults(const QString& text);

  /// The case only tells names apart that are alike otherwise.
  struct IgnoringCase
  {
    bool operator()(const QString& left, const QString& right) const
    {
      const int order = QString::compare(left, right, Qt::CaseInsensitive);
      return order < 0 || (order == 0 && left < right);
    }
  };

  ElementTab* const mFavorites;
  std::map<QString, ElementTab*, IgnoringCase> mCategories;
  QLineEdit* const mSearchBar;
  ElementTab* const mSearchResults; // in the row of tabs only while users search
  QPointer<QWidget> mPreviousTab;
  boost::signals2::scoped_connection mPluginConnection;
};
}
