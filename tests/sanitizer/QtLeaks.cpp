// Qt's platform for tests never frees its screen.
extern "C" const char* __lsan_default_suppressions() { return "leak:libqoffscreen.so\nleak:QScreen\n"; }
