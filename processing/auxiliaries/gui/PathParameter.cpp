#include "auxiliaries/PathParameter.h"

#include "auxiliaries/DirectoryParameter.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>

namespace lirka::proc::undoRedo::commands
{
/// Lets a path be stored relative to the architecture, or absolute.
using ToggleRelativePath = ChangeParameterValue<lirka::aux::PathParameter::PathMode, lirka::aux::PathParameter>;

template<>
void ToggleRelativePath::set(lirka::aux::PathParameter& parameter, const lirka::aux::PathParameter::PathMode& mode)
{
  parameter.setPathMode(mode);
}
}

namespace lirka::proc::aux::gui
{
using Path = lirka::aux::PathParameter;
using undoRedo::commands::changeValue;

/// Shows a path, lets users browse for another one, and says whether it is stored relative to the architecture.
class PathParameter : public Parameter
{
protected:
  PathParameter()
    : mLine(new QLineEdit),
      mRelative(new QCheckBox("use relative path?")),
      mBrowse(new QPushButton("..."))
  {
    auto* const layout = new QGridLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    mLine->setReadOnly(true);
    mBrowse->setMaximumWidth(30);
    layout->addWidget(mLine, 0, 0);
    layout->addWidget(mBrowse, 0, 1);
    layout->addWidget(mRelative, 1, 0, 1, 2);
    connect(mBrowse, &QPushButton::clicked, this, &PathParameter::browseClicked);
    connect(mRelative, &QCheckBox::clicked, this, [this](bool isRelative) {
      changeValue<Path::PathMode, Path>(
        edit(), edit().getPathMode(),
        isRelative ? Path::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY : Path::PATH_MODE_ABSOLUTE, this);
    });
    connect(lirka::aux::Singleton<lirka::aux::Settings>::getInstance().get(),
            &lirka::aux::Settings::currentArchitectureFileChanged, this, [this] { valueChanged(); });
  }

  Path& edit() const { return static_cast<Path&>(*getParameter()); }
  void valueChanged() override
  {
    mLine->setText(textOf(edit()));
    mLine->setToolTip(mLine->text()); // which seldom has room for all of it
    mRelative->setChecked(edit().getPathMode() == Path::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY);
  }
  virtual QString textOf(const Path& path) const { return QString::fromStdString(path.getPath(false)); }
  /// Asks for another path, in front of a window. Empty when the user has cancelled it.
  virtual QString browse(QWidget* window, const QString& from) const = 0;

  QLineEdit* const mLine;
  QCheckBox* const mRelative;
  QPushButton* const mBrowse;

private:
  /// The files of a folder that users have renamed lie near the architecture rather than in their home.
  static QString getStart(const Path& path)
  {
    const QFileInfo file(QString::fromStdString(path.getAbsolutePath()));
    return file.dir().exists() ? file.filePath()
                               : lirka::aux::getCurrentArchitectureDirectory().filePath(file.fileName());
  }
  /// While users browse, the pane may exchange its editors.
  void browseClicked()
  {
    const lirka::aux::ParameterPtr parameter = getParameter();
    const QPointer<QWidget> main = window();
    auto& path = static_cast<Path&>(*parameter);
    const QString chosen = browse(main, getStart(path));
    if (!chosen.isEmpty())
      changeValue<QDir, Path>(path, QDir(QString::fromStdString(path.getPath(true))), QDir(chosen), main);
  }
};

class FileParameter : public PathParameter
{
  lirka::aux::FileParameter& editFile() const { return static_cast<lirka::aux::FileParameter&>(edit()); }
  void propertiesChanged() override
  {
    const bool isConstant = getParameter()->isConstant();
    mLine->setEnabled(!isConstant);
    mBrowse->setEnabled(!isConstant);
  }
  void valueChanged() override
  {
    PathParameter::valueChanged();
    mRelative->setEnabled(!editFile().isPathModeConstant());
  }
  /// A file that has not been chosen yet is the directory in which to look for it.
  QString textOf(const Path& path) const override
  {
    const bool isChosen = !QFileInfo(QString::fromStdString(path.getAbsolutePath())).isDir();
    return isChosen ? PathParameter::textOf(path) : "";
  }
  QString browse(QWidget* window, const QString& from) const override
  {
    if (editFile().getMode() == lirka::aux::FileParameter::WRITE)
      return QFileDialog::getSaveFileName(window, "Select a file to write", from);
    return QFileDialog::getOpenFileName(window, "Select a file to read", from, "", nullptr,
                                        QFileDialog::DontUseNativeDialog);
  }
};

class DirectoryParameter : public PathParameter
{
  QString browse(QWidget* window, const QString& from) const override
  {
    return QFileDialog::getExistingDirectory(window, "Select a directory", from);
  }
};

namespace
{
[[maybe_unused]] const bool areRegistered = registerEditor<lirka::aux::DirectoryParameter, DirectoryParameter>()
                                            && registerEditor<lirka::aux::FileParameter, FileParameter>();
}
}
