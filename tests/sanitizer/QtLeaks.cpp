// Qt's platform for tests never frees its screen. A singleton that is first asked for when the process ends, and others
// that it needs have gone, stays half-made.
extern "C" const char* __lsan_default_suppressions()
{
  return "leak:libqoffscreen.so\nleak:QScreen\nleak:lirka::aux::Singleton\n";
}
