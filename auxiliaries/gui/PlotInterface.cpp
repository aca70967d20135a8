#include "auxiliaries/gui/PlotInterface.h"

#include "moc_PlotInterface.cpp"
