// What a render driver library ("R3D*.dll") offers. The program and the drivers share nothing but this header.
#pragma once

#include <cstdint>

#include "platform/basics.h"

namespace kelidra {

enum R3DCaps : uint32_t { kCapsAccelerated = 1, kCapsWindowed = 2, kCapsFullScreen = 4 };

struct R3DDeviceIdentity {
    uint8_t identifier[32] = {};
    char name[64] = {};
    uint32_t caps = 0;
    uint8_t reserved[8] = {};
};

struct R3DDeviceRecord {
    int32_t kind = 0;      // 0: dropped from the list
    int32_t deviceId = 0;  // its place in the program's list
    R3DDeviceIdentity identity;
};
static_assert(sizeof(R3DDeviceRecord) == 116);

struct R3DVideoMode {
    int32_t width = 0, height = 0, depth = 0, refresh = 0;
    int32_t reserved[3] = {};
};

enum R3DFormat : int32_t {
    kFormatNone = 0,
    kFormatIndexed = 1,  // with a palette of 256 x 0x00RRGGBB
    kFormat555 = 4,
    kFormat565 = 5,
    kFormat24 = 6,
    kFormat32 = 7,  // 0x00RRGGBB
};

// A locked texture or surface.
struct R3DLockInfo {
    R3DFormat format = kFormatNone;
    int32_t width = 0, height = 0, pitch = 0;  // pitch: bytes from row to row
    void* pixels = nullptr;
    uint32_t* palette = nullptr;
};

using R3DHandle = int32_t;
constexpr R3DHandle kNoHandle = -1;
constexpr uint32_t kColourKey = 0xFFFF00FF;  // magenta

enum R3DSource { kFromPixels = 2, kFromFile = 3 };  // a surface "from pixels" starts empty
enum R3DValue {
    kValueWidth = 4,
    kValueHeight = 5,
    kValueDepth = 6,
    kValueRefresh = 7,
    kValueStillTime = 100,  // milliseconds since the picture last changed; a driver need not know
};
enum R3DConstant {
    R3D_TEXFILTER_NEAREST = 0,
    R3D_TEXFILTER_LINEAR = 1,
    R3D_BUFFER_BOTH = 3,
    R3D_DEPTH_LESSER = 2,
    R3D_OPACITY_NONE = 0,
    R3D_OPACITY_KEYED = 1,
    R3D_FILL_PLAIN = 0,
    R3D_FILL_TEXTURED = 1,
    R3D_BLEND_NONE = 0,
    R3D_COLOR_FLAT = 0,
    R3D_COLOR_ITERATED = 1,
    R3D_COLORCOMBINE_MODULATE = 1,
    R3D_TEXCOMBINE_NONE = 0,
    R3D_TEXCOMBINE_MODULATE = 1,
    R3D_CULL_NONE = 0,
    R3D_CULL_BACK = 2,
    R3D_POLYGON_TRIANGLE = 2,
};

// Above 0 when (x, y) lies on the inner side of the edge from a to b of a triangle that shows its front. Culling and
// picking both go by it.
template <typename Number>
constexpr Number FrontSide(Number ax, Number ay, Number bx, Number by, Number x, Number y) {
    return (by - ay) * (x - ax) - (bx - ax) * (y - ay);
}

using R3DLogCallback = void (*)(int code, const char* text, bool critical);
using R3DModeCallback = int (*)(const R3DVideoMode* mode);
using R3DDeviceCallback = int (*)(const R3DDeviceRecord* record, const char* libraryPath);

// An operation that a driver does not bring does nothing and fails.
class R3DDriver {
  public:
    static constexpr int kOpen = 1;
    int state = 0;
    bool windowed = false;
    host::HMODULE library = nullptr;  // these two are the program's
    int deviceIndex = -1;

    virtual ~R3DDriver() = default;
    virtual bool R3Dinit(const R3DDeviceIdentity& device, host::HWND window) { return false; }
    virtual void R3Dclose() {}
    virtual bool R3DenumVideoModes(const R3DVideoMode& request, R3DModeCallback callback) { return false; }
    // (0, 0, 0, 0, -1) releases the buffers.
    virtual bool R3DsetMode(int width, int height, int depth, int refresh, int inWindow) { return false; }
    virtual void R3DsetWindowPos(int x, int y) {}

    virtual void R3Dflip() {}
    virtual void R3Dclear() {}
    virtual void R3DbackColor(float alpha, float red, float green, float blue) {}
    virtual void R3DsetScreenRect(float x, float y, float width, float height) {}
    virtual void R3DsetViewport(int left, int top, int right, int bottom) {}  // all four edges belong to it

    // The name is the path of a file. Pixels come in rows without gaps.
    virtual R3DHandle R3DcreateTexture(R3DSource kind, const void* pixels, const char* name, R3DFormat format,
                                       int width, int height) {
        return kNoHandle;
    }
    virtual void R3DfreeTexture(R3DHandle texture) {}
    virtual bool R3DlockTexture(R3DHandle texture, R3DLockInfo* info) { return false; }
    virtual void R3DunlockTexture(R3DHandle texture) {}
    virtual void R3DsetColorKey(R3DHandle texture, uint32_t colour) {}

    virtual R3DHandle R3DcreateSurface(R3DSource kind, int, const char* name, R3DFormat format, int width, int height) {
        return kNoHandle;
    }
    virtual void R3DfreeSurface(R3DHandle surface) {}
    virtual bool R3DlockSurface(R3DHandle surface, R3DLockInfo* info) { return false; }
    virtual void R3DunlockSurface(R3DHandle surface) {}
    // To the picture that is shown when `toBack` is 0, else to the one that is being made.
    virtual void R3DblitSurface(R3DHandle surface, const host::RECT& source, int toBack, const host::RECT& target,
                                int) {}
    virtual void R3DgrabScreen(int, const host::RECT& source, R3DHandle surface, const host::RECT& target, int) {}
    virtual void R3DendBlit() {}
    virtual bool R3DgetSurfaceInfo(R3DHandle surface, R3DLockInfo* info) { return false; }

    virtual void R3Dsuspend() {}
    virtual void R3Dresume() {}

    virtual void R3DsetTexture(int stage, R3DHandle texture) {}
    virtual void R3DsetBuffer(int buffers) {}
    virtual void R3DsetFill(int fill) {}
    virtual void R3DsetColorSource(int source) {}
    virtual void R3DsetDepth(int test) {}
    virtual void R3DsetBlend(int blend) {}
    virtual void R3DsetColorCombine(int combine) {}
    virtual void R3DsetTexCombine(int combine) {}
    virtual void R3DsetOpacity(int opacity) {}
    virtual void R3DsetCulling(int culling) {}
    virtual void R3DbindTexture(R3DHandle texture, int, int) {}
    virtual void R3DsetTextureFilter(R3DHandle texture, int shrinking, int enlarging) {}

    virtual void R3DbeginFrame() {}
    virtual void R3DendFrame() {}
    virtual void R3DbeginDraw(int) {}
    virtual void R3DendDraw() {}
    virtual void R3DbeginPolygon(int kind) {}
    virtual void R3Dvertex(float x, float y, float depth, float inverseZ) {}  // pixels; depth 0 near to 1 far
    virtual void R3DtexCoord(int stage, float u, float v) {}                  // these two: of the next vertex
    virtual void R3Dcolor(float alpha, float red, float green, float blue) {}
    virtual void R3DendPolygon() {}

    virtual void R3DsetLogCallback(R3DLogCallback callback) {}
    virtual void R3DgetValue(R3DValue which, int, int* out) {}
};

// The four exports of a driver library.
constexpr int kR3DMajorVersion = 1, kR3DMinorVersion = 14;
extern "C" {
int R3DcheckVersion(int major, int minor);
R3DDriver* R3DcreateDrv(R3DLogCallback messages);
int R3DgetInfo(R3DDriver* driver, R3DDeviceCallback callback, R3DDeviceRecord* scratch, const char* libraryPath);
void R3DdestroyDrv(R3DDriver* driver);
}

// The export of "dRasterDLL.dll": lets the user choose. The device's place in the list, -1 when cancelled.
extern "C" int GetObjClass(const R3DDeviceRecord* devices, int count, const char* title);

}  // namespace kelidra
