/*
 * Lets users choose which steps and group templates are visible, one by one in a table or by a
 * preset. The choice lives in the Settings singleton and the table merely mirrors it. A click on a
 * box goes through toggle() into the settings and turns the preset into "custom"; choosing a
 * preset rewrites the settings for all declared elements and then reads the boxes back from them.
 * The constructor fills both widgets before it connects them, so that filling does not count as a
 * choice.
 */
#include "processing/gui/StepManager.h"

#include "auxiliaries/contains.h"
#include "auxiliaries/gui/plainToolTip.h"
#include "processing/ElementDeclaration.h"
#include "processing/GroupDeclaration.h"
#include "processing/gui/Settings.h"

#include <QComboBox>
#include <QHeaderView>
#include <QSignalBlocker>
#include <QTableWidget>
#include <QVBoxLayout>

namespace lirka::proc::gui
{
namespace
{
using lirka::aux::PluginDeclaration;
using Names = std::vector<std::string>;

const char* const CUSTOM = "custom"; // for what users have chosen themselves
constexpr int VISIBLE = 2;           // the column

// Some of these classes come with plug-ins.
const Names LEGACY{"lirka.processing.AbsoluteValue",
                   "lirka.processing.steps.AddConstant",
                   "lirka.processing.steps.CrossProduct",
                   "lirka.processing.DivideElementwise",
                   "lirka.processing.steps.InnerProduct",
                   "lirka.processing.MatrixMultiply",
                   "lirka.processing.steps.Maximum",
                   "lirka.processing.steps.Minimum",
                   "lirka.processing.Norm",
                   "lirka.processing.steps.OuterProduct",
                   "lirka.processing.PseudoInverse",
                   "lirka.processing.RemoveMean",
                   "lirka.processing.ScalarDivision",
                   "lirka.processing.SubtractElementwise",
                   "lirka.processing.Transpose",
                   "lirka.dynamics.HarmonicOscillator",
                   "lirka.processing.steps.Clamp",
                   "lirka.processing.Mask",
                   "lirka.processing.steps.ShiftedMultiplication",
                   "lirka.processing.steps.Stack",
                   "lirka.processing.steps.VariableBox",
                   "lirka.processing.steps.VariableGauss",
                   "lirka.processing.steps.LinearLateralShift",
                   "lirka.processing.steps.Histogram",
                   "lirka.proc.steps.ImageGradient",
                   "lirka.processing.steps.ExponentialSmoothing",
                   "lirka.processing.steps.BufferReader",
                   "lirka.processing.steps.Count",
                   "lirka.processing.steps.Delay",
                   "lirka.processing.steps.Noop",
                   "lirka.processing.steps.OverTime",
                   "lirka.processing.steps.Switch",
                   "lirka.proc.steps.UnitConverter",
                   "lirka.processing.VectorToScalars",
                   "lirka.dynamics.LogTimeInterval",
                   "lirka.processing.steps.ConfigurationLimits",
                   "lirka.processing.steps.DampedPseudoInverseKinematics",
                   "lirka.processing.steps.LinearDynamics",
                   "lirka.processing.Nullspace",
                   "lirka.processing.steps.RotationOnPlane",
                   "lirka.processing.steps.SinusDynamics",
                   "lirka.processing.steps.VehicleRotation",
                   "lirka.processing.sources.ConstDiagonalMatrix",
                   "lirka.processing.sources.ConstMatrix",
                   "lirka.processing.sources.LinearSpatialTemplate",
                   "lirka.processing.sources.SinusSignal",
                   "lirka.processing.sources.SpatialTemplate",
                   "lirka.processing.sources.StepSignal",
                   "lirka.processing.sources.VirtualCamera",
                   "lirka.dynamics.steps.TwoStepInput",
                   "lirka.processing.steps.NumericalIntegration",
                   "lirka.processing.steps.NumericalDifferentiation"};
// Hidden by "minimal" on top of LEGACY, but still visible under "legacy". Entries in these lists
// must equal the full class name, namespace included; one that no declared class bears has no
// effect.
const Names SELDOM_USED{"lirka.processing.steps.CoordinateTransformation",
                        "lirka.processing.ComponentMultiply",
                        "lirka.processing.Normalization",
                        "lirka.processing.TransferFunction",
                        "lirka.processing.WeightedSum",
                        "lirka.processing.steps.ConcatVertically",
                        "lirka.processing.Flip",
                        "lirka.dynamics.HebbianConnection",
                        "lirka.processing.steps.PositionOfMaximum",
                        "lirka.processing.ScalarsToVector",
                        "lirka.processing.steps.Jacobian",
                        "lirka.processing.VideoSink",
                        "lirka.processing.steps.ShapeVisualisation",
                        "lirka.processing.sources.Noise"};
// Used alone, not on top of LEGACY: Histogram is in both lists, but AbsoluteValue stays visible
// under this preset.
const Names QUORVAN_SPECIAL{"lirka.processing.WeightedSum",
                            "lirka.dynamics.HebbianConnection",
                            "lirka.processing.sources.SpatialTemplate",
                            "lirka.processing.steps.Convolution",
                            "lirka.processing.steps.CoordinateTransformation",
                            "lirka.dynamics.Preshape",
                            "lirka.dynamics.NeuralField",
                            "lirka.dynamics.SpaceToRateCode",
                            "lirka.dynamics.SpaceCodeToRateMatrix",
                            "lirka.dynamics.RateMatrixToSpaceCode",
                            "lirka.dynamics.SerialOrder",
                            "lirka.processing.steps.ColorConversion",
                            "lirka.processing.steps.Histogram",
                            "lirka.processing.steps.Threshold",
                            "lirka.proc.steps.ImageGradient",
                            "lirka.processing.steps.ChannelMerge",
                            "lirka.processing.steps.ChannelSplit",
                            "lirka.processing.steps.ImageTransform",
                            "lirka.processing.steps.pairsGame"};

Settings& settings() { return *lirka::aux::Singleton<Settings>::getInstance(); }

/// What each preset hides.
const std::map<std::string, Names>& presets()
{
  // Built once, at the first call. The keys serve as entries of the combo box, in alphabetical
  // order, and as the names kept in the settings, so a renamed key no longer matches a stored one.
  static const std::map<std::string, Names> presets = [] {
    // The 52 legacy names and the 14 seldom used ones make 66 hidden classes.
    Names minimal = LEGACY;
    minimal.insert(minimal.end(), SELDOM_USED.begin(), SELDOM_USED.end());
    return std::map<std::string, Names>{
      {"all", {}}, {"legacy", LEGACY}, {"minimal", minimal}, {"quorvan special", QUORVAN_SPECIAL}};
  }();
  return presets;
}

std::map<std::string, std::vector<const PluginDeclaration*>> declarationsByCategory()
{
  // The map sorts the categories by name; within one, elements come before groups. The pointers
  // own nothing, which suffices because fillTable() uses them at once and keeps only texts and
  // icons.
  std::map<std::string, std::vector<const PluginDeclaration*>> categories;
  for (const auto& element : lirka::aux::Singleton<ElementDeclarationManager>::getInstance()->getDeclarations())
    categories[element->getCategory()].push_back(element.get());
  for (const auto& [name, group] : lirka::aux::Singleton<GroupDeclarationManager>::getInstance()->getDefinitions())
    categories[group->getCategory()].push_back(group.get());
  return categories;
}

QTableWidgetItem* makeItem(const std::string& text, const QIcon& icon = {})
{
  auto* const item = new QTableWidgetItem(icon, QString::fromStdString(text));
  // Table items can be edited by default. Setting the flags anew takes that away, and the check
  // box too, which addRow() gives back to a single column.
  item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable);
  return item;
}
}

StepManager::StepManager(QWidget* parent) : QWidget(parent), mpComboBox(new QComboBox), mpTable(new QTableWidget(0, 3))
{
  auto* const layout = new QVBoxLayout(this);
  layout->addWidget(mpComboBox);
  layout->addWidget(mpTable);
  for (const auto& [name, hidden] : presets())
    mpComboBox->addItem(QString::fromStdString(name));
  showPreset();
  fillTable();
  // activated() is emitted for a user's choice only, so setCurrentText() in showPreset() does not
  // lead back into applyPreset(). It also comes when the same entry is chosen again.
  connect(mpComboBox, QOverload<int>::of(&QComboBox::activated), this, &StepManager::applyPreset);
  connect(mpTable, &QTableWidget::itemChanged, this, &StepManager::toggle);
}

void StepManager::showPreset()
{
  const QString preset = QString::fromStdString(settings().getHiddenPreset());
  // "custom" is listed only while it is in force. With the four presets it is appended at index 4,
  // and it goes once a preset is chosen. If it is absent, findText() gives -1, which removeItem()
  // ignores.
  const int custom = mpComboBox->findText(CUSTOM);
  if (preset != CUSTOM)
    mpComboBox->removeItem(custom);
  else if (custom < 0)
    mpComboBox->addItem(CUSTOM);
  // Must follow the adding of "custom", since a box that cannot be edited selects only entries it
  // has.
  mpComboBox->setCurrentText(preset);
}

void StepManager::fillTable()
{
  mpTable->setHorizontalHeaderLabels({"Name", "Description", "Visible"});
  mpTable->setSelectionBehavior(QAbstractItemView::SelectRows);
  mpTable->verticalHeader()->hide();
  mpTable->horizontalHeader()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
  mpTable->horizontalHeader()->setSectionResizeMode(1, QHeaderView::Stretch);
  mpTable->horizontalHeader()->setSectionResizeMode(VISIBLE, QHeaderView::ResizeToContents);
  mpTable->setWordWrap(false);
  // Each category is a heading followed by its rows, and only their position ties them together.
  // Sorting the table would tear them apart.
  for (const auto& [category, declarations] : declarationsByCategory())
  {
    addHeading(category);
    for (const PluginDeclaration* declaration : declarations)
      addRow(*declaration);
  }
  // The boxes appear only now: an item without a check state shows none, even if it is checkable.
  showVisibility();
}

void StepManager::addHeading(const std::string& category)
{
  const int row = mpTable->rowCount();
  QTableWidgetItem* const item = makeItem("Category: " + category);
  QFont font = item->font();
  font.setBold(true);
  item->setFont(font);
  item->setBackground(QColor(159, 159, 159));
  item->setTextAlignment(Qt::AlignCenter);
  mpTable->insertRow(row);
  mpTable->setItem(row, 0, item);
  // The heading has one item, stretched over all three columns. It sets none in the column
  // VISIBLE, and by that showVisibility() tells headings from declarations.
  mpTable->setSpan(row, 0, 1, 3);
}

void StepManager::addRow(const PluginDeclaration& declaration)
{
  // The old row count is the index of the new row. The row has to be inserted before its items are
  // set, as the table accepts none beyond its end.
  const int row = mpTable->rowCount();
  QTableWidgetItem* const description = makeItem(declaration.getShortDescription());
  QFont font = description->font();
  font.setItalic(true);
  description->setFont(font);
  description->setToolTip(lirka::aux::gui::plainToolTip(declaration.getDescription())); // which is often cut off
  QTableWidgetItem* const visible = makeItem("");
  visible->setFlags(visible->flags() | Qt::ItemIsUserCheckable);
  // The full class name is the key to the settings. The first column leaves out the namespace, so
  // its text could be the same for two classes.
  visible->setData(Qt::UserRole, QString::fromStdString(declaration.getClassName()));
  mpTable->insertRow(row);
  mpTable->setItem(row, 0, makeItem(declaration.getClassNameWithoutNamespace(), declaration.getIcon()));
  mpTable->setItem(row, 1, description);
  mpTable->setItem(row, VISIBLE, visible);
}

void StepManager::showVisibility()
{
  // setCheckState() emits itemChanged(), which would run toggle() for the rows and turn the preset
  // into "custom". The blocker lasts until the end of the function; the view still redraws, since
  // the model's signals are not blocked.
  const QSignalBlocker blocker(mpTable);
  for (int row = 0; row < mpTable->rowCount(); ++row)
    if (QTableWidgetItem* const item = mpTable->item(row, VISIBLE)) // not in headings
      item->setCheckState(settings().isHiddenElement(item->data(Qt::UserRole).toString().toStdString()) ? Qt::Unchecked
                                                                                                        : Qt::Checked);
}

void StepManager::toggle(const QTableWidgetItem* item)
{
  // Check boxes are all that users can change in the table, so the item is one from the column
  // VISIBLE and carries a class name.
  settings().setHidden(item->data(Qt::UserRole).toString().toStdString(), item->checkState() == Qt::Unchecked, true);
  // Any click leads to "custom", even one that restores the state of a preset: hiding a step under
  // "all" and showing it again does not bring "all" back.
  settings().setHiddenPreset(CUSTOM);
  showPreset();
}

/// Group templates stay as they are.
void StepManager::applyPreset()
{
  const auto preset = presets().find(mpComboBox->currentText().toStdString());
  // "custom" is no key of the map, so choosing it leaves the settings as they are.
  if (preset == presets().end())
    return;
  const Names& hidden = preset->second;
  for (const auto& element : lirka::aux::Singleton<ElementDeclarationManager>::getInstance()->getDeclarations())
  {
    const std::string id = element->getClassName();
    // Written for every element and not just the hidden ones, as those hidden before must come
    // back. So "all", with its empty list, shows each of them.
    settings().setHidden(id, lirka::aux::contains(hidden, id), false);
  }
  settings().setHiddenPreset(preset->first);
  // Emitted once after the loop instead of for each element, and after the preset is stored, so
  // that listeners find both up to date.
  settings().emitHiddenElementsChangedSignal();
  showPreset();
  // Reads the boxes back from the settings, so it has to come after the loop has written them.
  showVisibility();
}
}
