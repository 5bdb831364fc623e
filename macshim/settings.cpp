#include "macshim/session.h"

StartupRecord session;

intptr_t librarySettings[kSettings] = {};

namespace {
// Everything else starts off.
const bool startValuesSet = [] {
    librarySettings[kSettingSharedFile] = -1;
    librarySettings[kSettingExactColourSearch] = 1;
    librarySettings[kSettingRGBColours] = 1;
    librarySettings[kSettingWindowDefinition] = -1;
    librarySettings[kSettingFontInfoFlags] = 0x0220;
    librarySettings[kSettingPrintMessages] = 1;
    librarySettings[kSettingFastXorFrames] = 1;
    librarySettings[kSettingSubAllocatorThreshold] = 4096;
    return true;
}();
}  // namespace

intptr_t MSH_SystemValue(int16_t operation, int16_t setting, intptr_t value) {
    if (setting < 0 || setting >= kSettings) return 0;
    const intptr_t before = librarySettings[setting];
    if (operation == 1) librarySettings[setting] = value;
    return before;
}
