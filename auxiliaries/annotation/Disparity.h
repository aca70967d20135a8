#pragma once

#include "auxiliaries/annotation/Annotation.h"

namespace lirka::aux::annotation
{
/// Marks data whose values are disparities.
class Disparity : public Annotation, public Cloneable<Disparity, Annotation>
{
public:
  std::string getDescription() const override { return "Disparity"; }
};
}
