/*
 * Edits a single number or quantity in a spin box and turns the user's input into an undoable
 * change. toSpinBox() and fromSpinBox() convert between the type of the parameter and the int or
 * double of the box. A change of the parameter reaches the box through showIn() without a signal,
 * while a change made in the box goes through edited(), which compares it with the current value
 * before it issues a command.
 */
#pragma once

#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/lockedValue.h"
#include "processing/auxiliaries/gui/IgnoreLocaleDoubleSpinBox.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"

#include <QSignalBlocker>
#include <QSpinBox>

namespace lirka::proc::aux::gui
{
/// The spin box for a kind of number.
template<class T>
using SpinBoxFor =
  std::conditional_t<std::is_integral_v<T>, lirka::aux::gui::NumberBox<QSpinBox>, IgnoreLocaleDoubleSpinBox>;

/// A number as the spin box can hold it: quantities in their SI unit, unsigned numbers up to the largest signed one.
template<class T> auto toSpinBox(const T& value)
{
  // Widened to 64 bits before it is clamped: with a 32-bit int, an unsigned 3000000000 is shown as
  // 2147483647 instead of turning negative.
  if constexpr (std::is_integral_v<T>)
    return static_cast<int>(
      std::clamp<int64_t>(value, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
  else if constexpr (std::is_arithmetic_v<T>)
    return value;
  else
    return value.value();
}

// A negative number would wrap around when T is unsigned. The range of the box prevents this, as
// its lower end comes from an unsigned limit.
template<class T, class Shown> T fromSpinBox(Shown shown)
{
  if constexpr (std::is_arithmetic_v<T>)
    return static_cast<T>(shown);
  else
    return T::from_value(shown);
}

/// Tells nobody of it. A box that has the value already keeps its text, which the user may just be writing.
template<class SpinBox, class Value> void showIn(SpinBox& box, const Value& value)
{
  const QSignalBlocker blocker(box);
  if (value != box.value())
    box.setValue(value);
}

/// Edits one number or quantity.
template<class T> class NumericParameter : public Parameter
{
public:
  explicit NumericParameter(QWidget* parent = nullptr)
    : Parameter(parent),
      mSpinBox(addControl(this, new SpinBoxFor<T>))
  {
    mSpinBox->setAlignment(Qt::AlignRight);
    if constexpr (!std::is_integral_v<T>)
      mSpinBox->showDecimals(6);
    // The signal can have several overloads. The type that toSpinBox() returns picks the one with
    // the number, such as double for a length.
    connect(mSpinBox, QOverload<decltype(toSpinBox(T()))>::of(&SpinBoxFor<T>::valueChanged), this,
            [this] { edited(); });
  }
  void setReadOnly(bool readOnly) override { mSpinBox->setReadOnly(readOnly); }

  static QString suffix();

private:
  using Edited = lirka::aux::NumericParameter<T>;

  Edited& edit() const { return static_cast<Edited&>(*getParameter()); }
  void propertiesChanged() override
  {
    // setRange() may clamp the number still in the box, and that must not count as an edit.
    const QSignalBlocker blocker(mSpinBox);
    mSpinBox->setEnabled(!getParameter()->isConstant());
    // Has to precede valueChanged() below: if the box still had the range 0 to 10, a new value of
    // 50 would show as 10.
    mSpinBox->setRange(toSpinBox(edit().getLowerLimit()), toSpinBox(edit().getUpperLimit()));
    // A whole-number step of 0 becomes 1, since the arrows would do nothing otherwise.
    if constexpr (std::is_integral_v<T>)
      mSpinBox->setSingleStep(std::max(1, static_cast<int>(edit().getSingleStep())));
    else
      mSpinBox->setSingleStep(edit().getSingleStep());
    mSpinBox->setSuffix(suffix());
    valueChanged();
  }
  void valueChanged() override { showIn(*mSpinBox, toSpinBox(lirka::aux::lockedValue(&edit()))); }
  void edited()
  {
    const T old = lirka::aux::lockedValue(&edit());
    const T value = fromSpinBox<T>(mSpinBox->value());
    if (!(old == value))
      undoRedo::commands::changeValue<T, lirka::aux::ParameterTemplate<T>>(edit(), old, value, this);
  }

  SpinBoxFor<T>* const mSpinBox;
};

using DoubleParameter = NumericParameter<double>;
using IntParameter = NumericParameter<int>;
using UIntParameter = NumericParameter<unsigned int>;
using AccelerationParameter = NumericParameter<unit::Acceleration>;
using AngularVelocityParameter = NumericParameter<unit::AngularVelocity>;
using FrequencyParameter = NumericParameter<unit::Frequency>;
using LengthParameter = NumericParameter<unit::Length>;
using PlaneAngleParameter = NumericParameter<unit::PlaneAngle>;
using TimeParameter = NumericParameter<unit::Time>;
using VelocityParameter = NumericParameter<unit::Velocity>;
}
