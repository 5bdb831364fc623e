#include "kelidra/avatar/paint/patch_layer.h"

#include <algorithm>
#include <cstdlib>

#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/math/angle_tables.h"

namespace kelidra {
namespace {

constexpr float kAsGoodAsOpaque = 0.95f;

CImage gScratch;  // kept, so that a picture of the usual size needs no new memory

}  // namespace

bool CPatchLayer::Read(CDPFile& file) {
    std::string folder = GetFileFolder(file.fileName);
    bool hasPictures = false;
    ReadKeyedSection(file, "QXJ", {RawTextKey(file, "Path", folder)}, [&](const std::string& key) {
        const long number = std::strtol(key.c_str(), nullptr, 10);
        if (number < 1 || number > std::ssize(picturePaths)) return;
        picturePaths[number - 1] = folder + file.ReadString();
        hasPictures = true;
    });
    return hasPictures;
}

bool CPatchLayer::HasPicture(int texture) const {
    return texture >= 0 && texture < std::ssize(picturePaths) && !picturePaths[texture].empty();
}

void CPatchLayer::SetMask(const std::string& path) {
    const bool loaded = path != kNoMask && mask.LoadFile(path);
    maskPath = loaded ? path : "";
    if (!loaded) mask.Free();
}

bool CPatchLayer::LoadPicture(CImage& image, int texture) const {
    return HasPicture(texture) && image.LoadFile(picturePaths[texture]);
}

bool CPatchLayer::Compose(CImage& picture, int texture) const {
    if (!LoadPicture(gScratch, texture)) return false;
    if (blend != 0) gScratch.Modulate(mask);
    gScratch.Tint(tint.red, tint.green, tint.blue);

    if (blend == 0) {
        picture.CopyPixels(gScratch);
    } else if (opacity >= kAsGoodAsOpaque) {
        picture.BlendOver(gScratch);
    } else {
        picture.BlendOverFaded(gScratch, opacity);
    }
    return true;
}

bool CPatchLayer::ComposePreview(CImage& picture, int texture) const {
    if (!LoadPicture(gScratch, texture)) return false;
    if (blend == 0) {
        picture.CopyPixels(gScratch);
        return true;
    }
    gScratch.Modulate(mask);
    gScratch.Tint(tint.red, tint.green, tint.blue);
    picture.PasteMasked(gScratch);
    return true;
}

uint8_t CPatchLayer::CoverageAt(int texture, float u, float v, int reach) const {
    if (!LoadPicture(gScratch, texture)) return 0;
    const int width = gScratch.Width(), height = gScratch.Height();
    const auto pixel = [](float place, int size, int beside) {
        return std::clamp(std::clamp(TruncateToInt(place * size), 0, size - 1) + beside, 0, size - 1);
    };
    uint8_t greatest = 0;
    for (int row = pixel(v, height, -reach); row <= pixel(v, height, reach); ++row)
        for (int column = pixel(u, width, -reach); column <= pixel(u, width, reach); ++column)
            greatest = std::max(greatest, gScratch.Alpha()[row * width + column]);
    return greatest;
}

}  // namespace kelidra
