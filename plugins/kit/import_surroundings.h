// What formats without a view and lights of their own tell the program about them.
#pragma once

#include "plugins/host_interface/suites.h"

int32_t SendSurroundings(const ViewRecord& view);
