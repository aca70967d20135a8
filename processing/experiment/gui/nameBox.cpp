/*
 * Makes editable boxes and fills them with names. The chosen text is kept apart from the list, so
 * a name that is not offered is still shown and can be completed by hand.
 */
#include "processing/experiment/gui/nameBox.h"

#include "processing/auxiliaries/gui/editors.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/Supervisor.h"

#include <QComboBox>
#include <QCompleter>
#include <QSet>
#include <QSignalBlocker>

namespace lirka::proc::experiment::gui
{
QComboBox* makeNameBox(QWidget* parent)
{
  auto* const box = new QComboBox(parent);
  box->setEditable(true);
  box->setMinimumContentsLength(18);
  box->setSizeAdjustPolicy(QComboBox::AdjustToContents);
  aux::gui::ignoreAccidentalInput(box);
  return box;
}

namespace
{
/// Boxes complete "det" to "Detector", but would also turn "u" into "U".
Qt::CaseSensitivity caseSensitivityFor(const QComboBox& box)
{
  // The set merges names that differ only in case: "u" and "U" give 1 entry for 2 items, so case
  // counts. "Detector" and "u" give 2 for 2, and it does not.
  QSet<QString> names;
  for (int i = 0; i < box.count(); ++i)
    names.insert(box.itemText(i).toLower());
  return names.size() < box.count() ? Qt::CaseSensitive : Qt::CaseInsensitive;
}
}

void offerNames(QComboBox& box, const std::vector<std::string>& names, const std::string& chosen)
{
  const QSignalBlocker blocker(box);
  box.clear();
  QStringList items;
  for (const std::string& name : names)
    items.append(QString::fromStdString(name));
  box.addItems(items); // at once, since each change of a list searches through the timers of all others
  // This reads the items of the box, so it has to come after they are added.
  box.completer()->setCaseSensitivity(caseSensitivityFor(box));
  // A name that is not in the list gives index -1, which selects no item; the next line shows its
  // text all the same.
  box.setCurrentIndex(box.findText(QString::fromStdString(chosen), Qt::MatchExactly | Qt::MatchCaseSensitive));
  box.setEditText(QString::fromStdString(chosen));
}

void offerConnectables(QComboBox& box, const std::string& chosen)
{
  const Experiment* experiment = supervisor()->getExperiment();
  // Without an experiment the list is empty, but the chosen path stays visible.
  offerNames(box, experiment ? experiment->getGroupSteps() : std::vector<std::string>(), chosen);
}
}
