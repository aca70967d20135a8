#include "auxiliaries/sixDigits.h"

#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstring>

// Everything here avoids branches that depend on the digits: guessing them wrong would cost more than all the rest.
namespace lirka::aux
{
namespace
{
constexpr double POWERS[] = {1e-17, 1e-16, 1e-15, 1e-14, 1e-13, 1e-12, 1e-11, 1e-10, 1e-9, 1e-8, 1e-7, 1e-6, 1e-5, 1e-4,
                             1e-3,  1e-2,  1e-1,  1e0,   1e1,   1e2,   1e3,   1e4,   1e5,  1e6,  1e7,  1e8,  1e9,  1e10,
                             1e11,  1e12,  1e13,  1e14,  1e15,  1e16,  1e17,  1e18,  1e19, 1e20, 1e21, 1e22};

double powerOfTen(int exponent) { return POWERS[exponent + 17]; }

struct TwoDigits
{
  char text[200] = {};
  constexpr TwoDigits()
  {
    for (int i = 0; i < 100; ++i)
    {
      text[2 * i] = static_cast<char>('0' + i / 10);
      text[2 * i + 1] = static_cast<char>('0' + i % 10);
    }
  }
};
constexpr TwoDigits TWO_DIGITS;

void writeTwoDigits(char* to, int number) { std::memcpy(to, TWO_DIGITS.text + 2 * number, 2); }

/// The digits as a whole number from 100000 to 999999, and the exponent of the first one.
struct Decimal
{
  int digits;
  int exponent;
};

int findExponent(double value)
{
  uint64_t bits;
  std::memcpy(&bits, &value, sizeof bits);
  const int binaryExponent = static_cast<int>(bits >> 52) - 1023;
  const int exponent = binaryExponent * 1233 >> 12; // times log10(2), which may be one too low
  return exponent + (value >= powerOfTen(exponent + 1));
}

// False when the number lies so close to the middle between two results that only exact arithmetic can tell them apart.
bool round(double value, Decimal& decimal)
{
  const int exponent = findExponent(value);
  // The powers from 1 to 1e22 are exact, so this rounds only once.
  const double scaled = exponent <= 5 ? value * powerOfTen(5 - exponent) : value / powerOfTen(exponent - 5);
  const int digits = static_cast<int>(scaled + 0.5);
  decimal = digits == 1000000 ? Decimal{100000, exponent + 1} : Decimal{digits, exponent};
  return std::abs(scaled - digits) < 0.5 - 1e-6;
}

// Copies of a fixed length take no loop; what lies behind the end of the text is overwritten or ignored.
void copySix(char* to, const char* from) { std::memcpy(to, from, 6); }

char* writeExponent(char* to, int exponent)
{
  *to++ = 'e';
  *to++ = exponent < 0 ? '-' : '+';
  writeTwoDigits(to, std::abs(exponent));
  return to + 2;
}

char* write(char* to, const Decimal& decimal)
{
  char digits[12] = {};
  writeTwoDigits(digits, decimal.digits / 10000);
  writeTwoDigits(digits + 2, decimal.digits / 100 % 100);
  writeTwoDigits(digits + 4, decimal.digits % 100);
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
  *to = '-';
  return write(to + (value < 0), decimal);
}
}
