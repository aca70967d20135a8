/*
 * Makes pairs of FFTW plans and keeps one pair for each list of sizes until the process ends. For
 * unknown sizes get lets makePlans import the wisdom file, plan both directions on scratch
 * matrices and export the wisdom again. Trouble with the file only costs planning time, while a
 * failed plan throws and stores nothing, so the next call tries again.
 */
#include "auxiliaries/convolution/FFTWPlans.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/stringFunctions.h"
#include "auxiliaries/systemFunctions.h"

#include <buildFacts.h>
#include <fftw3.h>
#include <filesystem>
#include <map>
#include <mutex>
#include <opencv2/core.hpp>

namespace lirka::aux::conv
{
namespace
{
std::string keyOf(const std::vector<int>& sizes)
{
  std::vector<std::string> texts;
  for (const int size : sizes)
    texts.push_back(std::to_string(size));
  return join(texts, ".");
}

// Empty when the user has no place for data. Without a file the next process plans anew.
std::string wisdomFile(const std::string& key)
try
{
  const auto settings = Singleton<Settings>::getInstance();
  // Host, number of threads and strategy are part of the name, so wisdom gained under other
  // conditions is not mixed in.
  return getUserApplicationDataDirectory() + "/.lirka/fftw/fftw." + LIRKA_BUILD_HOST + "."
         + std::to_string(settings->getFFTWNumberOfThreads()) + "." + settings->getFFTWPlanningStrategyString() + "."
         + key + ".wisdom";
}
catch (const UnknownNameException&)
{
  return "";
}

void saveWisdom(const std::string& file)
{
  std::error_code ignored;
  std::filesystem::create_directories(std::filesystem::path(file).parent_path(), ignored);
  fftw_export_wisdom_to_filename(file.c_str());
}

fftw_plan check(fftw_plan plan, const std::string& direction, const std::string& key)
{
  if (!plan)
    LIRKA_THROW(NotFoundException, "FFTW could not find a " + direction
                                     + " transformation plan for a matrix with sizes " + key
                                     + ". You can try to alter the planning strategy.");
  return plan;
}

FFTWPlans makePlans(const std::vector<int>& sizes)
{
  const std::string key = keyOf(sizes);
  const std::string file = wisdomFile(key);
  // Must precede the planning, which can only use wisdom that is already loaded. The result does
  // not matter: without a file the planner searches from scratch.
  fftw_import_wisdom_from_filename(file.c_str());
  // Most strategies overwrite the matrices while they search.
  cv::Mat matrix(sizes, CV_64F), spectrum(FFTWPlans::spectrumSizes(sizes), CV_64FC2);
  double* const real = matrix.ptr<double>();
  auto* const complex = reinterpret_cast<fftw_complex*>(spectrum.data);
  const int rank = static_cast<int>(sizes.size());
  const unsigned int strategy = Singleton<Settings>::getInstance()->getFFTWPlanningStrategy();
  // The plans outlive the scratch matrices, because each execution names its own arrays.
  const FFTWPlans plans{
    check(fftw_plan_dft_r2c(rank, sizes.data(), real, complex, strategy), "forward", key),
    check(fftw_plan_dft_c2r(rank, sizes.data(), complex, real, strategy), "backward", key),
  };
  saveWisdom(file);
  return plans;
}
}

const FFTWPlans& FFTWPlans::get(const std::vector<int>& sizes)
{
  static std::mutex mutex; // also for the planner, which is not made for several threads
  // Never freed, like the plans, which threads may use until the process ends.
  static auto& plans = *new std::map<std::vector<int>, FFTWPlans>;
  // Held during the planning too, so a long search also delays threads that ask for known sizes.
  const std::lock_guard<std::mutex> guard(mutex);
  const auto known = plans.find(sizes);
  // The reference stays valid after the unlock, since a std::map does not move its entries when
  // others are added.
  return known == plans.end() ? plans.emplace(sizes, makePlans(sizes)).first->second : known->second;
}

std::vector<int> FFTWPlans::spectrumSizes(std::vector<int> sizes)
{
  // The spectrum of real numbers is symmetric, so the rest can be derived: sizes 6 x 8 give 6 x 5,
  // and 6 x 7 give 6 x 4. There must be at least one size.
  sizes.back() = sizes.back() / 2 + 1;
  return sizes;
}
}
