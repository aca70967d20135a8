#pragma once

#include <algorithm>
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

/// Shares the elements of a large matrix among the processor's cores. Small ones are not worth waking others.
template<class T, class Function> void transformBlocks(const T* elements, T* results, size_t size, Function function)
{
  constexpr size_t blockSize = 1 << 16;
  cv::parallel_for_(cv::Range(0, static_cast<int>((size + blockSize - 1) / blockSize)), [&](const cv::Range& blocks) {
    const size_t begin = blocks.start * blockSize;
    transformRun(elements + begin, results + begin, std::min(size, blocks.end * blockSize) - begin, function);
  });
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
    detail::transformBlocks(reinterpret_cast<const T*>(data[0]), reinterpret_cast<T*>(data[1]), plane.size, function);
}
}
