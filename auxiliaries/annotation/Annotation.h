#pragma once

#include "auxiliaries/Cloneable.h"

#include <string>

namespace lirka::aux::annotation
{
/// A typed fact about a data object which its value alone does not tell.
/// A concrete annotation also derives from Cloneable<itself, Annotation>. It is shared once it has been set on an
/// object, so leave it unchanged from then on.
class Annotation : public virtual CloneableBase<Annotation>
{
public:
  /// HTML for people.
  virtual std::string getDescription() const = 0;
  /// True for facts that hold for one data object only and that steps must not pass on from input to output.
  virtual bool excludeFromCopying() const { return false; }
};

using AnnotationPtr = boost::shared_ptr<Annotation>;
}
