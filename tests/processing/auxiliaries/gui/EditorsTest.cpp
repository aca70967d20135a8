/*
 * Drives the widgets that makeEditorFor builds for parameters, and checks what reaches the
 * parameter and what the widget shows. The usual path is to make a parameter, build its editor
 * under a local parent widget, find the spin box, line edit or combo box inside, send it keys or
 * events, and compare both sides. Several tests go the other way and change the parameter while
 * its editor exists. Much depends on when a typed text counts as finished: Return, a shortcut, a
 * closing window or a click elsewhere ends an edit, while a single key or a closing tool tip does
 * not.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/math/LimitsParameter.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/DataRole.h"
#include "processing/Element.h"
#include "processing/ElementDeclaration.h"
#include "processing/ProjectionMappingParameter.h"
#include "processing/auxiliaries/gui/IgnoreLocaleDoubleSpinBox.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "tests/LogRecorder.h"
#include "tests/typeKeys.h"
#include "tests/waitWithEvents.h"

#include <QAction>
#include <QClipboard>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QElapsedTimer>
#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>
#include <QTemporaryFile>
#include <QToolButton>
#include <QToolTip>
#include <gtest/gtest.h>

using namespace lirka;

// Builds an editor for the parameters of each type that the factory lists. A bare QLabel as the
// result counts as a missing editor, which is excused for hidden parameters. Names are collected
// in a set and compared at the end, so that one failure reports the whole list instead of stopping
// at the first.
TEST(Editors, existForTheParametersOfAllElements)
{
  const LogRecorder log;
  std::set<std::string> without;
  const auto factory = aux::Singleton<proc::ElementFactory>::getInstance();
  for (const std::string& classId : factory->listTypes())
  {
    const proc::ElementPtr element(factory->allocate(classId));
    for (const aux::ParameterPtr& parameter : element->getParameters())
    {
      QWidget parent;
      const auto* const label = dynamic_cast<const QLabel*>(proc::aux::gui::makeEditorFor(parameter, false, &parent));
      if (label && !parameter->isHidden())
        without.insert(aux::objectTypeToString(*parameter) + " of " + classId);
    }
  }
  EXPECT_EQ(std::set<std::string>(), without);
}

TEST(Editors, showTheListsOfPluginsLikeThoseThatTheyAreDerivedFrom)
{
  // A list class of its own, as a plugin may define, which the editor code cannot know by its
  // exact type. It has to get the same number boxes as the plain list that it derives from.
  struct Weights : aux::DoubleVectorParameter
  {
    using NumericVectorParameter::NumericVectorParameter;
  };
  using Plain = aux::VectorParameter<double>;
  const boost::intrusive_ptr<Plain> own(new Weights(nullptr, "own", {1})), plain(new Plain(nullptr, "plain", {1}));
  for (const auto& list : {own, plain})
  {
    QWidget parent;
    auto* const number = proc::aux::gui::makeEditorFor(list, false, &parent)->findChild<QDoubleSpinBox*>();
    ASSERT_TRUE(number) << list->getName();
    number->selectAll();
    // The number needs a sign, an exponent and a wide range at once, so a box with narrow default
    // limits would fail here.
    typeKeys(number, "-1e9\r");
    EXPECT_EQ(std::vector<double>{-1e9}, list->getValue());
  }
}

TEST(Editors, keepNumbersThatTheyCannotShowUntilUsersChangeThem)
{
  const boost::intrusive_ptr<aux::DoubleParameter> precise(new aux::DoubleParameter(nullptr, "precise", 0.123456789));
  const boost::intrusive_ptr<aux::DoubleParameter> undefined(new aux::DoubleParameter(nullptr, "undefined", NAN));
  const boost::intrusive_ptr<aux::UIntParameter> large(new aux::UIntParameter(nullptr, "large", UINT_MAX));
  const boost::intrusive_ptr<aux::DoubleVectorParameter> list(
    new aux::DoubleVectorParameter(nullptr, "list", {0.123456789}));
  for (const aux::ParameterPtr& parameter : std::vector<aux::ParameterPtr>{precise, undefined, large, list})
  {
    QWidget parent;
    typeKeys(proc::aux::gui::makeEditorFor(parameter, false, &parent)->findChild<QAbstractSpinBox*>(), "\r");
  }
  EXPECT_EQ(0.123456789, precise->getValue());
  // NaN is unequal even to itself, so a comparison as in the other lines would fail here.
  EXPECT_TRUE(std::isnan(undefined->getValue()));
  EXPECT_EQ(UINT_MAX, large->getValue());
  EXPECT_EQ(0.123456789, list->getValue()[0]);
}

// As an experiment does that has set more centers than its stimulus has dimensions.
TEST(Editors, takeNumbersForAListThatHasBecomeShorterByReading)
{
  const boost::intrusive_ptr<aux::DoubleVectorParameter> list(
    new aux::DoubleVectorParameter(nullptr, "list", {1, 2, 3}));
  const boost::intrusive_ptr<aux::DoubleVectorParameter> own(new aux::DoubleVectorParameter(nullptr, "list", {4, 5}));
  QWidget parent;
  const QWidget* const editor = proc::aux::gui::makeEditorFor(list, false, &parent);
  // Replaces three entries by two in the way a loaded configuration does. The node gets one child
  // for the written list, and reading takes the content of that child.
  aux::ConfigurationNode node;
  own->writeToNode(node);
  list->readFromNode(node.front().second);
  list->emitChangedSignal();
  // Lets queued updates of the editor run first, so that the box is looked up in the state that
  // belongs to the shorter list.
  QCoreApplication::processEvents();
  auto* const first = editor->findChild<QDoubleSpinBox*>();
  first->selectAll();
  typeKeys(first, "7\r");
  // The 7 replaces the 4, and the 5 that was read must survive. An editor that still worked with
  // its former entries would bring back 2 or 3.
  EXPECT_EQ((std::vector<double>{7, 5}), list->getValue());
}

TEST(Editors, showNumbersThatNeedAnExponent)
{
  // What is typed, how the box writes it after Return, and the exact number that the parameter
  // must hold. The last two may differ: 0.12345678 is shown as 0.123457 but kept in full.
  struct Case
  {
    const char *text, *shown;
    double value;
  };
  const boost::intrusive_ptr<aux::DoubleParameter> number(new aux::DoubleParameter(nullptr, "number", 1));
  const boost::intrusive_ptr<aux::DoubleVectorParameter> list(new aux::DoubleVectorParameter(nullptr, "list", {1}));
  QWidget parent;
  auto* const numberBox = proc::aux::gui::makeEditorFor(number, false, &parent)->findChild<QDoubleSpinBox*>();
  auto* const entryBox = proc::aux::gui::makeEditorFor(list, false, &parent)->findChild<QDoubleSpinBox*>();
  // Replaces the whole content and finishes with Return, so the cases do not build on each other's
  // text.
  const auto type = [](QDoubleSpinBox& box, const char* text) {
    box.selectAll();
    typeKeys(&box, QString(text) + "\r");
  };
  for (const Case& typed : {Case{"1e-7", "1e-07", 1e-7},
                            {"0.00000025", "2.5e-07", 2.5e-7},
                            {"0.25", "0.250000", 0.25},
                            {"0.12345678", "0.123457", 0.12345678},
                            {"-1.25e30", "-1.25e+30", -1.25e30},
                            {"0", "0.000000", 0}})
  {
    type(*numberBox, typed.text);
    EXPECT_EQ(typed.value, number->getValue()) << typed.text;
    EXPECT_EQ(typed.shown, numberBox->text().toStdString());
    // Interpreting the text again must not read the rounded form back, or 0.12345678 would become
    // 0.123457 without an edit.
    numberBox->interpretText(); // as on leaving it
    EXPECT_EQ(typed.value, number->getValue()) << typed.text;
  }
  type(*entryBox, "0.00025");
  EXPECT_EQ(0.00025, list->getValue()[0]);
  // An entry of a list is shown without the zeros that fill up a single number: 0.00025 here, but
  // 0.250000 above.
  EXPECT_EQ("0.00025", entryBox->text().toStdString());

  type(*numberBox, "0.3");
  // Three steps of 0.1 down from 0.3 do not give exactly 0 in binary floating point. The tiny
  // remainder must not appear with an exponent as a typed 1e-7 does.
  numberBox->stepBy(-3);
  EXPECT_EQ("0.000000", numberBox->text().toStdString()) << "Only a rounding error is left.";
}

// Point and comma both have to work as the decimal sign in both languages, although English uses
// the comma and German the point to group thousands. The step follows from how the number was
// written: 3 steps by 1, 1.5 by 0.1, and 2.0 also by 0.1 although it equals 2. More digits do not
// refine it without end, as 2.12345 steps by 0.0001.
TEST(Editors, readNumbersInWhateverLanguageAndStepByTheirLastDigit)
{
  struct Case
  {
    const char* text;
    double value, step;
  };
  for (const Case& typed : {Case{"3", 3, 1},
                            {"1.5", 1.5, 0.1},
                            {"1,5", 1.5, 0.1},
                            {"2.0", 2, 0.1},
                            {"3,250", 3.25, 1e-3},
                            {"0.1200", 0.12, 0.01},
                            {"2.12345", 2.12345, 1e-4},
                            {"1e-3", 1e-3, 1e-3},
                            {"-2.5E2", -250, 1}})
    for (const QLocale::Language language : {QLocale::English, QLocale::German})
    {
      proc::aux::gui::IgnoreLocaleDoubleSpinBox box;
      box.setLocale(language);
      // A plain QDoubleSpinBox starts with two decimals and a range from 0 to 99.99, which would
      // spoil cases such as 2.12345 and -250.
      box.setDecimals(6);
      box.setRange(-1000, 1000);
      box.selectAll();
      typeKeys(&box, QString(typed.text) + "\r");
      EXPECT_DOUBLE_EQ(typed.value, box.value()) << typed.text;
      EXPECT_DOUBLE_EQ(typed.step, box.singleStep()) << typed.text;
    }
}

// Numbers outside 0 to 180 go to the nearest limit: 270 gives 180 and -5 gives 0. A box that
// refused the third digit of 270 would end up with 27 instead. The whole number box must also
// understand 1e2 as 100 and round 2.7 to 3.
TEST(Editors, takeTheNearestNumberThatIsAllowedInsteadOfDroppingDigits)
{
  struct Case
  {
    const char* text;
    double number;
    int wholeNumber;
  };
  for (const Case& typed : {Case{"270", 180, 180}, Case{"-5", 0, 0}, Case{"1e2", 100, 100}, Case{"2.7", 2.7, 3}})
  {
    const boost::intrusive_ptr<aux::DoubleParameter> number(new aux::DoubleParameter(nullptr, "number", 1, 0, 180));
    const boost::intrusive_ptr<aux::IntParameter> whole(new aux::IntParameter(nullptr, "whole number", 1, 0, 180));
    for (const QLocale::Language language : {QLocale::English, QLocale::German})
    {
      for (const aux::ParameterPtr& parameter : std::vector<aux::ParameterPtr>{number, whole})
      {
        QWidget parent;
        auto* const box = proc::aux::gui::makeEditorFor(parameter, false, &parent)->findChild<QAbstractSpinBox*>();
        box->setLocale(language);
        box->selectAll();
        typeKeys(box, QString(typed.text) + "\r");
      }
      EXPECT_EQ(typed.number, number->getValue()) << typed.text;
      EXPECT_EQ(typed.wholeNumber, whole->getValue()) << typed.text;
    }
  }
}

// The upper limit pi is shown as 3.141593, which is slightly more than pi. Typing just that must
// give the exact limit and not be refused. The 1 in between moves the value away, so that the 4
// has to bring it back to the limit.
TEST(Editors, takeLimitsAsTheyShowThem)
{
  const boost::intrusive_ptr<aux::DoubleParameter> angle(new aux::DoubleParameter(nullptr, "angle", 1, -M_PI, M_PI));
  QWidget parent;
  auto* const box = proc::aux::gui::makeEditorFor(angle, false, &parent)->findChild<QAbstractSpinBox*>();
  for (const char* typed : {"3.141593", "1", "4"})
  {
    box->selectAll();
    typeKeys(box, QString(typed) + "\r");
    EXPECT_EQ(std::min(std::stod(typed), M_PI), angle->getValue()) << typed;
  }

  // The lower limit 1e-8 is smaller than six decimals can show. The first key of 0.5 makes a 0,
  // which is below that limit and still has to be accepted on the way.
  const boost::intrusive_ptr<aux::DoubleParameter> rate(new aux::DoubleParameter(nullptr, "rate", 1, 1e-8));
  auto* const rateBox = proc::aux::gui::makeEditorFor(rate, false, &parent)->findChild<QAbstractSpinBox*>();
  rateBox->selectAll();
  typeKeys(rateBox, "0.5\r");
  EXPECT_EQ(0.5, rate->getValue()) << "The 0 that it begins with is not allowed.";
}

// Qt sends ShortcutOverride to the widget with the focus before it looks for a shortcut. Accepting
// it claims the key for the widget; leaving it ignored lets the shortcut of the window work. So
// Ctrl+Z and the blank must pass, while Ctrl+C and digits belong to the box.
TEST(Editors, leaveItToTheirWindowToTakeBackEditsAndToPause)
{
  const boost::intrusive_ptr<aux::DoubleParameter> number(new aux::DoubleParameter(nullptr, "number", 3));
  QWidget parent;
  auto* const box = proc::aux::gui::makeEditorFor(number, false, &parent)->findChild<QAbstractSpinBox*>();
  struct Row
  {
    Qt::Key key;
    Qt::KeyboardModifiers modifiers;
    const char* text;
    bool isForTheBox;
  };
  for (const Row& row : {Row{Qt::Key_Z, Qt::ControlModifier, "", false}, Row{Qt::Key_C, Qt::ControlModifier, "", true},
                         Row{Qt::Key_Space, Qt::NoModifier, " ", false}, Row{Qt::Key_5, Qt::NoModifier, "5", true}})
  {
    QKeyEvent event(QEvent::ShortcutOverride, row.key, row.modifiers, row.text);
    // Events start out as accepted, so without this an untouched event would look as if the box
    // had claimed it.
    event.ignore();
    QApplication::sendEvent(box, &event);
    EXPECT_EQ(row.isForTheBox, event.isAccepted()) << row.key;
  }
}

// Tells whether the control claims the space key for its text, by the same ShortcutOverride
// question as above. It sends no key press, so the text stays as it is and the tests can ask
// repeatedly in the middle of an edit.
static bool takesBlank(QWidget* control)
{
  QKeyEvent event(QEvent::ShortcutOverride, Qt::Key_Space, Qt::NoModifier, " ");
  event.ignore();
  QApplication::sendEvent(control, &event);
  return event.isAccepted();
}

// A time may be written with a unit after a blank, so an unfinished 2 must let the blank in.
// Return ends the edit, and from then on the key is left to the window.
TEST(Editors, takeBlanksOnlyInFrontOfAUnitThatUsersWrite)
{
  const boost::intrusive_ptr<aux::TimeParameter> time(
    new aux::TimeParameter(nullptr, "time", unit::Time::from_value(3)));
  QWidget parent;
  auto* const box = proc::aux::gui::makeEditorFor(time, false, &parent)->findChild<QAbstractSpinBox*>();
  box->selectAll();
  typeKeys(box, "2");
  EXPECT_TRUE(takesBlank(box));
  typeKeys(box, "\r");
  EXPECT_FALSE(takesBlank(box)) << "Who has finished a number wants to start or pause.";
}

TEST(Editors, takeNoBlanksIntoATextThatReturnHasFinished)
{
  const boost::intrusive_ptr<aux::StringParameter> name(new aux::StringParameter(nullptr, "name", ""));
  QWidget parent;
  auto* const line = proc::aux::gui::makeEditorFor(name, false, &parent)->findChild<QLineEdit*>();
  typeKeys(line, "a");
  EXPECT_TRUE(takesBlank(line));
  typeKeys(line, "\r");
  EXPECT_FALSE(takesBlank(line)) << "It would rename an element instead of starting the simulation.";
  // Return finishes an edit but does not close the line for good: the next letter opens a new
  // edit, in which blanks are text again.
  typeKeys(line, "b");
  EXPECT_TRUE(takesBlank(line)) << "Who goes on writing has not finished.";
}

TEST(Editors, showNoDirectoryWhereNoFileHasBeenChosen)
{
  const boost::intrusive_ptr<aux::FileParameter> file(
    new aux::FileParameter(nullptr, "file", aux::FileParameter::READ));
  QWidget parent;
  const auto* const shown = proc::aux::gui::makeEditorFor(file, false, &parent)->findChild<QLineEdit*>();
  EXPECT_EQ("", shown->text().toStdString());
  file->setValue("/some/file.txt");
  EXPECT_EQ("/some/file.txt", shown->text().toStdString());
}

TEST(Editors, showAFileThatAStepCannotRead)
{
  QTemporaryFile bad;
  // The flush puts the text on disk before the step opens the file by its name; otherwise it could
  // still sit in the buffer.
  ASSERT_TRUE(bad.open() && bad.write("a header") && bad.flush());
  const proc::ElementPtr phonemes(
    aux::Singleton<proc::ElementFactory>::getInstance()->allocate("lirka.dynamics.CSVToPhoneme"));
  const auto file = phonemes->getParameterAs<aux::FileParameter>("csv file path");
  QWidget parent;
  const auto* const shown = proc::aux::gui::makeEditorFor(file, false, &parent)->findChild<QLineEdit*>();
  // The new path is refused with an exception, and yet the line must show it rather than fall back
  // to the former text.
  EXPECT_THROW(file->setValue(bad.fileName().toStdString()), aux::ParseException);
  EXPECT_EQ(bad.fileName().toStdString(), shown->text().toStdString()) << "Users would take the former one for read.";
}

TEST(Editors, showTheMappingOfAProjectionThatStarts)
{
  const boost::intrusive_ptr<proc::ProjectionMappingParameter> mapping(
    new proc::ProjectionMappingParameter(nullptr, "mapping"));
  mapping->initialize(1);
  mapping->setOutputDimensionality(2);
  mapping->changeMapping(0, 1);
  QWidget parent;
  const QWidget* const editor = proc::aux::gui::makeEditorFor(mapping, false, &parent);
  // Comes after the editor exists, as when a simulation starts. The box is looked up afterwards,
  // so the check holds for whatever box the editor has by then, which must still show output 1 and
  // not the first choice.
  mapping->setConstant(true);
  EXPECT_EQ("1", editor->findChild<QComboBox*>()->currentText().toStdString());
}

TEST(Editors, keepTheChoicesOfAMappingToWhichUsersMoveOn)
{
  const boost::intrusive_ptr<proc::ProjectionMappingParameter> mapping(
    new proc::ProjectionMappingParameter(nullptr, "mapping"));
  mapping->initialize(1);
  mapping->setOutputDimensionality(1);
  QWidget parent;
  const QWidget* const editor = proc::aux::gui::makeEditorFor(mapping, false, &parent);
  auto* const box = editor->findChild<QComboBox*>();
  mapping->setOutputDimensionality(2); // as when users have written it, and click into the box
  // The same pointer means that the box has been refilled in place. A new one would vanish under
  // the mouse of a user who is just opening it.
  EXPECT_EQ(box, editor->findChild<QComboBox*>());
  // Two outputs give three choices, so the box offers one more than there are dimensions.
  EXPECT_EQ(3, box->count());
}

TEST(Editors, keepLimitsWithinTheirRanges)
{
  using Limits = aux::math::LimitsParameter<double>;
  aux::Configurable owner;
  // The lower limit may lie in -2 to 0 and the upper one in 0 to 2. The upper one has seven
  // decimals on purpose, to reveal whether an edit of the lower limit also writes the rounded text
  // of its neighbour back.
  const boost::intrusive_ptr<Limits> limits(new Limits(&owner, "limits", -1, {-2, 0}, 1.0000001, {0, 2}));
  QWidget parent;
  proc::aux::gui::makeEditorFor(limits, false, &parent);
  const auto boxes = parent.findChildren<QDoubleSpinBox*>();
  ASSERT_EQ(2, boxes.size());
  boxes[0]->setValue(5);
  EXPECT_EQ(0, limits->getLowerLimit());
  EXPECT_EQ(1.0000001, limits->getUpperLimit()) << "The box shows less digits.";
  limits->setUpperLimit(0.5);
  EXPECT_EQ(0.5, boxes[1]->value());
}

namespace
{
// Tells the box directly that it has the focus, since the windows of these tests are not shown and
// get none from the system.
void enter(QWidget& box)
{
  QFocusEvent coming(QEvent::FocusIn);
  QApplication::sendEvent(&box, &coming);
}

/// By a shortcut, while the user is in a box.
void save(QWidget& box)
{
  enter(box);
  QAction action;
  // The event goes to an action that has no connection to the box, and no loss of focus is sent.
  // The box must notice the shortcut by itself and take its number before the action runs.
  QShortcutEvent saving(QKeySequence::Save, 0);
  QApplication::sendEvent(&action, &saving);
}

/// By the window manager, which leaves the focus where it is.
void closeWindowOf(QWidget& box)
{
  enter(box);
  box.window()->close();
}
}

// A tool tip is a window of its own, and its closing says nothing about the edit. The 2 must stay
// a draft, unlike in closeWindowOf, where the window around the box closes.
TEST(Editors, takeNoHalfOfANumberWhenAToolTipCloses)
{
  const aux::ParameterPtr number(new aux::DoubleParameter(nullptr, "number", 3));
  QWidget parent, toolTip(nullptr, Qt::ToolTip);
  proc::aux::gui::makeEditorFor(number, false, &parent);
  auto* const box = parent.findChild<QDoubleSpinBox*>();
  enter(*box);
  box->selectAll();
  typeKeys(box, "2");
  toolTip.close();
  EXPECT_EQ(3, number->asNumber());
}

TEST(Editors, letUsersWriteNumbersToTheEnd)
{
  using Limits = aux::math::LimitsParameter<double>;
  aux::Configurable owner;
  for (const aux::ParameterPtr& parameter : std::initializer_list<aux::ParameterPtr>{
         new aux::DoubleParameter(&owner, "number", 3), new aux::DoubleVectorParameter(&owner, "list", {3}),
         new Limits(&owner, "limits", 3, {0, 5}, 3, {0, 5})})
  {
    QWidget parent;
    proc::aux::gui::makeEditorFor(parameter, false, &parent);
    auto* const box = parent.findChild<QDoubleSpinBox*>();
    // Both ways of ending an edit run in turn on the same box, so the second begins with the 0.25
    // that the first has left. While the keys arrive, the value must stay at the former one, and
    // it must change once the edit ends.
    for (const auto& [typed, goOn] : {std::pair("0.25", &save), std::pair("1e-3", &closeWindowOf)})
    {
      const double former = box->value();
      box->selectAll();
      typeKeys(box, typed);
      EXPECT_EQ(former, box->value()) << "A field would forget its peak when 2 stands there on the way to 25.";
      goOn(*box);
      EXPECT_EQ(std::stod(typed), box->value()) << parameter->getName();
    }
  }
}

TEST(Editors, takeNumbersThatArePastedIntoAnEmptyBox)
{
  const boost::intrusive_ptr<aux::DoubleParameter> number(new aux::DoubleParameter(nullptr, "number", 3));
  QWidget parent;
  auto* const box = proc::aux::gui::makeEditorFor(number, false, &parent)->findChild<QAbstractSpinBox*>();
  QApplication::clipboard()->setText("0.25");
  box->selectAll();
  // Backspace empties the box and Ctrl+V pastes. Both keys are sent as Qt does it, first as
  // ShortcutOverride and then as KeyPress, because the box may react to either. Neither an empty
  // text nor the pasted one may be refused on the way.
  for (const auto& [key, modifier] :
       {std::pair(Qt::Key_Backspace, Qt::NoModifier), std::pair(Qt::Key_V, Qt::ControlModifier)})
    for (const QEvent::Type type : {QEvent::ShortcutOverride, QEvent::KeyPress})
    {
      QKeyEvent event(type, key, modifier);
      QApplication::sendEvent(box, &event);
    }
  typeKeys(box, "\r");
  EXPECT_EQ(0.25, number->getValue());
}

TEST(Editors, offerWhatCanBeChosenByNow)
{
  const boost::intrusive_ptr<aux::EnumParameter> role(
    new aux::EnumParameter(nullptr, "role", proc::DataRole::typePtr(), proc::DataRole::INPUT));
  QWidget parent;
  auto* const box = proc::aux::gui::makeEditorFor(role, false, &parent)->findChild<QComboBox*>();
  // Happens after the editor has been built, so a list of choices that is fixed at that time would
  // still offer OUTPUT. The entry stays in the list but must be disabled once the popup is open.
  role->disable(proc::DataRole::OUTPUT);
  box->showPopup();
  const QModelIndex output = box->model()->index(box->findData("OUTPUT"), 0);
  EXPECT_FALSE(box->model()->flags(output) & Qt::ItemIsEnabled);
  box->hidePopup();
}

TEST(Editors, callATextRefusedOnlyWhileItIsShown)
{
  const boost::intrusive_ptr<aux::StringParameter> text(new aux::StringParameter(nullptr, "text", "a"));
  // Refuses exactly one text, so typing can pass through it: a is fine, ab is refused, and abc is
  // fine again.
  text->setValidator([](const std::string& value) {
    if (value == "ab")
      LIRKA_THROW(aux::ValidationFailedException, "No.");
  });
  QWidget parent;
  const auto* const editor = proc::aux::gui::makeEditorFor(text, false, &parent);
  auto* const line = editor->findChild<QLineEdit*>();
  typeKeys(line, "b");
  EXPECT_NE("", editor->styleSheet().toStdString());
  EXPECT_TRUE(QToolTip::isVisible());
  typeKeys(line, "c");
  EXPECT_EQ("", editor->styleSheet().toStdString());
  QElapsedTimer time;
  time.start();
  // Qt hides a tool tip with a short delay, so events have to run until it is gone. The time limit
  // tells this from a tip that merely expires.
  waitWithEvents([] { return !QToolTip::isVisible(); });
  EXPECT_LT(time.elapsed(), 5000) << "It would cover the next parameter until it ends by itself.";
  // Goes back from abc to the refused ab. This time the value is set by code and not by a key, and
  // the mark must vanish just the same.
  typeKeys(line, "\b");
  text->setValue("c");
  EXPECT_EQ("c", line->text().toStdString());
  EXPECT_EQ("", editor->styleSheet().toStdString());
}

TEST(Editors, resizeElementsOnlyWhenTheNumberIsWritten)
{
  const proc::ElementPtr stack(
    aux::Singleton<proc::ElementFactory>::getInstance()->allocate("lirka.processing.steps.Stack"));
  const auto inputs = stack->getParameterAs<aux::UIntParameter>("dimensionality");
  inputs->setValue(5);
  QWidget parent;
  auto* const box = proc::aux::gui::makeEditorFor(inputs, false, &parent)->findChild<QSpinBox*>();
  box->selectAll();
  // The 1 is the first half of 12. Taking it at once would shrink the stack from five inputs to
  // one before the 2 arrives.
  typeKeys(box, "1");
  EXPECT_EQ(5u, inputs->getValue()) << "All lines to the other inputs would be gone.";
  typeKeys(box, "2\r");
  EXPECT_EQ(12u, inputs->getValue());

  // Needs no selectAll, because Return has left the number selected. The 7 therefore replaces the
  // 12 instead of making 127.
  typeKeys(box, "7");
  save(*box);
  EXPECT_EQ(7u, inputs->getValue());

  box->selectAll();
  typeKeys(box, "8");
  QToolButton play; // which leaves the focus where it is
  const auto press = [&](const QPoint& place) {
    // The button receives the press in both cases, so just the global position tells whether it
    // hit the box. One pixel inside its corner keeps the edit open; one pixel outside ends it and
    // writes the 8.
    QMouseEvent event(QEvent::MouseButtonPress, QPoint(), place, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(&play, &event);
  };
  press(box->mapToGlobal(QPoint(1, 1)));
  EXPECT_EQ(7u, inputs->getValue()) << "Users go on writing there.";
  press(box->mapToGlobal(QPoint(-1, -1)));
  EXPECT_EQ(8u, inputs->getValue());
}
