/*
 * Works as a small state machine that eulerStep() drives with two flags: idle, measuring,
 * finished. A first input above the threshold starts a measurement, a second one ends it and hands
 * the time to print(), and only reset() allows another start. The output is 0 until a measurement
 * ends and 5 from then on. Lines that could not be written survive in mUnwritten, even across a
 * reset.
 */
#include "dynamics/steps/LogTimeInterval.h"

#include "auxiliaries/GrowingFile.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/typecheck/typecheck.h"

#include <iostream>
#include <sstream>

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
  // An unconnected input gives an empty optional, which compares as less than any threshold and so
  // triggers nothing.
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
  // Adding after both checks counts the starting step but not the ending one: with steps of 20 ms,
  // a start in step 1 and an end in step 4 give 60 ms.
  mElapsedTime += time.value() / 0.001;
}

void LogTimeInterval::print(double value)
{
  const std::string path = mLogFile->getPath(true);
  if (path.find(".txt") == std::string::npos)
    return logWarning("The time interval of " + aux::toString(value) + " ms is not written to the file \"" + path
                        + "\": the name of the \"log file\" must contain \".txt\".",
                      "lirka::dyn::steps::LogTimeInterval::print()");
  std::ostringstream line;
  // The classic locale keeps the decimal point and omits digit grouping, whatever the global
  // locale is. With the default precision of 6, 1234567 would become 1.23457e+06.
  line.imbue(std::locale::classic());
  line.precision(9);
  line << mLogPrefix->getValue() << '\t' << value << '\n';
  mUnwritten += line.str();
  aux::GrowingFile file;
  if (file.open(path) && file.append(mUnwritten))
    return mUnwritten.clear();
  logError("Could not write a time interval to the file " + file.describeFailure() + " It follows with the next one.",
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
