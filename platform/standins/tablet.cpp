#include "platform/standins/tablet.h"

#include "platform/modules.h"

namespace host {

namespace {

StandInTablet tablet;

// The context begins with a name of 40 characters, then numbers of 32 bits.
constexpr size_t kContextName = 40, kContextInputSize = kContextName + 13 * 4,
                 kContextSystemSize = kContextName + 22 * 4;

template <typename T>
UINT Answer(void* out, const T& value) {
    if (out) memcpy(out, &value, sizeof value);
    return sizeof value;
}

UINT Info(UINT category, UINT index, void* out) {
    struct Axis {
        int32_t minimum, maximum;
        uint32_t units;
        int32_t resolution;
    };
    if (category == 0) return 1;
    if (category == 4) {
        char context[kContextName + 24 * 4] = {};
        const int32_t inputSize[] = {tablet.width, tablet.height}, screen[] = {1280, 800};
        memcpy(context + kContextInputSize, inputSize, sizeof inputSize);
        memcpy(context + kContextSystemSize, screen, sizeof screen);
        return Answer(out, context);
    }
    if (category != 100) return 0;
    switch (index) {
        case 1:
            if (out) strcpy(static_cast<char*>(out), tablet.name.c_str());
            return static_cast<UINT>(tablet.name.size() + 1);
        case 5: return Answer(out, tablet.packetRate);
        case 6: return Answer(out, uint32_t{0x15C2});
        case 15: return Answer(out, Axis{0, tablet.highestPressure, 0, 0});
        case 17: {
            struct {
                Axis axes[3];
            } const orientation = {{{0, 3600, 3, 3600 << 16}, {-900, 900, 3, 3600 << 16}, {0, 0, 0, 0}}};
            return Answer(out, orientation);
        }
        default: return 0;
    }
}

void* Open(HWND, void*, BOOL enable) {
    tablet.open = true;
    tablet.enabled = enable;
    return &tablet;
}

BOOL Close(void*) {
    tablet.open = false;
    return 1;
}

int GetPackets(void*, int most, void* out) {
    const int count = std::min(most, static_cast<int>(tablet.packets.size()));
    if (out && count > 0) memcpy(out, tablet.packets.data(), count * sizeof(StandInPacket));
    tablet.packets.erase(tablet.packets.begin(), tablet.packets.begin() + count);
    return count;
}

BOOL Enable(void*, BOOL on) {
    tablet.enabled = on;
    return 1;
}

BOOL Succeed(void*, void*) {
    return 1;
}
int QueueSize(void*) {
    return tablet.queueSize;
}

BOOL SetQueueSize(void*, int size) {
    if (size > tablet.largestQueue) return 0;
    tablet.queueSize = size;
    return 1;
}

// Serial numbers are places in the queue.
BOOL WaitingPackets(void*, uint32_t* oldest, uint32_t* newest) {
    if (tablet.packets.empty()) return 0;
    *oldest = 0;
    *newest = static_cast<uint32_t>(tablet.packets.size() - 1);
    return 1;
}

int Peek(void*, uint32_t first, uint32_t, int, void* out, int* count) {
    memcpy(out, &tablet.packets.at(first), sizeof(StandInPacket));
    return *count = 1;
}

template <typename Procedure>
void* Address(Procedure* procedure) {
    return reinterpret_cast<void*>(procedure);
}

}  // namespace

StandInTablet& PlugTablet() {
    tablet = {};
    PlugModule("WINTAB32.DLL", {{.ordinal = 20, .address = Address(Info)},
                                {.ordinal = 21, .address = Address(Open)},
                                {.ordinal = 22, .address = Address(Close)},
                                {.ordinal = 23, .address = Address(GetPackets)},
                                {.ordinal = 40, .address = Address(Enable)},
                                {.ordinal = 41, .address = Address(Enable)},
                                {.ordinal = 61, .address = Address(Succeed)},
                                {.ordinal = 82, .address = Address(Peek)},
                                {.ordinal = 84, .address = Address(QueueSize)},
                                {.ordinal = 85, .address = Address(SetQueueSize)},
                                {.ordinal = 200, .address = Address(WaitingPackets)}});
    return tablet;
}

void UnplugTablet() {
    UnplugModule("WINTAB32.DLL");
}

}  // namespace host
