/*
 * Checks that a tool box keeps exactly one current item and arranges its buttons in as many
 * columns as its width allows.
 */
#include "processing/gui/ToolBox.h"

#include "auxiliaries/Exceptions.h"

#include <QApplication>
#include <QToolButton>
#include <gtest/gtest.h>

using lirka::proc::gui::ToolBox;

TEST(ToolBox, selectsOneButtonAndFillsItsWidth)
{
  ToolBox box;
  std::string selected;
  QObject::connect(&box, &ToolBox::selectionChanged, [&](const QString& data) { selected += data.toStdString(); });
  for (const char* data : {"a", "b", "c", "d", "e", "f"})
    box.addStringItem(data, data, "");
  // The first item becomes the selection by itself and is announced; the five later ones change
  // nothing.
  EXPECT_EQ("a", selected);
  box.selectMode("c");
  box.selectMode("c");
  EXPECT_EQ("ac", selected);
  EXPECT_EQ("c", box.getCurrentItemData());
  EXPECT_THROW(box.addStringItem("again", "a", ""), lirka::aux::FailedAssertionException);
  EXPECT_THROW(box.selectMode("g"), lirka::aux::UnknownNameException);

  const auto columnsAt = [&](int width) {
    box.resize(width, 300);
    box.show();
    QApplication::processEvents();
    // Buttons of one column share their x, so the number of distinct values is the number of
    // columns.
    std::set<int> places;
    for (const QToolButton* button : box.findChildren<QToolButton*>())
      places.insert(button->x());
    return places.size();
  };
  EXPECT_EQ(3, columnsAt(130));
  EXPECT_EQ(6, columnsAt(400));
  EXPECT_EQ(1, columnsAt(10));
}
