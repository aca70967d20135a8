/*
 * Keeps the icon of an element in step with its state. The element's type selects a rule from a
 * table, and the rule computes an icon name from the present parameters. That happens once at the
 * start and again whenever a parameter changes. Rules return either a bare name, which is
 * completed to a path among the step icons, or a whole resource path starting with a colon.
 */
#include "processing/gui/changingIcons.h"

#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/lockedValue.h"
#include "devices/Component.h"
#include "devices/ComponentDeclaration.h"
#include "processing/ElementDeclaration.h"
#include "processing/steps/NaNCheck.h"
#include "processing/steps/RobotStep.h"

namespace lirka::proc::gui
{
namespace
{
using Rule = QString (*)(const Connectable&);

// T has to be the very type the parameter was declared with: a null parameter or one of another
// type gives T(), thus 0 or false, and the rules draw that like a real value.
template<class T> T valueOf(const Connectable& element, const char* parameter)
{
  const auto found =
    boost::dynamic_pointer_cast<const lirka::aux::ParameterTemplate<T>>(element.getParameter(parameter));
  return found ? found->getValue() : T();
}

QString iconOfGain(const Connectable& element)
{
  constexpr double NOTHING = 1e-8;
  const double gain = valueOf<double>(element, "gain factor");
  // Values within the tolerance count as equal, so 0.999999999 gets the icon of one. These tests
  // have to precede the ranges, which would otherwise claim such values. A gain of -0.5 passes
  // them all, is not above 0, but is above -1.
  const auto is = [&](double value) { return std::abs(gain - value) < NOTHING; };
  return is(0)        ? "static_gain_zero"
         : is(1)      ? "static_gain_one"
         : is(-1)     ? "static_gain_minus_one"
         : gain > 1   ? "static_gain_larger_one"
         : gain > 0   ? "static_gain_smaller_one"
         : gain > -1  ? "static_gain_larger_minus_one"
         : gain <= -1 ? "static_gain_smaller_minus_one"
                      : "static_gain_green"; // not a number
}

QString iconOfLine(const Connectable& element)
{
  return valueOf<double>(element, "slope") < 0 ? "linear_negative_dynamics" : "linear_dynamics";
}

QString iconOfSine(const Connectable& element)
{
  // A cosine with amplitude -2 gives "cosinus_dynamics_neg".
  return QString(valueOf<bool>(element, "make cos") ? "cosinus" : "sinus") + "_dynamics"
         + (valueOf<double>(element, "amplitude") < 0 ? "_neg" : "");
}

QString iconOfVector(const Connectable& element)
{
  // Size 0 is drawn as 1, and sizes above 3 share one icon: 2 gives "const_vector_2d", 5 gives
  // "const_vector_nd".
  const unsigned int size = std::max(1u, valueOf<unsigned int>(element, "number of vector entries"));
  return "const_vector_" + (size > 3 ? QString("n") : QString::number(size)) + "d";
}

QString iconOfGradient(const Connectable& element)
{
  // When both sizes are 1, or neither is, the plain icon is used. With size x 1 and size y 50 it
  // is the one ending in "1xn".
  const bool isRow = valueOf<unsigned int>(element, "size x") == 1;
  const bool isColumn = valueOf<unsigned int>(element, "size y") == 1;
  return isRow == isColumn ? "linear_spatial_template"
         : isRow           ? "linear_spatial_template_1xn"
                           : "linear_spatial_template_nx1";
}

QString iconOfBoost(const Connectable& element) { return valueOf<bool>(element, "active") ? "boost" : "boost_off"; }

QString iconOfCheck(const Connectable& element)
{
  // The cast throws for other classes, so only the type of this check may lead here in the table.
  // If several things were caught, NaN wins over infinity, and infinity over empty.
  const auto& check = dynamic_cast<const steps::NaNCheck&>(element);
  return check.getCaughtNaN()     ? "nan_check_caught_nan"
         : check.getCaughtInf()   ? "nan_check_caught_inf"
         : check.getCaughtEmpty() ? "nan_check_caught_empty"
                                  : "nan_check";
}

/// That of the robot's slot or of the component's class; empty when neither has one.
QString iconOf(const lirka::dev::ComponentPtr& component)
{
  if (const QString icon = component->getIconPath(); !icon.isEmpty())
    return icon;
  const auto classes = lirka::aux::Singleton<lirka::dev::ComponentDeclarationManager>::getInstance();
  // The first class that matches decides, even if its own path is empty; the caller then falls
  // back to the generic icon.
  for (const auto& declaration : classes->getDeclarations())
    if (declaration->isObjectInstanceOf(component))
      return QString::fromStdString(declaration->getIconPath());
  return "";
}

QString iconOfComponent(const Connectable& element)
{
  const auto& step = dynamic_cast<const steps::RobotStep&>(element);
  const lirka::dev::ComponentPtr component = step.findComponent();
  const QString icon = component ? iconOf(component) : "";
  return icon.isEmpty() ? ":/lirka/dev/gui/icons/generic_hardware_icon.svg" : icon;
}

// Keyed by type id. The rules read parameters by name, so a type added here needs parameters with
// those names and types.
const std::map<std::string, Rule> RULES = {{"lirka.processing.StaticGain", &iconOfGain},
                                           {"lirka.processing.steps.LinearFunction", &iconOfLine},
                                           {"lirka.processing.steps.Sinus", &iconOfSine},
                                           {"lirka.processing.sources.SinusSignal", &iconOfSine},
                                           {"lirka.processing.ConstVector", &iconOfVector},
                                           {"lirka.processing.sources.LinearSpatialTemplate", &iconOfGradient},
                                           {"lirka.processing.steps.Component", &iconOfComponent},
                                           {"lirka.processing.steps.NaNCheck", &iconOfCheck},
                                           {"lirka.processing.sources.Boost", &iconOfBoost}};
}

void followIcon(const ConnectablePtr& element, QObject* context, const std::function<void(const QString&)>& show)
{
  const auto rule = RULES.find(getElementTypeId(element));
  if (rule == RULES.end())
    return;
  // The connections hold this function for as long as the parameters live, so a shared pointer in
  // it would keep the element alive through its own parameters. An update that arrives after the
  // element's end does nothing.
  const auto update = [choose = rule->second, show, weak = boost::weak_ptr<Connectable>(element)] {
    if (const ConnectablePtr present = weak.lock())
    {
      const QString icon = choose(*present);
      show(icon.startsWith(':') ? icon : ":/steps/" + icon + ".svg");
    }
  };
  // Rules do not tell which parameters they read, so all are followed.
  for (const lirka::aux::ParameterPtr& parameter : element->getParameters())
    QObject::connect(parameter.get(), &lirka::aux::Parameter::valueChanged, context, update);
  // What a check has caught is not a parameter and needs a connection of its own.
  if (const auto check = boost::dynamic_pointer_cast<steps::NaNCheck>(element))
    QObject::connect(check.get(), &steps::NaNCheck::caughtNaNChangedSignal, context, update);
  // Comes after connecting, so that a change in between is shown twice rather than missed.
  update();
}
}
