/*
 * Builds a modal dialog whose rows are editors bound directly to the parameters of the editor's
 * and the global settings. Since edits take effect at once, the constructor first secures the
 * present state: the editor's settings in their file, the global ones in a property tree in
 * memory. Accepting saves both, and rejecting reads both back from where they were secured. The
 * pages come from static functions that assemble labelled groups with addGroup().
 */
#include "processing/gui/SettingsDialog.h"

#include "auxiliaries/DirectoryParameter.h"
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/gui/Settings.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/gui/Settings.h"
#include "processing/gui/StepManager.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>

namespace lirka::proc::gui
{
namespace
{
// Two classes are called Settings here. The namespaces are written out because within lirka::proc
// a plain aux would mean lirka::proc::aux.
boost::shared_ptr<lirka::aux::Settings> globalSettings()
{
  return lirka::aux::Singleton<lirka::aux::Settings>::getInstance();
}
boost::shared_ptr<Settings> editorSettings() { return lirka::aux::Singleton<Settings>::getInstance(); }

using Rows = std::vector<std::pair<const char*, lirka::aux::ParameterPtr>>;

// Creates one editor for each row and returns the form, so that callers can add a row of their own
// or reach into the finished ones.
QFormLayout* addGroup(QBoxLayout* page, const QString& title, const Rows& rows)
{
  auto* const group = new QGroupBox(title);
  auto* const form = new QFormLayout(group);
  form->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
  for (const auto& [label, parameter] : rows)
    form->addRow(label, lirka::proc::aux::gui::makeEditorFor(parameter, false, group));
  page->addWidget(group);
  return form;
}

/// Takes effect at once, and stays when the dialog is cancelled.
QComboBox* makePlotChoice()
{
  const auto settings = lirka::aux::Singleton<lirka::aux::gui::Settings>::getInstance();
  auto* const plots = new QComboBox;
  plots->addItem("lirka::aux::gui::ImagePlot");
  // For a box that cannot be edited, this selects an item only if its text matches. With any other
  // stored name the first item stays selected, and the setting is left as it is.
  plots->setCurrentText(QString::fromStdString(settings->getDefault2dMatDataPlot()));
  // The activated signal comes from the user's choice only, so the selection made above is not
  // written back.
  QObject::connect(plots, qOverload<int>(&QComboBox::activated),
                   [=] { settings->setDefault2dMatDataPlot(plots->currentText().toStdString()); });
  return plots;
}

// To be called last on a page, as the stretch takes up the free space and pushes the note to the
// bottom. The asterisk refers to labels that end in one.
void addNote(QBoxLayout* page)
{
  page->addStretch();
  page->addWidget(new QLabel("* changes only take effect after a restart of the application"));
}
}

SettingsDialog::SettingsDialog(QWidget* parent) : QDialog(parent)
{
  // Cancelling takes back no more than what is done here.
  editorSettings()->save();
  // Must be filled before the pages exist, because from then on their editors can change the
  // parameters.
  boost::property_tree::ptree before; // since there may be no file yet
  globalSettings()->writeConfiguration(before);
  setWindowTitle("Settings");
  setModal(true);
  resize(700, 491);
  auto* const layout = new QVBoxLayout(this);
  auto* const pages = new QTabWidget;
  pages->addTab(makeAuxiliariesPage(), "auxiliaries");
  pages->addTab(makeUserInterfacePage(), "user interface");
  pages->addTab(new StepManager, "manage steps");
  auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  layout->addWidget(pages);
  layout->addWidget(buttons);
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  connect(this, &QDialog::accepted, &SettingsDialog::changesAccepted);
  // The lambda needs its own copy of the tree: the local one is gone when the constructor returns,
  // long before the user decides. Escape and closing the window also end in rejected().
  connect(this, &QDialog::rejected, [before] { changesRejected(before); });
}

QWidget* SettingsDialog::makeAuxiliariesPage()
{
  auto* const page = new QWidget;
  auto* const layout = new QVBoxLayout(page);
  const auto settings = globalSettings();
  addGroup(layout, "Recorder Settings",
           {{"Recorder workspace", settings->getRecorderWorkspaceParameter()},
            {"Recording format", settings->getRecorderSerializationFormatParameter()}});
  addGroup(layout, "Python Settings", {{"Python Interpreter Path", settings->getPythonInterpreterPathParameter()}});
  // The group starts without rows because the plot choice is a plain combo box and not an editor
  // made for a parameter.
  addGroup(layout, "Plot settings", {})->addRow("Default 2d mat data plot", makePlotChoice());
  // The form's parent is the group box, in which the search finds the line edit of the only row.
  // The editor of this parameter must contain one, since the result is used without a check.
  addGroup(layout, "Yarp Settings", {{"Yarp Server IP Port", settings->getYarpConfigInfoParameter()}})
    ->parentWidget()
    ->findChild<QLineEdit*>()
    ->setPlaceholderText("XXX.XXX.XXX.XX YYYY");
  addNote(layout);
  return page;
}

QWidget* SettingsDialog::makeUserInterfacePage()
{
  auto* const page = new QWidget;
  auto* const layout = new QVBoxLayout(page);
  const auto settings = editorSettings();
  // A path is the node's name, a dot and the parameter's name, spelled exactly as in the
  // constructor of Settings, spaces included.
  const auto find = [&](const char* path) { return settings->getParameter(path); };
  // The tool tip goes to the label of row 0, so the graphics effects must remain the first row.
  addGroup(
    layout, "Display Settings",
    {{"Use Graphics Effects*", find("displaySettings.useGraphicsItemShadowEffects")},
     {"Default step display mode", find("displaySettings.default step display mode")},
     {"Highlight connections of selected steps", find("ui.highlight connections of selected steps")},
     {"Highlight connections when hovering over slots", find("ui.highlight connections of data slots when hovering")},
     {"Maximum number of log messages",
      lirka::aux::Singleton<lirka::aux::gui::Settings>::getInstance()->getMaximalNumberOfLogEntriesParameter()},
     {"Use Dynamic Field Icons", find("ui.use dynamic field icons")},
     {"Autosave architecture", find("ui.autosave")},
     {"Autosave Interval (seconds)", find("ui.autosave interval")}})
    ->itemAt(0, QFormLayout::LabelRole)
    ->widget()
    ->setToolTip("Note: these effects may lead to rendering errors. If you experience many such errors, disable these "
                 "effects.");
  addGroup(layout, "Slot item growth",
           {{"Enabled", find("slot growth.enabled")},
            {"Growth factor", find("slot growth.factor")},
            {"Sensitivity", find("slot growth.sensitivity")}});
  addGroup(layout, "Miscellaneous",
           {{"Undo individual changes of a parameter value at once", find("ui.simultaneous undo operations")}});
  addNote(layout);
  return page;
}

// The parameters already hold the new values, so only the files and the contact to the name server
// have to catch up.
void SettingsDialog::changesAccepted()
{
  editorSettings()->save();
  globalSettings()->save();
  globalSettings()->updateYarpNameServerContact();
}

void SettingsDialog::changesRejected(const boost::property_tree::ptree& before)
{
  // Reads back the file that the constructor saved. load() blocks the signals of Settings, which
  // is why the element list needs the explicit reset that follows.
  editorSettings()->load();
  editorSettings()->emitElementListViewResetSignal(); // Steps may have been hidden meanwhile.
  globalSettings()->readConfiguration(before);
}
}
