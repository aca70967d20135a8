/*
 * Drives a legend widget through updateMinMax and checks what a user would notice: the texts of
 * its labels and the width it asks for. The texts are read from its QLabel children, the width
 * from minimumSizeHint. Waiting is replaced by timer events sent straight to the legend.
 */
#include "auxiliaries/gui/detail/QImagePlotLegend.h"

#include <QCoreApplication>
#include <QLabel>
#include <QTimerEvent>
#include <gtest/gtest.h>

using lirka::aux::gui::detail::QImagePlotLegend;

TEST(QImagePlotLegendTest, tellsTheEndsApartInFewDigits)
{
  struct Row
  {
    double min, max;
    const char *minText, *maxText;
  };
  // 100.0012 and 100.0025 need seven digits to differ, whereas 1e12 and 1e12 + 1 may share one
  // text.
  const std::vector<Row> rows = {
    {0, 255, "0", "255"},
    {-5.0481, 3.9862, "-5", "4"},
    {2.3e-08, 0.99, "0", "0.99"},
    {0.00012345, 0.0011, "0.000123", "0.0011"},
    {100.0012, 100.0025, "100.0012", "100.0025"},
    {0, 3e12, "0", "3e+12"},
    {1e12, 1e12 + 1, "1e+12", "1e+12"},
    {7, 7, "7", "7"},
    {0, 0, "0", "0"},
    {-std::numeric_limits<double>::infinity(), 5, "-inf", "5"},
  };
  QImagePlotLegend legend;
  const QList<QLabel*> labels = legend.findChildren<QLabel*>();
  for (const Row& row : rows)
  {
    legend.updateMinMax(row.min, row.max);
    QStringList texts;
    for (const QLabel* const label : labels)
      texts << label->text();
    // The order of the labels is left open, and for equal ends such as 7 and 7 one label satisfies
    // both conditions.
    EXPECT_TRUE(texts.contains(row.minText) && texts.contains(row.maxText)) << texts.join(" ").toStdString();
  }
}

TEST(QImagePlotLegendTest, givesRoomBackToThePictureOnceNoLongNumberHasComeForAWhile)
{
  QImagePlotLegend legend;
  const auto widthFor = [&](double max) {
    legend.updateMinMax(0, max);
    return legend.minimumSizeHint().width();
  };
  const auto letTimePass = [&] {
    QTimerEvent event(0);
    QCoreApplication::sendEvent(&legend, &event);
  };
  const int usual = widthFor(1), wide = widthFor(0.000123456);
  EXPECT_LT(usual, wide);
  EXPECT_EQ(wide, widthFor(1)) << "The picture would jump with each number.";
  // The long number returns before the first tick, so that tick must keep the width. Only
  // widthFor(1) is called before the second, which therefore releases it.
  widthFor(0.000123456);
  letTimePass();
  EXPECT_EQ(wide, widthFor(1)) << "It came again.";
  letTimePass();
  EXPECT_EQ(usual, widthFor(1));
}

TEST(QImagePlotLegendTest, leavesMostOfASmallPlotToThePicture)
{
  QWidget plot;
  auto* const legend = new QImagePlotLegend;
  legend->setParent(&plot);
  plot.resize(200, 200);
  legend->updateMinMax(0, 9.99999972e-10);
  EXPECT_LT(legend->minimumSizeHint().width(), 90);
}
