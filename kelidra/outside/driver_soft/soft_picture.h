// The driver's textures and surfaces.
#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "kelidra/engine/device/driver_interface.h"

namespace kelidra {

// Rows of 0x00RRGGBB without gaps.
struct SoftPicture {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;

    static std::optional<SoftPicture> Blank(int width, int height);  // nothing for an absurd size
    static std::optional<SoftPicture> FromFile(const char* path);

    uint32_t* Row(int y) { return &pixels[static_cast<size_t>(y) * width]; }
    const uint32_t* Row(int y) const { return &pixels[static_cast<size_t>(y) * width]; }
    host::RECT Bounds() const { return {0, 0, width, height}; }

    // Scales a part of another picture into a part of this one. What lies outside either is left out.
    void Blit(const SoftPicture& from, const host::RECT& source, const host::RECT& target);
};

// The program paints it in 5-6-5; it is drawn from a copy in 32 bits.
class SoftTexture {
  public:
    const int width, height;
    bool bilinear = false;

    explicit SoftTexture(const SoftPicture& picture);
    SoftTexture(const uint16_t* pixels, int width, int height);

    R3DLockInfo Lock();
    void Unlock() { locks = std::max(locks - 1, 0); }
    void SetKey(uint32_t colour);

    // Takes over what has been painted. No two states of any textures have the same version.
    void Refresh();
    uint32_t Version() const { return version; }

    // With a copy of the last column and row, so that filtering never looks outside. The top byte is 255, or 0 for the
    // key colour.
    const uint32_t* Texels() const { return texels.data(); }
    int Stride() const { return width + 1; }

  private:
    std::vector<uint16_t> painted;
    std::vector<uint32_t> texels;
    std::optional<uint16_t> key;
    int locks = 0;
    bool touched = true;
    uint32_t version = 0;
};

}  // namespace kelidra
