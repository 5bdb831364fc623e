#include "macshim/utilities/system.h"

#include <ctime>

#include "macshim/files/paths_and_volumes.h"
#include "macshim/memory/memory_manager.h"
#include "macshim/session.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/clock.h"
#include "platform/programs.h"
#include "platform/settings.h"
#include "platform/sound.h"
#include "platform/ui.h"

namespace {

constexpr int16_t kSystemVersion = 0x0605;
constexpr int kMillisecondsInTick = 16;

struct GestaltAnswer {
    OSType selector;
    int32_t response;
};
constexpr GestaltAnswer kGestaltAnswers[] = {
    {'sysv', kSystemVersion},
    {'qd  ', 0x200},
    {'mach', 11},
    {'kbd ', 4},
    {'proc', 4},
    {'fold', 1},
    {'scri', 1},
    {'tex ', 1},
    {'vers', 1},
    {'fpu ', -1},
    {'alis', 0},
    {'atlk', 0},
    {'edtn', 0},
    {'evnt', 0},
    {'font', 0},
    {'hdwr', 0},
    {'help', 0},
    {'os  ', 0},
    {'pop!', 0},
};

using SmallIcon = std::array<uint8_t, 32>;  // 16 x 16 one-bit pixels
std::optional<SmallIcon> notificationIcon;

void RedrawFrame() {
    using namespace host;
    if (session.frameWindow)
        SetWindowPos(session.frameWindow, nullptr, 0, 0, 0, 0,
                     SWP_FRAMECHANGED | SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER);
}

}  // namespace

// Windows go on being drawn and moved during a long wait.
void Delay(uint32_t ticks, uint32_t* finalTicks) {
    const uint32_t start = TickCount();
    uint32_t now = start;
    while (now - start < ticks) {
        const uint32_t left = std::min<uint32_t>((ticks - (now - start)) * kMillisecondsInTick, 32767);
        if (ticks > 20)
            PumpMessages(0, nullptr, static_cast<int32_t>(left));
        else
            host::Sleep(1);
        now = TickCount();
    }
    if (finalTicks) *finalTicks = now;
}

void SysBeep(int16_t ticks) {
    host::MessageBeep(host::MB_BEEP_OK);
    const uint32_t start = TickCount();
    while (TickCount() - start < static_cast<uint32_t>(std::max<int16_t>(ticks, 0))) host::Sleep(1);
}

void GetDateTime(uint32_t* seconds) {
    *seconds = static_cast<uint32_t>(host::LocalSecondsSince1904());
}

OSErr ReadDateTime(uint32_t* seconds) {
    GetDateTime(seconds);
    return noErr;
}

OSErr SetDateTime(uint32_t) {
    DebugStr(" SetDateTime");
    return -1;
}

void GetTime(DateTimeRec* record) {
    const time_t now = host::CurrentTime();
    tm local = {};
    localtime_r(&now, &local);
    *record = {.year = static_cast<int16_t>(local.tm_year + 1900),
               .month = static_cast<int16_t>(local.tm_mon + 1),
               .day = static_cast<int16_t>(local.tm_mday),
               .hour = static_cast<int16_t>(local.tm_hour),
               .minute = static_cast<int16_t>(local.tm_min),
               .second = static_cast<int16_t>(local.tm_sec),
               .dayOfWeek = static_cast<int16_t>(local.tm_wday + 1)};
}

// Without regard to case only ASCII letters are equal to their other form.
bool EqualString(ConstStringPtr a, ConstStringPtr b, Boolean caseSensitive, Boolean) {
    auto upper = [&](uint8_t c) { return !caseSensitive && c >= 'a' && c <= 'z' ? c - 32 : c; };
    return std::equal(a, a + a[0] + 1, b, [&](uint8_t x, uint8_t y) { return upper(x) == upper(y); });
}

bool IsMetric() {
    return host::GetProfileIntA("intl", "iMeasure", 0) == 0;
}

OSErr SysEnvirons(int16_t version, SysEnvRec* environment) {
    *environment = {
        .environsVersion = version, .machineType = 4, .systemVersion = kSystemVersion, .hasFPU = 1, .hasColorQD = 1};
    return noErr;
}

void Environs(int16_t* rom, int16_t* machine) {
    *rom = kSystemVersion;
    *machine = 1;
}

OSErr Gestalt(OSType selector, int32_t* response) {
    const auto* answer = std::find_if(std::begin(kGestaltAnswers), std::end(kGestaltAnswers),
                                      [&](const GestaltAnswer& known) { return known.selector == selector; });
    const bool known = answer != std::end(kGestaltAnswers);
    *response = known ? answer->response : 0;
    return known ? noErr : gestaltUndefSelectorErr;
}

OSErr GetCurrentProcess(ProcessSerialNumber* process) {
    *process = {0, reinterpret_cast<intptr_t>(session.instance)};
    return noErr;
}
OSErr GetFrontProcess(ProcessSerialNumber* process) {
    return GetCurrentProcess(process);
}
OSErr GetNextProcess(ProcessSerialNumber*) {
    return procNotFound;
}

OSErr GetProcessInformation(const ProcessSerialNumber*, void*) {
    DebugStr(" GetProcessInformation");
    return paramErr;
}

OSErr SetFrontProcess(const ProcessSerialNumber*) {
    DebugStr(" SetFrontProcess");
    return procNotFound;
}

OSErr SameProcess(const ProcessSerialNumber* a, const ProcessSerialNumber* b, Boolean* same) {
    *same = a->highLongOfPSN == b->highLongOfPSN && a->lowLongOfPSN == b->lowLongOfPSN;
    return noErr;
}

OSErr LaunchApplication(LaunchParamBlockRec* block) {
    char path[kPathSize];
    const FSSpec& program = *block->launchAppSpec;
    if (const OSErr error = MSH_HFSpec(program.parID, program.vRefNum, program.name, path)) return error;
    const host::UINT result = host::WinExec(('"' + std::string(path) + '"').c_str(), host::SW_SHOW);
    return result < 32 ? static_cast<OSErr>(result) : noErr;
}

OSErr NMInstall(NMRec* notification) {
    if (!notification->nmIcon || GetHandleSize(notification->nmIcon) < static_cast<Size>(sizeof(SmallIcon)))
        return nmTypErr;
    memcpy(notificationIcon.emplace().data(), *notification->nmIcon, notificationIcon->size());
    RedrawFrame();
    return noErr;
}

OSErr NMRemove(NMRec*) {
    if (!notificationIcon) return -1;
    notificationIcon.reset();
    RedrawFrame();
    return noErr;
}

const uint8_t* NotificationIcon() {
    return notificationIcon ? notificationIcon->data() : nullptr;
}

void DebugStr(const void*) {}

void Debugger() {
    if (!HasFlag(kFlagQuietDebugger)) DebugStr(" Debugger Trap");
}

void SysError(int16_t) {
    DebugStr(" SysError");
}

int32_t KeyTranslate(const void*, uint16_t, uint32_t*) {
    DebugStr(" KeyTrans");
    return 0;
}

intptr_t SetA5(intptr_t) {
    return 0;
}
intptr_t SetCurrentA5() {
    return 0;
}
void ClearIntlResourceCache() {}

intptr_t CallPascal(...) {
    DebugStr(" CallPascal");
    return 0;
}
Boolean CallPascalB(...) {
    DebugStr(" CallPascalB");
    return 0;
}
int16_t CallPascalW(...) {
    DebugStr(" CallPascalW");
    return 0;
}
int32_t CallPascalL(...) {
    DebugStr(" CallPascalL");
    return 0;
}
