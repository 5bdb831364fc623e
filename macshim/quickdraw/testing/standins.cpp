#include "macshim/resources/resource_manager.h"
__attribute__((weak)) Handle GetResource(ResType, int16_t) {
    return nullptr;
}
__attribute__((weak)) void ReleaseResource(Handle) {}
__attribute__((weak)) uint8_t AnsiFromMac(uint8_t c) {
    return c;
}
