#pragma once

#include "auxiliaries/annotation/Annotation.h"

namespace lirka::aux::annotation
{
/// Marks data whose entries stand for separate things rather than for samples along an axis.
class DiscreteMetric : public Annotation, public Cloneable<DiscreteMetric, Annotation>
{
public:
  std::string getDescription() const override { return "The metric of this data is discrete."; }
};
}
