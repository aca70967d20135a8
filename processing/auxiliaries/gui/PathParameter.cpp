#include "auxiliaries/PathParameter.h"

#include "auxiliaries/DirectoryParameter.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/Settings.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QLineEdit>
#include <QPushButton>

namespace lirka::proc::aux::gui
{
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
    layout->addWidget(mRelative, 1, 0);
    layout->addWidget(mBrowse, 0, 1, 2, 1);
    connect(mBrowse, &QPushButton::clicked, this, [this] {
      if (const QString path = browse(edit().getValue().absolutePath()); !path.isEmpty())
        store(path.toStdString());
    });
    connect(mRelative, &QCheckBox::clicked, this, [this](bool isRelative) {
      edit().setPathMode(isRelative ? lirka::aux::PathParameter::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY
                                    : lirka::aux::PathParameter::PATH_MODE_ABSOLUTE);
      valueChanged();
    });
  }

  lirka::aux::PathParameter& edit() const { return static_cast<lirka::aux::PathParameter&>(*getParameter()); }
  void propertiesChanged() override
  {
    const bool isConstant = getParameter()->isConstant();
    mLine->setEnabled(!isConstant);
    mBrowse->setEnabled(!isConstant);
    valueChanged();
  }
  void valueChanged() override
  {
    mLine->setText(QString::fromStdString(edit().getPath(false)));
    mRelative->setChecked(edit().getPathMode()
                          == lirka::aux::PathParameter::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY);
  }
  virtual QString browse(const QString& from) = 0;
  virtual void store(const std::string& path) = 0;

  QLineEdit* const mLine;
  QCheckBox* const mRelative;
  QPushButton* const mBrowse;
};

class FileParameter : public PathParameter
{
  lirka::aux::FileParameter& editFile() const { return static_cast<lirka::aux::FileParameter&>(edit()); }
  void propertiesChanged() override
  {
    PathParameter::propertiesChanged();
    mRelative->setEnabled(!editFile().isPathModeConstant());
  }
  QString browse(const QString& from) override
  {
    if (editFile().getMode() == lirka::aux::FileParameter::WRITE)
      return QFileDialog::getSaveFileName(this, "Select a file to write", from);
    return QFileDialog::getOpenFileName(this, "Select a file to read", from, "", nullptr,
                                        QFileDialog::DontUseNativeDialog);
  }
  void store(const std::string& path) override
  {
    undoRedo::commands::changeValue<std::string, lirka::aux::PathParameter>(edit(), edit().getPath(true), path, this);
  }
};

/// Its edits are no part of the history.
class DirectoryParameter : public PathParameter
{
  QString browse(const QString& from) override
  {
    return QFileDialog::getExistingDirectory(this, "Select a directory", from);
  }
  void store(const std::string& path) override { edit().setValue(path, true); }
};

namespace
{
[[maybe_unused]] const bool areRegistered = registerEditor<lirka::aux::DirectoryParameter, DirectoryParameter>()
                                            && registerEditor<lirka::aux::FileParameter, FileParameter>();
}
}
