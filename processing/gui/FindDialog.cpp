/*
 * Finds elements by a piece of their name and marks one at a time in the view. A change of the
 * text empties the list of results and removes the mark. The button takes the next stored path
 * that still leads to an element, and searches again when the list is used up. Both ways end in
 * highlight(), which moves the single mark, so that the scene and mHighlighted stay in step.
 */
#include "processing/gui/FindDialog.h"

#include "processing/Group.h"
#include "processing/gui/Group.h"
#include "processing/gui/View.h"

#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QShowEvent>

namespace lirka::proc::gui
{
FindDialog::FindDialog(QWidget* parent, View* view)
  : QDialog(parent),
    mView(view),
    mpElementName(new QLineEdit),
    mpFindNext(new QPushButton("Find next")),
    mStatus(new QLabel)
{
  setWindowTitle("Find element");
  resize(490, 84);
  auto* const layout = new QGridLayout(this);
  layout->addWidget(new QLabel("Element name"), 0, 0);
  layout->addWidget(mpElementName, 0, 1);
  layout->addWidget(mpFindNext, 0, 2);
  layout->addWidget(mStatus, 1, 0, 1, 3);
  mpFindNext->setDefault(true);
  connect(mpElementName, &QLineEdit::textChanged, this, &FindDialog::searchStringChanged);
  connect(mpFindNext, &QPushButton::clicked, this, &FindDialog::findNext);
  // Clearing the text runs searchStringChanged(), so the mark leaves the scene together with the
  // results.
  connect(this, &QDialog::finished, this, [this] { mpElementName->clear(); });
  // The field starts out empty and sends no signal for that, so the button is disabled from here.
  searchStringChanged("");
}

void FindDialog::ask()
{
  show();
  raise();
  activateWindow();
  mpElementName->setFocus();
  mpElementName->selectAll();
}

void FindDialog::searchStringChanged(const QString& text)
{
  mStatus->clear();
  mpFindNext->setEnabled(!text.isEmpty());
  highlight("");
  mResults.clear();
  mNext = 0;
}

void FindDialog::search()
{
  mResults.clear();
  mNext = 0;
  const Scene& scene = *mView->getScene();
  const auto isShown = [&](const ConstElementPtr& element) { // unlike connectors, and threads most of the time
    const Element* const item = scene.getGraphicsItemFor(element);
    return item && (item->isVisible() || dynamic_cast<const Connectable*>(item));
  };
  for (const ConstElementPtr& element :
       scene.getRootGroup()->getGroup()->findElementsAcrossGroupsContainsString(mpElementName->text().toStdString()))
    if (isShown(element))
      mResults.push_back(element->getFullPath());
}

// With three results, three presses show them and leave mNext at 3. The fourth finds the list used
// up, searches anew and shows the first again.
void FindDialog::findNext()
{
  // Users may have renamed or deleted some, or opened another architecture.
  while (mNext < mResults.size() && !mView->getScene()->getElementByFullPath(mResults[mNext]))
    ++mNext;
  if (mNext == mResults.size()) // Each round takes the elements that are there by then.
    search();
  if (mResults.empty())
  {
    mStatus->setText("No element found!");
    return highlight("");
  }
  highlight(mResults[mNext++]);
}

void FindDialog::highlight(const std::string& path)
{
  Scene* const scene = mView->getScene();
  if (!scene->getRootGroup())
    return;
  const ElementPtr marked = mHighlighted.lock();
  // The former element may be gone, or may have no item in this scene any more; then there is
  // nothing to unmark.
  if (Element* const former = marked ? scene->getGraphicsItemFor(marked) : nullptr)
    former->setHighlightMode(GraphicsBase::HIGHLIGHT_NONE);
  mHighlighted.reset();
  scene->selectNone();
  Element* const found = path.empty() ? nullptr : scene->getElementByFullPath(path);
  if (!found)
    return;
  QGraphicsItem* const item = found->findVisible();
  item->setSelected(true);
  mView->centerOn(item);
  // What is visible need not be an Element. Then it is only selected and centred, and mHighlighted
  // stays empty.
  if (auto* const shown = dynamic_cast<Element*>(item))
  {
    mHighlighted = shown->getElement();
    shown->setHighlightMode(GraphicsBase::HIGHLIGHT_SEARCH_RESULT);
  }
}

/// Results appear in the middle of the view, where dialogs would usually open.
void FindDialog::showEvent(QShowEvent* event)
{
  // Spontaneous events come from the window system, for example after minimising; the dialog then
  // stays where users have put it.
  if (!event->spontaneous())
    move(mView->mapToGlobal(QPoint()));
  QDialog::showEvent(event);
}

void FindDialog::closeEvent(QCloseEvent* event)
{
  mpElementName->clear();
  QDialog::closeEvent(event);
}
}
