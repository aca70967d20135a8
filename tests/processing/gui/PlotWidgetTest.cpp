#include "processing/gui/PlotWidget.h"

#include "processing/ExternalData.h"
#include "processing/PlotData.h"
#include "processing/gui/LabeledPlot.h"
#include "tests/processing/gui/SceneFixture.h"

using namespace lirka::proc;

namespace
{
class PlotWidgetTest : public SceneFixture
{
protected:
  std::vector<const gui::LabeledPlot*> plotsIn(const gui::PlotWidget& window) const
  {
    std::vector<const gui::LabeledPlot*> plots;
    for (const QObject* child : window.children())
      if (const auto* const plot = dynamic_cast<const gui::LabeledPlot*>(child); plot && !plot->isHidden())
        plots.push_back(plot);
    return plots;
  }
};
}

TEST_F(PlotWidgetTest, goesOnShowingOtherInputsWhenSomeEnd)
{
  root()->create("lirka.processing.sources.GaussInput", "other");
  root()->connectSlots("source.Gauss input", "sum.terms");
  root()->connectSlots("other.Gauss input", "sum.terms");
  const gui::PlotWidget window(item("sum")->getConnectable(), {boost::make_shared<PlotData>(DataRole::INPUT, "terms")});
  const auto first = root()->getElementAs<Connectable>(GroupPath("source"))->getData(DataRole::OUTPUT, "Gauss input");
  const auto second = root()->getElementAs<Connectable>(GroupPath("other"))->getData(DataRole::OUTPUT, "Gauss input");
  root()->disconnectSlots("source.Gauss input", "sum.terms");
  ASSERT_EQ(1, plotsIn(window).size());
  EXPECT_FALSE(plotsIn(window)[0]->shows(first));
  EXPECT_TRUE(plotsIn(window)[0]->shows(second));
  root()->disconnectSlots("other.Gauss input", "sum.terms");
  EXPECT_EQ(0, plotsIn(window).size());
  root()->connectSlots("source.Gauss input", "sum.terms");
  ASSERT_EQ(1, plotsIn(window).size());
  EXPECT_TRUE(plotsIn(window)[0]->shows(first));
}

TEST_F(PlotWidgetTest, showsTheDefaultWhereThePlotOfAFileIsUnknown)
{
  const auto entry = boost::make_shared<PlotData>(DataRole::OUTPUT, "Gauss input", false, "plugin::Plot");
  const gui::PlotWidget window(item("source")->getConnectable(), {entry});
  ASSERT_EQ(1, plotsIn(window).size());
  EXPECT_TRUE(plotsIn(window)[0]->getPlot());
}
