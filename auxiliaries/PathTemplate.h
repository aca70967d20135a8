/*
 * Holds a path as a list of components and turns it into text and back with the separator that the
 * Separator type supplies, so that one template serves several separators and string classes. Text
 * is split once, when it enters; comparing, appending and slicing then work on the list alone.
 * Subclasses may override the virtual conversions and comparisons, but the operators that build a
 * new path return this base template.
 */
#pragma once

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/stringFunctions.h"

#include <string>
#include <vector>

namespace lirka::aux
{
class FilesystemPathSeparator
{
public:
  static std::string text() { return "/"; }
};

template<int character, class String> class CharSeparator
{
public:
  static String text() { return String(1, static_cast<typename String::value_type>(character)); }
};

/// An ordered list of components, written with a separator between them. Shorter paths sort before longer ones.
template<class Separator, class String> class PathTemplate
{
public:
  PathTemplate() = default;
  // The qualified call spells out what holds anyway: during construction an override of
  // fromString() in a subclass is not reached, so a subclass with its own rules has to apply them
  // in its own constructor.
  explicit PathTemplate(const String& text) { PathTemplate::fromString(text); }
  explicit PathTemplate(const char* text) { PathTemplate::fromString(text); }

  virtual void fromString(const String& text) { split(text, Separator::text(), mComponents); }
  virtual String toString() const { return join(mComponents, Separator::text()); }
  virtual bool operator<(const PathTemplate& other) const
  {
    // With "/" as separator "z" sorts before "a/b"; the components decide only between paths of
    // equal length.
    return mComponents.size() == other.mComponents.size() ? mComponents < other.mComponents
                                                          : mComponents.size() < other.mComponents.size();
  }
  virtual bool operator==(const PathTemplate& other) const { return mComponents == other.mComponents; }

  operator String() const { return toString(); }
  size_t getElementCount() const { return mComponents.size(); }
  bool empty() const { return mComponents.empty(); }
  void clear() { mComponents.clear(); }
  const String& getComponent(size_t index) const { return mComponents.at(index); }
  const String& operator[](size_t index) const { return mComponents.at(index); }

  const String& getFirst() const
  {
    if (empty())
      LIRKA_THROW(InvalidValueException, "Cannot return first part of path: path is empty.");
    return mComponents.front();
  }

  const String& getLast() const
  {
    if (empty())
      LIRKA_THROW(InvalidValueException, "Cannot return last part of path: path is empty.");
    return mComponents.back();
  }

  // Copies the components first, since a vector must not insert a range of its own elements, as
  // path.append(path) would otherwise ask for.
  void append(const PathTemplate& other) { append(std::vector<String>(other.mComponents)); }
  void append(const std::vector<String>& components)
  {
    mComponents.insert(mComponents.end(), components.begin(), components.end());
  }

  PathTemplate& operator+=(const String& text)
  {
    append(PathTemplate(text));
    return *this;
  }

  PathTemplate operator+(const PathTemplate& other) const
  {
    PathTemplate result(*this);
    result.append(other);
    return result;
  }

  /// The components from start up to, not including, end.
  PathTemplate operator()(size_t start, size_t end) const
  {
    const std::string suffix = " in path with " + std::to_string(getElementCount()) + " element(s).";
    // A start equal to the count throws even if the range would be empty, so (1) fails on a path
    // of one component. Of three components (1, 3) gives the last two, and (2, 1) gives an empty
    // path.
    if (start >= getElementCount())
      LIRKA_THROW(IndexOutOfRangeException, "Invalid start index " + std::to_string(start) + suffix);
    if (end > getElementCount())
      LIRKA_THROW(IndexOutOfRangeException, "Invalid end index " + std::to_string(end) + suffix);
    PathTemplate result;
    if (start < end)
      result.mComponents.assign(mComponents.begin() + start, mComponents.begin() + end);
    return result;
  }
  PathTemplate operator()(size_t start) const { return (*this)(start, getElementCount()); }

protected:
  std::vector<String> mComponents;
};
}
