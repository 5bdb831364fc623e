// JPEG, through the host.
#include "platform/jpeg.h"

#include "kelidra/outside/image_library/formats.h"

namespace kelidra::img {
namespace {

constexpr int kQuality = 90;

}  // namespace

std::optional<Picture> DecodeJpeg(FileBytes file) {
    if (file.size() < 2 || file[0] != 0xFF || file[1] != 0xD8) return {};
    std::optional<Picture> picture;
    std::vector<uint32_t> pixels;
    const bool decoded = host::DecodeJpeg(file, [&](const host::JpegInfo& info) {
        picture = NewPicture(info.width, info.height, info.components == 1 ? ImageKind::Grey : ImageKind::Rgb);
        if (!picture) return host::JpegRows{};
        pixels.resize(static_cast<size_t>(info.width) * info.height);
        return host::JpegRows{pixels.data(), info.width};
    });
    if (!decoded || !picture) return {};

    uint8_t* to = picture->bytes.data();
    for (const uint32_t pixel : pixels) {
        if (picture->kind == ImageKind::Rgb) *to++ = pixel >> 16, *to++ = pixel >> 8;
        *to++ = pixel;
    }
    return picture;
}

std::vector<uint8_t> EncodeJpeg(const Picture& picture) {
    std::vector<uint32_t> pixels(picture.bytes.size() / 4);
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = NumberAt(picture.bytes, 4 * i, 4);
    return host::EncodeJpeg({picture.width, picture.height}, pixels.data(), picture.width, kQuality,
                            host::JpegColours::Sharp);
}

}  // namespace kelidra::img
