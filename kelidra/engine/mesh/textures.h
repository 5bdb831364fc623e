// A texture: a name around a picture that the render driver holds. Materials share it by `TexturePtr`; it ends with
// its last user.
#pragma once

#include <memory>
#include <string>

#include "kelidra/engine/device/driver_interface.h"

namespace kelidra {

class CImage;
class CTexture;
using TexturePtr = std::shared_ptr<CTexture>;

inline R3DDriver* gDriver = nullptr;  // the current one; null while no device is open
inline int gTextureFilter = R3D_TEXFILTER_NEAREST;

class CTexture : public std::enable_shared_from_this<CTexture> {
  public:
    std::string name;
    std::string caption;                   // the text that was last written on it: scripts find it by that
    int width = 0, height = 0, pitch = 0;  // pitch: bytes from row to row
    uint8_t* pixels = nullptr;             // these two only while locked
    uint32_t* palette = nullptr;
    R3DHandle handle = kNoHandle;

    explicit CTexture(std::string_view name = {});
    CTexture(const CTexture& source);  // by MakeCopy
    CTexture& operator=(const CTexture&) = delete;
    ~CTexture();

    bool CreateFromFile(const std::string& path);
    bool MakeCopy(const CTexture& source);  // named "source#n"
    void ReleaseDriverTexture();
    void UpdateInfo();

    bool Lock();    // nests
    bool Unlock();  // true when no lock is left

    // Row y of a locked texture; uint16_t for the formats 555 and 565.
    template <typename Pixel>
    Pixel* Row(int y) const {
        return reinterpret_cast<Pixel*>(pixels + static_cast<ptrdiff_t>(y) * pitch);
    }

    static R3DFormat Format();  // all textures of a driver have the same; none before the first is made
    static int BitsPerPixel();
    static TexturePtr Find(std::string_view name);  // in any case; the newest
    static void FreeAllTextures();                  // the driver goes: all that are left become empty

  private:
    bool TakeHandle(R3DHandle made);
    int lockCount = 0;
};

// Holds a texture locked for a scope. False when there is no texture or it cannot be locked.
class TextureLock {
  public:
    explicit TextureLock(CTexture* texture) : texture(texture && texture->Lock() ? texture : nullptr) {}
    TextureLock(const TextureLock&) = delete;
    ~TextureLock() {
        if (texture) texture->Unlock();
    }
    explicit operator bool() const { return texture != nullptr; }

  private:
    CTexture* texture;
};

struct Rgb8 {
    uint8_t red = 0, green = 0, blue = 0;
    bool operator==(const Rgb8&) const = default;
};
// For the formats 555 and 565.
constexpr uint16_t PackPixel(R3DFormat format, Rgb8 c) {
    return format == kFormat555 ? (c.red >> 3) << 10 | (c.green >> 3) << 5 | c.blue >> 3
                                : (c.red >> 3) << 11 | (c.green >> 2) << 5 | c.blue >> 3;
}
constexpr Rgb8 UnpackPixel(R3DFormat format, uint16_t p) {
    if (format == kFormat555) return {uint8_t(p >> 7 & 0xF8), uint8_t(p >> 2 & 0xF8), uint8_t(p << 3)};
    return {uint8_t(p >> 8 & 0xF8), uint8_t(p >> 3 & 0xFC), uint8_t(p << 3)};
}

// Both copy the rectangle that image and texture have in common, without alpha.
void CopyImageToTexture(CTexture& texture, const CImage& image);
void CopyTextureToImage(CImage& image, CTexture& texture);

}  // namespace kelidra
