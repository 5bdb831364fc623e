#include "platform/jpeg.h"
#include "tavex/interchange/image_formats.h"

namespace {

constexpr int kQuality = 95;

}  // namespace

bool ReadJpeg(std::span<const uint8_t> file, ImageVitals& vitals, const PixelPlace& place) {
    bool sensible = false;
    return host::DecodeJpeg(file,
                            [&](const host::JpegInfo& info) -> host::JpegRows {
                                vitals.width = info.width, vitals.height = info.height;
                                vitals.dotsPerInch = info.dotsPerInch;
                                sensible = IsSensibleImageSize(info.width, info.height);
                                return {sensible ? place(vitals) : nullptr, info.width};
                            }) &&
           sensible;
}

std::vector<uint8_t> WriteJpeg(const ImagePixels& image) {
    return host::EncodeJpeg({image.width, image.height, image.dotsPerInch}, image.pixels, image.width, kQuality,
                            host::JpegColours::Sharp);
}
