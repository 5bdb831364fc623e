// The smallest things of the host layer: handle types, last error, version, arithmetic.
#pragma once

#include <cstdint>

namespace host {

using HANDLE = void*;

}  // namespace host
