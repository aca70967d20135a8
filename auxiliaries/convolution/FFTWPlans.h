#pragma once

#include <vector>

struct fftw_plan_s;

namespace lirka::aux::conv
{
/// The transforms between real matrices of one size and their spectra, which keep the first half of the last dimension
/// only. They may run on any continuous matrices of doubles, at the same time in several threads.
struct FFTWPlans
{
  fftw_plan_s* forward;
  /// Overwrites the spectrum.
  fftw_plan_s* backward;

  /// Plans each size once in a process. What the planner has learnt stays in files, so that even long searches for the
  /// fastest plan happen once.
  static const FFTWPlans& get(const std::vector<int>& sizes);
  static std::vector<int> spectrumSizes(std::vector<int> sizes);
};
}
