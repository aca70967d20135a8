#pragma once

/// The C library's functions, declared such that loops use their versions for whole vectors of numbers.
extern "C"
{
#ifdef __x86_64__
#define LIRKA_VECTOR_VERSIONS __attribute__((simd("notinbranch"), const))
#else
#define LIRKA_VECTOR_VERSIONS
#endif
  LIRKA_VECTOR_VERSIONS double lirkaVectorExp(double) noexcept __asm__("exp");
  LIRKA_VECTOR_VERSIONS double lirkaVectorLog(double) noexcept __asm__("log");
#undef LIRKA_VECTOR_VERSIONS
}
