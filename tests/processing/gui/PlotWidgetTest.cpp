/*
 * Exercises the window that shows plots of one element's inputs, outputs and buffers, and the dock
 * widget around it. Most tests build a small graph of steps, open a window from PlotData entries,
 * change the graph, the data or a plot as users would, and compare the LabeledPlots that are left.
 * Many also send the window through a configuration node, written with writeConfiguration and
 * opened again with createAndShowFromConfiguration, to see which settings survive. The tests near
 * the end use bare dock widgets for placement, sizes and the flag that tells of unsaved changes.
 * Regrouping plots can take a turn of the event loop, so tests wait for a condition where the
 * result need not be there at once.
 */
#include "processing/gui/PlotWidget.h"

#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/gui/QImagePlot.h"
#include "devices/ComponentParameter.h"
#include "processing/ExternalData.h"
#include "processing/PlotData.h"
#include "processing/gui/Connection.h"
#include "processing/gui/LabeledPlot.h"
#include "processing/gui/PlotDockWidget.h"
#include "processing/gui/Settings.h"
#include "tests/processing/RobotSet.h"
#include "tests/processing/groups.h"
#include "tests/processing/gui/SceneFixture.h"
#include "tests/waitWithEvents.h"

#include <QContextMenuEvent>
#include <QDialog>
#include <QGuiApplication>
#include <QLabel>
#include <QMainWindow>
#include <QMenu>
#include <QPushButton>
#include <QScreen>
#include <QSizeGrip>
#include <QWindow>
#include <QtTest/qtestspontaneevent.h>
#include <optional>

using namespace lirka::proc;

/// The toolkit knows of a held button only by its own events.
void qt_handleMouseEvent(QWindow* window, const QPointF& local, const QPointF& global, Qt::MouseButtons held,
                         Qt::MouseButton button, QEvent::Type type, Qt::KeyboardModifiers keys, int time);

namespace
{
// Tests use the steps "source" and "sum" without creating them: SceneFixture has to supply both,
// with "source" putting out "Gauss input" and "sum" taking any number of lines at "terms". Other
// steps are created in the test that needs them.
class PlotWidgetTest : public SceneFixture
{
protected:
  // Looks at direct children in their order, which is what the indices in the tests refer to. It
  // leaves out a plot that is hidden itself, but not one whose window has yet to be shown: for Qt,
  // isHidden() is false for a child that just waits for its parent. So it also works on windows
  // that a test never shows. The plots still belong to the window.
  std::vector<const gui::LabeledPlot*> plotsIn(const gui::PlotWidget& window) const
  {
    std::vector<const gui::LabeledPlot*> plots;
    for (const QObject* child : window.children())
      if (const auto* const plot = dynamic_cast<const gui::LabeledPlot*>(child); plot && !plot->isHidden())
        plots.push_back(plot);
    return plots;
  }
  // Gives the shared data object itself, for LabeledPlot::shows() to look for. The name of the
  // output is fixed, so the step must be a GaussInput; its path may lead into groups, as in
  // "group.first".
  lirka::aux::ConstDataPtr dataOf(const std::string& step) const
  {
    return root()->getElementAs<Connectable>(GroupPath(step))->getData(DataRole::OUTPUT, "Gauss input");
  }
  gui::PlotWidget* openPlot(const std::string& path, const std::string& slot) { return openPlots(path, {slot}); }
  // Opens the slots as outputs in a single window and hands that to the element, which from then
  // on lists its dock widget in getChildWidgets(). The caller gets a pointer to use, not to
  // delete.
  gui::PlotWidget* openPlots(const std::string& path, const std::vector<std::string>& slots)
  {
    std::vector<PlotDataPtr> entries;
    for (const std::string& slot : slots)
      entries.push_back(boost::make_shared<PlotData>(DataRole::OUTPUT, slot));
    auto* const plot = new gui::PlotWidget(item(path)->getConnectable(), entries);
    item(path)->addPlotWidget(plot, QRect(100, 100, 300, 200));
    return plot;
  }
  /// The titles of the windows of an element.
  std::string titlesOf(const std::string& path) const
  {
    // A semicolon follows every title, so a comparison with "source;" also proves that there is
    // exactly one window; no windows give an empty string. The cast is unchecked and relies on all
    // child widgets of an element being PlotDockWidgets.
    std::string titles;
    for (const QDockWidget* window : item(path)->getChildWidgets())
      titles += static_cast<const gui::PlotDockWidget*>(window)->getTitleLabel()->text().toStdString() + ";";
    return titles;
  }
};
}

TEST_F(PlotWidgetTest, goesOnShowingOtherInputsWhenSomeEnd)
{
  root()->create("lirka.processing.sources.GaussInput", "other");
  root()->connectSlots("source.Gauss input", "sum.terms");
  root()->connectSlots("other.Gauss input", "sum.terms");
  const gui::PlotWidget window(item("sum")->getConnectable(), {boost::make_shared<PlotData>(DataRole::INPUT, "terms")});
  // Both are fetched while the lines exist, so that the test can still ask for the first data
  // object after its line has gone.
  const auto first = dataOf("source"), second = dataOf("other");
  root()->disconnectSlots("source.Gauss input", "sum.terms");
  ASSERT_EQ(1, plotsIn(window).size());
  EXPECT_FALSE(plotsIn(window)[0]->shows(first));
  EXPECT_TRUE(plotsIn(window)[0]->shows(second));
  // The title goes on naming the step behind the line, even when a single line is left.
  EXPECT_EQ("terms (other)", plotsIn(window)[0]->getShown()[0].title.toStdString());
  root()->disconnectSlots("other.Gauss input", "sum.terms");
  EXPECT_EQ(0, plotsIn(window).size());
  // The window has run out of plots by now and must still notice a new line.
  root()->connectSlots("source.Gauss input", "sum.terms");
  ASSERT_EQ(1, plotsIn(window).size());
  EXPECT_TRUE(plotsIn(window)[0]->shows(first));
}

TEST_F(PlotWidgetTest, showsTheDefaultWhereThePlotOfAFileIsUnknown)
{
  // No plot class is registered here under this name, so the window has to fall back to another
  // one, and getPlot() must not be null.
  const auto entry = boost::make_shared<PlotData>(DataRole::OUTPUT, "Gauss input", false, "plugin::Plot");
  const gui::PlotWidget window(item("source")->getConnectable(), {entry});
  ASSERT_EQ(1, plotsIn(window).size());
  EXPECT_TRUE(plotsIn(window)[0]->getPlot());
}

TEST_F(PlotWidgetTest, showsWhatTwoInputsGetForEachOfThem)
{
  root()->create("lirka.processing.SubtractElementwise", "difference");
  for (const unsigned int height : {50, 1}) // a picture, then a line
  {
    // Index 1 of "sizes" is the height. With 50 rows the output is a picture; with 1 it is a
    // single row, which is drawn as a line.
    item("source")->getElement()->getParameterAs<lirka::aux::UIntVectorParameter>("sizes")->setValue(1, height);
    root()->connectSlots("source.Gauss input", "difference.minuend");
    root()->connectSlots("source.Gauss input", "difference.subtrahend");
    const auto entry = boost::make_shared<PlotData>(DataRole::INPUT, "minuend");
    gui::PlotWidget window(item("difference")->getConnectable(),
                           {entry, boost::make_shared<PlotData>(DataRole::INPUT, "subtrahend")});
    window.resize(400, 200);
    window.show();
    // Two plots are expected for lines as well. Lines from different steps would share one plot,
    // but here both inputs get the same data from the same step, and each input still needs a plot
    // of its own.
    ASSERT_EQ(2, plotsIn(window).size());
    // Kept as a pointer on purpose: the comparison after the disconnection proves that the window
    // retains this very plot instead of building a new one.
    const gui::LabeledPlot* const minuend = plotsIn(window)[0];
    root()->disconnectSlots("source.Gauss input", "difference.subtrahend");
    EXPECT_EQ(std::vector<const gui::LabeledPlot*>{minuend}, plotsIn(window));
    // Qt lays out widgets when it handles posted events. Without this the width would still be
    // that of half the window.
    QApplication::processEvents();
    // The window is 400 wide; the 10 pixels of difference leave room for margins.
    EXPECT_LT(390, minuend->width()) << "It has the whole window again.";
    root()->disconnectSlots("source.Gauss input", "difference.minuend");
    EXPECT_EQ(0, plotsIn(window).size());
  }
}

TEST_F(PlotWidgetTest, showsLinesApartOnceTheyArePictures)
{
  root()->create("lirka.processing.sources.GaussInput", "other");
  // Changes both steps alike, so that the two inputs are lines together or pictures together once
  // new data has come.
  const auto setHeight = [this](unsigned int height) {
    for (const char* step : {"source", "other"})
      item(step)->getElement()->getParameterAs<lirka::aux::UIntVectorParameter>("sizes")->setValue(1, height);
  };
  setHeight(1);
  root()->connectSlots("source.Gauss input", "sum.terms");
  root()->connectSlots("other.Gauss input", "sum.terms");
  gui::PlotWidget window(item("sum")->getConnectable(), {boost::make_shared<PlotData>(DataRole::INPUT, "terms")});
  window.show();
  ASSERT_EQ(1, plotsIn(window).size());
  lirka::aux::ConfigurationNode settings;
  settings.put("autoscaling", false);
  // Stands in for a user who turns off autoscaling in the plot that both lines share. The choice
  // then has to go to both plots when they part, and back into one when they join.
  plotsIn(window).front()->getPlot()->readConfiguration(settings);
  setHeight(50);
  EXPECT_TRUE(waitWithEvents([&] { return plotsIn(window).size() == 2; }));
  setHeight(1);
  for (const gui::LabeledPlot* plot : plotsIn(window))
  {
    // The node is emptied first, or a value from the plot before would pass for one of this plot.
    // With true as the default, a plot that writes no "autoscaling" fails the check too.
    plot->getPlot()->writeConfiguration(settings = {});
    EXPECT_FALSE(settings.get("autoscaling", true)) << "Users have chosen it for both lines.";
  }
  EXPECT_TRUE(waitWithEvents([&] { return plotsIn(window).size() == 1; })) << "The lines are together again.";
  // One plot alone would also be left if a line had got lost, so the number of lines in it is
  // checked as well.
  EXPECT_EQ(2, plotsIn(window).front()->getShown().size());
  plotsIn(window).front()->getPlot()->writeConfiguration(settings = {});
  EXPECT_FALSE(settings.get("autoscaling", true));
}

TEST_F(PlotWidgetTest, showsLinesApartInPlotsThatTakeOnlyOne)
{
  root()->create("lirka.processing.sources.GaussInput", "other");
  for (const char* step : {"source", "other"})
  {
    // One row makes both outputs lines. They start in one shared plot, which the test needs before
    // it can choose a kind that takes them singly.
    item(step)->getElement()->getParameterAs<lirka::aux::UIntVectorParameter>("sizes")->setValue(1, 1);
    root()->connectSlots(std::string(step) + ".Gauss input", "sum.terms");
  }
  gui::PlotWidget window(item("sum")->getConnectable(), {boost::make_shared<PlotData>(DataRole::INPUT, "terms")});
  window.show();
  ASSERT_EQ(1, plotsIn(window).size());
  auto* const menu = window.findChild<QPushButton*>()->menu();
  // The menu is not popped up, so the signal is sent by hand to let the window do whatever it does
  // before the menu appears.
  Q_EMIT menu->aboutToShow();
  // If no action has this text, nothing is triggered and the wait below fails, as the lines stay
  // in one plot.
  for (QAction* const action : menu->actions())
    if (action->text() == "2D History Plot (image)")
      action->trigger();
  // The chosen kind takes one line, so the second one has to move to a plot of its own.
  EXPECT_TRUE(waitWithEvents([&] { return plotsIn(window).size() == 2; }));
}

TEST_F(PlotWidgetTest, showsABufferAgainThatUsersHaveMadeAnOutput)
{
  root()->create("lirka.dynamics.NeuralField", "field");
  const ConnectablePtr field = item("field")->getConnectable();
  // The entry asks for a buffer, and the parameter set in the loop turns "activation" into an
  // output and back. The window must find it in either role, and so must a window opened from its
  // file.
  const gui::PlotWidget window(field, {boost::make_shared<PlotData>(DataRole::BUFFER, "activation")});
  for (const bool isOutput : {true, false})
  {
    field->getParameterAs<lirka::aux::BoolParameter>("activation as output")->setValue(isOutput);
    lirka::aux::ConfigurationNode file;
    window.writeConfiguration(file);
    gui::PlotWidget::createAndShowFromConfiguration(file, item("field"), "");
    // Windows of the earlier pass stay open, so the newest is the last in the list.
    const QWidget* const opened = item("field")->getChildWidgets().back()->widget();
    EXPECT_EQ(1, plotsIn(dynamic_cast<const gui::PlotWidget&>(*opened)).size()) << isOutput;
  }
}

TEST_F(PlotWidgetTest, followsWhatAGroupPutsOut)
{
  const auto group = boost::make_shared<Group>();
  root()->add(group, "group");
  for (const char* step : {"first", "second"})
    group->create("lirka.processing.sources.GaussInput", step);
  // Inside the group, data goes into the connector at "out.input"; from outside it is the group's
  // output "out", which is what the window shows.
  group->addConnector("out", false);
  // Opened while nothing feeds the connector, so the window starts without data and has to pick it
  // up later.
  const gui::PlotWidget& window = *openPlot("group", "out");
  for (const std::string& step : std::vector<std::string>{"first", "second"})
  {
    group->connectSlots(step + ".Gauss input", "out.input");
    EXPECT_TRUE(waitWithEvents([&] {
      // Taken once per attempt. The size is tested before the index is used, as there may be no
      // plot yet.
      const auto plots = plotsIn(window);
      return plots.size() == 1 && plots[0]->shows(dataOf("group." + step));
    }))
      << step;
    // The connector is free again for the second step. That pass shows that the window follows a
    // change of source, not just the first connection.
    group->disconnectSlots(step + ".Gauss input", "out.input");
  }
}

namespace
{
// Reads the settings the way a file would get them, into a fresh node, so nothing of another plot
// can slip in.
lirka::aux::ConfigurationNode settingsOf(const gui::LabeledPlot* plot)
{
  lirka::aux::ConfigurationNode settings;
  plot->getPlot()->writeConfiguration(settings);
  return settings;
}

// Gives no default, so it is meant for plots that write "smooth scaling". Tests rely on untouched
// plots being smooth.
bool isSmooth(const gui::LabeledPlot* plot) { return settingsOf(plot).get<bool>("smooth scaling"); }

// Marks a plot in the way a user's choice would, so that tests can recognise its settings after
// rewiring or reopening. All present settings are read and written back with one of them changed,
// which leaves the rest as they were.
void makeSharp(const gui::LabeledPlot* plot)
{
  lirka::aux::ConfigurationNode settings = settingsOf(plot);
  settings.put("smooth scaling", "false");
  plot->getPlot()->readConfiguration(settings);
}
}

TEST_F(PlotWidgetTest, showsABufferOnceThatUsersHaveMadeAnOutputWhereItListsBoth)
{
  root()->create("lirka.dynamics.NeuralField", "field");
  const ConnectablePtr field = item("field")->getConnectable();
  // Both entries name the same "activation", once as a buffer and once as an output. It has one of
  // the two roles at a time, so one plot must remain, whichever entry matches.
  const gui::PlotWidget window(field, {boost::make_shared<PlotData>(DataRole::BUFFER, "activation", true),
                                       boost::make_shared<PlotData>(DataRole::OUTPUT, "activation", true)});
  // Done once before the loop: the choice has to pass from one entry to the other at each switch.
  makeSharp(plotsIn(window).at(0));
  // The last true repeats the first state after a switch back, so the settings must survive both
  // directions.
  for (const bool isOutput : {true, false, true})
  {
    field->getParameterAs<lirka::aux::BoolParameter>("activation as output")->setValue(isOutput);
    const auto plots = plotsIn(window);
    ASSERT_EQ(1, plots.size()) << isOutput;
    EXPECT_FALSE(isSmooth(plots[0])) << "Users have chosen it.";
  }
}

TEST_F(PlotWidgetTest, keepsTheSettingsOfOtherPlotsThanThatOfAnInputThatEnds)
{
  root()->create("lirka.processing.SubtractElementwise", "difference");
  std::vector<PlotDataPtr> entries;
  for (const char* input : {"minuend", "subtrahend"})
  {
    root()->connectSlots("source.Gauss input", std::string("difference.") + input);
    entries.push_back(boost::make_shared<PlotData>(DataRole::INPUT, input));
  }
  const gui::PlotWidget window(item("difference")->getConnectable(), entries);
  // Index 1 is the plot of "subtrahend", the second entry. Once "minuend" has ended, it is the
  // first one visible, so settings saved by visible position would go to the wrong input.
  makeSharp(plotsIn(window).at(1));
  root()->disconnectSlots("source.Gauss input", "difference.minuend");
  lirka::aux::ConfigurationNode file;
  window.writeConfiguration(file);
  gui::PlotWidget::createAndShowFromConfiguration(file, item("difference"), "");
  const auto& opened = dynamic_cast<const gui::PlotWidget&>(*item("difference")->getChildWidgets().at(0)->widget());
  // The plot that had index 1 has index 0 in the new window, because "minuend" has no data there.
  // It must be the sharp one.
  EXPECT_FALSE(isSmooth(plotsIn(opened).at(0)));
}

TEST_F(PlotWidgetTest, keepsTheSettingsOfEachInputWhenUsersHaveDeactivatedALineBeforeSaving)
{
  root()->create("lirka.processing.sources.GaussInput", "other");
  const auto connectBoth = [this] {
    for (const char* step : {"source", "other"})
      root()->connectSlots(std::string(step) + ".Gauss input", "sum.terms");
  };
  connectBoth();
  // The file is written once while a line is inactive and once after it has been switched on
  // again. Both files must hold the settings of both inputs.
  for (const bool isActiveAgain : {false, true})
  {
    const gui::PlotWidget window(item("sum")->getConnectable(),
                                 {boost::make_shared<PlotData>(DataRole::INPUT, "terms")});
    // Only the first plot, that of "source", is marked. The checks at the end need one sharp and
    // one smooth plot, or they could not tell a swap from a correct result.
    makeSharp(plotsIn(window).at(0));
    gui::Connection& line = *output()->getConnections().front();
    line.setActivated(false);
    line.setActivated(isActiveAgain);
    lirka::aux::ConfigurationNode file;
    window.writeConfiguration(file);
    // Both lines are removed and drawn again, so that the order is "source", "other" as at the
    // start, and indices 0 and 1 mean the same inputs as before.
    for (const char* step : {"source", "other"})
      root()->disconnectSlots(std::string(step) + ".Gauss input", "sum.terms");
    connectBoth(); // as when the file is opened, with all lines activated
    gui::PlotWidget::createAndShowFromConfiguration(file, item("sum"), "");
    const auto& opened = dynamic_cast<const gui::PlotWidget&>(*item("sum")->getChildWidgets().back()->widget());
    ASSERT_EQ(2, plotsIn(opened).size());
    EXPECT_FALSE(isSmooth(plotsIn(opened).at(0))) << isActiveAgain;
    EXPECT_TRUE(isSmooth(plotsIn(opened).at(1))) << isActiveAgain;
  }
}

TEST_F(PlotWidgetTest, opensEachInputWithItsOwnSettingsAlsoWhereALaterOneHasTakenTheFirstPlace)
{
  for (const std::string name : {"second", "third"})
    root()->create("lirka.processing.sources.GaussInput", name);
  root()->connectSlots("source.Gauss input", "sum.terms");
  root()->connectSlots("second.Gauss input", "sum.terms");
  const gui::PlotWidget window(item("sum")->getConnectable(), {boost::make_shared<PlotData>(DataRole::INPUT, "terms")});
  // Lines were drawn from "source" and then "second", so index 1 belongs to "second".
  makeSharp(plotsIn(window).at(1));
  // "source" gives up its place before "third" joins. From here on the order of the plots no
  // longer tells which step came first, and the file has to say which settings go with which
  // input.
  root()->disconnectSlots("source.Gauss input", "sum.terms");
  root()->connectSlots("third.Gauss input", "sum.terms");
  lirka::aux::ConfigurationNode file;
  window.writeConfiguration(file);
  gui::PlotWidget::createAndShowFromConfiguration(file, item("sum"), "");
  const auto& opened = dynamic_cast<const gui::PlotWidget&>(*item("sum")->getChildWidgets().at(0)->widget());
  ASSERT_EQ(2, plotsIn(opened).size());
  // Plots are told apart by their data instead of their index. For "third" both sides must be
  // true, as nobody has touched it; for "second" both must be false, as it is the sharp one.
  for (const gui::LabeledPlot* plot : plotsIn(opened))
    EXPECT_EQ(plot->shows(dataOf("third")), isSmooth(plot));
}

TEST_F(PlotWidgetTest, opensEachInputInThePlotThatUsersHaveChosenForIt)
{
  root()->create("lirka.processing.sources.GaussInput", "other");
  for (const char* step : {"source", "other"})
    root()->connectSlots(std::string(step) + ".Gauss input", "sum.terms");
  const auto entry = boost::make_shared<PlotData>(DataRole::INPUT, "terms");
  const gui::PlotWidget window(item("sum")->getConnectable(), {entry});
  // The classes come in the order of the plots, so comparing two lists checks the number of plots
  // and the kind of each at its place.
  const auto classesIn = [&](const QWidget& shown) {
    std::vector<std::string> classes;
    for (const gui::LabeledPlot* plot : plotsIn(dynamic_cast<const gui::PlotWidget&>(shown)))
      classes.push_back(plot->getPlotClass());
    return classes;
  };
  // plotsIn() gives const pointers, hence the cast: open() changes the kind of the plot, as a
  // choice in its menu would.
  const_cast<gui::LabeledPlot*>(plotsIn(window).at(0))->open("lirka::aux::gui::Qt5MatrixPlot");
  const std::vector<std::string> chosen = classesIn(window);
  // If the chosen kind were also the default one, the comparison below would hold even when the
  // choice had been lost.
  ASSERT_NE(chosen.at(0), chosen.at(1));
  lirka::aux::ConfigurationNode file, again;
  window.writeConfiguration(file);
  gui::PlotWidget::createAndShowFromConfiguration(file, item("sum"), "");
  const QWidget& opened = *item("sum")->getChildWidgets().at(0)->widget();
  EXPECT_EQ(chosen, classesIn(opened));
  dynamic_cast<const gui::PlotWidget&>(opened).writeConfiguration(again);
  // A window that was opened from a file and not touched must write the same entries again, or a
  // file would change each time it is opened and saved.
  EXPECT_EQ(file.get_child("data_list"), again.get_child("data_list"));
}

TEST_F(PlotWidgetTest, opensAsManyPlotsAsUsersHadWhateverTheDataIsMeanwhile)
{
  root()->create("lirka.processing.SubtractElementwise", "difference");
  root()->create("lirka.processing.sources.GaussInput", "other");
  std::vector<PlotDataPtr> entries;
  for (const auto& [step, input] : {std::pair("source", "minuend"), std::pair("other", "subtrahend")})
  {
    root()->connectSlots(std::string(step) + ".Gauss input", std::string("difference.") + input);
    entries.push_back(boost::make_shared<PlotData>(DataRole::INPUT, input));
  }
  const auto setHeight = [&](unsigned int height) {
    for (const char* step : {"source", "other"})
      item(step)->getElement()->getParameterAs<lirka::aux::UIntVectorParameter>("sizes")->setValue(1, height);
  };
  for (const unsigned int height : {50, 1}) // two pictures, then two lines in one plot
  {
    setHeight(height);
    const gui::PlotWidget window(item("difference")->getConnectable(), entries);
    const size_t count = plotsIn(window).size();
    // The sources differ here, so two lines share one plot, while two pictures need one each.
    EXPECT_EQ(height > 1 ? 2 : 1, count);
    lirka::aux::ConfigurationNode file;
    // The mark fits the case: with pictures the second plot gets its own setting, which must not
    // move to the first; with lines the shared plot gets another kind.
    if (height > 1)
      makeSharp(plotsIn(window).at(1));
    else
      const_cast<gui::LabeledPlot*>(plotsIn(window).at(0))->open("lirka::aux::gui::Qt5MatrixPlot");
    window.writeConfiguration(file);
    // Turns each height into the other: 51 - 50 = 1 and 51 - 1 = 50. The file is thus opened while
    // the data has the other form than when it was saved.
    setHeight(51 - height);
    gui::PlotWidget::createAndShowFromConfiguration(file, item("difference"), "");
    const auto& opened = dynamic_cast<const gui::PlotWidget&>(*item("difference")->getChildWidgets().back()->widget());
    // Writes the new window anew and compares the settings of its plots with the file, to show
    // that neither opening with unlike data nor the return to the old form alters them.
    const auto expectSameFile = [&] {
      lirka::aux::ConfigurationNode again;
      opened.writeConfiguration(again);
      EXPECT_EQ(file.get_child("plot configurations"), again.get_child("plot configurations"));
    };
    // Two for both passes, for different reasons. Saved as two pictures, the inputs stay in two
    // plots though they are lines now; saved as two lines in one plot, they need two because they
    // are pictures now.
    EXPECT_EQ(2, plotsIn(opened).size());
    expectSameFile();
    setHeight(height);
    // With the old height back, the number of plots must be that at the time of saving: 2 for
    // pictures, 1 for lines.
    EXPECT_TRUE(waitWithEvents([&] { return plotsIn(opened).size() == count; }));
    expectSameFile();
  }
}

TEST_F(PlotWidgetTest, opensLinesTogetherAgainOfWhichOneHasJoinedTheChosenKindOfPlot)
{
  item("source")->getElement()->getParameterAs<lirka::aux::UIntVectorParameter>("sizes")->setValue(1, 1);
  root()->create("lirka.processing.SubtractElementwise", "difference");
  root()->connectSlots("source.Gauss input", "difference.subtrahend");
  const gui::PlotWidget window(item("difference")->getConnectable(),
                               {boost::make_shared<PlotData>(DataRole::INPUT, "minuend"),
                                boost::make_shared<PlotData>(DataRole::INPUT, "subtrahend")});
  // "minuend" has no line yet, so index 0 is the plot of "subtrahend", the second entry. The kind
  // is thus chosen for an entry that is not the first of the plot once the other joins.
  const_cast<gui::LabeledPlot*>(plotsIn(window).at(0))->open("lirka::aux::gui::Qt5MatrixPlot");
  root()->create("lirka.processing.sources.GaussInput", "other");
  // Set before the line is drawn, so that the new input arrives as a line and can join the plot
  // that is there.
  item("other")->getElement()->getParameterAs<lirka::aux::UIntVectorParameter>("sizes")->setValue(1, 1);
  root()->connectSlots("other.Gauss input", "difference.minuend");
  ASSERT_EQ(1, plotsIn(window).size());
  lirka::aux::ConfigurationNode file;
  window.writeConfiguration(file);
  gui::PlotWidget::createAndShowFromConfiguration(file, item("difference"), "");
  const auto& opened = dynamic_cast<const gui::PlotWidget&>(*item("difference")->getChildWidgets().at(0)->widget());
  ASSERT_EQ(1, plotsIn(opened).size());
  // "minuend" comes first in the list but had no choice of its own. The plot must take the kind
  // that was chosen for "subtrahend" instead of the default for the first entry.
  EXPECT_EQ("lirka::aux::gui::Qt5MatrixPlot", plotsIn(opened).at(0)->getPlotClass());
}

TEST_F(PlotWidgetTest, opensABoostInTheChosenKindOfPlotThatItHasJoinedThoughTheInputBesideItHasAnotherKind)
{
  root()->create("lirka.processing.sources.Boost", "boost");
  root()->create("lirka.dynamics.NeuralField", "field");
  root()->connectSlots("source.Gauss input", "field.input");
  const gui::PlotWidget window(item("field")->getConnectable(),
                               {boost::make_shared<PlotData>(DataRole::INPUT, "input"),
                                boost::make_shared<PlotData>(DataRole::BUFFER, "current delta time")});
  // The field's input now gets a picture from "source" and the boost. The boost does not go with
  // the picture but joins the plot of "current delta time", so the entry "input" is spread over
  // two plots.
  root()->connectSlots("boost.boost", "field.input");
  const std::string chosen = "lirka::aux::gui::Qt5MatrixPlot";
  // Index 1 is the plot that holds the delta time and the boost. The picture at index 0 keeps its
  // kind, and the checks at the end make sure that the two are not mixed up.
  const_cast<gui::LabeledPlot*>(plotsIn(window).at(1))->open(chosen);
  lirka::aux::ConfigurationNode file;
  window.writeConfiguration(file);
  gui::PlotWidget::createAndShowFromConfiguration(file, item("field"), "");
  const auto& opened = dynamic_cast<const gui::PlotWidget&>(*item("field")->getChildWidgets().at(0)->widget());
  EXPECT_TRUE(waitWithEvents([&] { return plotsIn(opened).size() == 2; }));
  EXPECT_NE(chosen, plotsIn(opened).at(0)->getPlotClass());
  EXPECT_EQ(chosen, plotsIn(opened).at(1)->getPlotClass());
}

TEST_F(PlotWidgetTest, showsLinesTogetherAgainOfWhichSomeWereThereBefore) // while others had still to be sent
{
  // Takes the step too, unlike in the tests above, since a single input has to change its form
  // here.
  const auto setHeight = [&](const std::string& step, unsigned int height) {
    item(step)->getElement()->getParameterAs<lirka::aux::UIntVectorParameter>("sizes")->setValue(1, height);
  };
  for (const std::string step : {"source", "second", "third"})
  {
    if (step != "source")
      root()->create("lirka.processing.sources.GaussInput", step);
    setHeight(step, 1);
    root()->connectSlots(step + ".Gauss input", "sum.terms");
  }
  lirka::aux::ConfigurationNode file;
  // A temporary window is enough to write the file. It is gone at the end of the statement, so
  // what follows depends on the file alone.
  gui::PlotWidget(item("sum")->getConnectable(), {boost::make_shared<PlotData>(DataRole::INPUT, "terms")})
    .writeConfiguration(file);
  // The file says that three lines share a plot, but one of them is a picture when the window
  // opens. Two plots are right for now: the picture, and the two lines together.
  setHeight("source", 50);
  gui::PlotWidget::createAndShowFromConfiguration(file, item("sum"), "");
  const auto& opened = dynamic_cast<const gui::PlotWidget&>(*item("sum")->getChildWidgets().back()->widget());
  EXPECT_EQ(2, plotsIn(opened).size());
  setHeight("source", 1);
  EXPECT_TRUE(waitWithEvents([&] { return plotsIn(opened).size() == 1; }));
  // The late line must join the plot of the other two; the count of 3 shows that none was dropped
  // on the way.
  EXPECT_EQ(3, plotsIn(opened).front()->getShown().size());
}

TEST_F(PlotWidgetTest, opensLinesApartAgainOfWhichOneWasAPictureAtFirst)
{
  const auto setHeight = [&](const std::string& step, unsigned int height) {
    item(step)->getElement()->getParameterAs<lirka::aux::UIntVectorParameter>("sizes")->setValue(1, height);
  };
  // The order of the lines matters: "first" and "second" are lines and share the plot at index 0,
  // while "source" is a picture and gets index 1.
  for (const std::string step : {"first", "second", "source"})
  {
    if (step != "source")
      root()->create("lirka.processing.sources.GaussInput", step);
    setHeight(step, step == "source" ? 50 : 1);
    root()->connectSlots(step + ".Gauss input", "sum.terms");
  }
  // The step "sum" has no such buffer, so this entry shows nothing. It still stands before "terms"
  // in the list, which shifts the positions of entries against those of plots.
  const auto absent = boost::make_shared<PlotData>(DataRole::BUFFER, "activation"); // as in the plots of most fields
  absent->getParameterAs<lirka::aux::BoolParameter>("ignoreIfMissing")->setValue(true);
  const gui::PlotWidget window(item("sum")->getConnectable(),
                               {absent, boost::make_shared<PlotData>(DataRole::INPUT, "terms")});
  // From now on all three are lines, yet the window has to leave "source" in its own plot. Were
  // they merged, at(1) below would throw.
  setHeight("source", 1);
  lirka::aux::ConfigurationNode file, settings;
  settings.put("autoscaling", false);
  plotsIn(window).at(1)->getPlot()->readConfiguration(settings);
  window.writeConfiguration(file);
  // The file is opened once while all inputs are lines and once while all are pictures. In both
  // cases they have to end up as saved: "first" and "second" together, "source" apart.
  for (const unsigned int heightMeanwhile : {1, 50})
  {
    for (const std::string step : {"first", "second", "source"})
      setHeight(step, heightMeanwhile);
    gui::PlotWidget::createAndShowFromConfiguration(file, item("sum"), "");
    const auto& opened = dynamic_cast<const gui::PlotWidget&>(*item("sum")->getChildWidgets().back()->widget());
    for (const std::string step : {"first", "second", "source"})
      setHeight(step, 1);
    EXPECT_TRUE(waitWithEvents([&] { return plotsIn(opened).size() == 2; })) << heightMeanwhile;
    // Autoscaling was turned off for "source" alone. Its plot must give true on both sides and the
    // plot of the other two false, so a setting that has spread or moved is noticed.
    for (const gui::LabeledPlot* plot : plotsIn(opened))
      EXPECT_EQ(plot->shows(dataOf("source")), !settingsOf(plot).get("autoscaling", true)) << heightMeanwhile;
  }
}

TEST_F(PlotWidgetTest, keepsItsSettingsWhenWhatItShowsIsRewired)
{
  const auto group = boost::make_shared<Group>();
  root()->add(group, "group");
  group->create("lirka.processing.sources.GaussInput", "inner");
  group->addConnector("out", false);
  group->connectSlots("inner.Gauss input", "out.input");
  root()->connectSlots("group.out", "sum.terms");
  const gui::PlotWidget input(item("sum")->getConnectable(), {boost::make_shared<PlotData>(DataRole::INPUT, "terms")});
  // The two windows look at the same data from both ends: one at the output of the group, the
  // other at the input of "sum" that this output feeds.
  const std::vector<const gui::PlotWidget*> windows = {openPlot("group", "out"), &input};
  for (const gui::PlotWidget* window : windows)
    makeSharp(plotsIn(*window).at(0));
  // Deleting the inner step ends the data for both windows, and undo brings the step back with its
  // line. The windows themselves stay open, so they have to remember the settings while they have
  // nothing to show.
  scene()->deleteElements({item("group.inner")}, true);
  stack.undo();
  ASSERT_TRUE(waitWithEvents([&] { return plotsIn(*windows[0]).size() == 1; }));
  for (const gui::PlotWidget* window : windows)
    EXPECT_FALSE(isSmooth(plotsIn(*window).at(0)));
}

TEST_F(PlotWidgetTest, keepsThePlotOfAMissingPluginInItsFileUntilUsersChangeTheDefault)
{
  // Written by hand, as a window could not produce it without the plugin. "colour" stands for a
  // setting that the plot shown in its place need not know, and it must come back unchanged all
  // the same.
  const lirka::aux::ConfigurationNode file =
    lirka::test::parse(R"({"step": "source", "position_x": 100, "position_y": 100, "width": 300, "height": 200,
    "data_list": [{"id": "OUTPUT", "name": "Gauss input", "ignoreIfMissing": "false", "plotDeclaration": "plugin::Plot"}],
    "plot configurations": [{"row": 1, "col": 0, "plot configuration": {"colour": "red"}}]})");
  gui::PlotWidget::createAndShowFromConfiguration(file, item("source"), "");
  const auto& window = dynamic_cast<const gui::PlotWidget&>(*item("source")->getChildWidgets().at(0)->widget());
  // In the first pass nobody has touched the plot, so both parts must equal those of the file. The
  // change at the end of that pass makes the plot the user's own, and in the second pass both
  // parts must differ.
  for (const bool isKept : {true, false})
  {
    lirka::aux::ConfigurationNode written;
    window.writeConfiguration(written);
    for (const char* part : {"data_list", "plot configurations"})
      EXPECT_EQ(isKept, file.get_child(part) == written.get_child(part)) << part;
    makeSharp(plotsIn(window).at(0));
  }
}

TEST_F(PlotWidgetTest, keepsItsSettingsWhileTheRobotOfItsStepIsMissing)
{
  // Held in an optional so that the robot can vanish and return in the middle of the test, through
  // reset() and emplace().
  std::optional<lirka::test::RobotSet> robot(std::in_place, lirka::test::RobotSet::Slots{{"arm", "'test.Arm': {}"}});
  root()->create("lirka.processing.steps.Component", "arm");
  root()->getElement(GroupPath("arm"))->getParameterAs<lirka::dev::ComponentParameter>("component")->setValue("r.arm");
  const gui::LabeledPlot* const plot = plotsIn(*openPlot("arm", "Joint Angles")).at(0);
  lirka::aux::ConfigurationNode settings = settingsOf(plot);
  settings.put("autoscaling", "false");
  plot->getPlot()->readConfiguration(settings);
  // The robot goes before the step is deleted, so undo brings back the step and its window at a
  // time when there are no joint angles to show.
  robot.reset();
  scene()->deleteElements({item("arm")}, true);
  stack.undo();
  robot.emplace(lirka::test::RobotSet::Slots{{"arm", "'test.Arm': {}"}});
  // Asked for anew, because the window from before the deletion may not be used any more; the same
  // holds for the pointer to its plot.
  const auto& opened = dynamic_cast<const gui::PlotWidget&>(*item("arm")->getChildWidgets().at(0)->widget());
  ASSERT_TRUE(waitWithEvents([&] { return plotsIn(opened).size() == 1; }));
  EXPECT_FALSE(settingsOf(plotsIn(opened).at(0)).get<bool>("autoscaling"));
}

TEST_F(PlotWidgetTest, keepsItsSizeWhenItOpensWithoutTheRobotOfItsStep)
{
  std::optional<lirka::test::RobotSet> robot(std::in_place, lirka::test::RobotSet::Slots{{"arm", "'test.Arm': {}"}});
  root()->create("lirka.processing.steps.Component", "arm");
  root()->getElement(GroupPath("arm"))->getParameterAs<lirka::dev::ComponentParameter>("component")->setValue("r.arm");
  const std::vector<std::string> lines{"Joint Angles", "Joint Velocities", "Joint Accelerations", "Joint Torques",
                                       "External Joint Torques"};
  // The parent of the plot widget is the dock widget, whose size is what users see and what must
  // stay the same.
  const QSize size = openPlots("arm", lines)->parentWidget()->size();
  // The step is deleted while the robot is still there, and undone without it. The window thus
  // comes back with five entries that all lack data.
  scene()->deleteElements({item("arm")}, true);
  robot.reset();
  stack.undo();
  const QWidget& window = *item("arm")->getChildWidgets().at(0);
  // Lets pending layout requests take effect first. A window that made room for five separate
  // plots would grow here.
  QApplication::processEvents();
  EXPECT_EQ(size, window.size()) << "Nobody knows yet what is to share a plot.";
  robot.emplace(lirka::test::RobotSet::Slots{{"arm", "'test.Arm': {}"}});
  const auto& plots = dynamic_cast<const gui::PlotWidget&>(*item("arm")->getChildWidgets().at(0)->widget());
  // All five entries are lines and must share one plot again, which needs no more room than
  // before.
  ASSERT_TRUE(waitWithEvents([&] { return plotsIn(plots).at(0)->getShown().size() == lines.size(); }));
  EXPECT_EQ(size, window.size());
}

TEST_F(PlotWidgetTest, keepsItsSettingsInTheFileWhileTheRobotHasAnotherComponent)
{
  // Both sets call their component "part", so "r.part" stays valid when the robot is loaded anew,
  // but a vehicle has no joints to show.
  const lirka::test::RobotSet::Slots arm{{"part", "'test.Arm': {}"}}, base{{"part", lirka::test::VEHICLE}};
  lirka::test::RobotSet robot(arm);
  root()->create("lirka.processing.steps.Component", "robot");
  root()->getElement("robot")->getParameterAs<lirka::dev::ComponentParameter>("component")->setValue("r.part");
  // Looks the window up at each call, since the loop below closes it and opens another.
  const auto window = [this] {
    return static_cast<gui::PlotWidget*>(item("robot")->getChildWidgets().at(0)->widget());
  };
  const gui::LabeledPlot* const plot = plotsIn(*openPlots("robot", {"Joint Angles", "Joint Velocities"})).at(0);
  lirka::aux::ConfigurationNode settings = settingsOf(plot);
  settings.put("autoscaling", "false");
  plot->getPlot()->readConfiguration(settings);
  robot.load(base);
  // Twice, because the second file comes from a window that was itself opened without the arm. The
  // settings must pass through a window that had no plot to apply them to.
  for (int i = 0; i < 2; ++i)
  {
    lirka::aux::ConfigurationNode file;
    window()->writeConfiguration(file);
    item("robot")->closeAllPlots();
    gui::PlotWidget::createAndShowFromConfiguration(file, item("robot"), "");
  }
  robot.load(arm);
  ASSERT_TRUE(waitWithEvents([&] { return plotsIn(*window()).size() == 1; }));
  EXPECT_FALSE(settingsOf(plotsIn(*window()).at(0)).get<bool>("autoscaling"));
  // Windows for a component of another kind are an ordinary case, so nothing may be logged about
  // it.
  EXPECT_TRUE(log.warnings().empty());
}

TEST_F(PlotWidgetTest, keepsTheSettingsOfEachInputThatIsRewired)
{
  root()->create("lirka.processing.sources.GaussInput", "other");
  const auto connectBoth = [this] {
    for (const char* step : {"source", "other"})
      root()->connectSlots(std::string(step) + ".Gauss input", "sum.terms");
  };
  connectBoth();
  const gui::PlotWidget window(item("sum")->getConnectable(), {boost::make_shared<PlotData>(DataRole::INPUT, "terms")});
  // The two plots get different marks: "other" at index 1 becomes sharp, while "source" at index 0
  // gets another kind. An exchange of the two would show in every check below.
  makeSharp(plotsIn(window).at(1));
  const std::string chosen = "lirka::aux::gui::ImagePlot";
  const_cast<gui::LabeledPlot*>(plotsIn(window).at(0))->open(chosen);
  // The lines end in the reverse order of their making and are then drawn in the first order
  // again. Settings kept by order of removal would come back swapped.
  for (const char* step : {"other", "source"})
    root()->disconnectSlots(std::string(step) + ".Gauss input", "sum.terms");
  connectBoth();
  EXPECT_TRUE(isSmooth(plotsIn(window).at(0)));
  EXPECT_FALSE(isSmooth(plotsIn(window).at(1)));
  EXPECT_EQ(chosen, plotsIn(window).at(0)->getPlotClass());
  EXPECT_NE(chosen, plotsIn(window).at(1)->getPlotClass());
}

TEST_F(PlotWidgetTest, findsTheConnectorOfAGroupUnderItsNewName)
{
  const auto group = boost::make_shared<Group>();
  root()->add(group, "group");
  group->addConnector("before", false);
  // Reads the name that a file would hold for the first entry. An entry without a name gives an
  // empty string, which matches none of the expected names.
  const auto nameIn = [](const QWidget& plot) {
    lirka::aux::ConfigurationNode file;
    dynamic_cast<const gui::PlotWidget&>(plot).writeConfiguration(file);
    return file.get_child("data_list").front().second.get("name", "");
  };
  const gui::PlotWidget* const plot = openPlot("group", "before");
  // From here on the plot group remembers the window. The first new name comes while the window is
  // open, the second while it is closed, so both the window and the group have to follow.
  rootItem->addPlotGroup("set");
  group->renameConnector("before", "between", false);
  EXPECT_EQ("between", nameIn(*plot));
  item("group")->closeAllPlots();
  group->renameConnector("between", "after", false);
  rootItem->displayPlotGroup("set");
  EXPECT_EQ("after", nameIn(*item("group")->getChildWidgets().at(0)->widget()));
}

TEST_F(PlotWidgetTest, returnsWithItsPlotGroupAsSoonAsUsersAskForThat) // not only when they ask twice
{
  item("source")->plotAll();
  rootItem->addPlotGroup("set");
  item("source")->closeAllPlots();
  rootItem->displayPlotGroup("set");
  ASSERT_EQ(1u, item("source")->getChildWidgets().size());
  // Asking for a group that is on the screen hides it. The window can become invisible here only
  // if the first request has really shown it.
  rootItem->displayPlotGroup("set");
  EXPECT_FALSE(item("source")->getChildWidgets()[0]->isVisible());
}

TEST_F(PlotWidgetTest, callsWhatItShowsByItsNewName)
{
  // Reads the label on the screen, the first one inside the plot, rather than a name from the
  // data.
  const auto titleIn = [&](const gui::PlotWidget& window) {
    return plotsIn(window)[0]->findChild<QLabel*>()->text().toStdString();
  };
  const auto group = boost::make_shared<Group>();
  root()->add(group, "group");
  group->create("lirka.processing.sources.GaussInput", "inner");
  group->addConnector("before", false);
  group->connectSlots("inner.Gauss input", "before.input");
  const gui::PlotWidget& output = *openPlot("group", "before");
  // Renamed after the window was opened, so the label has to change in place.
  group->renameConnector("before", "after", false);
  EXPECT_EQ("after", titleIn(output));
  root()->connectSlots("source.Gauss input", "sum.terms");
  const gui::PlotWidget input(item("sum")->getConnectable(), {boost::make_shared<PlotData>(DataRole::INPUT, "terms")});
  // For an input, the title holds the name of the step at the other end of the line, so the window
  // of "sum" must notice that "source" is renamed.
  item("source")->getElement()->setName("left eye");
  EXPECT_EQ("terms (left eye)", titleIn(input));
}

TEST_F(PlotWidgetTest, tellsWhereItsElementIs)
{
  openPlot("source", "Gauss input");
  const auto group = boost::make_shared<Group>();
  root()->add(group, "group");
  // Moving the step into the group changes its path but not its name. Its window goes with it, and
  // the title has to show the full path.
  scene()->getGroupFor(group)->addElements({item("source")});
  EXPECT_EQ("group.source;", titlesOf("group.source"));
  item("group.source")->getElement()->setName("step");
  EXPECT_EQ("group.step;", titlesOf("group.step"));
  // Here the name of the step stays and the group above it changes. Titles must follow the names
  // of all groups on the path.
  group->setName("other");
  EXPECT_EQ("other.step;", titlesOf("other.step"));
}

TEST_F(PlotWidgetTest, showsInputAndOutputTogetherAgainOnceADeletedStepIsBack)
{
  // With one row the input and the output of the gain are both lines, and plotAll() shows them in
  // one plot.
  item("source")->getElement()->getParameterAs<lirka::aux::UIntVectorParameter>("sizes")->setValue(1, 1);
  root()->create("lirka.processing.StaticGain", "gain");
  root()->connectSlots("source.Gauss input", "sum.terms");
  root()->connectSlots("sum.sum", "gain.input");
  item("gain")->plotAll();
  const auto& window = dynamic_cast<const gui::PlotWidget&>(*item("gain")->getChildWidgets().at(0)->widget());
  scene()->deleteElements({item("sum")}, true);
  // The wait makes sure that the window has reacted to the loss before undo. Otherwise the step
  // might be back before the window had rebuilt anything, and the test would prove nothing.
  EXPECT_TRUE(waitWithEvents([&] { return window.findChildren<QPushButton*>().size() > 1; })) << "says what it lacks";
  stack.undo();
  // Ends with either outcome, two plots or both lines in one, so that a wrong result is reported
  // by the next check without waiting in vain.
  EXPECT_TRUE(waitWithEvents([&] { return plotsIn(window).size() > 1 || plotsIn(window)[0]->getShown().size() == 2; }));
  EXPECT_EQ(1, plotsIn(window).size());
}

TEST_F(PlotWidgetTest, comesBackWithItsElement)
{
  const auto group = boost::make_shared<Group>();
  root()->add(group, "group");
  group->create("lirka.processing.sources.GaussInput", "inner");
  openPlot("group.inner", "Gauss input");
  openPlot("source", "Gauss input");
  // One window belongs to an element inside a deleted group, the other to an element that is
  // deleted itself. Undo has to restore both.
  scene()->deleteElements({item("group"), item("source")}, true);
  stack.undo();
  EXPECT_EQ("group.inner;", titlesOf("group.inner"));
  EXPECT_EQ("source;", titlesOf("source"));
  // A second round, as the windows restored by the first undo must be remembered again when redo
  // removes them.
  stack.redo();
  stack.undo();
  EXPECT_EQ("source;", titlesOf("source"));
}

TEST_F(PlotWidgetTest, leavesItsPlaceInAFileOfColleaguesWithOtherEditors)
{
  const auto settings = lirka::aux::Singleton<gui::Settings>::getInstance();
  // Takes the whole configuration, so the comparison below covers the size and the plots along
  // with the place.
  const auto placeIn = [](const QDockWidget& window) {
    lirka::aux::ConfigurationNode file;
    dynamic_cast<const gui::PlotWidget*>(window.widget())->writeConfiguration(file);
    return file;
  };
  settings->setIdeSize(QPoint(1200, 900));
  openPlot("source", "Gauss input");
  const lirka::aux::ConfigurationNode his = placeIn(*item("source")->getChildWidgets().back());
  // The editor is smaller now, so the window may open elsewhere. As long as nobody moves it, it
  // must write the place from the file and not the one it has on this screen.
  settings->setIdeSize(QPoint(1000, 700));
  gui::PlotWidget::createAndShowFromConfiguration(his, item("source"), "");
  QDockWidget* const opened = item("source")->getChildWidgets().back();
  EXPECT_EQ(his, placeIn(*opened));
  // A move makes the place the user's own: from now on the real position is written.
  opened->move(opened->pos() + QPoint(10, 0));
  EXPECT_EQ(opened->x(), placeIn(*opened).get<int>("position_x"));
  // The settings are one object for the whole program, so a size left behind would reach later
  // tests.
  settings->setIdeSize(QPoint());
}

TEST_F(PlotWidgetTest, movesOntoTheScreenBeforeWindowManagersKnowIt)
{
  class Plot : public gui::PlotDockWidget
  {
  public:
    using PlotDockWidget::PlotDockWidget;
    QPoint firstPlace;

  private:
    bool event(QEvent* event) override
    {
      // Qt sends this event when the native window is made, which is before a window manager can
      // see it. The position at that moment is the one the manager is told first.
      if (event->type() == QEvent::WinIdChange)
        firstPlace = pos();
      return PlotDockWidget::event(event);
    }
  };
  const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
  // The first size fits on the screen and just has to be moved. The second is twice as high as the
  // screen and must shrink too, as no position would do.
  for (const QSize size : {QSize(100, 200), QSize(300, 2 * screen.height())})
  {
    Plot plot("A title that widens the window", nullptr);
    // Starts 20 pixels from the lower right corner, so both sizes stick out. On a screen of 1000 x
    // 800 at the origin, the left edge is at 979 and a width of 100 reaches to 1078.
    plot.setGeometry({screen.bottomRight() - QPoint(20, 20), size});
    plot.show();
    EXPECT_TRUE(screen.contains(plot.geometry()));
    EXPECT_EQ(plot.pos(), plot.firstPlace) << "Some would leave it in a wrong place in which it cannot be dragged.";
  }
}

TEST_F(PlotWidgetTest, isMovedByWindowManagersOnlyOnceItHasAppeared)
{
  class Plot : public gui::PlotDockWidget
  {
  public:
    using PlotDockWidget::PlotDockWidget;
    bool isPainted = false;

  private:
    // Tells the test when the window has really appeared, which is later than the return of
    // show().
    void paintEvent(QPaintEvent* event) override
    {
      PlotDockWidget::paintEvent(event);
      isPainted = true;
    }
  };
  const QPoint own(300, 200), told(0, 0);
  Plot plot("", nullptr);
  for (const bool hasAppeared : {false, true})
  {
    plot.move(own);
    plot.show();
    // The first pass does not wait at all, so the move below comes before the window has been
    // painted; the second waits for that.
    EXPECT_TRUE(!hasAppeared || waitWithEvents([&] { return plot.isPainted; }));
    plot.move(told);
    QMoveEvent event(told, own);
    // Events from the window system carry this mark, and it is how a widget can tell them from
    // moves by the program. The event goes straight to notify() because sendEvent() would clear
    // the mark.
    QSpontaneKeyEvent::setSpontaneous(&event);
    qApp->notify(&plot, &event);
    // Before the window has appeared it must return to its own place; afterwards the place it is
    // told counts, as it may come from a user who drags it.
    EXPECT_EQ(hasAppeared ? told : own, plot.pos());
    plot.hide();
  }
}

TEST_F(PlotWidgetTest, staysOnTheScreenWhenItGainsPlots)
{
  const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
  gui::PlotDockWidget plot("step", nullptr);
  auto* const content = new QWidget;
  plot.setWidget(content);
  // Puts the window so that the given number of pixels is free below it, then makes its content
  // need 300 pixels. On a screen whose last row is 799, 20 gives a top of 630 and a last row of
  // 779; -50 gives 700 and 849, so 50 rows are off the screen.
  const auto place = [&](int space) {
    // Takes back the 300 of an earlier call, which would keep the window from being 150 high.
    content->setMinimumHeight(100);
    plot.setGeometry(100, screen.bottom() + 1 - 150 - space, 200, 150);
    QApplication::processEvents();
    content->setMinimumHeight(300);
    return waitWithEvents([&] { return plot.height() >= 300; });
  };
  plot.show();
  // Growing downwards from here would cross the lower edge, so the window has to move up.
  ASSERT_TRUE(place(20));
  EXPECT_TRUE(screen.contains(plot.geometry()));
  // The window is already partly off the screen before it grows, so it must not be pulled back.
  ASSERT_TRUE(place(-50));
  EXPECT_FALSE(screen.contains(plot.geometry())) << "Users have put it there.";
}

/// Scaled screens round sizes. Plots of the least size took back what they lost there, and were resized for ever.
TEST_F(PlotWidgetTest, leavesItselfTheSizeThatTheWindowSystemGivesIt)
{
  gui::PlotDockWidget plot("step", nullptr);
  plot.setWidget(new QWidget);
  plot.widget()->setMinimumSize(200, 150);
  plot.move(100, 100);
  plot.show();
  QApplication::processEvents();
  // One pixel less than the window has at its least size, as rounding on a scaled screen may give.
  const QSize given = plot.size() - QSize(0, 1);
  // The native window has a minimum of its own, which would refuse the smaller size. The resize
  // then goes to this native window, so it reaches the widget as if the window system had decided
  // it.
  plot.windowHandle()->setMinimumSize({});
  plot.windowHandle()->resize(given);
  EXPECT_TRUE(waitWithEvents([&] { return plot.size() == given; }));
}

TEST_F(PlotWidgetTest, countsAsAChangeWhenUsersMoveItButNotWhenProgramsDo)
{
  // The main window serves for its "modified" flag alone: as the parent of the dock widget, it is
  // what has to be marked when users change something.
  QMainWindow editor;
  gui::PlotDockWidget plot("source", &editor);
  plot.setWidget(new gui::PlotWidget(item("source")->getConnectable(),
                                     {boost::make_shared<PlotData>(DataRole::OUTPUT, "Gauss input")}));
  plot.setGeometry(100, 100, 300, 200);
  plot.show();
  QApplication::processEvents();
  // Feeds a mouse event in at the level of the window system. The local point lies near the upper
  // edge, and with the window at (100, 100) it matches the global one. "held" is the state after
  // the event: the left button for a press, none for a release.
  const auto send = [&](QEvent::Type type, Qt::MouseButtons held) {
    qt_handleMouseEvent(plot.windowHandle(), {20, 5}, {120, 105}, held, Qt::LeftButton, type, Qt::NoModifier, 0);
    QApplication::processEvents();
  };
  // Each change runs twice per pass: without a button held it is the program's doing, between
  // press and release it is the user's. The calls are the same, so the button alone makes the
  // difference.
  for (const auto& change : std::initializer_list<std::function<void()>>{[&] { plot.move(plot.pos() + QPoint(9, 9)); },
                                                                         [&] { plot.resize(plot.size() * 1.1); }})
  {
    editor.setWindowModified(false); // as after saving
    change();
    EXPECT_FALSE(editor.isWindowModified());
    send(QEvent::MouseButtonPress, Qt::LeftButton);
    EXPECT_FALSE(editor.isWindowModified()) << "Nothing has moved yet.";
    change();
    send(QEvent::MouseButtonRelease, Qt::NoButton);
    EXPECT_TRUE(editor.isWindowModified());
  }
}

TEST_F(PlotWidgetTest, countsAsAChangeWhenUsersChooseAnotherKindOrSetting)
{
  QMainWindow editor;
  gui::PlotDockWidget window("source", &editor);
  auto* const plots = new gui::PlotWidget(item("source")->getConnectable(),
                                          {boost::make_shared<PlotData>(DataRole::OUTPUT, "Gauss input")});
  window.setWidget(plots);
  window.show();
  // Searches submenus too, since findChildren() goes through all levels. It returns at the first
  // match, so reaching the end means that no action has the text. The lambda has to return void,
  // as FAIL() demands that.
  const auto trigger = [](const QMenu& menu, const QString& text) {
    for (QAction* const action : menu.findChildren<QAction*>())
      if (action->text() == text)
        return action->trigger();
    FAIL() << text.toStdString();
  };
  const auto chooseKind = [&](const QString& text) {
    QMenu* const menu = plots->findChild<QPushButton*>()->menu();
    Q_EMIT menu->aboutToShow();
    trigger(*menu, text);
  };
  const auto chooseSetting = [&](const QString& text) {
    QWidget* const picture = plots->findChild<lirka::aux::gui::QImagePlot*>();
    QContextMenuEvent event(QContextMenuEvent::Mouse, {9, 9});
    QApplication::sendEvent(picture, &event);
    // The menu is owned here and deleted after the choice, so the next call finds its own menu and
    // not this one.
    const std::unique_ptr<QMenu> menu(picture->findChild<QMenu*>());
    trigger(*menu, text);
  };
  // The dialog is answered by calling its slot by name, with "accept" or "reject" instead of a
  // click. Without a dialog the call fails and the check reports it.
  const auto fixScaling = [&](const char* answer) {
    chooseSetting("fixed ...");
    EXPECT_TRUE(QMetaObject::invokeMethod(plots->findChild<QDialog*>(), answer));
  };
  // The order matters, as each choice starts from the state that those before have left. Choosing
  // the default kind counts as a change the first time, when no kind has been chosen yet, and not
  // the second time. The program's legend comes after a user has switched it off, so it does
  // change the picture without counting. Another kind comes last because the others need a
  // QImagePlot in the window.
  const std::tuple<const char*, std::function<void()>, bool> choices[] = {
    {"a kind", [&] { chooseKind("2D image Plot (default)"); }, true},
    {"the present kind", [&] { chooseKind("2D image Plot (default)"); }, false},
    {"the present scaling", [&] { chooseSetting("automatic"); }, false},
    {"no range", [&] { fixScaling("reject"); }, false},
    {"a range", [&] { fixScaling("accept"); }, true},
    {"no legend", [&] { chooseSetting("legend"); }, true},
    {"a program's legend", [&] { plots->findChild<lirka::aux::gui::QImagePlot*>()->showLegend(true); }, false},
    {"another kind", [&] { chooseKind("3D Plot (Qt5)"); }, true},
  };
  for (const auto& [name, choose, isChange] : choices)
  {
    // Cleared before every choice, so the flag tells of this one alone.
    editor.setWindowModified(false);
    choose();
    EXPECT_EQ(isChange, editor.isWindowModified()) << name;
  }
}

TEST_F(PlotWidgetTest, canStayAsNarrowWhenItsTitleGetsLonger) // as when its step moves into a group
{
  gui::PlotDockWidget plot("step", nullptr);
  // The width of 200 is what the minimum must not exceed after the title has become far longer.
  plot.setGeometry(100, 100, 200, 150);
  plot.show();
  plot.setTitleLabelText("a group with a long name.another one.step");
  QApplication::processEvents();
  EXPECT_LE(plot.minimumSizeHint().width(), 200) << "Window managers would widen it, over the plots beside it.";
}

TEST_F(PlotWidgetTest, keepsTheCornerOfSurfacesFreeToResizeThem)
{
  // This kind draws into a native window inside the widget. Qt stacks such a window above the
  // widgets around it, so a size grip below it could be neither seen nor grasped.
  const auto entry =
    boost::make_shared<PlotData>(DataRole::OUTPUT, "Gauss input", false, "lirka::aux::gui::Qt5MatrixPlot");
  auto* const window = new gui::PlotWidget(item("source")->getConnectable(), {entry});
  item("source")->addPlotWidget(window, QRect(100, 100, 300, 200));
  const auto parts = window->findChildren<QWidget*>();
  // Found by its class name, because Qt keeps the container's class private.
  const auto surface =
    std::find_if(parts.begin(), parts.end(), [](const QWidget* part) { return part->inherits("QWindowContainer"); });
  ASSERT_NE(parts.end(), surface);
  // The container may lie deeper inside the window, so its corner is first mapped to the
  // coordinates of the window.
  const QRect hidden((*surface)->mapTo(window, QPoint()), (*surface)->size());
  EXPECT_FALSE(hidden.intersects(window->findChild<QSizeGrip*>()->geometry()));
}
