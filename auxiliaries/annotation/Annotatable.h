#pragma once

#include "auxiliaries/annotation/Annotation.h"

#include <typeinfo>
#include <vector>

namespace lirka::aux::annotation
{
/// Carries at most one annotation of each class. Classes are compared exactly: a derived annotation is another one.
/// The lock of the data object guards the annotations too; the caller holds it.
class Annotatable
{
public:
  virtual ~Annotatable() = default;
  /// HTML for people: the object's class and its annotations.
  virtual std::string getDescription() const;

  /// Replaces an annotation of the same class.
  void setAnnotation(AnnotationPtr annotation);
  template<class T> bool hasAnnotation() const { return bool(find(typeid(T))); }
  /// Throws AnnotationNotFoundException.
  template<class T> boost::shared_ptr<T> getAnnotation() const { return boost::static_pointer_cast<T>(get(typeid(T))); }
  template<class T> void removeAnnotation() { remove(typeid(T)); }
  /// Replaces all annotations by clones of the other's, but for those that are excluded from copying.
  void copyAnnotationsFrom(boost::shared_ptr<const Annotatable> other);

private:
  AnnotationPtr find(const std::type_info& type) const;
  AnnotationPtr get(const std::type_info& type) const;
  void remove(const std::type_info& type);

  std::vector<AnnotationPtr> mAnnotations;
};
}
