// For tests of what needs parts of the program that are not linked in: each real one replaces its stand-in.
#pragma once

#include "platform/ui.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/geometry/geometry_store.h"

#define STAND_IN __attribute__((weak))

STAND_IN std::string DisplayPartName(std::string_view name) {
    return std::string(name);
}
STAND_IN std::string InternalPartName(std::string_view name) {
    return std::string(name);
}
STAND_IN std::string DisplayPathFromInternal(std::string_view name) {
    return std::string(name);
}
STAND_IN std::string InternalPathFromDisplay(std::string_view name) {
    return std::string(name);
}
STAND_IN CGeometryCache gGeometryCache;
STAND_IN bool CGeometryCache::Release(GeomMesh*) {
    return false;
}
STAND_IN bool CGeometryCache::Holds(const GeomMesh*) const {
    return false;
}
STAND_IN int host::GetSystemMetrics(int) {
    return 800;
}
STAND_IN bool CheckFreeMemory(int32_t) {
    return true;
}
