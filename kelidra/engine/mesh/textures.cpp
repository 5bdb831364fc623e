#include "kelidra/engine/mesh/textures.h"

#include "kelidra/engine/images/colour_quantizer.h"
#include "kelidra/engine/images/planar_image.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr size_t kLongestName = 63;

// Oldest first. Never destroyed: textures of the material table may end after the other statics.
std::vector<CTexture*>& AllTextures() {
    static auto* textures = new std::vector<CTexture*>;
    return *textures;
}

R3DFormat format = kFormatNone;
int copyCount = 0;

bool Is16Bit() {
    return format == kFormat555 || format == kFormat565;
}

}  // namespace

CTexture::CTexture(std::string_view name) : name(name.substr(0, kLongestName)) {
    AllTextures().push_back(this);
}

CTexture::CTexture(const CTexture& source) : CTexture() {
    MakeCopy(source);
}

CTexture::~CTexture() {
    ReleaseDriverTexture();
    std::erase(AllTextures(), this);
}

void CTexture::ReleaseDriverTexture() {
    if (handle != kNoHandle && gDriver) gDriver->R3DfreeTexture(handle);
    handle = kNoHandle;
    lockCount = 0;
    pixels = nullptr;
    palette = nullptr;
}

bool CTexture::TakeHandle(R3DHandle made) {
    handle = made;
    if (handle != kNoHandle) gDriver->R3DsetTextureFilter(handle, gTextureFilter, gTextureFilter);
    UpdateInfo();
    return handle != kNoHandle;
}

bool CTexture::CreateFromFile(const std::string& path) {
    ReleaseDriverTexture();
    return TakeHandle(gDriver ? gDriver->R3DcreateTexture(kFromFile, nullptr, path.c_str(), kFormatNone, 0, 0)
                              : kNoHandle);
}

bool CTexture::MakeCopy(const CTexture& source) {
    ReleaseDriverTexture();
    name = (source.name + "#" + std::to_string(copyCount++)).substr(0, kLongestName);
    R3DLockInfo info;
    if (source.handle == kNoHandle || !gDriver || !gDriver->R3DlockTexture(source.handle, &info)) return false;
    TakeHandle(gDriver->R3DcreateTexture(kFromPixels, info.pixels, name.c_str(), info.format, info.width, info.height));
    if (const TextureLock lock(this); lock && palette && info.palette) std::copy_n(info.palette, 256, palette);
    gDriver->R3DunlockTexture(source.handle);
    return handle != kNoHandle;
}

void CTexture::UpdateInfo() {
    if (!TextureLock(this)) width = height = 0;
}

bool CTexture::Lock() {
    if (lockCount > 0) return ++lockCount;
    R3DLockInfo info;
    if (handle == kNoHandle || !gDriver || !gDriver->R3DlockTexture(handle, &info)) return false;
    if (format == kFormatNone) format = info.format;
    width = info.width;
    height = info.height;
    pitch = info.pitch;
    pixels = static_cast<uint8_t*>(info.pixels);
    palette = info.palette;
    lockCount = 1;
    return true;
}

bool CTexture::Unlock() {
    if (lockCount == 0) return true;
    if (--lockCount > 0) return false;
    if (gDriver) gDriver->R3DunlockTexture(handle);
    pixels = nullptr;
    palette = nullptr;
    return true;
}

R3DFormat CTexture::Format() {
    return format;
}

int CTexture::BitsPerPixel() {
    switch (format) {
        case kFormatIndexed: return 8;
        case kFormat555:
        case kFormat565: return 16;
        case kFormat24: return 24;
        case kFormat32: return 32;
        default: return 0;
    }
}

TexturePtr CTexture::Find(std::string_view name) {
    for (auto texture = AllTextures().rbegin(); texture != AllTextures().rend(); ++texture) {
        if ((*texture)->handle == kNoHandle || !host::EqualIgnoringCase((*texture)->name, name)) continue;
        if (TexturePtr shared = (*texture)->weak_from_this().lock()) return shared;
    }
    return nullptr;
}

void CTexture::FreeAllTextures() {
    for (CTexture* texture : AllTextures()) texture->ReleaseDriverTexture();
    format = kFormatNone;
}

void CopyImageToTexture(CTexture& texture, const CImage& image) {
    const TextureLock lock(&texture);
    if (!lock) return;
    const int width = std::min(texture.width, image.Width()), height = std::min(texture.height, image.Height());
    if (const size_t count = static_cast<size_t>(texture.width) * texture.height; format == kFormatIndexed) {
        QuantizeColors(image.Red(), image.Green(), image.Blue(), std::min(count, image.PixelCount()), texture.pixels,
                       texture.palette, 256);
    }
    for (int y = 0; y < height && Is16Bit(); ++y) {
        const size_t start = static_cast<size_t>(y) * image.Width();
        const uint8_t *red = image.Red() + start, *green = image.Green() + start, *blue = image.Blue() + start;
        uint16_t* row = texture.Row<uint16_t>(y);
        for (int x = 0; x < width; ++x) row[x] = PackPixel(format, {red[x], green[x], blue[x]});
    }
}

void CopyTextureToImage(CImage& image, CTexture& texture) {
    const TextureLock lock(&texture);
    if (!lock || (format != kFormatIndexed && !Is16Bit())) return;
    const auto colourAt = [&](int x, int y) -> Rgb8 {
        if (format != kFormatIndexed) return UnpackPixel(format, texture.Row<uint16_t>(y)[x]);
        const uint32_t entry = texture.palette[texture.Row<uint8_t>(y)[x]];
        return {uint8_t(entry >> 16), uint8_t(entry >> 8), uint8_t(entry)};
    };
    const int width = std::min(texture.width, image.Width()), height = std::min(texture.height, image.Height());
    for (int y = 0; y < height; ++y) {
        const size_t start = static_cast<size_t>(y) * image.Width();
        uint8_t *red = image.Red() + start, *green = image.Green() + start, *blue = image.Blue() + start;
        for (int x = 0; x < width; ++x) {
            const Rgb8 colour = colourAt(x, y);
            red[x] = colour.red;
            green[x] = colour.green;
            blue[x] = colour.blue;
        }
    }
}

}  // namespace kelidra
