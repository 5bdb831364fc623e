// Every call of the Toolbox library.
#pragma once

#include "macshim/decimal_arithmetic.h"
#include "macshim/files/catalogue.h"
#include "macshim/files/open_files.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/memory/byte_order.h"
#include "macshim/memory/memory_limits.h"
#include "macshim/memory/memory_manager.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/resources/resource_startup.h"
#include "macshim/scrap.h"
#include "macshim/session.h"
#include "macshim/utilities/international.h"
#include "macshim/utilities/system.h"
#include "macshim/utilities/text_conversion.h"
#include "macshim/utilities/toolbox.h"
#include "macshim/utilities/trap_patches.h"
#include "macshim/utilities/unsupported_managers.h"

#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"
