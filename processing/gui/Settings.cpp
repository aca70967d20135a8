/*
 * Keeps the editor's preferences as a tree of named parameters that one file stores. The
 * constructor builds the tree with its defaults and only then loads the file, so that the stored
 * values find their parameters. Most getters and setters pass straight through to a parameter.
 * Changes of the favorites reach the palette through the parameter's own signal, those of hidden
 * elements through setHidden(). Errors while loading or saving go to the log, and the destructor
 * hands the tree over for a last write unless writing is disabled.
 */
#include "processing/gui/Settings.h"

#include "auxiliaries/DirectoryParameter.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/SetParameter.h"
#include "auxiliaries/contains.h"
#include "auxiliaries/lockedValue.h"
#include "processing/gui/dynamicFieldIcons.h"

#include <QMainWindow>
#include <boost/filesystem/operations.hpp>
#include <boost/property_tree/json_parser.hpp>
#include <iostream>

namespace lirka::aux
{
// The header declares this instantiation extern, so other translation units link to the one made
// here.
template class Singleton<proc::gui::Settings>;
}

namespace lirka::proc::gui
{
using namespace aux;

namespace
{
// Defaults in the form that UserDefinedColor takes: a name, an equals sign and the definition.
const std::vector<std::string> COLORS = {"blue=rgb(110,110,255)",    "red=rgb(255,110,110)",
                                         "green=rgb(110,255,110)",   "cyan=rgb(110,255,255)",
                                         "magenta=rgb(255,110,255)", "yellow=rgb(255,255,110)"};
const std::vector<std::string> FAVORITES = {"lirka.dynamics.NeuralField",          "node",
                                            "lirka.processing.StaticGain",         "lirka.processing.steps.Convolution",
                                            "lirka.processing.Projection",         "lirka.processing.Resize",
                                            "lirka.processing.steps.Sum",          "lirka.processing.sources.Boost",
                                            "lirka.processing.sources.GaussInput", "lirka.processing.steps.Component"};

using Strings = VectorParameter<std::string>;
}

// A further mode needs both a constant in the class and a row here.
void Settings::StepDisplayMode::construct(EnumBase& table)
{
  table.def({ICON_ONLY, "ICON_ONLY", "icon only"});
  table.def({TEXT_FOR_LOOPED, "TEXT_FOR_LOOPED", "text for looped steps"});
  table.def({ICON_AND_TEXT, "ICON_AND_TEXT", "icon and text"});
}

// Members are initialised in the order in which the header declares them, whatever the order here.
// A node must therefore be declared above its parameters: mSlotFactor takes mSlotGrowth.get(), and
// addDock() needs mUi. The strings are the keys of the tree, and SettingsDialog looks some of them
// up by path, so a renamed key must be changed there too and no longer matches files already
// written. mCopy is created without addDock() and so stays outside the tree.
Settings::Settings()
  : mMainWindowGeometry(new StringParameter(this, "mainWindowGeometry", "")),
    mMainWindowState(new StringParameter(this, "mainWindowState", "")),
    mUi(addNode("ui")),
    mLog(addDock("log", true)),
    mCopy(boost::make_shared<DockSettings>(true)),
    mSteps(addDock("steps", true)),
    mTools(addDock("tools", true)),
    mProperties(addDock("properties", true)),
    mSlotGrowth(addNode("slot growth")),
    mSlotsGrow(new BoolParameter(mSlotGrowth.get(), "enabled", true)),
    mSlotFactor(new DoubleParameter(mSlotGrowth.get(), "factor", 1.3, 1)),
    mSlotSensitivity(new DoubleParameter(mSlotGrowth.get(), "sensitivity", 10, 1)),
    mAutosave(new BoolParameter(mUi.get(), "autosave", true)),
    mAutosaveInterval(new UIntParameter(mUi.get(), "autosave interval", 600, 1)),
    mDynamicFieldIcons(new BoolParameter(mUi.get(), "use dynamic field icons", true)),
    mSnapToGrid(new BoolParameter(mUi.get(), "snapToGrid", false)),
    mShowsDeprecated(new BoolParameter(mUi.get(), "show deprecated steps in elemen list", false)),
    mHighlightsSelected(new BoolParameter(mUi.get(), "highlight connections of selected steps", true)),
    mHighlightsHovered(new BoolParameter(mUi.get(), "highlight connections of data slots when hovering", true)),
    mMergesUndo(new BoolParameter(mUi.get(), "simultaneous undo operations", true)),
    mDisplay(addNode("displaySettings")),
    mShadows(new BoolParameter(mDisplay.get(), "useGraphicsItemShadowEffects", false)),
    mDisplayMode(new EnumParameter(mDisplay.get(), "default step display mode", StepDisplayMode::typePtr(),
                                   StepDisplayMode::TEXT_FOR_LOOPED)),
    mFiles(addNode("fileHistory")),
    mHistorySize(new UIntParameter(mFiles.get(), "maximum history size", 10)),
    mExperimentDirectory(new DirectoryParameter(mFiles.get(), "experiment dialog director", "")),
    mLoadDirectory(new DirectoryParameter(mFiles.get(), "lastArchitectureLoadDialogDirectory", "")),
    mExportDirectory(new DirectoryParameter(mFiles.get(), "lastArchitectureExportDialogDirectory", "")),
    mFileHistory(new Strings(mFiles.get(), "architectureFileHistory", {})),
    mColorTexts(new Strings(this, "user-defined colors", COLORS)),
    mFavorites(new Strings(this, "favorite elements", FAVORITES)),
    mHidden(new Strings(this, "hidden elements", {})),
    mHiddenPreset(new StringParameter(this, "preset hidden", "all")),
    mReadMessages(new SetParameter<std::string>(this, "read one-time messages", {}))
{
  Singleton<Log>::getInstance(); // The destructor reports to it.
  // These docks start hidden. They have to join the tree before load(), or their stored values
  // would have no place to go.
  for (const char* name :
       {"boost control", "thread control", "auto position steps", "architecture consistency check", "undo redo stack"})
    mNamedDockSettings[name] = addDock(name, false);
  connect(mFavorites.get(), &Parameter::valueChanged, this, &Settings::elementFavoritesChanged);
  // The flag behind useDynamicFieldIcons() is separate from the parameter and has to be kept equal
  // to it.
  connect(mDynamicFieldIcons.get(), &Parameter::valueChanged, this,
          [this] { useDynamicFieldIcons() = getUseDynamicFieldIcons(); });
  // Comes after the connections and the last addDock(). The state noted next thus includes what
  // the file has supplied.
  load();
  mFile.noteState(*this);
}

Settings::~Settings()
{
  if (!mIsWritingDisabled)
    mFile.writeAtExit(*this);
}

// Adds an empty inner node below the root. Its name becomes the first part of a parameter's path,
// as in "slot growth.factor".
ConfigurablePtr Settings::addNode(const std::string& name)
{
  const auto node = boost::make_shared<Configurable>();
  addConfigurableChild(name, node);
  return node;
}

// Docks hang below mUi rather than the root, so this must not be called before mUi is set.
Settings::DockSettingsPtr Settings::addDock(const std::string& name, bool isVisible)
{
  const auto dock = boost::make_shared<DockSettings>(isVisible);
  mUi->addConfigurableChild(name, dock);
  return dock;
}

// The file

void Settings::load()
{
  // The parser's error also derives from std::exception, so its handler must come first. After
  // either error the parameters keep what they hold by then, and the two lines at the end still
  // run.
  try
  {
    // This mutes the signals of Settings, such as elementFavoritesChanged(), but not those of the
    // parameters, whose connected lambdas still run. It ends with the try block, also when reading
    // throws.
    const QSignalBlocker blocker(this); // Reading announces every parameter, and the palette follows changes only.
    mFile.read(*this);
  }
  catch (const boost::property_tree::json_parser_error& error)
  {
    if (boost::filesystem::exists(mFile.path())) // else there is none yet
      report("Error reading framework gui settings: " + std::string(error.what()));
  }
  catch (const std::exception& error) // from a parameter that refuses its value
  {
    report("The editor's settings could only be read in part: " + std::string(error.what()));
  }
  // Both are derived from parameters and are refreshed here even if no file was read, since a
  // default that stays as it is announces no change.
  useDynamicFieldIcons() = getUseDynamicFieldIcons();
  userDefinedColorStringsChanged();
}

// Does nothing while writing is disabled. A failed write is logged and the caller is not told.
void Settings::save()
{
  if (mIsWritingDisabled)
    return;
  try
  {
    mFile.write(*this);
  }
  catch (const std::exception& error)
  {
    report("Error saving framework gui settings: " + std::string(error.what()));
  }
}

void Settings::report(const std::string& text) const
{
  Singleton<Log>::getInstance()->warning(text, "lirka::proc::gui::Settings");
}

// The main window

void Settings::storeMainWindow(QMainWindow* window)
{
  // Qt returns binary data. Hexadecimal digits turn it into plain text that a string parameter can
  // hold, and restoreMainWindow() reverses this.
  mMainWindowState->setValue(window->saveState().toHex().toStdString());
  mMainWindowGeometry->setValue(window->saveGeometry().toHex().toStdString());
}

void Settings::restoreMainWindow(QMainWindow* window) const
{
  const auto bytesOf = [](const StringParameter& text) {
    return QByteArray::fromHex(QByteArray::fromStdString(text.getValue()));
  };
  // State and geometry are restored independently: if one is refused, the other is still tried. A
  // refusal is merely printed.
  if (!window->restoreState(bytesOf(*mMainWindowState)))
    std::cout << "Could not restore state of the main window." << std::endl;
  if (!window->restoreGeometry(bytesOf(*mMainWindowGeometry)))
    std::cout << "Could not restore geometry of the main window." << std::endl;
}

Settings::DockSettingsPtr Settings::getNamedDockSettings(const std::string& name) const
{
  // Looks the name up without creating an entry, so only names registered in the constructor are
  // valid.
  const auto iter = mNamedDockSettings.find(name);
  LIRKA_ASSERT(iter != this->mNamedDockSettings.end());
  return iter->second;
}

// Preferences

bool Settings::useGraphicsItemShadowEffects() const { return mShadows->getValue(); }
void Settings::setUseGraphicsItemShadowEffects(bool use) { mShadows->setValue(use); }
unsigned int Settings::getDefaultDisplayMode() const { return mDisplayMode->getValue(); }
bool Settings::snapToGrid() const { return mSnapToGrid->getValue(); }
void Settings::snapToGrid(bool snap) { mSnapToGrid->setValue(snap); }
bool Settings::getHighlightConnections() const { return mHighlightsSelected->getValue(); }
bool Settings::getHighlightHoveredConnections() const { return mHighlightsHovered->getValue(); }
bool Settings::getDataSlotScalingEnabled() const { return mSlotsGrow->getValue(); }
double Settings::getDataSlotScaling() const { return mSlotFactor->getValue(); }
double Settings::getDataSlotScalingSensitivity() const { return mSlotSensitivity->getValue(); }
bool Settings::isAutoSaving() const { return mAutosave->getValue(); }
unsigned int Settings::getAutoSaveInterval() const { return mAutosaveInterval->getValue(); }
bool Settings::getUseDynamicFieldIcons() const { return mDynamicFieldIcons->getValue(); }
bool Settings::getUndoRedoAutoMacro() const { return mMergesUndo->getValue(); }
bool Settings::getElementListShowsDeprecated() const { return mShowsDeprecated->getValue(); }
void Settings::setElementListShowsDeprecated(bool show) { mShowsDeprecated->setValue(show); }

// Files

Settings::DirectoryPtr Settings::getExperimentDialogDirectory() const { return mExperimentDirectory; }
// Like its neighbours, this hands out the parameter itself and not its value, so what a caller
// sets there becomes part of the stored settings.
Settings::DirectoryPtr Settings::lastArchitectureLoadDialogDirectory() const { return mLoadDirectory; }
Settings::DirectoryPtr Settings::lastArchitectureExportDialogDirectory() const { return mExportDirectory; }
Settings::ListPtr Settings::getArchitectureFileHistory() const { return mFileHistory; }

// Moves a path to the end, or adds it there, and drops the oldest entries beyond the maximum. With
// the history a, b, c, appending a gives b, c, a.
void Settings::appendArchitectureFileToHistory(const std::string& path)
{
  // All changes are made to a copy, so that the parameter is set just once and never holds a
  // half-updated list.
  std::vector<std::string> files = mFileHistory->getValue();
  files.erase(std::remove(files.begin(), files.end(), path), files.end());
  files.push_back(path);
  const size_t most = mHistorySize->getValue();
  // With 11 files and a maximum of 10, the first one goes. The check is needed because with fewer
  // files than the maximum, end() minus the maximum would lie before begin(). A maximum of 0
  // empties the list.
  if (files.size() > most)
    files.erase(files.begin(), files.end() - static_cast<std::ptrdiff_t>(most));
  mFileHistory->setValue(files);
}

// The palette

std::vector<std::string> Settings::getFavedElements() const { return mFavorites->getValue(); }
bool Settings::isFavoriteElement(const std::string& id) const { return contains(mFavorites->getValue(), id); }

// Adds an id only if it is missing, so repeated calls create no duplicates. There is no signal to
// emit here, because the constructor forwards the parameter's valueChanged as
// elementFavoritesChanged().
void Settings::setFavorite(const std::string& id, bool isFavorite)
{
  if (!isFavorite)
    mFavorites->eraseAll(id);
  else if (!isFavoriteElement(id))
    mFavorites->pushBack(id);
}

std::vector<std::string> Settings::getHiddenElements() const { return mHidden->getValue(); }
bool Settings::isHiddenElement(const std::string& id) const { return contains(mHidden->getValue(), id); }

// Hiding an element that is already hidden returns early, without a duplicate and without a
// signal. Showing one has no such check and emits even if the id was not in the list. Callers that
// pass false for emitSignal can announce several changes together with
// emitHiddenElementsChangedSignal().
void Settings::setHidden(const std::string& id, bool isHidden, bool emitSignal)
{
  if (isHidden && isHiddenElement(id))
    return;
  if (isHidden)
    mHidden->pushBack(id);
  else
    mHidden->eraseAll(id);
  if (emitSignal)
    Q_EMIT hiddenElementsChanged();
}

void Settings::toggleHidden(const std::string& id) { setHidden(id, !isHiddenElement(id), true); }
std::string Settings::getHiddenPreset() const { return mHiddenPreset->getValue(); }
void Settings::setHiddenPreset(const std::string& preset) { mHiddenPreset->setValue(preset); }

// Rebuilds the whole list from the texts. getUserDefinedColors() returns a reference to this list,
// so iterators into it do not survive the call, while shared pointers copied from it keep their
// former colour.
void Settings::userDefinedColorStringsChanged()
{
  mColors.clear();
  for (const std::string& text : mColorTexts->getValue())
    mColors.push_back(boost::make_shared<UserDefinedColor>(text));
}
}

#include "processing/gui/moc_Settings.cpp"
