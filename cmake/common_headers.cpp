#include "cmake/common_headers.h"
