#pragma once

#include "processing/Step.h"

namespace lirka::proc::sources
{
/// The inner end of a group's input connector: hands the group's input on to the elements inside.
class GroupSource : public Step
{
public:
  GroupSource();
  ~GroupSource() override;

  void setData(aux::DataPtr data) { setOutput("output", data); }
  void resetData() { setData(mEmptyData); }

  /// An output of another step that hands on data which belongs to others, as the output here does.
  static OwnedDataPtr declareSharedOutput(Connectable& step, const std::string& name, const aux::DataPtr& data)
  {
    return step.declareSharedOutput(name, data);
  }

private:
  /// It bears its connector's name, which other elements must not.
  void validateName(const std::string& name) const override { validateNameStringFormat(name); }
  void compute(const Arguments&) override {}

  aux::DataPtr mEmptyData;
};
}
