#include "dynamics/steps/LogTimeInterval.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/typecheck/typecheck.h"

#include <fstream>
#include <iostream>

namespace lirka::dyn::steps
{
LogTimeInterval::LogTimeInterval()
  : mOutput(declareMatrixOutput("output", cv::Mat::zeros(1, 1, CV_32F))),
    mLogFile(new aux::FileParameter(this, "log file", aux::FileParameter::WRITE, "example.txt")),
    mLogPrefix(new aux::StringParameter(this, "log prefix", "")),
    mLogThreshold(new aux::DoubleParameter(this, "log threshold", 0.5))
{
  for (const char* input : {"first input", "second input"})
    declareInput(input)->setCheck(proc::typecheck::number());
}

void LogTimeInterval::eulerStep(const unit::Time& time)
{
  const double threshold = mLogThreshold->getValue();
  if (getNumberInput("first input") > threshold && !mIsMeasuring && !mIsFinished)
  {
    mIsMeasuring = true;
    mElapsedTime = 0;
    std::cout << "Logging begins" << std::endl;
    proc::writable(*mOutput).setTo(0);
  }
  if (getNumberInput("second input") > threshold && mIsMeasuring)
  {
    mIsMeasuring = false;
    mIsFinished = true;
    std::cout << "Logging Ends! It took " + aux::toString(mElapsedTime) + " !" << std::endl;
    print(mElapsedTime);
    proc::writable(*mOutput).setTo(5);
  }
  mElapsedTime += time.value() / 0.001;
}

void LogTimeInterval::print(double value) const
{
  const std::string path = mLogFile->getPath(true);
  if (path.find(".txt") == std::string::npos)
    return;
  std::ofstream file(path, std::ios::app);
  file.imbue(std::locale::classic());
  file.precision(9);
  file << mLogPrefix->getValue() << '\t' << value << '\n';
  file.close();
  if (!file)
    logError("Could not write a time interval to the file \"" + path + "\".",
             "lirka::dyn::steps::LogTimeInterval::print()");
}

void LogTimeInterval::reset()
{
  mIsMeasuring = false;
  mIsFinished = false;
  proc::writable(*mOutput).setTo(0);
}

namespace
{
[[maybe_unused]] const bool declared = proc::declareElement<LogTimeInterval>(
  {"lirka.dynamics.LogTimeInterval", "Programming", ":/steps/log_time_interval.svg",
   "Logs the time between two peak detector signals."});
}
}
