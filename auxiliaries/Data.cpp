#include "auxiliaries/Data.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/stringFunctions.h"

namespace lirka::aux
{
void Data::serializeData(std::ostream&, unsigned int) const
{
  LIRKA_THROW(NotImplementedException, "serializeData function not implemented for this type of data");
}

void Data::serializeHeader(std::ostream&, unsigned int) const
{
  LIRKA_THROW(NotImplementedException, "serializeHeader function not implemented for this type of data");
}

void Data::serialize(std::ostream&, unsigned int) const
{
  LIRKA_THROW(NotImplementedException, "serialize function is not implemented for this type of data");
}

void Data::deserialize(std::istream&, unsigned int)
{
  LIRKA_THROW(NotImplementedException, "deserialize function is not implemented for this type of data");
}

void Data::copyValueFrom(ConstDataPtr)
{
  LIRKA_THROW(NotImplementedException,
              "Value copying is not implemented for this class. This class is: " + objectTypeToString(*this));
}

DataPtr Data::clone() const
{
  LIRKA_THROW(NotImplementedException, "Cloning is not implemented for the  \"" + objectTypeToString(*this) + "\".");
}
}
