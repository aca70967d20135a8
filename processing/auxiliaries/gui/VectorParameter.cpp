/*
 * Edits a parameter whose value is a list, with one check box, spin box or text field for each
 * entry. News from the parameter reaches valueChanged(), which refreshes the controls in place or,
 * when their count no longer fits, lets propertiesChanged() add or remove some first. Input goes
 * the other way: edited() copies the list, replaces one entry and hands the old and the new list
 * to an undoable command. The position of a control in mControls is the index of its entry, so
 * both counts have to agree before either is used.
 */
#include "auxiliaries/VectorParameter.h"

#include "processing/auxiliaries/gui/NumericParameter.h"

#include <QCheckBox>
#include <QLineEdit>

namespace lirka::proc::aux::gui
{
namespace
{
/// How the entries of each kind are shown, read and watched.
template<class T> struct Entry
{
  using Control = SpinBoxFor<T>;
  static T read(const Control& control) { return static_cast<T>(control.value()); }
  static void show(Control& control, const T& value) { showIn(control, toSpinBox(value)); }
  // The type that toSpinBox() yields picks the overload of valueChanged that carries the number.
  static auto signal() { return QOverload<decltype(toSpinBox(T()))>::of(&Control::valueChanged); }
};
template<> struct Entry<bool>
{
  using Control = QCheckBox;
  static bool read(const QCheckBox& control) { return control.isChecked(); }
  static void show(QCheckBox& control, bool value) { control.setChecked(value); }
  static auto signal() { return &QCheckBox::toggled; }
};
template<> struct Entry<std::string>
{
  using Control = QLineEdit;
  static std::string read(const QLineEdit& control) { return control.text().toStdString(); }
  static void show(QLineEdit& control, const std::string& value)
  {
    if (read(control) != value) // else the cursor would jump while the user writes
      control.setText(QString::fromStdString(value));
  }
  // Unlike textChanged, it is not sent for setText().
  static auto signal() { return &QLineEdit::textEdited; }
};
}

/// Shows one control for each entry of a list, one below the other.
template<class T> class VectorParameter : public Parameter
{
public:
  VectorParameter()
  {
    // Made before the first control, as addControl() would otherwise create a layout that sets
    // them side by side.
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
  }

private:
  using Control = typename Entry<T>::Control;
  using Edited = lirka::aux::VectorParameter<T>;

  Edited& edit() const { return static_cast<Edited&>(*getParameter()); }
  std::vector<T> copyOfValues() const
  {
    const lirka::aux::Parameter::ReadLocker locker(getParameter().get());
    return edit().getValue();
  }

  void propertiesChanged() override
  {
    // From 5 controls to 3 entries, those at 3 and 4 go; from 3 to 5, the loop below adds them at
    // 3 and 4.
    const size_t size = copyOfValues().size(), before = mControls.size();
    for (size_t i = size; i < before; ++i)
      removeControl(this, mControls[i]);
    // Without the minimum, a longer list would fill mControls with null pointers.
    mControls.resize(std::min(size, before));
    while (mControls.size() < size)
      addEntry(mControls.size());
    for (size_t i = 0; i < size; ++i)
      applyProperties(*mControls[i], i);
    valueChanged();
    if (size != before)
      Q_EMIT heightChanged();
  }
  void addEntry(size_t index)
  {
    mControls.push_back(addControl(this, new Control));
    mControls.back()->setToolTip(QString("Set value for entry number %1.").arg(index));
    if (index > 0)
      setTabOrder(mControls[index - 1], mControls[index]);
    if constexpr (std::is_same_v<T, double>)
      mControls.back()->showDecimals(4);
    // The captured index stays right as long as the control is in use, since controls come and go
    // at the end of the list alone.
    connect(mControls.back(), Entry<T>::signal(), this, [this, index] { edited(index); });
  }
  void applyProperties(Control& control, size_t index) const
  {
    control.setEnabled(!getParameter()->isConstant() && !edit().isSingleValueConst(index));
    if constexpr (std::is_arithmetic_v<T> && !std::is_same_v<T, bool>)
    {
      using Limits = lirka::aux::NumericLimits<T>;
      const auto* limits = dynamic_cast<const lirka::aux::NumericVectorParameter<T>*>(&edit());
      // A narrower range can change the number in the box, which would then count as an edit.
      const QSignalBlocker blocker(control);
      control.setRange(toSpinBox(limits ? limits->getLowerLimit() : Limits::lowest()),
                       toSpinBox(limits ? limits->getUpperLimit() : Limits::highest()));
      control.setAlignment(Qt::AlignRight);
    }
  }
  void valueChanged() override
  {
    const std::vector<T> values = copyOfValues();
    if (values.size() != mControls.size()) // as after an experiment has given back a shorter list
      return propertiesChanged();
    for (size_t i = 0; i < values.size(); ++i)
    {
      // Else showing a number or a check mark would call edited() as if a user had entered it.
      const QSignalBlocker blocker(mControls[i]);
      Entry<T>::show(*mControls[i], values[i]);
    }
  }
  /// The others keep the digits that their controls do not show.
  void edited(size_t index)
  {
    const std::vector<T> old = copyOfValues();
    // With another count, the index could belong to a different entry or to none.
    if (old.size() != mControls.size())
      return;
    std::vector<T> values = old;
    values[index] = Entry<T>::read(*mControls[index]);
    if (values != old)
      undoRedo::commands::changeValue<std::vector<T>, Edited>(edit(), old, values, this);
  }

  std::vector<Control*> mControls;
};

namespace
{
/// Also for the kinds that plug-ins derive from them.
template<class... T> bool registerLists()
{
  return (registerEditorOfDerived<lirka::aux::VectorParameter<T>, VectorParameter<T>>() && ...);
}

// Static initialisation does the registering, so nothing has to call it.
[[maybe_unused]] const bool areRegistered = registerLists<bool, double, int, unsigned int, std::string>();
}
}
