/*
 * Checks the data classes at both ends: the unit base class, which must refuse what it does not
 * implement, and the template for concrete quantities, which must copy its value and name its
 * unit.
 */
#include "auxiliaries/DataTemplate.h"
#include "auxiliaries/UnitDataTemplate.h"
#include "units/Units.h"

#include <gtest/gtest.h>

using namespace lirka;
using namespace lirka::aux;

TEST(Data, saysWhichOperationsItsKindLacks)
{
  const auto data = boost::make_shared<UnitData>();
  std::stringstream stream;
  // Pairs each operation with the exact text of its refusal. The last two also name the actual
  // class, so they depend on the dynamic type of the object.
  const std::pair<std::function<void()>, const char*> rows[] = {
    {[&] { data->serializeData(stream, 0); }, "serializeData function not implemented for this type of data"},
    {[&] { data->serializeHeader(stream, 0); }, "serializeHeader function not implemented for this type of data"},
    {[&] { data->serialize(stream, 0); }, "serialize function is not implemented for this type of data"},
    {[&] { data->deserialize(stream, 0); }, "deserialize function is not implemented for this type of data"},
    {[&] { data->copyValueFrom(data); },
     "Value copying is not implemented for this class. This class is: lirka::aux::UnitData"},
    {[&] { data->clone(); }, "Cloning is not implemented for the  \"lirka::aux::UnitData\"."}};
  for (const auto& [operation, message] : rows)
  {
    try
    {
      operation();
      // Reached only if the operation returns normally. It records the failure and lets the loop
      // go on with the remaining operations.
      ADD_FAILURE() << message;
    }
    catch (const NotImplementedException& exception)
    {
      EXPECT_EQ(message, exception.getMessage());
    }
  }
}

TEST(UnitDataTemplate, tellsItsQuantityInSIUnits)
{
  const auto velocity = boost::make_shared<UnitDataTemplate<unit::Velocity>>(2.5 * unit::DEFAULT_VELOCITY_UNIT);
  // The suffix is composed of base units with their exponents, so a velocity reads as metres times
  // seconds to the power of -1.
  EXPECT_EQ("m s^-1", velocity->getSuffix());
  EXPECT_EQ("s^-1 rad", UnitDataTemplate<unit::AngularVelocity>().getSuffix());

  const auto copy = boost::make_shared<UnitDataTemplate<unit::Velocity>>();
  copy->copyValueFrom(velocity);
  EXPECT_EQ(2.5, copy->doubleValueForSuffix());
  // A plain double has no unit and is refused. The target must keep its 2.5, so the type has to be
  // checked before anything is assigned.
  EXPECT_THROW(copy->copyValueFrom(boost::make_shared<DataTemplate<double>>(1.0)), TypeMismatchException);
  EXPECT_EQ(2.5, copy->doubleValueForSuffix());
}
