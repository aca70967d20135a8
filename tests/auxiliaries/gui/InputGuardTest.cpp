/*
 * Sends mouse, wheel, focus and key events to ordinary Qt controls and checks where the
 * application treats them differently from plain Qt. The fixture shows a window with four controls
 * at known values; its helpers deliver single events directly to a control. What a control does
 * with the wheel or Return depends on what came before, such as focus, a click or typing, so the
 * order of events within a test is part of what it checks.
 */
#include "tests/typeKeys.h"

#include <QAbstractItemView>
#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSlider>
#include <QSpinBox>
#include <QTreeWidget>
#include <QWheelEvent>
#include <gtest/gtest.h>

namespace
{
/// A window with something of each kind.
class InputGuardTest : public testing::Test
{
protected:
  InputGuardTest()
  {
    choice->addItems({"first", "second", "third"});
    // Both the choice and the numbers start away from their ends, so that a turn of the wheel in
    // either direction would change them.
    choice->setCurrentIndex(1);
    number->setValue(5);
    slider->setValue(5);
    // Adding the controls to this layout makes them children of the window, which deletes them
    // together with itself.
    auto* const layout = new QVBoxLayout(&window);
    for (QWidget* const control : std::initializer_list<QWidget*>{choice, number, slider, text})
      layout->addWidget(control);
    window.show();
    // QApplication::focusWidget tells of the active window, so without this the focus checks would
    // find nothing.
    QApplication::setActiveWindow(&window);
  }

  // A press without a release: enough to count as a click here, but not to toggle a check box.
  static void press(QWidget* control)
  {
    QMouseEvent press(QEvent::MouseButtonPress, QPointF(5, 5), Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(control, &press);
  }
  static void turnWheel(QWidget* control)
  {
    // An angle of 120 is one notch of a usual wheel, turned upwards, and raises a spin box by one
    // step.
    QWheelEvent wheel(QPointF(5, 5), control->mapToGlobal(QPoint(5, 5)), QPoint(), QPoint(0, 120), Qt::NoButton,
                      Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(control, &wheel);
  }

  QWidget window;
  QComboBox* const choice = new QComboBox;
  QSpinBox* const number = new QSpinBox;
  QSlider* const slider = new QSlider(Qt::Horizontal);
  QPlainTextEdit* const text = new QPlainTextEdit;
};
}

TEST_F(InputGuardTest, scrollsPastControlsUnlessUsersHaveJustClickedThem)
{
  for (QWidget* const control : std::initializer_list<QWidget*>{choice, number, slider})
  {
    control->setFocus(); // as the first control of a window has it
    turnWheel(control);
    // With WheelFocus the wheel itself would give the control the focus while a user merely
    // scrolls past.
    EXPECT_NE(Qt::WheelFocus, control->focusPolicy()) << control->metaObject()->className();
  }
  EXPECT_EQ(1, choice->currentIndex());
  EXPECT_EQ(5, number->value());
  EXPECT_EQ(5, slider->value());

  // Clicks on a spin box land in the line edit inside it, so the press goes there.
  press(number->findChild<QLineEdit*>());
  turnWheel(number);
  EXPECT_EQ(6, number->value());
  // Selected, so that 7 replaces the 6 instead of following it. Return then ends the writing,
  // after which the wheel has no effect.
  number->selectAll();
  typeKeys(number, "7\r");
  turnWheel(number);
  EXPECT_EQ(7, number->value()) << "Whoever has written a number scrolls on.";
}

TEST_F(InputGuardTest, letsUsersReplaceNumbersWhoseUnitsTheyDoubleClick)
{
  // With the default maximum of 99 a spin box would refuse 530, and digits added to the 5 instead
  // of replacing it would go unnoticed.
  number->setMaximum(100000);
  number->setSuffix(" ms");
  auto* const digits = number->findChild<QLineEdit*>();
  // Two pixels from the right edge, behind the number and its unit.
  const QPointF behind(digits->width() - 2, 5);
  QMouseEvent doubleClick(QEvent::MouseButtonDblClick, behind, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
  QApplication::sendEvent(digits, &doubleClick);
  QApplication::processEvents();
  typeKeys(number, "30\r");
  EXPECT_EQ(30, number->value());
}

// Qt hands the focus of a control that gets disabled to the next one, where further keys would
// then change a value.
TEST_F(InputGuardTest, writesNothingIntoTheControlBehindADisabledOne)
{
  for (QWidget* const control : std::initializer_list<QWidget*>{choice, number})
  {
    control->setFocus();
    // Without the focus to begin with, the check for null below would prove nothing.
    ASSERT_EQ(control, QApplication::focusWidget());
    control->setEnabled(false);
    EXPECT_EQ(nullptr, QApplication::focusWidget()) << control->metaObject()->className();
  }
}

TEST_F(InputGuardTest, showsTheNumbersInAListThatUsersReachByTheKeyboard)
{
  QTreeWidget list;
  list.setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
  std::vector<QWidget*> numbers;
  for (int i = 0; i < 50; ++i)
  {
    numbers.push_back(new QSpinBox);
    // The list takes over the spin box and places it in its viewport, so its geometry can be
    // compared with the rectangle of the viewport.
    list.setItemWidget(new QTreeWidgetItem(&list), 0, numbers.back());
  }
  list.show();
  // First the last number by Tab, which needs scrolling down, then the first by Backtab, which
  // needs scrolling all the way back.
  for (const auto& [reached, reason] :
       {std::pair(numbers.back(), Qt::TabFocusReason), std::pair(numbers.front(), Qt::BacktabFocusReason)})
  {
    QFocusEvent coming(QEvent::FocusIn, reason);
    QApplication::sendEvent(reached, &coming);
    EXPECT_TRUE(list.viewport()->rect().contains(reached->geometry()));
  }
}

TEST_F(InputGuardTest, returnTicksABoxThatUsersReachByTheKeyboard)
{
  auto* const box = new QCheckBox(&window); // where Space runs the simulation
  box->show();
  box->setFocus(Qt::TabFocusReason);
  typeKeys(box, "\r");
  EXPECT_TRUE(box->isChecked());
  // The press leaves the box ticked. Return after a click must not untick it, unlike Return after
  // Tab.
  press(box);
  typeKeys(box, "\r");
  EXPECT_TRUE(box->isChecked()) << "Whoever has clicked it wants to confirm at most.";
}

TEST_F(InputGuardTest, letsTextsRedoByTheKeyOfTheMenu)
{
  text->setFocus();
  typeKeys(text, "word");
  text->undo();
  ASSERT_EQ("", text->toPlainText());
  QKeyEvent shortcut(QEvent::ShortcutOverride, Qt::Key_Y, Qt::ControlModifier);
  // Key events start out accepted, so the flag is cleared to see whether somebody accepts it. An
  // accepted override keeps the key in the text instead of running the shortcut of the menu.
  shortcut.ignore();
  QApplication::sendEvent(text, &shortcut);
  EXPECT_TRUE(shortcut.isAccepted()) << "The menu redoes something else.";
  QKeyEvent key(QEvent::KeyPress, Qt::Key_Y, Qt::ControlModifier);
  QApplication::sendEvent(text, &key);
  EXPECT_EQ("word", text->toPlainText());
}

TEST_F(InputGuardTest, movesNoFilesWhereUsersChooseOne)
{
  QFileDialog dialog;
  // Native dialogs have no Qt views inside to look at.
  dialog.setOption(QFileDialog::DontUseNativeDialog);
  dialog.show();
  for (const QFileDialog::ViewMode mode : {QFileDialog::List, QFileDialog::Detail})
  {
    dialog.setViewMode(mode);
    const auto* const files = dialog.findChild<QAbstractItemView*>(mode == QFileDialog::List ? "listView" : "treeView");
    ASSERT_TRUE(files && files->isVisible());
    EXPECT_FALSE(files->acceptDrops()) << files->objectName().toStdString();
  }
}
