#pragma once

#include "processing/Step.h"

namespace lirka::proc::sinks
{
/// The inner end of a group's output connector: hands what it receives to the group's output.
class GroupSink : public Step
{
public:
  GroupSink();

  aux::DataPtr getEmptyData() const { return mEmptyData; }

private:
  /// It bears its connector's name, which other elements must not.
  void validateName(const std::string& name) const override { validateNameStringFormat(name); }
  void compute(const Arguments&) override {}

  aux::DataPtr mEmptyData;
};
}
