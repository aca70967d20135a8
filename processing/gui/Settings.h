#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/SettingsFile.h"
#include "auxiliaries/Singleton.h"

#include <QColor>
#include <QObject>
#include <QPoint>

class QDockWidget;
class QMainWindow;

namespace lirka::aux
{
class DirectoryParameter;
template<class T> class SetParameter;
template<class T> class VectorParameter;
}

namespace lirka::proc::gui
{
/// The editor's preferences and window layout, kept in a file beside that of the global settings. For the GUI thread.
/// Reached through Singleton<gui::Settings>::getInstance(). Problems with the file go to the log only.
class Settings : public QObject, public aux::Configurable
{
  Q_OBJECT

public:
  /// How new items of steps look.
  class StepDisplayMode : public aux::EnumType<StepDisplayMode>
  {
  public:
    static constexpr unsigned int ICON_ONLY = 0;
    static constexpr unsigned int TEXT_FOR_LOOPED = 1;
    static constexpr unsigned int ICON_AND_TEXT = 2;

    static std::string prefix() { return "lirka::proc::gui::Settings::StepDisplayMode::"; }
    static void construct(aux::EnumBase& table);
  };

  /// What is kept of one dock or tool window.
  class DockSettings : public aux::Configurable
  {
  public:
    explicit DockSettings(bool isVisible);
    void storeDockWidget(QDockWidget* widget);
    void restoreDockWidget(QDockWidget* widget) const;

  private:
    const boost::intrusive_ptr<aux::BoolParameter> mVisible;
    const boost::intrusive_ptr<aux::BoolParameter> mFloating;
    const boost::intrusive_ptr<aux::StringParameter> mGeometry;
  };
  using DockSettingsPtr = boost::shared_ptr<DockSettings>;

  /// A colour that users name for groups and notes: "blue=rgb(110,110,255)".
  class UserDefinedColor
  {
  public:
    explicit UserDefinedColor(const std::string& text);
    const std::string& getName() const { return mName; }
    bool hasName() const { return !mName.empty(); }
    /// Grey, and an error in the log, for a malformed definition. Throws ConversionFailedException for a part that is
    /// no number.
    QColor toQColor() const;

  private:
    std::string mName;
    std::string mDefinition;
  };
  using UserDefinedColorPtr = boost::shared_ptr<UserDefinedColor>;

  /// News that each user reads once.
  struct OneTimeMessage
  {
    unsigned int mVersion;
    std::string mId;
    std::string mTitle;
    std::string mMessage;
  };
  using OneTimeMessagePtr = boost::shared_ptr<OneTimeMessage>;
  using OneTimeMessages = std::vector<OneTimeMessagePtr>;

  ~Settings() override;

  void load();
  void save();
  /// Keeps save() and the end of the process from writing the file.
  void disableWriting(bool disable) { mIsWritingDisabled = disable; }

  // The main window
  void storeMainWindow(QMainWindow* window);
  void restoreMainWindow(QMainWindow* window) const;
  DockSettingsPtr logSettings() const { return mLog; }
  DockSettingsPtr stepsSettings() const { return mSteps; }
  DockSettingsPtr toolsSettings() const { return mTools; }
  DockSettingsPtr propertiesSettings() const { return mProperties; }
  /// Never stored.
  DockSettingsPtr coPYSettings() const { return mCopy; }
  DockSettingsPtr getNamedDockSettings(const std::string& name) const;
  /// Plot windows keep their places relative to it.
  QPoint getIdeSize() const { return mIdeSize; }
  void setIdeSize(QPoint size) { mIdeSize = size; }

  // Preferences
  bool useGraphicsItemShadowEffects() const;
  void setUseGraphicsItemShadowEffects(bool use);
  unsigned int getDefaultDisplayMode() const;
  bool snapToGrid() const;
  void snapToGrid(bool snap);
  double getSnapGridSize() const { return 14; }
  bool getHighlightConnections() const;
  bool getHighlightHoveredConnections() const;
  bool getDataSlotScalingEnabled() const;
  double getDataSlotScaling() const;
  double getDataSlotScalingSensitivity() const;
  bool isAutoSaving() const;
  unsigned int getAutoSaveInterval() const;
  bool getUseDynamicFieldIcons() const;
  bool getUndoRedoAutoMacro() const;
  bool getElementListShowsDeprecated() const;
  void setElementListShowsDeprecated(bool show);
  boost::intrusive_ptr<aux::BoolParameter> getElementListShowsDeprecatedParameter() const { return mShowsDeprecated; }

  // Files
  boost::intrusive_ptr<aux::DirectoryParameter> getExperimentDialogDirectory() const;
  boost::intrusive_ptr<aux::DirectoryParameter> lastArchitectureLoadDialogDirectory() const;
  boost::intrusive_ptr<aux::DirectoryParameter> lastArchitectureExportDialogDirectory() const;
  /// The newest is the last.
  boost::intrusive_ptr<aux::VectorParameter<std::string>> getArchitectureFileHistory() const;
  void appendArchitectureFileToHistory(const std::string& path);

  // The palette
  std::vector<std::string> getFavedElements() const;
  bool isFavoriteElement(const std::string& id) const;
  void setFavorite(const std::string& id, bool isFavorite);
  std::vector<std::string> getHiddenElements() const;
  bool isHiddenElement(const std::string& id) const;
  void setHidden(const std::string& id, bool isHidden, bool emitSignal);
  void toggleHidden(const std::string& id);
  std::string getHiddenPreset() const;
  void setHiddenPreset(const std::string& preset);
  void emitHiddenElementsChangedSignal() { Q_EMIT hiddenElementsChanged(); }
  void emitElementListViewResetSignal() { Q_EMIT elementListViewReset(); }

  const std::vector<UserDefinedColorPtr>& getUserDefinedColors() const { return mColors; }
  OneTimeMessages getUnreadOneTimeMessages() const;
  /// All, the newest first.
  OneTimeMessages getRecentOneTimeMessages() const;
  void markAsRead(const OneTimeMessages& messages);

Q_SIGNALS:
  void elementFavoritesChanged();
  void hiddenElementsChanged();
  void elementListViewReset();

private Q_SLOTS:
  void userDefinedColorStringsChanged();

private:
  friend class aux::Singleton<Settings>;
  using BoolPtr = boost::intrusive_ptr<aux::BoolParameter>;
  using DoublePtr = boost::intrusive_ptr<aux::DoubleParameter>;
  using DirectoryPtr = boost::intrusive_ptr<aux::DirectoryParameter>;
  using ListPtr = boost::intrusive_ptr<aux::VectorParameter<std::string>>;

  Settings();
  aux::ConfigurablePtr addNode(const std::string& name);
  DockSettingsPtr addDock(const std::string& name, bool isVisible);
  /// Also a part of the file that cannot be read leaves everything usable.
  void report(const std::string& text) const;

  bool mIsWritingDisabled = false;
  aux::SettingsFile mFile{"processingGui"};
  QPoint mIdeSize;
  std::vector<UserDefinedColorPtr> mColors;
  std::map<std::string, DockSettingsPtr> mNamedDockSettings;

  // In the order of the file
  const boost::intrusive_ptr<aux::StringParameter> mMainWindowGeometry;
  const boost::intrusive_ptr<aux::StringParameter> mMainWindowState;
  const aux::ConfigurablePtr mUi;
  const DockSettingsPtr mLog, mCopy, mSteps, mTools, mProperties;
  const aux::ConfigurablePtr mSlotGrowth;
  const BoolPtr mSlotsGrow;
  const DoublePtr mSlotFactor, mSlotSensitivity;
  const BoolPtr mAutosave;
  const boost::intrusive_ptr<aux::UIntParameter> mAutosaveInterval;
  const BoolPtr mDynamicFieldIcons, mSnapToGrid, mShowsDeprecated, mHighlightsSelected, mHighlightsHovered, mMergesUndo;
  const aux::ConfigurablePtr mDisplay;
  const BoolPtr mShadows;
  const boost::intrusive_ptr<aux::EnumParameter> mDisplayMode;
  const aux::ConfigurablePtr mFiles;
  const boost::intrusive_ptr<aux::UIntParameter> mHistorySize;
  const DirectoryPtr mExperimentDirectory, mLoadDirectory, mExportDirectory;
  const ListPtr mFileHistory, mColorTexts, mFavorites, mHidden;
  const boost::intrusive_ptr<aux::StringParameter> mHiddenPreset;
  const boost::intrusive_ptr<aux::SetParameter<std::string>> mReadMessages;
};
}

namespace lirka::aux
{
extern template class Singleton<proc::gui::Settings>;
}
