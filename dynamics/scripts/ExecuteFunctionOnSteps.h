#pragma once

#include "auxiliaries/EnumParameter.h"
#include "processing/CppScript.h"

namespace lirka::dyn::scripts
{
/// Lets an architecture forget: calls one function on all steps of a kind, however deep in the groups they lie.
class ExecuteFunctionOnSteps : public proc::CppScript
{
public:
  class FunctionName : public aux::EnumType<FunctionName>
  {
  public:
    static constexpr unsigned int PRESHAPE_RESET_MEMORY = 0;
    static constexpr unsigned int HEBBIAN_CONNECTION_RESET_WEIGHTS = 1;

    static std::string prefix() { return "FunctionName::"; }
    static void construct(aux::EnumBase& table);
  };

  ExecuteFunctionOnSteps();
  ~ExecuteFunctionOnSteps() override { finish(); }

private:
  void run() override;

  const boost::intrusive_ptr<aux::EnumParameter> mFunctionName;
};
}
