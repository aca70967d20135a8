/*
 * Gives tests a connectable that they can steer from outside. The using-declarations make members
 * of the base class public, while the overrides report to public fields or ask them. Two helpers
 * supply zero matrices as input data and turn an expected exception into its text.
 */
#pragma once

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/MatData.h"
#include "processing/Connectable.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"

/// A connectable whose slots tests declare, and which notes what happens to it.
class TestConnectable : public lirka::proc::Connectable
{
public:
  explicit TestConnectable(const std::string& name = "node") { setName(name); }

  using Connectable::allInputsValid;
  using Connectable::declareBuffer;
  using Connectable::declareInput;
  using Connectable::declareInputCollection;
  using Connectable::declareOutput;
  using Connectable::freeBuffer;
  using Connectable::freeOutput;
  using Connectable::getInputLockSet;
  using Connectable::getSlotLock;
  using Connectable::mandatoryConnectionsAreSet;
  using Connectable::redetermineInputValidity;
  using Connectable::removeAllDataSlots;
  using Connectable::removeSlot;
  using Connectable::renameInput;
  using Connectable::renameOutput;
  using Connectable::setBuffer;
  using Connectable::setOutput;

  std::vector<std::string> changedInputs;
  // Runs after the name was noted, so it can already find it in changedInputs. May stay empty.
  boost::function<void(const std::string&)> onInputChange;
  // Decides whether input data are valid; as long as it is empty, all data are.
  boost::function<lirka::proc::DataSlot::VALIDITY(lirka::aux::ConstDataPtr)> judge;

private:
  void inputConnectionChanged(const std::string& name) override
  {
    changedInputs.push_back(name);
    if (onInputChange)
      onInputChange(name);
  }
  lirka::proc::DataSlot::VALIDITY determineInputValidity(lirka::proc::ConstDataSlotPtr,
                                                         lirka::aux::ConstDataPtr data) const override
  {
    return judge ? judge(data) : lirka::proc::DataSlot::VALIDITY_VALID;
  }
};

inline lirka::aux::MatDataPtr matrix(int rows = 1, int columns = 1, int type = CV_32F)
{
  return boost::make_shared<lirka::aux::MatData>(cv::Mat::zeros(rows, columns, type));
}

/// The message of the exception that the call throws.
template<class Exception, class Call> std::string messageOf(const Call& call)
{
  // Exceptions of other types pass through to the test. The text for a call that throws nothing
  // makes a comparison with the expected message fail readably.
  try
  {
    call();
  }
  catch (const Exception& exception)
  {
    return exception.getMessage();
  }
  return "nothing thrown";
}
