/*
 * Feeds JSON descriptions of dashboards to an ArchitectureWidget and checks which cells, plots and
 * buttons come out and what is logged. The fixture holds a group with small data sources and a
 * counting step; its read() wraps cell entries into a whole configuration, and cells() turns the
 * resulting grid back into text, so that one comparison covers texts, places and spans. Plots find
 * their data in that group by strings such as "value[OUTPUT].Gauss input". Where data change after
 * the widget is shown, tests run the event loop until the plots have followed. Answers to modal
 * dialogs are queued before the click that opens them, as that click returns only after the dialog
 * has closed.
 */
#include "processing/gui/ArchitectureWidget.h"

#include "auxiliaries/gui/QCLinePlot.h"
#include "tests/LogRecorder.h"
#include "tests/processing/groups.h"
#include "tests/waitWithEvents.h"

#include <QApplication>
#include <QGridLayout>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QTimer>

using namespace lirka;
using aux::gui::MultiPlotInterface;

namespace
{
/// Counts how often its button has been pressed.
class Counter : public proc::Step
{
public:
  Counter()
  {
    // This name is what an entry such as {"counter": "count"} in a list of actions refers to.
    registerFunction("count", [this] { ++count; });
  }
  int count = 0;

private:
  void compute(const proc::Arguments&) override {}
};

class ArchitectureWidgetTest : public testing::Test
{
protected:
  ArchitectureWidgetTest()
  {
    // The first two give a single value each and so fit into one plot. "picture" keeps the sizes
    // that its class sets, and tests rely on a plot of single values refusing it.
    test::addValue(root, "value");
    test::addValue(root, "other");
    root->create("lirka.processing.sources.GaussInput", "picture");
    root->add(counter, "counter");
  }

  // The rest is appended right behind the array of entries, so it has to begin with a comma, as in
  // , "templates": {...}.
  void read(const std::string& entries, const std::string& rest = "")
  {
    dashboard.readConfiguration(test::parse("{\"entries\": [" + entries + "]" + rest + "}"));
  }
  /// Labels and buttons with their row, column and spans.
  std::string cells() const
  {
    std::string texts;
    const auto* const grid = static_cast<const QGridLayout*>(dashboard.layout());
    // Items come in the order in which they were added, not by their places: a cell in row 2
    // precedes one in row 0 if its entry was read first.
    for (int i = 0; i < grid->count(); ++i)
    {
      // Qt fills in row, column, row span and column span, in this order. "wide: 0 0 1 3" thus
      // starts at the top left and is three columns wide.
      int place[4];
      grid->getItemPosition(i, place, place + 1, place + 2, place + 3);
      // Reading the text as a property spares a cast for each kind of widget. One without such a
      // property gives an empty text but still tells its place.
      texts += grid->itemAt(i)->widget()->property("text").toString().toStdString() + ":";
      for (const int number : place)
        texts += " " + std::to_string(number);
      texts += "\n";
    }
    return texts;
  }

  // The order of these members matters: the dashboard is initialised from root, so root has to be
  // there first. The steps are added later, in the constructor's body, which suffices because
  // their paths are looked up when a configuration is read.
  const LogRecorder log;
  const proc::GroupPtr root = test::createGroup();
  const boost::shared_ptr<Counter> counter = boost::make_shared<Counter>();
  proc::gui::ArchitectureWidget dashboard{root};
};
}

TEST_F(ArchitectureWidgetTest, placesTemplatesWithTheirReplacedTexts)
{
  read(R"({"type": "template", "template name": "pair", "row": 2, "column": 1, "row span": 2,
           "substitutions": {"$S": "field", "": "x"}},
          {"type": "label", "text": "wide", "column span": 3, "style sheet": "color: red"},
          {"type": "chart", "row": 9})",
       R"(, "templates": {"pair": [{"type": "label", "text": "$S and $S"},
                                   {"type": "template", "template name": "one", "row": 1, "row span": 1}],
                          "one": [{"type": "label", "text": "$S"}],
                          "one": []},
          "configuration": {"default size": {"width": 321, "height": 123}})");
  // Places within a template count from its own cell: the pair lies at 2, 1, so the inner template
  // in its row 1 gets to 2 + 1 = 3, 1. The label takes over the row span of 2, while the inner
  // template sets its own to 1. Substitutions do not reach into the inner template, hence the "$S"
  // that is left there.
  EXPECT_EQ("field and field: 2 1 2 1\n$S: 3 1 1 1\nwide: 0 0 1 3\nUnknown cell type: \"chart\".: 9 0 1 1\n", cells());
  EXPECT_EQ("color: red", dashboard.layout()->itemAt(2)->widget()->styleSheet());
  EXPECT_EQ(QSize(321, 123), dashboard.size());
  // Of two templates with the same name, the first is kept, as the label from "one" above shows.
  EXPECT_EQ(std::vector<std::string>{"Could not read template: there is already a template named \"one\"."},
            log.errors());
}

TEST_F(ArchitectureWidgetTest, skipsCellsThatCannotBe)
{
  // Each bad cell costs one error and the others go on. In order: negative row, column 1000, row
  // span 0, "a" within itself, the label in "a" whose row would be 1 + 2147483647 and exceed an
  // int, the unknown "b", and the template without a name. That makes seven, and "last" remains.
  read(R"({"type": "label", "row": -1}, {"type": "label", "column": 1000}, {"type": "label", "row span": 0},
          {"type": "template", "template name": "a", "row": 1}, {"type": "template", "template name": "b"},
          {"type": "template"}, {"type": "label", "text": "last", "column span": -1})",
       R"(, "templates": {"a": [{"type": "template", "template name": "a"}, {"type": "label", "row": 2147483647}]})");
  // Qt takes a span of -1 as reaching to the last column. Here this is the first one too, so the
  // span reads back as 1.
  EXPECT_EQ("last: 0 0 1 1\n", cells());
  const std::vector<std::string> errors = log.errors();
  ASSERT_EQ(7, errors.size());
  EXPECT_EQ("Could not read template: template \"a\" contains itself.", errors[3]);
  EXPECT_EQ("Could not read template: template \"b\" not found.", errors[5]);
  EXPECT_EQ("Could not read template: template name is empty.", errors[6]);
}

TEST_F(ArchitectureWidgetTest, plotsSeveralDataInOneCell)
{
  read(R"({"data": [{"first": "value[OUTPUT].Gauss input"}, "other[OUTPUT].Gauss input",
                    "picture[OUTPUT].Gauss input"]},
          {"data": ["picture[OUTPUT].Gauss input", "value[OUTPUT].Gauss input"], "column": 1,
           "plot type": "lirka::aux::gui::ImagePlot"},
          {"data": "value[OUTPUT].Gauss input", "plot type": "missing", "row": 1})");
  const auto* const plot = dynamic_cast<MultiPlotInterface*>(dashboard.layout()->itemAt(0)->widget());
  ASSERT_TRUE(plot);
  // The map holds what was added beside the data that opened the plot. "value" opened it and
  // "picture" was refused, so "other" is its one entry.
  EXPECT_EQ("other[OUTPUT].Gauss input", plot->getDataTitleMap().begin()->second);
  EXPECT_EQ(1, plot->getDataTitleMap().size());
  const std::vector<std::string> errors = log.errors();
  ASSERT_EQ(3, errors.size());
  EXPECT_EQ("Cannot add data \"picture[OUTPUT].Gauss input\": multiplot refuses.", errors[0]);
  EXPECT_EQ("Cannot add more data to cell 0, 1: not a multi plot.", errors[1]);
  // Searching backwards from position 0 can match at the very beginning alone, so this compares
  // the start and leaves the rest of the text open.
  EXPECT_EQ(0, errors[2].rfind("Cannot open plot: ", 0));
}

TEST_F(ArchitectureWidgetTest, tellsWhenSeveralDataDoNotFitIntoOneCellAnyMore)
{
  read(R"({"data": ["value[OUTPUT].Gauss input", "other[OUTPUT].Gauss input"], "row": 1})");
  dashboard.show();
  // Both sources change one after the other, so for a moment their shapes differ as well. The
  // number of dimensions is set first, to match the length of the sizes that follow.
  const auto setSizes = [&](const std::vector<unsigned int>& sizes) {
    for (const char* name : {"value", "other"})
    {
      root->getElement(name)->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(sizes.size());
      root->getElement(name)->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue(sizes);
    }
  };
  // Two pictures of 5 x 5 cannot share a plot as two lines can, so the cell has to report that it
  // shows a part.
  setSizes({5, 5});
  EXPECT_TRUE(waitWithEvents([&] { return !log.errors().empty(); }));
  setSizes({5});
  EXPECT_TRUE(waitWithEvents([&] {
    bool isComplete = true; // also in the plots within others
    for (const QWidget* widget : dashboard.findChildren<QWidget*>())
      if (const auto* plot = dynamic_cast<const MultiPlotInterface*>(widget))
        isComplete = isComplete && !plot->getDataTitleMap().empty();
    return isComplete;
  }));
  // One message for the whole episode, although two sources changed twice each.
  EXPECT_EQ(std::vector<std::string>{"Cell 1, 0 shows only a part of its data while they do not fit into one plot."},
            log.errors());
}

TEST_F(ArchitectureWidgetTest, plotsDataBesideOthersOnceItFits) // as when another program has begun to send it
{
  // "value" becomes a line of 50 places, beside which "picture" does not fit until its second size
  // shrinks to 1 below. The two cells name the data in opposite orders, so each of them opens one
  // plot and waits for the other.
  root->getElement("value")->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue(0, 50);
  read(R"({"data": ["value[OUTPUT].Gauss input", "picture[OUTPUT].Gauss input"]},
          {"data": ["picture[OUTPUT].Gauss input", "value[OUTPUT].Gauss input"], "column": 1})");
  dashboard.show();
  root->getElement("picture")->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue(1, 1);
  EXPECT_TRUE(waitWithEvents([&] {
    int complete = 0;
    for (const QWidget* widget : dashboard.findChildren<QWidget*>())
      if (const auto* plot = dynamic_cast<const aux::gui::QCLinePlot*>(widget))
        complete += plot->getShown().size() == 2;
    return complete == 2;
  }));
}

TEST_F(ArchitectureWidgetTest, showsTheTitlesOfPlotsWithoutALegend)
{
  read(R"({"data": {"heading": "value[OUTPUT].Gauss input"}},
          {"data": [{"first": "value[OUTPUT].Gauss input"}, {"second": "other[OUTPUT].Gauss input"}], "column": 1})");
  std::string titles;
  for (const QLabel* label : dashboard.findChildren<QLabel*>())
    titles += label->text().toStdString();
  // A single heading needs a label, as such a plot has no legend. The cell with two titled data
  // adds no label, so the joined texts are just this one.
  EXPECT_EQ("heading", titles);
}

TEST_F(ArchitectureWidgetTest, plotsElementsThatHaveTakenThePlaceOfDeletedOnes)
{
  read(
    R"({"data": ["value[OUTPUT].Gauss input", "other[OUTPUT].Gauss input"], "column": 2, "style sheet": "color: red"})");
  // Gives the data added beside the first, here those of "other", so that a replaced step shows up
  // as another object behind the same title.
  const auto shown = [&] {
    const auto* const plot = dynamic_cast<MultiPlotInterface*>(dashboard.layout()->itemAt(0)->widget());
    return plot->getDataTitleMap().begin()->first;
  };
  const std::string before = cells();
  const auto former = shown();
  root->remove(root->getElement("other"));
  dashboard.plotReplacedData();
  // Between deletion and replacement there is nothing to plot instead, so the plot has to keep the
  // former data.
  EXPECT_EQ(former, shown());
  test::addValue(root, "other");
  dashboard.plotReplacedData();
  EXPECT_EQ(root->getElementAs<proc::Step>("other")->getOutput("Gauss input"), shown());
  // The renewed plot must take over place, spans and style sheet of the cell, not just its data.
  EXPECT_EQ(before, cells());
  EXPECT_EQ("color: red", dashboard.layout()->itemAt(0)->widget()->styleSheet());
}

TEST_F(ArchitectureWidgetTest, saysWhyItCannotPlot)
{
  root->create("lirka.processing.LoopedTrigger", "thread");
  struct Row
  {
    const char* data;
    const char* warning;
    const char* problem;
  };
  const std::string prefix = "When opening architecture widget: No ";
  // Each failure leaves two traces: a warning that names the part of the string that was not
  // found, and the exception that ends the reading. A thread exists as an element but has no
  // outputs, and "activation" lacks the brackets that would set off a step's name.
  for (const auto& [data, warning, problem] :
       {Row{"thread[OUTPUT].output", "element found with the path \"thread[OUTPUT]\".",
            "Could not read plot: data is not set."},
        Row{"activation", "step name found in data string \"activation\".",
            "No element of the name \"\" was found in the group \"\"."}})
  {
    try
    {
      read(std::string(R"({"data": ")") + data + "\"}");
      ADD_FAILURE() << data;
    }
    catch (const aux::ExceptionBase& error)
    {
      EXPECT_EQ(problem, error.getMessage());
    }
    EXPECT_EQ(prefix + warning, log.warnings().back());
  }
  EXPECT_THROW(read("{}"), aux::NotFoundException);
  EXPECT_THROW(read(R"({"type": "label", "row": "first"})"), std::exception);
}

namespace
{
// Has to be called before the click: the timer fires in the event loop of the box, while the click
// is still waiting for an answer.
void answerNext(QMessageBox::StandardButton answer)
{
  QTimer::singleShot(0, [=] {
    auto* const box = dynamic_cast<QMessageBox*>(QApplication::activeModalWidget());
    ASSERT_TRUE(box);
    EXPECT_EQ("Are you sure you want to trigger the action \"go\"?", box->text());
    box->button(answer)->click();
  });
}
}

TEST_F(ArchitectureWidgetTest, triggersActionsOnceTheyAreConfirmed)
{
  // The middle entry names two things and is skipped with a warning, so one confirmed click counts
  // to 2 and a declined one leaves 0.
  read(R"({"type": "step action", "label": "go", "confirm": true,
           "actions": [{"counter": "count"}, {"counter": "count", "too": "many"}, {"counter": "count"}]})");
  auto* const button = static_cast<QWidget&>(dashboard).findChild<QPushButton*>();
  ASSERT_TRUE(button);
  answerNext(QMessageBox::No);
  button->click();
  EXPECT_EQ(0, counter->count);
  answerNext(QMessageBox::Yes);
  button->click();
  EXPECT_EQ(2, counter->count);
  EXPECT_EQ(std::vector<std::string>{"Invalid entry in step action list."}, log.warnings());
}

TEST_F(ArchitectureWidgetTest, tellsWhyItCannotTriggerActions)
{
  // The list ends at the first action that fails: "counter" has counted once, "value" has no such
  // action, and the third entry is not reached, which leaves 1.
  read(R"({"type": "step action", "actions": [{"counter": "count"}, {"value": "count"}, {"counter": "count"}]})");
  QString message;
  QTimer::singleShot(0, [&] {
    for (const QLabel* label : QApplication::activeModalWidget()->findChildren<QLabel*>())
      message += label->text();
    QApplication::activeModalWidget()->close();
  });
  static_cast<QWidget&>(dashboard).findChild<QPushButton*>()->click();
  EXPECT_TRUE(message.contains("Step \"value\" has no action called \"count\".")) << message.toStdString();
  EXPECT_EQ(1, counter->count);
}
