/*
 * Fills one tab of the palette with icons, filters them by typed text and answers which
 * declaration an icon stands for. What fill() accepts goes both into the item model, as icon, name
 * and tool tip, and into mShown, as the declaration itself. The two stay parallel: row n of the
 * model belongs to mShown[n]. filter() and getDeclaration() rely on this, so whoever changes one
 * has to change the other. The context menu writes to the settings or removes a template and
 * leaves the tab itself as it is until the next fill().
 */
#include "processing/gui/ElementTab.h"

#include "auxiliaries/stringFunctions.h"
#include "processing/GroupDeclaration.h"
#include "processing/gui/Settings.h"
#include "processing/gui/pythonTemplates.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QPainter>
#include <QStandardItemModel>
#include <boost/algorithm/string/case_conv.hpp>
#include <set>

namespace lirka::proc::gui
{
using lirka::aux::PluginDeclaration;

namespace
{
constexpr int ICON_SIZE = 40;
constexpr int BADGE_SIZE = 12;

Settings& settings() { return *lirka::aux::Singleton<Settings>::getInstance(); }
bool isTemplate(const PluginDeclaration& declaration) { return dynamic_cast<const GroupDeclaration*>(&declaration); }

// Paints the icon of the class and stacks its badges upwards along the right edge. With the sizes
// above, the first badge lands at x = 28, y = 28 and the second at y = 16. A badge that does not
// apply leaves no gap, because the list holds just those that do.
QIcon iconOf(const PluginDeclaration& declaration)
{
  std::vector<const char*> badges;
  if (isTemplate(declaration))
    badges.push_back(":/decorations/template.svg");
  if (!declaration.getSource().empty())
    badges.push_back(":/decorations/from_plugin.svg");
  if (declaration.isDeprecated())
    badges.push_back(":/lirka/auxiliaries/gui/warning.svg");
  if (settings().isFavoriteElement(declaration.getClassName()))
    badges.push_back(":/lirka/auxiliaries/gui/favorite.svg");
  QPixmap picture(ICON_SIZE, ICON_SIZE);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  declaration.getIcon().paint(&painter, picture.rect());
  int y = ICON_SIZE;
  for (const char* badge : badges)
    painter.drawPixmap(ICON_SIZE - BADGE_SIZE, y -= BADGE_SIZE, QIcon(badge).pixmap(BADGE_SIZE));
  return picture;
}

QString toolTipOf(const PluginDeclaration& declaration)
{
  // Escaping comes before the line breaks are replaced, else the inserted tags would be escaped
  // too and show up as text.
  const auto html = [](const std::string& text) {
    return QString::fromStdString(text).toHtmlEscaped().replace("\n", "<br />");
  };
  QString text = "<nobr>class <big><b>" + html(declaration.getClassNameWithoutNamespace())
                 + "</b></big></nobr><hr /><div align=\"right\"><nobr><tt>"
                 + html(isTemplate(declaration) ? "group template" : declaration.getClassName()) + "</tt></nobr></div>";
  if (!declaration.getDescription().empty())
    text += "<p>" + html(declaration.getDescription()) + "</p>";
  if (!declaration.getDeprecationDescription().empty())
    text += "<br /><b>This class is deprecated:</b> " + html(declaration.getDeprecationDescription());
  if (!declaration.getSource().empty())
    text += "<br /><b>From plugin:</b> " + html(declaration.getSource());
  return text;
}
}

ElementTab::ElementTab(QWidget* parent) : QListView(parent)
{
  setModel(new QStandardItemModel(this));
  setViewMode(IconMode);
  setMovement(Static);
  setResizeMode(Adjust);
  // Has to follow setMovement(), since QListView switches dragging off when the movement becomes
  // Static.
  setDragEnabled(true);
  setIconSize(QSize(ICON_SIZE, ICON_SIZE));
}

void ElementTab::add(Declarations& declarations, const DeclarationPtr& declaration)
{
  // The lower-case key makes the map's order alphabetical whatever the case, and fill() takes over
  // this order. Classes of the same name in different namespaces share a key, and the multimap
  // keeps both.
  declarations.emplace(boost::to_lower_copy(declaration->getClassNameWithoutNamespace()), declaration);
}

bool ElementTab::isOffered(const PluginDeclaration& declaration)
{
  // These come by themselves: connectors with their group, and threads by the panel for them.
  static const std::set<std::string> never = {"lirka.processing.sources.GroupSource",
                                              "lirka.processing.sinks.GroupSink", "lirka.processing.LoopedTrigger"};
  const std::string name = declaration.getClassName();
  return never.count(name) == 0 && !settings().isHiddenElement(name)
         && (!declaration.isDeprecated() || settings().getElementListShowsDeprecated());
}

void ElementTab::fill(const Declarations& declarations)
{
  auto* const items = static_cast<QStandardItemModel*>(model());
  // Model and mShown are emptied together and below grow by one entry each, also when a
  // declaration is skipped, so that rows and indices keep matching.
  items->clear();
  mShown.clear();
  for (const auto& [name, declaration] : declarations)
  {
    if (!isOffered(*declaration))
      continue;
    auto* const item =
      new QStandardItem(iconOf(*declaration), QString::fromStdString(declaration->getClassNameWithoutNamespace()));
    item->setToolTip(toolTipOf(*declaration));
    item->setEditable(false);
    items->appendRow(item);
    mShown.push_back(declaration);
  }
}

// Hides rows instead of removing them, so the row numbers still fit mShown. Text and names are
// compared in lower case without blanks: "Neural F" becomes "neuralf" and is found in
// "NeuralField". An empty text is found in any name and thus brings all rows back.
void ElementTab::filter(const std::string& text)
{
  // Users write "neural field", and classes have no blanks.
  const auto simplified = [](const std::string& name) {
    return lirka::aux::replaceAll(boost::to_lower_copy(name), " ", "");
  };
  const auto has = [&, wanted = simplified(text)](const std::string& name) {
    return simplified(name).find(wanted) != std::string::npos;
  };
  // Namespaces count only when no name fits: "processing" has "sin", and would offer everything beside "Sinus".
  const bool hasName = std::any_of(mShown.begin(), mShown.end(), [&](const DeclarationPtr& declaration) {
    return has(declaration->getClassNameWithoutNamespace());
  });
  for (size_t row = 0; row < mShown.size(); ++row)
    setRowHidden(static_cast<int>(row),
                 !has(hasName ? mShown[row]->getClassNameWithoutNamespace() : mShown[row]->getClassName()));
}

ElementTab::DeclarationPtr ElementTab::getDeclaration(const QModelIndex& index) const
{
  // The index is invalid beside the icons or when nothing is current, and the result is null then.
  return index.isValid() ? mShown.at(static_cast<size_t>(index.row())) : DeclarationPtr();
}

// Pressing the mouse on an icon makes it the current one before a drag can start, so the current
// index tells what is dragged.
ElementTab::DeclarationPtr ElementTab::getDragged() const { return getDeclaration(currentIndex()); }

void ElementTab::contextMenuEvent(QContextMenuEvent* event)
{
  // This copy of the pointer keeps the declaration alive while the menu is open. Events are still
  // handled meanwhile, and a fill() among them would empty mShown.
  const DeclarationPtr declaration = getDeclaration(indexAt(event->pos()));
  const std::string name = declaration ? declaration->getClassName() : "";
  QMenu menu;
  QAction* const favorite = menu.addAction("favorite");
  favorite->setCheckable(true);
  favorite->setEnabled(declaration != nullptr);
  favorite->setChecked(settings().isFavoriteElement(name));
  const QAction* const remove = declaration && declaration->getCategory().find("Python Templates") != std::string::npos
                                  ? menu.addAction("Remove template")
                                  : nullptr;
  menu.addSeparator();
  QAction* const deprecated = menu.addAction("show deprecated steps");
  deprecated->setCheckable(true);
  deprecated->setChecked(settings().getElementListShowsDeprecated());
  const QAction* const chosen = menu.exec(event->globalPos());
  // Choosing a checkable entry has toggled it already, so isChecked() gives the new state, not the
  // former one.
  if (chosen == favorite)
    settings().setFavorite(name, favorite->isChecked());
  else if (chosen == deprecated)
    settings().setElementListShowsDeprecated(deprecated->isChecked());
  else if (chosen && chosen == remove)
    removePythonTemplate(*declaration);
}
}
