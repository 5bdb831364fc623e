#include "macshim/session.h"

StartupRecord session;

const FileTypeEntry* fileTypes = nullptr;
const WindowsMenuItem* windowsMenuItems = nullptr;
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

ProcPtr MakeCallback(ProcPtr procedure) {
    const bool converts = procedure && session.makeCallback && !HasFlag(kFlagPlainCallbacks);
    return converts ? session.makeCallback(procedure, session.instance) : procedure;
}

void FreeCallback(ProcPtr procedure) {
    if (procedure && session.freeCallback && !HasFlag(kFlagPlainCallbacks)) session.freeCallback(procedure);
}

void MSH_Set_MacWin(const FileTypeEntry* types, const WindowsMenuItem* items) {
    fileTypes = types;
    windowsMenuItems = items;
}
