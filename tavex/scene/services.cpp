#include "tavex/scene/services.h"

EngineServices gServices;
bool gAskForMissingImages = true;
