#include "tavex/scene/services.h"

EngineServices gServices;
