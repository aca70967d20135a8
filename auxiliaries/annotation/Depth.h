#pragma once

#include "auxiliaries/annotation/Annotation.h"

namespace lirka::aux::annotation
{
/// Marks data whose values are depths.
class Depth : public Annotation, public Cloneable<Depth, Annotation>
{
public:
  std::string getDescription() const override { return "Depth"; }
};
}
