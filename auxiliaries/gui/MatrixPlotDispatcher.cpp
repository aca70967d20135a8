/*
 * Shows a matrix in a plot chosen by its dimensionality and replaces that plot when it no longer
 * suits the data. plot() stores the matrix and its title, and createWidget() makes either the plot
 * or a button with an explanation. While something is missing, a timer calls lookAgain() every 200
 * ms. A plot's dataChanged() signal or a press of the button leads to processChangedData(), which
 * saves the settings, plots again and restores them. Data that does not fit beside the first waits
 * in mLeftOut.
 */
#include "auxiliaries/gui/MatrixPlotDispatcher.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/contains.h"
#include "auxiliaries/gui/Glimpse.h"
#include "auxiliaries/gui/toMatData.h"

namespace lirka::aux::gui
{
MatrixPlotDispatcher::MatrixPlotDispatcher(const std::string& name, const std::string& place,
                                           const std::vector<CreatePlot>& plots, QWidget* parent)
  : PlotDispatcher(parent),
    mName(name),
    mPlace(place),
    mPlots(plots)
{}

bool MatrixPlotDispatcher::appendWhenPossible(ConstDataPtr data, const std::string& title)
{
  if (MultiPlotInterface::appendWhenPossible(data, title))
    return true;
  // The caller hears false, but the data is kept with its title, so that the timer can append it
  // later.
  mLeftOut.emplace_back(data, title);
  mWaiting.start(200, this);
  return false;
}

namespace
{
/// None for an empty matrix.
std::optional<unsigned int> readDimensionality(const MatData& data)
{
  return data.isEmpty() ? std::nullopt : std::make_optional(data.getDimensionality());
}
}

void MatrixPlotDispatcher::plot(ConstDataPtr data, const std::string& title)
{
  // The timer waited for the former data. createWidget() starts it again if this matrix cannot be
  // plotted either.
  mWaiting.stop();
  mData = toMatData(data, "Cannot cast to lirka::aux::MatData in lirka::aux::gui::" + mPlace + ".");
  mTitle = title;
  mLeftOut.clear();
  const Glimpse glimpse(mData);
  exchangeWidget(nullptr);
  exchangeWidget(createWidget());
}

QWidget* MatrixPlotDispatcher::createWidget()
{
  const MatData& data = Glimpse::of(*mData);
  // One lock covers the three reads, so that they describe the same state. It is released before a
  // plot is made, because a plot may lock the matrix itself, as MatrixSlicePlot3D does.
  QReadLocker lock(&data.getLock());
  const bool isEmpty = data.isEmpty();
  const unsigned int dimensionality = data.getDimensionality();
  const int dimensions = data.getData().dims;
  lock.unlock();
  if (isEmpty)
    return waitForData(" can not handle empty matrices.");
  if (!canPlot(dimensionality))
    return waitForData(" can not handle a matrix with the given dimensionality (" + std::to_string(dimensions) + ").");
  PlotInterface* const plot = mPlots[dimensionality](mData, mTitle);
  connect(plot, &PlotInterface::dataChanged, this, &MatrixPlotDispatcher::processChangedData);
  return plot;
}

bool MatrixPlotDispatcher::canPlot(unsigned int dimensionality) const
{
  // An index behind the end and a null entry both mean that there is no plot. With four entries, 3
  // can pass but 4 cannot.
  return dimensionality < mPlots.size() && mPlots[dimensionality];
}

QWidget* MatrixPlotDispatcher::waitForData(const std::string& problem)
{
  mDimensionality.emplace(mData, readDimensionality);
  mWaiting.start(200, this);
  return createButton(mName + problem);
}

void MatrixPlotDispatcher::timerEvent(QTimerEvent*)
{
  if (isVisible())
    lookAgain();
}

void MatrixPlotDispatcher::lookAgain()
{
  // With a plot in place, only left-out data can be waiting. Without one, the matrix itself is
  // awaited, and an unknown dimensionality, as of an empty matrix, leaves the button where it is.
  if (getPlot())
    return appendLeftOut();
  const std::optional<unsigned int> dimensionality = mDimensionality ? mDimensionality->get() : std::nullopt;
  if (dimensionality && canPlot(*dimensionality))
    processChangedData();
}

void MatrixPlotDispatcher::appendLeftOut()
{
  // The predicate also appends. That works because remove_if calls it once for each entry, and
  // what it appends counts when canAppend() judges the next one.
  const auto isAppended = [this](const std::pair<ConstDataPtr, std::string>& entry) {
    const bool fits = isFree(*entry.first) && canAppend(entry.first);
    if (fits)
      append(entry.first, entry.second);
    return fits;
  };
  mLeftOut.erase(std::remove_if(mLeftOut.begin(), mLeftOut.end(), isAppended), mLeftOut.end());
  if (mLeftOut.empty())
    mWaiting.stop();
}

QWidget* MatrixPlotDispatcher::createButton(const std::string& explanation)
{
  auto* const button = new QPushButton;
  // Buttons do not wrap their own text.
  auto* const text = new QLabel(QString::fromStdString(explanation)
                                + "\nPress here to refresh the plot after you have changed the dimensionality.");
  text->setWordWrap(true);
  text->setAlignment(Qt::AlignCenter);
  // The label covers the button, so presses have to pass through it.
  text->setAttribute(Qt::WA_TransparentForMouseEvents);
  button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  (new QVBoxLayout(button))->addWidget(text);
  // Queued, because the slot exchanges the very button that is sending the signal.
  connect(button, &QPushButton::pressed, this, &MatrixPlotDispatcher::processChangedData, Qt::QueuedConnection);
  return button;
}

/// Nobody who could catch an exception waits for a signal, so it is shown instead.
void MatrixPlotDispatcher::processChangedData()
try
{
  // The settings live in the plot that plotAgain() replaces, so they are taken out before and put
  // back after.
  ConfigurationNode settings;
  writeConfiguration(settings);
  const bool showsAll = plotAgain();
  readConfiguration(settings);
  if (!showsAll)
    Q_EMIT dataChanged();
}
catch (const InvalidPlotData& problem)
{
  exchangeWidget(createButton(problem.getMessage()));
}

/// Pictures leave out the scaling that they take from their data, and histories have no parameters of their own.
bool MatrixPlotDispatcher::isSetting(const std::string& name) const
{
  // Needs a plot, and mSettingsMeanwhile as the present plot has just written it.
  // readConfiguration() sees to both.
  return mSettingsMeanwhile.count(name) > 0 || contains(getPlot()->listAllParameters(), name);
}

/// Users set up a plot once, not anew whenever its data was empty or of another kind for a moment, as while they
/// exchange a line, or until somebody sends it. Plots of other kinds have other settings.
void MatrixPlotDispatcher::readConfiguration(const ConfigurationNode& settings)
{
  mSettingsToCome.clear();
  mSettingsMeanwhile.clear();
  PlotDispatcher::writeConfiguration(mSettingsMeanwhile);
  // The name of the first entry alone decides whether the settings belong to the present plot.
  if (!getPlot() || settings.empty() || isSetting(settings.front().first))
    return PlotDispatcher::readConfiguration(settings);
  mSettingsOfKinds[settings.front().first] = settings;
  // Suppose that settings beginning with "a" meet a plot whose own begin with "b". They are filed
  // under "a", and those filed earlier under "b" are read instead. If there are none, the plot
  // stays as it is and the "a" settings wait in mSettingsToCome, which writeConfiguration() passes
  // on.
  const auto own = mSettingsOfKinds.find(mSettingsMeanwhile.empty() ? "" : mSettingsMeanwhile.front().first);
  if (own != mSettingsOfKinds.end())
    PlotDispatcher::readConfiguration(own->second);
  else
    mSettingsToCome = settings;
}

void MatrixPlotDispatcher::writeConfiguration(ConfigurationNode& node) const
{
  PlotDispatcher::writeConfiguration(node);
  if (!mSettingsToCome.empty() && node == mSettingsMeanwhile) // else users have set up what they see now
    node = mSettingsToCome;
}

bool MatrixPlotDispatcher::plotAgain()
{
  std::vector<ConstDataPtr> shown{mData};
  DataTitleMap titles{{mData, mTitle}};
  if (const MultiPlotInterface* const former = getMultiPlot())
  {
    // Both are copied, since plot() below replaces the plot that owns them.
    shown = former->getShown();
    titles = former->getDataTitleMap();
  }
  if (shown.empty())
    return true;
  // plot() clears mLeftOut, so the list is set aside first and put back together with whatever
  // does not fit any more.
  auto leftOut = std::move(mLeftOut);
  plot(shown.front(), titles.at(shown.front()));
  for (auto data = std::next(shown.begin()); data != shown.end(); ++data)
    if (canAppend(*data))
      append(*data, titles.at(*data));
    else
    {
      detach(*data);
      leftOut.emplace_back(*data, titles.at(*data));
    }
  mLeftOut = std::move(leftOut);
  if (!mLeftOut.empty())
    mWaiting.start(200, this);
  if (getPlot())
    appendLeftOut(); // else the owner would hear that some are missing just as they come back
  return mLeftOut.empty();
}
}
