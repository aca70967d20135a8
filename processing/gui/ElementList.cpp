/*
 * Offers elements and group templates in tabs for favourites, categories and search results, from
 * which they are dragged into a scene. Changes of the settings and newly declared plugins lead to
 * reset(), which sorts all declarations anew and refills the tabs. Category tabs come and go with
 * their contents, and the results tab is present only while there is text to search for. Drops are
 * traced back to the tab where the drag began.
 */
#include "processing/gui/ElementList.h"

#include "auxiliaries/PluginProxy.h"
#include "processing/ElementDeclaration.h"
#include "processing/GroupDeclaration.h"
#include "processing/gui/Settings.h"

#include <QDropEvent>
#include <QGraphicsSceneDragDropEvent>
#include <QLineEdit>
#include <QTabBar>

namespace lirka::proc::gui
{
namespace
{
constexpr int SEARCH_WIDTH = 300;

Settings& settings() { return *lirka::aux::Singleton<Settings>::getInstance(); }

/// All classes of elements and all group templates.
std::vector<ElementTab::DeclarationPtr> allDeclarations()
{
  std::vector<ElementTab::DeclarationPtr> all;
  for (const auto& element : lirka::aux::Singleton<ElementDeclarationManager>::getInstance()->getDeclarations())
    all.push_back(element);
  for (const auto& [name, group] : lirka::aux::Singleton<GroupDeclarationManager>::getInstance()->getDefinitions())
    all.push_back(group);
  return all;
}

ElementTab::DeclarationPtr draggedFrom(const QObject* source)
{
  // Qt gives a null source for drags from other applications; the cast then yields null too, and
  // the result is empty.
  const auto* const tab = dynamic_cast<const ElementTab*>(source);
  return tab ? tab->getDragged() : ElementTab::DeclarationPtr();
}
}

ElementList::ElementList(QWidget* parent)
  : QTabWidget(parent),
    mFavorites(new ElementTab(this)),
    mSearchBar(new QLineEdit(this)),
    mSearchResults(new ElementTab(this))
{
  addTab(mFavorites, QIcon(":/lirka/auxiliaries/gui/favorite.svg"), "Favorites");
  // It is a child of this widget but not yet a tab, and would otherwise be shown on top of the
  // others.
  mSearchResults->hide();
  mSearchBar->setFixedWidth(SEARCH_WIDTH);
  mSearchBar->setPlaceholderText("search");
  mSearchBar->setClearButtonEnabled(true);
  mSearchBar->addAction(QIcon(":/lirka/auxiliaries/gui/search.svg"), QLineEdit::LeadingPosition);
  connect(mSearchBar, &QLineEdit::textChanged, this, &ElementList::updateSearchResults);
  connect(settings().getElementListShowsDeprecatedParameter().get(), &lirka::aux::Parameter::valueChanged, this,
          &ElementList::reset);
  connect(&settings(), &Settings::elementListViewReset, this, &ElementList::reset);
  connect(&settings(), &Settings::elementFavoritesChanged, this, &ElementList::reset);
  connect(&settings(), &Settings::hiddenElementsChanged, this, &ElementList::reset);
  mPluginConnection = lirka::aux::PluginProxy::connectToPluginDeclaredSignal([this](const std::string&) { reset(); });
  reset();
}

void ElementList::reset()
{
  std::map<QString, ElementTab::Declarations> byCategory;
  ElementTab::Declarations all, favorites;
  // Enters each known category with an empty list, so that updateCategory() also runs for those
  // without declarations and can remove their tabs.
  for (const auto& [name, tab] : mCategories)
    byCategory[name]; // which may have become empty
  for (const ElementTab::DeclarationPtr& declaration : allDeclarations())
  {
    ElementTab::add(all, declaration);
    ElementTab::add(byCategory[QString::fromStdString(declaration->getCategory())], declaration);
    if (settings().isFavoriteElement(declaration->getClassName()))
      ElementTab::add(favorites, declaration);
  }
  mFavorites->fill(favorites);
  for (const auto& [name, declarations] : byCategory)
    updateCategory(name, declarations);
  mSearchResults->fill(all);
  // The tab has just been refilled with everything, so the current search must be applied again.
  mSearchResults->filter(mSearchBar->text().toStdString());
}

void ElementList::updateCategory(const QString& name, const ElementTab::Declarations& declarations)
{
  // Templates alone make no category: they are found by searching.
  const auto isElement = [](const auto& entry) { return dynamic_cast<const ElementDeclaration*>(entry.second.get()); };
  const bool hasElements = std::any_of(declarations.begin(), declarations.end(), isElement);
  auto known = mCategories.find(name);
  if (known == mCategories.end() && hasElements)
    known = mCategories.emplace(name, new ElementTab(this)).first;
  if (known == mCategories.end())
    return;
  ElementTab* const tab = known->second;
  tab->fill(hasElements ? declarations : ElementTab::Declarations());
  // New tabs go behind the favourites in the order of their names. If "A" and "C" exist, "B" has
  // one category before it and gets index 2. This works because reset() goes through the names in
  // the same order, so earlier categories already have their tabs.
  if (tab->isEmpty())
  {
    mCategories.erase(known);
    // Qt does not delete the page with its tab, hence the next step. A tab that was never inserted
    // has index -1, which removes nothing.
    removeTab(indexOf(tab));
    tab->deleteLater(); // Its own menu may have caused this.
  }
  else if (indexOf(tab) < 0)
    insertTab(1 + static_cast<int>(std::distance(mCategories.begin(), known)), tab, name);
}

void ElementList::updateSearchResults(const QString& text)
{
  if (text.isEmpty())
  {
    // Goes back before the results tab is removed, or Qt would choose the next tab itself.
    if (currentWidget() == mSearchResults && mPreviousTab)
      setCurrentWidget(mPreviousTab);
    removeTab(indexOf(mSearchResults));
    return;
  }
  if (indexOf(mSearchResults) < 0)
    addTab(mSearchResults, QIcon(":/lirka/auxiliaries/gui/search.svg"), "search results");
  // Remembered only when coming from another tab; the second letter typed would otherwise make the
  // results their own predecessor.
  if (currentWidget() != mSearchResults)
    mPreviousTab = currentWidget();
  setCurrentWidget(mSearchResults);
  mSearchResults->filter(text.toStdString());
}

void ElementList::resizeEvent(QResizeEvent* event)
{
  QTabWidget::resizeEvent(event);
  // The search bar lies over the right end of the tab row. At a width of 1000 it starts at 700,
  // and the tabs are limited to the 700 before it.
  mSearchBar->setGeometry(width() - SEARCH_WIDTH, 0, SEARCH_WIDTH, tabBar()->height());
  tabBar()->setMaximumWidth(width() - SEARCH_WIDTH);
}

ElementTab::DeclarationPtr ElementList::declarationFromDrop(const QDropEvent& event)
{
  return draggedFrom(event.source());
}

ElementTab::DeclarationPtr ElementList::declarationFromDrop(const QGraphicsSceneDragDropEvent& event)
{
  const QWidget* const source = event.source(); // For lists this is what shows their entries.
  // A scene's event names the viewport inside the list, so the tab is its parent. A source that is
  // a tab already is taken as it is.
  return draggedFrom(source && !dynamic_cast<const ElementTab*>(source) ? source->parent() : source);
}
}
