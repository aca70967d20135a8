#pragma once

namespace lirka::aux
{
/// Gives the C library's generator and this thread's generator of OpenCV a new seed, which no other call gets:
/// threads and cycles that begin in the same moment draw different noise.
void seedRandomGenerators();
}
