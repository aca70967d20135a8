#pragma once

#include "auxiliaries/NumericParameter.h"
#include "units/Units.h"

#include <map>

namespace lirka::aux
{
/// A quantity, stored as a number and a unit: "0.02 s". Times may be read in other units; a bare number of a time is
/// one of milliseconds.
template<class Quantity> class UnitParameterTemplate : public NumericParameter<Quantity>
{
public:
  using NumericParameter<Quantity>::NumericParameter;

  /// Passes on what parseQuantity() throws.
  void readFromNode(const ConfigurationNode& node) override;

  /// For people too: no more digits than the number needs, and the SI unit.
  static std::string quantityToText(const Quantity& quantity);
  /// Throws InvalidValueException, ConversionFailedException or UnknownUnitSuffixException.
  static Quantity parseQuantity(const std::string& text);
  /// The unit's length in the SI unit.
  static double parseUnitComponent(const std::string& unit);
  static double findUnitForSuffix(const std::string& unit);
  static void addUnitAlias(const std::string& unit, const std::string& alias);

private:
  static std::map<std::string, double>& unitTable();
  static void enterAlias(std::map<std::string, double>& table, const std::string& unit, const std::string& alias);
};

using TimeParameter = UnitParameterTemplate<unit::Time>;
using LengthParameter = UnitParameterTemplate<unit::Length>;
using VelocityParameter = UnitParameterTemplate<unit::Velocity>;
using AccelerationParameter = UnitParameterTemplate<unit::Acceleration>;
using PlaneAngleParameter = UnitParameterTemplate<unit::PlaneAngle>;
using AngularVelocityParameter = UnitParameterTemplate<unit::AngularVelocity>;
using FrequencyParameter = UnitParameterTemplate<unit::Frequency>;

extern template class UnitParameterTemplate<unit::Time>;
extern template class UnitParameterTemplate<unit::Length>;
extern template class UnitParameterTemplate<unit::Velocity>;
extern template class UnitParameterTemplate<unit::Acceleration>;
extern template class UnitParameterTemplate<unit::PlaneAngle>;
extern template class UnitParameterTemplate<unit::AngularVelocity>;
extern template class UnitParameterTemplate<unit::Frequency>;
}
