#include <cstdlib>

#ifdef __GLIBC__
#include <malloc.h>

// Computations make and free matrices all the time. By default the memory goes back to the system each time that some
// hundred kilobytes are free, and getting it again takes far longer than the calculation.
namespace
{
constexpr int MIB = 1 << 20;
[[maybe_unused]] const bool keepsLargeBlocks = mallopt(M_MMAP_THRESHOLD, 32 * MIB) != 0; // the most that it takes
[[maybe_unused]] const bool keepsFreedMemory = mallopt(M_TRIM_THRESHOLD, 128 * MIB) != 0;
}
#endif
