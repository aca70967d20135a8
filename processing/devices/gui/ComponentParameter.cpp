/*
 * Shows the path of a robot's component in a read-only field and lets users pick another one from
 * a tree of robots and their slots. The choice becomes an undoable command that carries the path
 * as text, and set() reads it into the parameter. valueChanged() fills the field, also when the
 * robot manager reports that a robot was renamed or removed.
 */
#include "devices/ComponentParameter.h"

#include "devices/Robot.h"
#include "devices/RobotManager.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/undoRedo/ParameterSnapshot.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"

#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>

namespace lirka::proc::undoRedo::commands
{
using ChooseComponent = ChangeParameterValue<std::string, lirka::dev::ComponentParameter>;

/// Also one whose robot is missing by now.
template<> void ChooseComponent::set(lirka::dev::ComponentParameter& parameter, const std::string& path)
{
  // The command carries plain text, while the parameter reads its value from a node, so the path
  // is wrapped in one.
  parameter.readFromNode(lirka::aux::ConfigurationNode(path));
}
}

namespace lirka::proc::dev::gui
{
/// Shows which component of a robot a step works on, and lets users choose another one.
class ComponentParameter : public proc::aux::gui::Parameter
{
public:
  ComponentParameter() : mPath(new QLineEdit)
  {
    mPath->setReadOnly(true);
    auto* const choose = new QPushButton(QIcon(":/lirka/dev/gui/icons/select_component.svg"), "");
    choose->setFixedWidth(28);
    choose->setToolTip("select a component");
    auto* const layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(mPath);
    layout->addWidget(choose);
    connect(choose, &QPushButton::clicked, this, &ComponentParameter::openComponentSelector);
    const auto manager = lirka::dev::robotManager();
    const auto update = mRelay.latest([this] { valueChanged(); });
    mRelay.keep(manager->connectToRobotNameChangedSignal(update));
    mRelay.keep(manager->connectToRobotRemovedSignal(update));
  }

private:
  lirka::dev::ComponentParameter& edit() const { return static_cast<lirka::dev::ComponentParameter&>(*getParameter()); }

  void valueChanged() override
  {
    // Taken from the stored value, as textOf() gives nothing when the robot is missing. Qt shows a
    // placeholder only while the text is empty, so it stays hidden as long as the component is
    // found.
    const QString path = QString::fromStdString(undoRedo::valueOf(edit()).data());
    mPath->setText(textOf(edit()));
    mPath->setPlaceholderText(path); // Users see what the step waits for while the robot is missing.
    mPath->setToolTip(path);
  }
  static QString textOf(const lirka::dev::ComponentParameter& parameter)
  try
  {
    return QString::fromStdString(parameter.getStringRepresentation());
  }
  catch (const lirka::aux::ExceptionBase&) // Nothing is selected, or its robot has gone.
  {
    return "";
  }

  static void fill(QTreeWidget& tree)
  {
    const auto manager = lirka::dev::robotManager();
    for (const std::string& name : manager->getRobotNames())
    {
      const auto slots = manager->getRobot(name)->listComponentSlots();
      if (slots.empty())
        continue;
      auto* const robot = new QTreeWidgetItem(&tree, {QString::fromStdString(name)});
      // Enabled but not selectable, as a robot just heads its slots. It can still become the
      // current item, hence the tests for a parent in openComponentSelector().
      robot->setFlags(Qt::ItemIsEnabled);
      for (const std::string& slot : slots)
        new QTreeWidgetItem(robot, {QString::fromStdString(slot)});
    }
    tree.expandAll();
  }

  void openComponentSelector() const
  {
    const lirka::aux::ParameterPtr edited =
      getParameter(); // While the dialog is open, the pane may exchange its editors.
    // Belongs to the window, since the end of this editor would otherwise delete the dialog while
    // it runs. For the same reason, nothing of the editor is used after exec().
    QDialog dialog(window());
    dialog.setWindowTitle("Please select a component...");
    dialog.setMinimumWidth(400); // for the title
    auto* const tree = new QTreeWidget;
    tree->setHeaderHidden(true);
    fill(*tree);
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    auto* const layout = new QVBoxLayout(&dialog);
    layout->addWidget(tree);
    layout->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    // A double click on a slot also makes it the current item, so it is read below just as after
    // OK. On a robot it merely folds the branch.
    connect(tree, &QTreeWidget::itemDoubleClicked, &dialog, [&](const QTreeWidgetItem* item) {
      if (item->parent())
        dialog.accept();
    });
    const bool isAccepted = dialog.exec() == QDialog::Accepted;
    // The slot "hand" below the robot "left" gives "left.hand". OK without a slot changes nothing.
    // The old value is read after the dialog, so undoing leads back to what the parameter held
    // just before the change.
    if (const QTreeWidgetItem* const slot = tree->currentItem(); isAccepted && slot && slot->parent())
      undoRedo::commands::changeValue<std::string>(
        static_cast<lirka::dev::ComponentParameter&>(*edited), undoRedo::valueOf(*edited).data(),
        (slot->parent()->text(0) + "." + slot->text(0)).toStdString(), &dialog);
  }

  // Created without a parent; the layout hands it to this widget, which deletes it.
  QLineEdit* const mPath;
  proc::gui::Relay mRelay;
};

namespace
{
[[maybe_unused]] const bool isRegistered =
  proc::aux::gui::registerEditor<lirka::dev::ComponentParameter, ComponentParameter>();
}
}
