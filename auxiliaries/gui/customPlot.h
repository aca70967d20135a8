#pragma once

// The only way to the plotting library: its header is written with Qt's keywords, which we switch off because they are
// ordinary names in Boost and elsewhere. For sources only, since it is large.
#define signals Q_SIGNALS
#define slots Q_SLOTS
#define foreach Q_FOREACH
#include <qcustomplot.h>
#undef signals
#undef slots
#undef foreach
