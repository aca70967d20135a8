#pragma once

#include <opencv2/core.hpp>

// Loops in functions with this mark are compiled once for each generation of processors; the loader picks the best.
// Sanitizers cannot run that early.
#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define LIRKA_FOR_ALL_PROCESSORS __attribute__((target_clones("avx512f", "avx2", "default")))
#else
#define LIRKA_FOR_ALL_PROCESSORS
#endif

namespace lirka::aux::math
{
namespace detail
{
template<class T, class Function>
LIRKA_FOR_ALL_PROCESSORS void transformRun(const T* elements, T* results, size_t size, Function function)
{
#pragma GCC ivdep
  for (size_t i = 0; i < size; ++i)
    results[i] = static_cast<T>(function(elements[i]));
}
}

/// Writes function(element) for each element of a matrix of elements T, whatever its number of dimensions.
/// The result may be the matrix itself. Sources with simple functions are worth the options for vector code.
template<class T, class Function> void transformElements(const cv::Mat& matrix, cv::Mat& result, Function function)
{
  const cv::Mat source = matrix; // stays when the result is the same object
  result.create(source.dims, source.size.p, source.type());
  const cv::Mat* planes[] = {&source, &result, nullptr};
  uchar* data[2];
  cv::NAryMatIterator plane(planes, data, 2);
  for (size_t i = 0; i < plane.nplanes; ++i, ++plane)
    detail::transformRun(reinterpret_cast<const T*>(data[0]), reinterpret_cast<T*>(data[1]), plane.size, function);
}
}
