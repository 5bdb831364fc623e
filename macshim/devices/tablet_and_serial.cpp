#include "macshim/devices/tablet_and_serial.h"

#include "macshim/devices/tablet_library.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/session.h"
#include "macshim/toolboxui/toolboxui.h"
#include "macshim/utilities/system.h"
#include "platform/devices.h"
#include "platform/locale.h"

namespace {

constexpr OSErr openErr = -26, badUnitErr = -21;

enum class TabletMode { Closed = 0, Tablet = 3, Mouse = 6 };
// Categories of WTInfoA and their entries.
constexpr uint32_t kDefaultSystemContext = 4, kDevices = 100, kCursors = 200;
constexpr uint32_t kDeviceName = 1, kCursorTypes = 2, kFirstCursor = 3, kPacketRate = 5, kPacketData = 6,
                   kCursorPacketData = 8, kNormalPressure = 15, kOrientation = 17;
constexpr uint32_t kCursorActive = 2, kCursorData = 3;
constexpr uint32_t kMessageBase = 0x7FF0, kProximityMessage = kMessageBase + 5;
constexpr uint32_t kMostPacketsPerSecond = 200, kQueueSeconds = 7;
constexpr uint8_t kNear = 128, kMouseProximity = 160, kInvertedState = 0x30, kReportsOrientation = 0x22;

struct Tablet {
    TabletMode mode = TabletMode::Closed;
    TabletHandle handle = nullptr;
    TabletContext context;
    int azimuthResolution = 360, altitudeResolution = 360;
    bool hasPressure = false, isVendors = false, inverted = false, sampling = false;
    uint32_t samplingSince = 0;
} tablet;
TabletRecord record;
const TabletButton buttons[6] = {{1, 0}, {1, 0}, {1, 0}, {1, 0}, {1, 0}, {1, 0}};

// Input and output driver of a port share its file.
struct SerialDriver {
    const char* name;
    int16_t refNum;
    const char* port;  // null: an input driver, opened with its output driver
};
constexpr SerialDriver kSerialDrivers[] = {
    {".Ain", -6, nullptr}, {".Aout", -7, "COM1"}, {".Bin", -8, nullptr}, {".Bout", -9, "COM2"}};
host::HANDLE ports[2] = {host::INVALID_HANDLE_VALUE, host::INVALID_HANDLE_VALUE};

host::HANDLE* PortOf(int16_t refNum) {
    return refNum <= -6 && refNum >= -9 ? &ports[(-refNum - 6) / 2] : nullptr;
}

template <typename T>
bool GetInfo(uint32_t category, uint32_t index, T* value) {
    return WTInfoA(category, index, value) > 0;
}

void UseScreenSize() {
    record.width = record.screenRight = static_cast<int16_t>(host::GetSystemMetrics(host::SM_CXSCREEN));
    record.height = record.screenBottom = static_cast<int16_t>(host::GetSystemMetrics(host::SM_CYSCREEN));
}

void ReadOrientation(uint32_t device) {
    TabletAxis axes[3];
    if (!GetInfo(kDevices + device, kOrientation, axes)) return;
    if (axes[0].minimum >= axes[0].maximum || axes[1].minimum >= axes[1].maximum) return;
    record.capabilities = kReportsOrientation;
    tablet.azimuthResolution = std::max(axes[0].resolution >> 16, 1);
    tablet.altitudeResolution = std::max(axes[1].resolution >> 16, 1);
}

void ReadName(uint32_t device) {
    char name[256] = "";
    const uint32_t size = WTInfoA(kDevices + device, kDeviceName, nullptr);
    if (size < sizeof name && GetInfo(kDevices + device, kDeviceName, name))
        tablet.isVendors = !strncmp(name, "WACOM", 5);
}

// Room for some seconds of packets, so that a busy program loses none.
void EnlargeQueue(uint32_t rate) {
    if (!rate || static_cast<uint32_t>(WTQueueSizeGet(tablet.handle)) / rate >= kQueueSeconds) return;
    for (auto size = static_cast<int>(kQueueSeconds * rate); size > 0 && !WTQueueSizeSet(tablet.handle, size);)
        size -= 10;
}

bool OpenTablet() {
    TabletContext& context = tablet.context;
    if (!WTInfoA(0, 0, nullptr) || !GetInfo(kDefaultSystemContext, 0, &context)) return false;
    ReadOrientation(context.device);
    uint32_t rate = 0;
    GetInfo(kDevices + context.device, kPacketRate, &rate);
    rate = std::min(rate, kMostPacketsPerSecond);
    ReadName(context.device);

    context.packetData = context.moveMask = kTabletPacketData;
    context.packetMode = 0;
    context.buttonDownMask = context.buttonUpMask = 15;
    context.systemMode = 0;
    context.messageBase = kMessageBase;
    context.outputX = context.outputY = 0;
    context.outputWidth = context.inputWidth;
    context.outputHeight = -context.inputHeight;  // y grows downward
    tablet.handle = WTOpenA(session.frameWindow, &context, 1);
    if (!tablet.handle) return false;

    WTGetA(tablet.handle, &context);
    EnlargeQueue(rate);
    record.width = static_cast<int16_t>(context.inputWidth);
    record.height = static_cast<int16_t>(context.inputHeight);
    record.screenLeft = static_cast<int16_t>(context.systemX);
    record.screenTop = static_cast<int16_t>(context.systemY);
    record.screenRight = static_cast<int16_t>(context.systemX + context.systemWidth);
    record.screenBottom = static_cast<int16_t>(context.systemY + context.systemHeight);
    tablet.hasPressure = DeviceHasPacketData(context.device, kTabletPressure, false);
    TabletAxis pressure;
    if (tablet.hasPressure && GetInfo(kDevices, kNormalPressure, &pressure))
        record.pressureLevels = static_cast<int16_t>(pressure.maximum + 1);
    return true;
}

OSErr OpenSerialDriver(const SerialDriver& driver, int16_t* refNum) {
    if (driver.port) {
        const host::HANDLE port = host::CreateFileA(driver.port, host::GENERIC_READ | host::GENERIC_WRITE, 0, nullptr,
                                                    host::OPEN_EXISTING, 0);
        if (port == host::INVALID_HANDLE_VALUE) return openErr;
        host::SetCommMask(port, 0);
        host::SetupComm(port, 1024, 1024);
        host::HANDLE& place = *PortOf(driver.refNum);
        if (place != host::INVALID_HANDLE_VALUE) host::CloseHandle(place);
        place = port;
    }
    *refNum = driver.refNum;
    return noErr;
}

bool ReadPacket() {
    TabletPacket packet;
    if (WTPacketsGet(tablet.handle, 1, &packet) < 1) return false;
    const int last = std::max(record.pressureLevels - 1, 0), sign = tablet.inverted ? -1 : 1;
    record.pressure = static_cast<int16_t>(tablet.hasPressure ? std::min<int64_t>(packet.pressure, last) : last);
    record.azimuth = static_cast<int16_t>(sign * packet.azimuth * 360 / tablet.azimuthResolution);
    record.tilt = static_cast<int16_t>(sign * packet.altitude * 360 / tablet.altitudeResolution);
    ++record.sample;
    record.x = packet.x;
    record.y = packet.y;
    record.tip = packet.buttons & 1;
    record.proximity = packet.status & 1 ? 0 : kNear;
    return true;
}

bool ReadMouse(const host::MSG* message) {
    host::MSG waiting;
    const bool taken = !message && host::PeekMessage(&waiting, session.frameWindow, host::WM_MOUSEFIRST,
                                                     host::WM_MBUTTONDBLCLK, host::PM_REMOVE);
    if (taken) {
        *toolboxGlobals.Ticks = waiting.time / 16;
        MSH_EventMouse(waiting.hwnd, waiting.message, waiting.wParam, waiting.lParam);
    }
    host::POINT place;
    host::GetCursorPos(&place);
    record.pressure = 0;
    record.sample = TickCount();
    record.x = place.x;
    record.y = place.y;
    record.tip = Button();
    record.proximity = kMouseProximity;
    return message || taken;
}

void FlushPackets() {
    WTPacketsGet(tablet.handle, 10000, nullptr);
}

}  // namespace

OSErr OpenDriver(ConstStringPtr name, int16_t* refNum) {
    *refNum = 0;
    const std::string_view text = TextOf(name);
    if (text == ".Wacom") {
        record = {.buttons = buttons};
        tablet = {};
        UseScreenSize();
        if (OpenTablet()) {
            tablet.mode = TabletMode::Tablet;
        } else {
            UnloadWintab();
            tablet.mode = TabletMode::Mouse;
        }
        record.proximity = kNear;
        *refNum = kTabletRefNum;
        return noErr;
    }
    for (const SerialDriver& driver : kSerialDrivers)
        if (host::EqualIgnoringCase(text, driver.name)) return OpenSerialDriver(driver, refNum);
    return openErr;
}

OSErr CloseDriver(int16_t refNum) {
    if (refNum == kTabletRefNum) {
        if (tablet.mode == TabletMode::Tablet) {
            WTClose(tablet.handle);
            UnloadWintab();
        }
        tablet.mode = TabletMode::Closed;
        return noErr;
    }
    host::HANDLE* port = PortOf(refNum);
    return port && host::CloseHandle(std::exchange(*port, host::INVALID_HANDLE_VALUE)) ? noErr : badUnitErr;
}

OSErr Control(int16_t refNum, int16_t, const void*) {
    return refNum == kTabletRefNum ? noErr : badUnitErr;
}

OSErr Status(int16_t refNum, int16_t code, void* parameters) {
    if (refNum != kTabletRefNum || code != kGetTabletRecord) return badUnitErr;
    *static_cast<TabletRecord**>(parameters) = &record;
    return noErr;
}

OSErr SerialRead(int16_t refNum, int32_t* count, void* buffer) {
    const host::HANDLE* port = PortOf(refNum);
    host::DWORD read = 0;
    const bool done = host::ReadFile(port ? *port : host::INVALID_HANDLE_VALUE, buffer, std::max(*count, 0), &read);
    *count = static_cast<int32_t>(read);
    return done ? noErr : static_cast<OSErr>(host::GetLastError());
}

OSErr SerialWrite(int16_t refNum, int32_t* count, const void* buffer) {
    const host::HANDLE* port = PortOf(refNum);
    host::DWORD written = 0;
    const bool done = host::WriteFile(port ? *port : host::INVALID_HANDLE_VALUE, buffer, std::max(*count, 0), &written);
    *count = static_cast<int32_t>(written);
    return done ? noErr : static_cast<OSErr>(host::GetLastError());
}

bool ReadTabletSample(const host::MSG* message) {
    if (!tablet.sampling) {
        record.proximity = 0;
        return false;
    }
    return tablet.mode == TabletMode::Tablet ? ReadPacket() : tablet.mode == TabletMode::Mouse && ReadMouse(message);
}

void StartTabletSampling() {
    if (tablet.mode == TabletMode::Tablet) {
        FlushPackets();
        tablet.hasPressure = DeviceHasPacketData(tablet.context.device, kTabletPressure, false);
    }
    if (tablet.mode == TabletMode::Closed) return;
    tablet.sampling = true;
    tablet.samplingSince = TickCount();
}

void StopTabletSampling() {
    if (tablet.mode == TabletMode::Tablet) FlushPackets();
    tablet.sampling = false;
}

void TabletDisable() {
    if (tablet.mode == TabletMode::Tablet) WTEnable(tablet.handle, 0);
}

void TabletEnable() {
    if (tablet.mode != TabletMode::Tablet) return;
    WTEnable(tablet.handle, 1);
    WTOverlap(tablet.handle, 1);
}

// The pen comes near with its tip or with its eraser: the newest packet tells by its altitude.
int32_t MSH_WinTabMessage(uint32_t message, host::WPARAM wParam, host::LPARAM lParam) {
    constexpr intptr_t kTabletEvent = 0xFA00000C;
    const bool isOurs = tablet.mode == TabletMode::Tablet && reinterpret_cast<TabletHandle>(wParam) == tablet.handle;
    if (message != kProximityMessage || !tablet.isVendors || !isOurs || Button()) return 0;
    if (host::LowWord(lParam) == 0) {
        FlushPackets();
        return 0;
    }
    uint32_t oldest = 0, newest = 0;
    int count = 0;
    TabletPacket packet;
    if (WTQueuePacketsEx(tablet.handle, &oldest, &newest))
        WTDataPeek(tablet.handle, newest, newest, 1, &packet, &count);
    if (count > 0) {
        tablet.inverted = packet.altitude < 0;
        ReadTabletSample(nullptr);
        record.state =
            static_cast<uint8_t>(tablet.inverted ? record.state | kInvertedState : record.state & ~kInvertedState);
        PostMacEvent(osEvt, kTabletEvent);
    }
    return 0;
}

bool DeviceHasPacketData(uint32_t device, uint32_t mask, bool skipCursors) {
    uint32_t all = 0, byCursor = 0, types = 0, first = 0;
    if (!GetInfo(kDevices + device, kPacketData, &all)) return false;
    if (all & mask) return true;
    if (!GetInfo(kDevices + device, kCursorPacketData, &byCursor) || !(byCursor & mask)) return false;
    if (skipCursors) return true;
    if (!GetInfo(kDevices + device, kCursorTypes, &types) || !GetInfo(kDevices + device, kFirstCursor, &first))
        return false;
    for (uint32_t cursor = kCursors + first; cursor < kCursors + first + std::min(types, 100u); ++cursor) {
        host::BOOL active = 0;
        uint32_t data = 0;
        if (GetInfo(cursor, kCursorActive, &active) && active && GetInfo(cursor, kCursorData, &data) && (data & mask))
            return true;
    }
    return false;
}

void mouseTimerFunction(host::UINT, host::UINT, uintptr_t user, uintptr_t, uintptr_t) {
    auto& ring = *reinterpret_cast<MouseSampleRing*>(user);
    ++ring.calls;
    if (!ring.enabled) return;
    host::POINT place;
    host::GetCursorPos(&place);
    *ring.write = {.x = static_cast<int16_t>(place.x), .y = static_cast<int16_t>(place.y), .button = ring.button};
    MouseSample* next = ring.write + 1 == ring.end ? ring.first : ring.write + 1;
    if (next != ring.read) ring.write = next;  // else the ring is full
}

Handle GetDCtlEntry(int16_t) {
    DebugStr(" GetDCtlEntry");
    return nullptr;
}
Boolean SetChooserAlert(Boolean) {
    DebugStr(" SetChooserAlert");
    return 0;
}
OSErr PBStatus(ParamBlockRec*, Boolean) {
    DebugStr(" PBStatus");
    return 0;
}
