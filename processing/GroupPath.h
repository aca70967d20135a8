#pragma once

#include "auxiliaries/PathTemplate.h"

namespace lirka::proc
{
/// The names that lead from a group to an element below it, such as "outer.inner.step".
class GroupPath : public aux::PathTemplate<aux::CharSeparator<'.', std::string>, std::string>
{
public:
  GroupPath() = default;
  GroupPath(const std::string& text) : PathTemplate(text) {}
  GroupPath(const char* text) : PathTemplate(text) {}
  GroupPath(const PathTemplate& path) : PathTemplate(path) {}

  std::string getElementName() const
  {
    LIRKA_ASSERT(!this->empty());
    return getLast();
  }
};
}
