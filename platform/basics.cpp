#include "platform/basics.h"
