#pragma once

#include "processing/gui/classes.h"

#include <QMainWindow>

namespace lirka::aux
{
class CommandLineParser;
}

namespace lirka::proc::undoRedo
{
class UndoStack;
}

namespace lirka::proc::gui
{
/// The main window of the editor. Only its own sources and the application include this header.
class Ide : public QMainWindow
{
  Q_OBJECT

public:
  explicit Ide(const lirka::aux::CommandLineParser& parser);
  ~Ide() override;

  static void addCommandLineOptionsTo(lirka::aux::CommandLineParser& parser);
  static undoRedo::UndoStack* pUndoStack; // null without a main window
  View* getArchitectureView() const { return mpProcessingDrawer; }

public Q_SLOTS:
  void newFile();
  void load();
  void loadFile(const QString& path);
  bool save();
  bool saveAs();

protected:
  void closeEvent(QCloseEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

private:
  using GroupItemPtr = boost::shared_ptr<Group>;

  void buildMenus();
  GroupItemPtr makeRootItem();
  void setGroup(const GroupItemPtr& item);
  void displayFilename(const QString& name);
  bool checkSave();
  void toggleRunning();

  View* const mpProcessingDrawer;
  lirka::proc::aux::gui::Configurable* const mpPropertyTable;
  GroupItemPtr mGroup;
  bool mMayOverwrite = true; // false for a file that could be read only in part
};
}
