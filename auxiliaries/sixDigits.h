#pragma once

namespace lirka::aux
{
/// Writes what "%g" and a fresh stream write, several times as fast: recordings hold millions of values a second.
/// Returns the end of the text. It takes at most 13 characters, but 16 must be free.
char* writeSixDigits(char* to, double value);
}
