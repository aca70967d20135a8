#include "auxiliaries/sixDigits.h"

#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstring>

namespace lirka::aux
{
namespace
{
// All of these are exact, so scaling a number by one of them rounds only once.
constexpr double POWERS[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                             1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};

double scale(double value, int power) { return power >= 0 ? value * POWERS[power] : value / POWERS[-power]; }

/// The digits as a whole number from 100000 to 999999, and the exponent of the first one.
struct Decimal
{
  int digits;
  int exponent;
};

int binaryExponent(double value)
{
  uint64_t bits;
  std::memcpy(&bits, &value, sizeof bits);
  return static_cast<int>(bits >> 52) - 1023;
}

// False when the number lies so close to the middle between two results that only exact arithmetic can tell them apart.
bool round(double value, Decimal& decimal)
{
  decimal.exponent = binaryExponent(value) * 1233 >> 12; // times log10(2)
  double scaled = scale(value, 5 - decimal.exponent);
  if (scaled >= 1e6)
    scaled = scale(value, 5 - ++decimal.exponent);
  decimal.digits = static_cast<int>(scaled + 0.5);
  if (std::abs(scaled + 0.5 - decimal.digits) < 1e-6 || std::abs(scaled - 0.5 - decimal.digits) < 1e-6)
    return false;
  if (decimal.digits == 1000000)
    decimal = {100000, decimal.exponent + 1};
  return true;
}

// Copies of a fixed length take no loop; what lies behind the end of the text is overwritten or ignored.
void copySix(char* to, const char* from) { std::memcpy(to, from, 6); }

char* writeExponent(char* to, int exponent)
{
  *to++ = 'e';
  *to++ = exponent < 0 ? '-' : '+';
  *to++ = static_cast<char>('0' + std::abs(exponent) / 10);
  *to++ = static_cast<char>('0' + std::abs(exponent) % 10);
  return to;
}

char* write(char* to, const Decimal& decimal)
{
  char digits[12];
  for (int i = 5, rest = decimal.digits; i >= 0; --i, rest /= 10)
    digits[i] = static_cast<char>('0' + rest % 10);
  int count = 6;
  while (digits[count - 1] == '0')
    --count;

  const bool isScientific = decimal.exponent < -4 || decimal.exponent > 5;
  const int whole = isScientific ? 1 : decimal.exponent + 1;
  if (whole <= 0)
  {
    copySix(to, "0.0000");
    copySix(to + 2 - whole, digits);
    return to + 2 - whole + count;
  }
  copySix(to, digits);
  to[whole] = '.';
  copySix(to + whole + 1, digits + whole);
  to += count > whole ? count + 1 : whole;
  return isScientific ? writeExponent(to, decimal.exponent) : to;
}
}

char* writeSixDigits(char* to, double value)
{
  const double magnitude = std::abs(value);
  Decimal decimal;
  if (!(magnitude > 1e-16 && magnitude < 1e21 && round(magnitude, decimal)))
    return std::to_chars(to, to + 13, value, std::chars_format::general, 6).ptr;
  if (value < 0)
    *to++ = '-';
  return write(to, decimal);
}
}
