/*
 * Keeps one plot widget in step with the data listed in mShown. The first element decides which
 * plot class fits and is plotted first; the others are appended if the plot is a
 * MultiPlotInterface that accepts them. The constructor, the menu and remove() replace the content
 * through open(), which lets openContained() do the work and turns its exceptions into a text.
 * While a text is shown, mPlot is null. When data may no longer fit together, dataDiffer() leaves
 * it to the listener to separate them.
 */
#include "processing/gui/LabeledPlot.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/gui/Glimpse.h"
#include "auxiliaries/gui/MultiPlotInterface.h"
#include "auxiliaries/gui/PlotManager.h"
#include "auxiliaries/gui/plainToolTip.h"
#include "processing/PlotData.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QReadLocker>

namespace lirka::proc::gui
{
using lirka::aux::gui::MultiPlotInterface;
using lirka::aux::gui::PlotManager;

namespace
{
// One menu entry, offered for matrices of this dimensionality. The same class may stand under
// several of them with different texts.
struct Choice
{
  unsigned int dimensionality;
  const char* text;
  const char* plotClass;
};
// Two-dimensional data, for example, get "2D image Plot (default)" and "3D Plot (Qt5)". Matrices
// with more than three dimensions match no row, so their menu stays empty.
constexpr Choice CHOICES[] = {
  {0, "1D History Plot (default)", "lirka::aux::gui::QCMatrixPlot"},
  {0, "1D History Plot (Qt5)", "lirka::aux::gui::Qt5MatrixPlot"},
  {1, "Line Plot (default)", "lirka::aux::gui::QCMatrixPlot"},
  {1, "Line Plot (Qt5)", "lirka::aux::gui::Qt5MatrixPlot"},
  {1, "2D History Plot (image)", "lirka::aux::gui::HistoryPlot"},
  {2, "2D image Plot (default)", "lirka::aux::gui::QCMatrixPlot"},
  {2, "3D Plot (Qt5)", "lirka::aux::gui::Qt5MatrixPlot"},
  {3, "3D image Plot (default)", "lirka::aux::gui::MatDataPlot"},
};

/// The default where the class cannot show the data, or comes from a plug-in that is not loaded. Null when nothing can.
lirka::aux::gui::ConstPlotDeclarationPtr findDeclaration(const lirka::aux::ConstDataPtr& data,
                                                         const std::string& plotClass)
try
{
  const auto manager = lirka::aux::Singleton<PlotManager>::getInstance();
  PlotManager::Declarations fitting;
  manager->getPlotClassesFor(data, fitting);
  for (const auto& declaration : fitting)
    if (declaration->getClassName() == plotClass)
      return declaration;
  return manager->getDefaultDeclarationFor(data);
}
catch (const lirka::aux::NotFoundException&)
{
  // Both exceptions mean that no plot is known for the data. Others pass through to open(), which
  // shows their details.
  return nullptr;
}
catch (const lirka::aux::UnknownTypeException&)
{
  return nullptr;
}
}

LabeledPlot::LabeledPlot(const ConstDataPtr& data, const QString& title, const PlotDataPtr& entry)
  : mShown({{data, title, entry}}),
    mTitle(new QLabel),
    mLayout(new QVBoxLayout(this))
{
  auto* const button = new QPushButton;
  button->setFixedSize(20, 20);
  auto* const menu = new QMenu(button);
  button->setMenu(menu);
  // Filled each time it opens, since the dimensionality of the data may have changed by then.
  connect(menu, &QMenu::aboutToShow, this, [this, menu] { fillMenu(menu); });
  auto* const titleRow = new QHBoxLayout;
  titleRow->addWidget(button);
  titleRow->addWidget(mTitle, 1);
  mLayout->setContentsMargins(0, 0, 0, 0);
  mLayout->addLayout(titleRow);
  setMinimumSize(150, 120);
  // Comes last, since open() needs the title label and the layout. The entry supplies the class
  // remembered from earlier.
  open(entry->getParameterAs<lirka::aux::StringParameter>("plotDeclaration")->getValue());
}

void LabeledPlot::fillMenu(QMenu* menu)
{
  menu->clear();
  const auto matrix = boost::dynamic_pointer_cast<const lirka::aux::MatData>(mShown.front().data);
  if (!matrix)
    return;
  // The lock covers just this one reading and is released before the menu is built.
  QReadLocker locker(&matrix->getLock());
  const unsigned int dimensionality = matrix->getDimensionality();
  locker.unlock();
  for (const Choice& choice : CHOICES)
    if (choice.dimensionality == dimensionality)
      menu->addAction(choice.text, [this, choice] { choose(choice.plotClass); });
}

// open() may fall back to another class or fail, so the class in use before and after is compared,
// not the one asked for. Only a real change is signalled.
void LabeledPlot::choose(const std::string& plotClass)
{
  const std::string former = mPlotClass;
  open(plotClass);
  if (mPlotClass != former)
    Q_EMIT settingChosen();
}

void LabeledPlot::open(const std::string& plotClass)
{
  // mContent has to be null before anything can throw, since showText() deletes it again. mPlot
  // pointed to the same widget and is cleared with it.
  delete std::exchange(mContent, nullptr);
  mPlot = nullptr;
  try
  {
    openContained(plotClass);
  }
  catch (const lirka::aux::ExceptionBase& error)
  {
    showText("Could not open plot. Hover over this text for details.", error.exceptionInfo());
  }
  updateTitle();
}

void LabeledPlot::openContained(const std::string& plotClass)
{
  std::list<lirka::aux::gui::Glimpse> glimpses;
  for (const Shown& shown : mShown)
    glimpses.emplace_back(shown.data);
  const auto declaration = findDeclaration(mShown.front().data, plotClass);
  if (!declaration)
    return showText("Could not open plot: no known plot for type.", "");
  // remove() passes mPlotClass itself as the argument, so plotClass must not be read after this
  // assignment.
  mPlotClass = declaration->getClassName();
  // Also replaces an empty or unavailable class in the entry by the one really used.
  mShown.front().entry->setPlotDeclaration(mPlotClass);
  mPlot = declaration->createPlot();
  connect(
    mPlot, &lirka::aux::gui::PlotInterface::dataChanged, this,
    [this] {
      // Checked on arrival, because data may have been removed while the signal was queued; a
      // single one has nothing to differ from.
      if (mShown.size() > 1)
        Q_EMIT dataDiffer();
    },
    Qt::QueuedConnection);
  connect(mPlot, &lirka::aux::gui::PlotInterface::settingChosen, this, &LabeledPlot::settingChosen);
  mContent = mPlot;
  mLayout->addWidget(mPlot, 1);
  mPlot->plotWhenPossible(mShown.front().data, mShown.front().title.toStdString());
  auto* const multiPlot = dynamic_cast<MultiPlotInterface*>(mPlot);
  bool showsAll = true;
  // Starts at 1, since the first is plotted already. If the second of three is accepted and the
  // third refused, the third's entry keeps its own class and dataDiffer() follows.
  for (size_t i = 1; i < mShown.size(); ++i)
    if (multiPlot && multiPlot->canAppend(mShown[i].data))
    {
      multiPlot->append(mShown[i].data, mShown[i].title.toStdString());
      mShown[i].entry->setPlotDeclaration(mPlotClass); // else it would open apart with its file
    }
    else
      showsAll = false;
  if (!showsAll) // queued, since the plot may end with it
    QMetaObject::invokeMethod(this, &LabeledPlot::dataDiffer, Qt::QueuedConnection);
}

// Also removes a plot that failed halfway through opening. mPlotClass is kept, so that remove()
// can try the same class again with the remaining data.
void LabeledPlot::showText(const QString& text, const std::string& details)
{
  delete mContent;
  mPlot = nullptr;
  auto* const label = new QLabel(text);
  label->setWordWrap(true);
  label->setToolTip(lirka::aux::gui::plainToolTip(details));
  mLayout->addWidget(mContent = label, 1);
}

/// A plot of several data names them in its legend.
void LabeledPlot::updateTitle() { mTitle->setText(mShown.size() == 1 ? mShown.front().title : ""); }

// Compares the pointers, not the contents: equal data in another object count as not shown.
bool LabeledPlot::shows(const ConstDataPtr& data) const
{
  return std::any_of(mShown.begin(), mShown.end(), [&](const Shown& shown) { return shown.data == data; });
}

/// What another slot gets, too, would lose its title there.
bool LabeledPlot::append(const ConstDataPtr& data, const QString& title, const PlotDataPtr& entry)
{
  const std::string plotClass = entry->getParameterAs<lirka::aux::StringParameter>("plotDeclaration")->getValue();
  auto* const multiPlot = dynamic_cast<MultiPlotInterface*>(mPlot);
  if (multiPlot)
    multiPlot->lookAgain(); // It may still say that there is nothing.
  // An entry that remembers another class is refused, so that it can get a plot of its own; one
  // without a class joins any plot that can take it. On refusal, neither mShown nor the entry has
  // changed.
  if (!multiPlot || shows(data) || (!plotClass.empty() && plotClass != mPlotClass) || !multiPlot->canAppend(data))
    return false;
  multiPlot->append(data, title.toStdString());
  entry->setPlotDeclaration(mPlotClass); // for the file, as in openContained()
  mShown.push_back({data, title, entry});
  updateTitle();
  return true;
}

// Returns a null string for data that are not shown here.
QString LabeledPlot::titleOf(const ConstDataPtr& data) const
{
  const auto shown = std::find_if(mShown.begin(), mShown.end(), [&](const Shown& entry) { return entry.data == data; });
  return shown == mShown.end() ? QString() : shown->title;
}

void LabeledPlot::rename(const ConstDataPtr& data, const QString& title)
{
  const auto shown = std::find_if(mShown.begin(), mShown.end(), [&](const Shown& entry) { return entry.data == data; });
  if (shown == mShown.end() || shown->title == title)
    return;
  shown->title = title;
  if (auto* const multiPlot = dynamic_cast<MultiPlotInterface*>(mPlot))
    multiPlot->append(data, title.toStdString()); // which names what is shown already
  updateTitle();
}

void LabeledPlot::remove(const ConstDataPtr& data)
{
  const auto isIt = [&](const Shown& shown) { return shown.data == data; };
  mShown.erase(std::remove_if(mShown.begin(), mShown.end(), isIt), mShown.end());
  // open() needs a first element, so the old content stays, and the owner can tell by isEmpty()
  // that this plot is done.
  if (mShown.empty())
    return;
  auto* const multiPlot = dynamic_cast<MultiPlotInterface*>(mPlot);
  // A plot that cannot let go of single data is opened afresh with the rest, whose first element
  // then leads.
  if (multiPlot && multiPlot->canDetach(data))
    multiPlot->detach(data);
  else
    open(mPlotClass);
  updateTitle();
}
}

#include "processing/gui/moc_LabeledPlot.cpp"
