/*
 * Shows a pair of limits in two spin boxes and turns an edit of either into an undoable change of
 * the whole pair. One function builds both boxes; a pointer to member tells it which half of the
 * pair the box stands for, and mBoxes keeps box and half together so that loops can refresh them.
 * What comes from the parameter is written with the signals of the box blocked, so it does not
 * return through edited(). The constant at the end registers an editor for each kind of number
 * during static initialisation.
 */
#include "auxiliaries/math/LimitsParameter.h"

#include "processing/auxiliaries/gui/NumericParameter.h"

#include <QFormLayout>

namespace lirka::proc::aux::gui
{
/// Edits a lower and an upper limit, each within its own range.
template<class T> class LimitsParameter : public Parameter
{
public:
  LimitsParameter()
  {
    auto* const layout = new QFormLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setVerticalSpacing(0);
    layout->addRow("lower", addLimit(&Limits::lower));
    layout->addRow("upper", addLimit(&Limits::upper));
  }

private:
  using Edited = lirka::aux::math::LimitsParameter<T>;
  using Limits = lirka::aux::math::Limits<T>;
  using SpinBox = SpinBoxFor<T>;

  Edited& edit() const { return static_cast<Edited&>(*getParameter()); }
  Limits copyOfLimits() const
  {
    // Held until the copy is made, so that lower and upper belong to the same state even if
    // another thread writes to the parameter.
    const lirka::aux::Parameter::ReadLocker locker(getParameter().get());
    return edit().getValue();
  }

  SpinBox* addLimit(T Limits::*limit)
  {
    auto* const box = new SpinBox;
    ignoreAccidentalInput(box);
    box->setAlignment(Qt::AlignRight);
    box->setSuffix(NumericParameter<T>::suffix());
    if constexpr (!std::is_integral_v<T>)
    {
      box->showDecimals(6);
      box->setSingleStep(0.1);
    }
    connect(box, QOverload<decltype(toSpinBox(T()))>::of(&SpinBox::valueChanged), this, [=] { edited(box, limit); });
    mBoxes.emplace_back(box, limit);
    return box;
  }

  void propertiesChanged() override
  {
    setEnabled(!getParameter()->isConstant());
    for (const auto& [box, limit] : mBoxes)
    {
      const Limits& range = limit == &Limits::lower ? edit().getRangeOfLowerLimit() : edit().getRangeOfUpperLimit();
      // A narrower range makes the box clamp its value, which would otherwise arrive in edited()
      // as if the user had typed it.
      const QSignalBlocker blocker(box);
      box->setRange(toSpinBox(range.lower), toSpinBox(range.upper));
    }
    // Follows the ranges, since a box cuts what it is given to the range it has at that time.
    valueChanged();
  }
  void valueChanged() override
  {
    const Limits limits = copyOfLimits();
    for (const auto& [box, limit] : mBoxes)
      showIn(*box, toSpinBox(limits.*limit));
  }
  /// The other limit keeps the digits that its box does not show.
  void edited(const SpinBox* box, T Limits::*limit)
  {
    const Limits old = copyOfLimits();
    Limits limits = old;
    limits.*limit = fromSpinBox<T>(box->value());
    // Without a difference there is no command, so undo does not get a step that changes nothing.
    if (!(limits == old))
      undoRedo::commands::changeValue<Limits, Edited>(edit(), old, limits, this);
  }

  std::vector<std::pair<SpinBox*, T Limits::*>> mBoxes;
};

namespace
{
template<class T> bool registerLimits()
{
  return registerEditor<lirka::aux::math::LimitsParameter<T>, LimitsParameter<T>>();
}

[[maybe_unused]] const bool areRegistered =
  registerLimits<double>() && registerLimits<int>() && registerLimits<unsigned int>()
  && registerLimits<unit::Acceleration>() && registerLimits<unit::AngularVelocity>()
  && registerLimits<unit::Frequency>() && registerLimits<unit::Length>() && registerLimits<unit::PlaneAngle>()
  && registerLimits<unit::Time>() && registerLimits<unit::Velocity>();
}
}
