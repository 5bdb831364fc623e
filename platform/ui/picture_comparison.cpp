#include "platform/ui/picture_comparison.h"

#include <png.h>

namespace host {

namespace {

constexpr int kTolerance = 24;               // of 255, in each colour
constexpr size_t kPixelsForOneStray = 1000;  // so many pixels allow one that is beyond the tolerance

bool AreAlike(uint32_t a, uint32_t b) {
    for (const int shift : {0, 8, 16})
        if (std::abs(int(a >> shift & 255) - int(b >> shift & 255)) > kTolerance) return false;
    return true;
}

HostPicture Halved(const HostPicture& picture) {
    HostPicture half{picture.width / 2, picture.height / 2, {}};
    for (int y = 0; y < half.height; ++y) {
        for (int x = 0; x < half.width; ++x) {
            uint32_t redAndBlue = 0, green = 0;
            for (int corner = 0; corner < 4; ++corner) {
                const uint32_t pixel = picture.At(2 * x + corner % 2, 2 * y + corner / 2);
                redAndBlue += pixel & 0xFF00FF, green += pixel & 0xFF00;
            }
            half.pixels.push_back((redAndBlue / 4 & 0xFF00FF) | (green / 4 & 0xFF00));
        }
    }
    return half;
}

std::optional<HostPicture> LoadPng(const std::string& hostPath) {
    png_image image = {.version = PNG_IMAGE_VERSION};
    if (!png_image_begin_read_from_file(&image, hostPath.c_str())) return std::nullopt;
    image.format = PNG_FORMAT_BGRA;
    HostPicture picture{int(image.width), int(image.height), std::vector<uint32_t>(size_t(image.width) * image.height)};
    if (!png_image_finish_read(&image, nullptr, picture.pixels.data(), 0, nullptr)) return std::nullopt;
    return picture;
}

}  // namespace

HostPicture PartOfPicture(const HostPicture& picture, const RECT& part) {
    HostPicture result{std::max<int>(part.right - part.left, 0), std::max<int>(part.bottom - part.top, 0), {}};
    for (int y = part.top; y < part.bottom; ++y) {
        for (int x = part.left; x < part.right; ++x) {
            const bool isInside = x >= 0 && x < picture.width && y >= 0 && y < picture.height;
            result.pixels.push_back(isInside ? picture.At(x, y) : 0);
        }
    }
    return result;
}

std::string DifferenceOfPictures(const HostPicture& is, const HostPicture& wanted) {
    if (is.width != wanted.width || is.height != wanted.height) return "The picture has another size.";
    size_t strays = 0;
    for (size_t i = 0; i < is.pixels.size(); ++i) strays += !AreAlike(is.pixels[i], wanted.pixels[i]);
    if (strays <= is.pixels.size() / kPixelsForOneStray) return "";
    return std::to_string(strays) + " of " + std::to_string(is.pixels.size()) + " pixels differ.";
}

std::string DifferenceFromStoredPicture(const HostPicture& is, const std::string& hostPath) {
    const HostPicture half = Halved(is);
    if (std::getenv("UPDATE_PICTURES")) return half.SavePng(hostPath) ? "" : hostPath + " cannot be written.";
    const auto stored = LoadPng(hostPath);
    if (!stored) return hostPath + " cannot be read.";
    return DifferenceOfPictures(stored->width == is.width ? is : half, *stored);
}

}  // namespace host
