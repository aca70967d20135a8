/*
 * Multiplies a number by a conversion factor and outputs the product as a quantity of the chosen
 * unit type. Each unit has a data type of its own, so choosing another one replaces the output
 * object, while compute() only copies a new value into the present one. Both get their quantities
 * from createQuantity().
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/UnitDataTemplate.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/typecheck/typecheck.h"

namespace lirka::proc::steps
{
/// Gives a number a unit, for those who take quantities.
class UnitConverter : public Step
{
public:
  // A further unit needs a number and an entry in the table here, and a case in createQuantity(),
  // which otherwise runs into its assertion.
  class UnitType : public aux::EnumType<UnitType>
  {
  public:
    static constexpr unsigned int Velocity = 0;
    static constexpr unsigned int AngularVelocity = 1;

    static std::string prefix() { return "UnitConverter::"; }
    static void construct(aux::EnumBase& table)
    {
      table.def(aux::Enum(Velocity, "Velocity"));
      table.def(aux::Enum(AngularVelocity, "AngularVelocity"));
    }
  };

  UnitConverter()
  {
    declareInput("value")->setCheck(typecheck::number());
    // The new object starts at 0 until the next computation fills it.
    onChangeOf({mType}, [this] { setOutput(OUTPUT, createQuantity(0)); });
  }

private:
  static constexpr const char* OUTPUT = "unit value";

  void compute(const Arguments&) override
  {
    const double number = aux::math::getMatrixEntry(getMatrixInput("value")->getData(), 0);
    // An input of 2.5 with a factor of 2 becomes a quantity made from 5.
    const aux::DataPtr quantity = createQuantity(number * mFactor->getValue()), output = mOutput->getData();
    // The pointers are dereferenced so that typeid compares the types of the objects; the pointers
    // themselves have the same type whatever the unit.
    if (typeid(*output) == typeid(*quantity)) // else the type has changed, and the output is about to
      output->copyValueFrom(quantity);
  }

  aux::DataPtr createQuantity(double number) const
  {
    switch (mType->getValue())
    {
    case UnitType::Velocity: return quantityOf(unit::Velocity::from_value(number));
    case UnitType::AngularVelocity: return quantityOf(unit::AngularVelocity::from_value(number));
    default: LIRKA_ASSERT(false);
    }
  }
  template<class T> static aux::DataPtr quantityOf(const T& value)
  {
    return boost::make_shared<aux::UnitDataTemplate<T>>(value);
  }

  const boost::intrusive_ptr<aux::DoubleParameter> mFactor = new aux::DoubleParameter(this, "conversion factor", 1);
  const boost::intrusive_ptr<aux::EnumParameter> mType =
    new aux::EnumParameter(this, "target type", UnitType::typePtr(), UnitType::Velocity);
  // Must stay below the target type: members are initialized in the order of their declaration,
  // and createQuantity() reads that parameter.
  const OwnedDataPtr mOutput = declareOutput(OUTPUT, createQuantity(1));
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<UnitConverter>({"lirka.proc.steps.UnitConverter", "Programming", ":/steps/unit_converter.svg",
                                 "Converts a scalar value to a unit type. NOTE: unit types are seldom used."});
}
}
