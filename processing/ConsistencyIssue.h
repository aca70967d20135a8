#pragma once

#include "processing/pointers.h"

#include <string>

namespace lirka::proc
{
/// Something in an architecture that keeps an element from being driven.
class ConsistencyIssue
{
public:
  virtual ~ConsistencyIssue() = default;
  virtual std::string getDescription() const = 0;
};

class LoopedElementInNonLoopedGroup : public ConsistencyIssue
{
public:
  explicit LoopedElementInNonLoopedGroup(ElementPtr element) : mElement(element) {}
  ElementPtr getUnconnectedElement() const { return mElement; }
  std::string getDescription() const override;

private:
  ElementPtr mElement;
};

class LoopedElementNotConnected : public ConsistencyIssue
{
public:
  explicit LoopedElementNotConnected(ElementPtr element) : mElement(element) {}
  ElementPtr getUnconnectedElement() const { return mElement; }
  std::string getDescription() const override;

private:
  ElementPtr mElement;
};
}
