// R3DSoft.dll: the render driver that needs nothing but the processor. It draws in 32 bits at any size. A triangle has
// one colour, and nothing is blended: the program asks for no more.
#include "kelidra/engine/images/image_file.h"
#include "kelidra/outside/driver_soft/tiled_screen.h"
#include "platform/clock.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

constexpr int kGenericKind = 8, kDepth = 16, kRefresh = 60;
constexpr float kFarOff = 1e12f;  // pixels; what lies beyond is no place

// Things by handle. A frame that is being collected may hold on to one that is freed.
template <typename Thing>
class HandleTable {
  public:
    R3DHandle Add(std::shared_ptr<Thing> thing) {
        auto place = std::ranges::find(things, nullptr);
        if (place == things.end()) place = things.emplace(place);
        *place = std::move(thing);
        return static_cast<R3DHandle>(place - things.begin());
    }
    Thing* operator[](R3DHandle handle) const {
        return handle >= 0 && handle < std::ssize(things) ? things[handle].get() : nullptr;
    }
    std::shared_ptr<Thing> Share(R3DHandle handle) const { return (*this)[handle] ? things[handle] : nullptr; }
    std::shared_ptr<Thing> Take(R3DHandle handle) { return (*this)[handle] ? std::move(things[handle]) : nullptr; }

  private:
    std::vector<std::shared_ptr<Thing>> things;
};

uint32_t PackColour(float red, float green, float blue) {
    const auto byte = [](float share) {
        return share > 0 ? static_cast<uint32_t>(std::min(share, 1.0f) * 255 + 0.5f) : 0;
    };
    return byte(red) << 16 | byte(green) << 8 | byte(blue);
}

class SoftDriver final : public R3DDriver {
  public:
    bool R3Dinit(const R3DDeviceIdentity&, host::HWND newWindow) override {
        window = newWindow;
        state = kOpen;
        return true;
    }
    void R3Dclose() override { state = 0; }
    bool R3DenumVideoModes(const R3DVideoMode&, R3DModeCallback callback) override {
        const R3DVideoMode only{640, 480, kDepth, kRefresh};
        callback(&only);
        return true;
    }
    bool R3DsetMode(int width, int height, int, int, int inWindow) override;
    void R3DsetWindowPos(int x, int y) override {
        origin = {x, y};
        showAll = true;
    }
    void R3DgetValue(R3DValue which, int, int* out) override;

    void R3Dflip() override;
    void R3Dclear() override;
    void R3DbackColor(float, float red, float green, float blue) override { background = PackColour(red, green, blue); }
    void R3DsetViewport(int left, int top, int right, int bottom) override;

    R3DHandle R3DcreateTexture(R3DSource kind, const void* pixels, const char* name, R3DFormat format, int width,
                               int height) override;
    void R3DfreeTexture(R3DHandle texture) override { freedTextures.push_back(textures.Take(texture)); }
    bool R3DlockTexture(R3DHandle texture, R3DLockInfo* info) override {
        if (textures[texture]) *info = textures[texture]->Lock();
        return textures[texture] != nullptr;
    }
    void R3DunlockTexture(R3DHandle texture) override {
        if (textures[texture]) textures[texture]->Unlock();
    }
    void R3DsetColorKey(R3DHandle texture, uint32_t key) override {
        if (textures[texture]) textures[texture]->SetKey(key);
    }
    void R3DsetTextureFilter(R3DHandle texture, int, int enlarging) override {
        if (textures[texture]) textures[texture]->bilinear = enlarging == R3D_TEXFILTER_LINEAR;
    }

    R3DHandle R3DcreateSurface(R3DSource kind, int, const char* name, R3DFormat, int width, int height) override;
    void R3DfreeSurface(R3DHandle surface) override { surfaces.Take(surface); }
    bool R3DlockSurface(R3DHandle surface, R3DLockInfo* info) override { return R3DgetSurfaceInfo(surface, info); }
    bool R3DgetSurfaceInfo(R3DHandle surface, R3DLockInfo* info) override;
    void R3DblitSurface(R3DHandle surface, const host::RECT& source, int toBack, const host::RECT& target,
                        int) override;
    void R3DgrabScreen(int, const host::RECT& source, R3DHandle surface, const host::RECT& target, int) override {
        if (screen && surfaces[surface]) surfaces[surface]->Blit(screen->Picture(), source, target);
    }

    void R3DsetTexture(int, R3DHandle texture) override { currentTexture = texture; }
    void R3DbindTexture(R3DHandle texture, int, int) override { currentTexture = texture; }
    void R3DsetFill(int fill) override { textured = fill == R3D_FILL_TEXTURED; }
    void R3DsetOpacity(int opacity) override { keyed = opacity == R3D_OPACITY_KEYED; }
    void R3DsetCulling(int culling) override { cullsBacks = culling == R3D_CULL_BACK; }

    void R3DbeginPolygon(int) override { cornerCount = 0; }
    void R3Dcolor(float, float red, float green, float blue) override { colour = {red, green, blue}; }
    void R3DtexCoord(int, float u, float v) override { nextU = u, nextV = v; }
    void R3Dvertex(float x, float y, float, float inverseZ) override {
        if (cornerCount < corners.size()) corners[cornerCount++] = {x, y, inverseZ, nextU, nextV};
    }
    void R3DendPolygon() override;

  private:
    struct Blit {
        std::shared_ptr<SoftPicture> surface;
        host::RECT source, target;
    };

    std::optional<host::RECT> BoxOfCorners() const;
    void Show(const host::RECT& part);

    host::HWND window = nullptr;
    host::POINT origin;  // of the picture, on the host's screen
    bool showAll = false;
    std::unique_ptr<TiledScreen> screen;
    host::RECT viewport;
    uint32_t background = 0;

    HandleTable<SoftTexture> textures;
    HandleTable<SoftPicture> surfaces;
    std::vector<std::shared_ptr<SoftTexture>> freedTextures;  // until the triangles that may use them are gone
    std::vector<Blit> blits;                                  // over the triangles of this frame

    R3DHandle currentTexture = kNoHandle;
    bool textured = false, keyed = false, cullsBacks = false;
    std::array<float, 3> colour{};
    float nextU = 0, nextV = 0;
    std::array<SoftTriangle::Corner, 3> corners;
    size_t cornerCount = 0;
};

bool SoftDriver::R3DsetMode(int width, int height, int, int, int inWindow) {
    screen.reset();
    if (inWindow < 0) return true;
    std::optional<SoftPicture> picture = SoftPicture::Blank(width, height);
    if (!picture) return false;
    viewport = picture->Bounds();
    screen = std::make_unique<TiledScreen>(std::move(*picture));
    windowed = inWindow;
    return true;
}

void SoftDriver::R3DgetValue(R3DValue which, int, int* out) {
    switch (which) {
        case kValueWidth: *out = screen ? screen->Picture().width : 0; break;
        case kValueHeight: *out = screen ? screen->Picture().height : 0; break;
        case kValueDepth: *out = kDepth; break;
        case kValueRefresh: *out = kRefresh; break;
        case kValueStillTime: *out = screen ? static_cast<int>(host::GetTickCount() - screen->LastChange()) : 0; break;
    }
}

void SoftDriver::R3DsetViewport(int left, int top, int right, int bottom) {
    if (!screen) return;
    const SoftPicture& picture = screen->Picture();
    viewport = {std::max(left, 0), std::max(top, 0), std::min(right, picture.width - 1) + 1,
                std::min(bottom, picture.height - 1) + 1};
}

void SoftDriver::R3Dclear() {
    if (screen) screen->Clear(background);
    freedTextures.clear();
    blits.clear();
}

void SoftDriver::R3Dflip() {
    if (!screen) return;
    const host::RECT changed = screen->Finish(host::GetTickCount());
    for (const Blit& blit : blits) screen->Picture().Blit(*blit.surface, blit.source, blit.target);
    if (!blits.empty()) screen->ForgetTiles();
    Show(std::exchange(showAll, false) || !blits.empty() ? screen->Picture().Bounds() : changed);
}

// The program's window fills the host's screen, so its pixels are written directly.
void SoftDriver::Show(const host::RECT& part) {
    if (!window) return;
    const host::ScreenPixels host = host::GetScreenPixels();
    const host::RECT target{std::max(part.left + origin.x, 0), std::max(part.top + origin.y, 0),
                            std::min(part.right + origin.x, host.width), std::min(part.bottom + origin.y, host.height)};
    if (target.left >= target.right) return;
    for (int y = target.top; y < target.bottom; ++y) {
        std::copy_n(screen->Picture().Row(y - origin.y) + (target.left - origin.x), target.right - target.left,
                    host.pixels + y * host.rowPixels + target.left);
    }
    host::AddScreenDamage(target);
}

R3DHandle SoftDriver::R3DcreateTexture(R3DSource kind, const void* pixels, const char* name, R3DFormat format,
                                       int width, int height) {
    if (kind == kFromFile) {
        const std::optional<SoftPicture> picture = SoftPicture::FromFile(name);
        return picture ? textures.Add(std::make_shared<SoftTexture>(*picture)) : kNoHandle;
    }
    if (!pixels || format != kFormat565 || std::min(width, height) < 1 || std::max(width, height) > kLargestImageSide)
        return kNoHandle;
    return textures.Add(std::make_shared<SoftTexture>(static_cast<const uint16_t*>(pixels), width, height));
}

R3DHandle SoftDriver::R3DcreateSurface(R3DSource kind, int, const char* name, R3DFormat, int width, int height) {
    std::optional<SoftPicture> picture =
        kind == kFromFile ? SoftPicture::FromFile(name) : SoftPicture::Blank(width, height);
    return picture ? surfaces.Add(std::make_shared<SoftPicture>(std::move(*picture))) : kNoHandle;
}

bool SoftDriver::R3DgetSurfaceInfo(R3DHandle surface, R3DLockInfo* info) {
    SoftPicture* picture = surfaces[surface];
    if (!picture) return false;
    *info = {kFormat32, picture->width, picture->height, picture->width * static_cast<int>(sizeof(uint32_t)),
             picture->pixels.data()};
    return true;
}

void SoftDriver::R3DblitSurface(R3DHandle surface, const host::RECT& source, int toBack, const host::RECT& target,
                                int) {
    if (!screen || !surfaces[surface]) return;
    if (toBack) return blits.push_back({surfaces.Share(surface), source, target});
    screen->Picture().Blit(*surfaces[surface], source, target);
    screen->ForgetTiles();
    Show(screen->Picture().Bounds());
}

std::optional<host::RECT> SoftDriver::BoxOfCorners() const {
    const auto& [a, b, c] = corners;
    if (!(std::abs(a.x) + std::abs(a.y) + std::abs(b.x) + std::abs(b.y) + std::abs(c.x) + std::abs(c.y) < kFarOff))
        return std::nullopt;
    const auto pixel = [](float place, int low, int high) {
        return static_cast<int>(std::min(std::max(place, static_cast<float>(low)), static_cast<float>(high)));
    };
    const host::RECT box{pixel(std::min({a.x, b.x, c.x}), viewport.left, viewport.right),
                         pixel(std::min({a.y, b.y, c.y}), viewport.top, viewport.bottom),
                         pixel(std::max({a.x, b.x, c.x}) + 1, viewport.left, viewport.right),
                         pixel(std::max({a.y, b.y, c.y}) + 1, viewport.top, viewport.bottom)};
    return box.left < box.right && box.top < box.bottom ? std::optional(box) : std::nullopt;
}

void SoftDriver::R3DendPolygon() {
    if (!screen || cornerCount < corners.size()) return;
    const auto& [a, b, c] = corners;
    const double side = FrontSide<double>(a.x, a.y, b.x, b.y, c.x, c.y);
    if (side == 0 || (side < 0 && cullsBacks)) return;
    const std::optional<host::RECT> box = BoxOfCorners();
    if (!box) return;

    SoftTriangle triangle{{corners, PackColour(colour[0], colour[1], colour[2])}, nullptr, *box};
    if (SoftTexture* texture = textured ? textures[currentTexture] : nullptr) {
        texture->Refresh();
        triangle.texture = texture;
        triangle.look.textureVersion = texture->Version();
        const float excess = std::clamp(std::max({colour[0], colour[1], colour[2]}) - 1, 0.0f, 1.0f);
        triangle.look.flags = keyed * SoftTriangle::kKeyed | texture->bilinear * SoftTriangle::kBilinear |
                              static_cast<uint32_t>(excess * 255) << SoftTriangle::kGlowShift;
    }
    screen->Add(triangle);
}

}  // namespace

int R3DcheckVersion(int major, int minor) {
    return major == kR3DMajorVersion && minor <= kR3DMinorVersion;
}

R3DDriver* R3DcreateDrv(R3DLogCallback) {
    return new SoftDriver;
}

int R3DgetInfo(R3DDriver*, R3DDeviceCallback callback, R3DDeviceRecord* scratch, const char* libraryPath) {
    *scratch = {.kind = kGenericKind,
                .identity = {.name = "Software", .caps = kCapsAccelerated | kCapsWindowed | kCapsFullScreen}};
    callback(scratch, libraryPath);
    return 1;
}

void R3DdestroyDrv(R3DDriver* driver) {
    delete driver;
}

}  // namespace kelidra
