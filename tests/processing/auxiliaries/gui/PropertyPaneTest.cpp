/*
 * Checks a table that lists the parameters of an object: which rows it has, how it follows changes
 * and how the keyboard focus runs through it. Each test hands an object to display() and reads the
 * pane through the widgets in its cells. Changes to the lists of children and kernels are awaited
 * with waitWithEvents(), as the rows follow them while events are processed.
 */
#include "processing/gui/PropertyPane.h"

#include "auxiliaries/ObjectListParameter.h"
#include "processing/ElementDeclaration.h"
#include "tests/LogRecorder.h"
#include "tests/processing/groups.h"
#include "tests/waitWithEvents.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QScrollBar>

using namespace lirka;

namespace
{
/// An object with parameters of every kind that the pane treats apart.
class Settings : public aux::Configurable
{
public:
  Settings()
    : plain(new aux::StringParameter(this, "plain", "a")),
      advanced(new aux::BoolParameter(this, "expert", true))
  {
    advanced->markAdvanced(true);
    (new aux::BoolParameter(this, "hidden", true))->setHidden(true);
  }

  const boost::intrusive_ptr<aux::StringParameter> plain;
  const boost::intrusive_ptr<aux::BoolParameter> advanced;
};

/// The texts of the first column.
std::string rows(const QTableWidget& table)
{
  std::string texts;
  // Reads the text as a property, so that it works for labels and check boxes alike; every row
  // must have a widget in its first column.
  for (int row = 0; row < table.rowCount(); ++row)
    texts += (row == 0 ? "" : ", ") + table.cellWidget(row, 0)->property("text").toString().toStdString();
  return texts;
}

QLabel* findLabel(const QTableWidget& table, const QString& text)
{
  // Rows headed by another kind of widget are passed over, so the result is null unless a label
  // has exactly this text.
  for (int row = 0; row < table.rowCount(); ++row)
    if (auto* const label = qobject_cast<QLabel*>(table.cellWidget(row, 0)); label && label->text() == text)
      return label;
  return nullptr;
}
}

TEST(PropertyPane, showsWhatUsersMayChange)
{
  const auto settings = boost::make_shared<Settings>();
  settings->postConstructor();
  settings->addConfigurableChild("child", boost::make_shared<Settings>());
  proc::gui::PropertyPane pane;
  pane.display(settings);
  // The 2 counts "expert" of the object and "expert" of its child; "hidden" is neither counted nor
  // listed.
  EXPECT_EQ("show advanced (2), Cannot determine type: not an element., plain, child, plain", rows(pane));
  pane.showAdvanced(true);
  EXPECT_EQ("show advanced (2), Cannot determine type: not an element., plain, expert, child, plain, expert",
            rows(pane));
  EXPECT_FALSE(findLabel(pane, "plain")->font().bold());
  // Bold marks a value that differs from the initial "a"; the label shows it without waiting for
  // events.
  settings->plain->setValue("b");
  EXPECT_TRUE(findLabel(pane, "plain")->font().bold());
  settings->removeConfigurableChild("child");
  EXPECT_TRUE(waitWithEvents([&] { return pane.rowCount() == 4; }));
}

TEST(PropertyPane, followsListsOfObjectsAndKeepsItsPlace)
{
  const LogRecorder log;
  const proc::ElementPtr field(
    aux::Singleton<proc::ElementFactory>::getInstance()->allocate("lirka.dynamics.NeuralField"));
  field->postConstructor();
  proc::gui::PropertyPane pane;
  pane.resize(300, 200);
  pane.show();
  pane.display(field);
  EXPECT_EQ("lirka.dynamics.NeuralField", static_cast<QLabel*>(pane.cellWidget(1, 0))->text());
  ASSERT_TRUE(findLabel(pane, "lateral kernels[0]"));
  QCoreApplication::processEvents();
  // The pane is only 200 pixels high so that it can be scrolled this far; a shorter range would
  // cut the value down to its maximum.
  pane.verticalScrollBar()->setValue(150);
  const auto kernels = field->getParameterAs<aux::ObjectListParameter>("lateral kernels");
  kernels->pushBack("lirka.aux.kernel.Box");
  EXPECT_TRUE(waitWithEvents([&] { return findLabel(pane, "lateral kernels[1]") != nullptr; }));
  EXPECT_EQ(150, pane.verticalScrollBar()->value());

  ASSERT_TRUE(findLabel(pane, "lateral kernels[1]")->findChild<QPushButton*>());
  findLabel(pane, "lateral kernels[1]")->findChild<QPushButton*>()->click();
  EXPECT_TRUE(waitWithEvents([&] { return !findLabel(pane, "lateral kernels[1]"); }));
  EXPECT_EQ(1, kernels->size());
}

TEST(PropertyPane, leadsTheKeyboardFromRowToRow)
{
  const LogRecorder log;
  const proc::ElementPtr field(
    aux::Singleton<proc::ElementFactory>::getInstance()->allocate("lirka.dynamics.NeuralField"));
  field->postConstructor();
  proc::gui::PropertyPane pane;
  pane.display(field);
  std::vector<int> reached;
  // The focus chain is a ring, so the walk ends when it is back at the pane.
  for (const QWidget* next = pane.nextInFocusChain(); next != &pane; next = next->nextInFocusChain())
    for (int row = 0; next->focusPolicy() != Qt::NoFocus && row < pane.rowCount(); ++row)
      for (const int column : {0, 1})
        if (const QWidget* const cell = pane.cellWidget(row, column); cell && cell->isAncestorOf(next))
          reached.push_back(row);
  // Without this an empty list would count as sorted.
  EXPECT_LT(10, reached.size());
  EXPECT_TRUE(std::is_sorted(reached.begin(), reached.end())) << "The button that removes a kernel stands above it.";
}
