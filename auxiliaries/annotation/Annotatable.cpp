/*
 * Keeps the annotations in a plain vector that is searched from front to back by exact class.
 * find() gives a null pointer when there is none, and get() turns that into an exception.
 * setAnnotation() looks before it adds, which is what keeps each class down to one entry.
 */
#include "auxiliaries/annotation/Annotatable.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/stringFunctions.h"

#include <algorithm>

namespace lirka::aux::annotation
{
namespace
{
auto isOf(const std::type_info& type)
{
  // Type information lives to the end of the program, so the captured reference stays valid after
  // this function has returned.
  return [&type](const AnnotationPtr& annotation) {
    const Annotation& object = *annotation;
    return typeid(object) == type;
  };
}
}

std::string Annotatable::getDescription() const
{
  // The name of a template contains angle brackets, which HTML would take for a tag.
  const std::string name = replaceAll(replaceAll(objectTypeToString(*this), "<", "&lt;"), ">", "&gt;");
  std::string description = "Implementation: <tt>" + name + "</tt>";
  for (const AnnotationPtr& annotation : mAnnotations)
    description += "<hr />" + annotation->getDescription();
  return description;
}

void Annotatable::setAnnotation(AnnotationPtr annotation)
{
  LIRKA_ASSERT(annotation);
  const Annotation& object = *annotation;
  const auto old = std::find_if(mAnnotations.begin(), mAnnotations.end(), isOf(typeid(object)));
  if (old == mAnnotations.end())
    mAnnotations.push_back(annotation);
  else
    *old = annotation;
}

void Annotatable::copyAnnotationsFrom(boost::shared_ptr<const Annotatable> other)
{
  // The clones are gathered aside and swapped in last: if cloning throws, the present annotations
  // stay, and copying from the object itself works.
  std::vector<AnnotationPtr> copies;
  for (const AnnotationPtr& annotation : other->mAnnotations)
    if (!annotation->excludeFromCopying())
      copies.push_back(annotation->clone());
  mAnnotations.swap(copies);
}

AnnotationPtr Annotatable::find(const std::type_info& type) const
{
  const auto found = std::find_if(mAnnotations.begin(), mAnnotations.end(), isOf(type));
  return found == mAnnotations.end() ? AnnotationPtr() : *found;
}

AnnotationPtr Annotatable::get(const std::type_info& type) const
{
  const AnnotationPtr annotation = find(type);
  if (!annotation)
    LIRKA_THROW(AnnotationNotFoundException, "Could not find an annotation of the given type.");
  return annotation;
}

void Annotatable::remove(const std::type_info& type)
{
  mAnnotations.erase(std::remove_if(mAnnotations.begin(), mAnnotations.end(), isOf(type)), mAnnotations.end());
}
}
