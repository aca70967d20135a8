#pragma once

#include "processing/experiment/pointers.h"
#include "processing/gui/KnownContent.h"
#include "processing/gui/classes.h"

#include <QWidget>
#include <boost/property_tree/ptree.hpp>
#include <memory>

namespace Ui
{
class ExperimentDialog;
}

namespace lirka::proc::gui
{
class Ide;

/// The editor's window for one experiment with the architecture that the editor shows. Closing it only hides it; the
/// experiment runs on. Tell it by updateGroup() when the editor has got another architecture.
class ExperimentDialog : public QWidget
{
  Q_OBJECT

public:
  explicit ExperimentDialog(Ide* ide);
  ~ExperimentDialog() override;

  const experiment::ExperimentPtr& getExperiment() const { return mExperiment; }
  void updateGroup();
  /// Reads a file; when it cannot be read, the present experiment stays as it is.
  void loadFile(const QString& fileName);
  void saveFile(const QString& path);
  /// Calls what gives the architecture its file. What the experiment stores beside the former one goes beside this one
  /// from then on: an architecture and its copy would replace each other's.
  void followArchitecture(const std::function<void()>& name);
  /// Asks before it ends a run; false when users want it to go on.
  bool stopExperiment();
  /// Asks what becomes of changes that no file holds; false when users want to go on with them.
  bool checkSave();

public Q_SLOTS:
  /// Shows the sequences anew.
  void redraw();

private:
  void connectForm();
  aux::ConfigurationNode getState() const;
  /// As it would be with the architecture that was open when it was saved.
  aux::ConfigurationNode getComparableState() const;
  /// Whether users have changed nothing since it was saved.
  bool isUnchanged() const;
  void rememberSaved();
  /// Asks before names of another architecture than its own get into the file: the experiment follows what users
  /// rename.
  bool mayTakeNamesOfOthers(const QString& fileName);
  void setExperiment(const experiment::ExperimentPtr& experiment);
  void createExperiment(const std::string& name, const std::string& fileName);
  void createNewExperiment();
  void fillForm();
  void load();
  bool save();
  bool saveAs();
  void addActionSequence();
  void addPanelFor(const experiment::ActionSequencePtr& sequence);
  /// Looks up all elements that the sequences name; while the experiment runs, after its end.
  void lookUpElements();
  void runExperiment();
  void experimentRunning();
  void trialNumberChanged();
  void timeUpdate();

  Ide* const mIde;
  const std::unique_ptr<Ui::ExperimentDialog> mForm;
  experiment::ExperimentPtr mExperiment;
  // When it was last read, saved or made
  aux::ConfigurationNode mSavedState;
  aux::ConfigurationNode mStateElsewhere; // the same, but adapted to the steps of another architecture
  QString mSavedFolder;    // of the architecture
  std::string mNameInFile; // That of a colleague stays, since each one who shares the file has it elsewhere.
  KnownContent mKnownContent;
  bool mIsLookUpPostponed = false;
};
}
