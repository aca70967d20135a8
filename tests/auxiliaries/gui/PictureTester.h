/*
 * Reads the colors, texts and tool tips of a plot from its QLabel and sends it clicks and menu
 * choices. Places are given in elements of the picture, and placeOf() turns them into pixels of
 * the label. As plots may change their pictures later, shows() lets events run until the
 * expectation holds or the wait ends. The plot is held by reference and has to live as long as the
 * tester is used on it.
 */
#pragma once

#include "auxiliaries/MatData.h"
#include "auxiliaries/gui/QImagePlot.h"
#include "tests/waitWithEvents.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QLabel>
#include <QMenu>
#include <QToolTip>
#include <gtest/gtest.h>

/// Looks at a plot as a user does: in a window, where each element of the picture is a plain rectangle.
class PictureTester
{
public:
  explicit PictureTester(QWidget& plot) : mPlot(plot)
  {
    if (auto* const picture = dynamic_cast<lirka::aux::gui::QImagePlot*>(&plot))
    {
      // placeOf() counts on a picture that fills the label, and smoothing would mix the colors of
      // neighbours.
      picture->setSmoothScaling(false);
      picture->setKeepAspectRatio(false);
    }
    plot.resize(600, 200);
    plot.show();
  }

  static void set(lirka::aux::MatData& data, const cv::Mat& matrix)
  {
    // Released on return, so before the caller waits for the plot to react.
    const QWriteLocker locker(&data.getLock());
    data.setData(matrix);
  }

  /// Row by row, as "#rrggbb".
  QStringList colorsOf(int rows, int columns)
  {
    const QImage picture = display().grab().toImage();
    QStringList colors;
    for (int row = 0; row < rows; ++row)
      for (int column = 0; column < columns; ++column)
        colors << QColor(picture.pixel(placeOf(row + 0.5, column + 0.5, rows, columns))).name();
    return colors;
  }
  testing::AssertionResult shows(int rows, int columns, const QStringList& colors)
  {
    if (waitWithEvents([&] { return colorsOf(rows, columns) == colors; }))
      return testing::AssertionSuccess();
    return testing::AssertionFailure() << colorsOf(rows, columns).join(" ").toStdString() << " and the text "
                                       << display().text().toStdString();
  }
  testing::AssertionResult shows(const QString& text)
  {
    if (waitWithEvents([&] { return display().text() == text; }))
      return testing::AssertionSuccess();
    return testing::AssertionFailure() << "shows " << display().text().toStdString();
  }

  /// The tool tip after a click at a place given in elements of the picture.
  QString click(double row, double column, int rows, int columns)
  {
    const QPoint place = placeOf(row, column, rows, columns);
    // A tool tip left from an earlier click would be taken for the answer to this one.
    QToolTip::hideText();
    waitWithEvents([] { return !QToolTip::isVisible(); });
    for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
    {
      QMouseEvent event(type, place, display().mapToGlobal(place), Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
      QApplication::sendEvent(&display(), &event);
    }
    return QToolTip::isVisible() ? QToolTip::text() : "";
  }

  void chooseInMenu(const QString& text)
  {
    QContextMenuEvent event(QContextMenuEvent::Mouse, QPoint(9, 9));
    QApplication::sendEvent(&mPlot, &event);
    auto* const menu = mPlot.findChild<QMenu*>();
    for (QAction* const action : menu->findChildren<QAction*>())
      if (action->text() == text)
        action->trigger();
    // Otherwise the next call could find this menu instead of the new one.
    delete menu;
  }

  QLabel& display() { return *mPlot.findChild<QLabel*>(); }

private:
  QPoint placeOf(double row, double column, int rows, int columns)
  {
    // In a label of 600 x 200, row 4.5 and column 1.5 of 5 x 5 give the pixel (180, 180). Nothing
    // is clamped, so column 6.5 gives 780, beside the picture.
    return {static_cast<int>(column * display().width() / columns), static_cast<int>(row * display().height() / rows)};
  }

  QWidget& mPlot;
};
