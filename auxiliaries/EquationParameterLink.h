#pragma once

#include "auxiliaries/ParameterLink.h"
#include "auxiliaries/ParameterTemplate.h"

namespace lirka::aux
{
class ArithmeticExpression;

/// Relates two numeric parameters by an equation in the variables "source" and "target", such as
/// "target = 2 * source + 1". Where the equation cannot be solved for one of them, that one keeps its value.
class EquationParameterLink : public ParameterLink
{
public:
  EquationParameterLink();

protected:
  bool sourceChanged() override;
  bool targetChanged() override;
  bool checkIfLinkable(const ConstParameterPtr& source, const ConstParameterPtr& target) const override;

private:
  struct Solution
  {
    boost::shared_ptr<const ArithmeticExpression> equation;
    bool isReported = false;
  };

  void equationChanged();
  /// Sets the parameter that the equation has been solved for. Where there is no solution, it says so once.
  bool push(Solution& solution, const char* variable, const ParameterPtr& to, const char* givenVariable,
            const ParameterPtr& from);

  boost::intrusive_ptr<StringParameter> mEquation;
  Solution mSolvedForTarget;
  Solution mSolvedForSource;
};
}
