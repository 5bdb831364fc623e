// PNG, through libpng.
#include <png.h>

#include "kelidra/outside/image_library/formats.h"

namespace kelidra::img {

std::optional<Picture> DecodePng(FileBytes file) {
    png_image png = {.version = PNG_IMAGE_VERSION};
    if (!png_image_begin_read_from_memory(&png, file.data(), file.size())) return {};
    const bool alpha = png.format & PNG_FORMAT_FLAG_ALPHA, colour = png.format & PNG_FORMAT_FLAG_COLOR;
    png.format = alpha ? PNG_FORMAT_BGRA : colour ? PNG_FORMAT_RGB : PNG_FORMAT_GRAY;
    png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;

    std::optional<Picture> picture = NewPicture(png.width, png.height,
                                                alpha    ? ImageKind::Bgra
                                                : colour ? ImageKind::Rgb
                                                         : ImageKind::Grey);
    if (picture && !png_image_finish_read(&png, nullptr, picture->bytes.data(), 0, nullptr)) picture.reset();
    png_image_free(&png);
    return picture;
}

std::vector<uint8_t> EncodePng(const Picture& picture) {
    png_image png = {.version = PNG_IMAGE_VERSION, .format = PNG_FORMAT_BGRA};
    png.width = picture.width;
    png.height = picture.height;
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(png);
    std::vector<uint8_t> file(size);
    if (!png_image_write_to_memory(&png, file.data(), &size, 0, picture.bytes.data(), 0, nullptr)) return {};
    file.resize(size);
    return file;
}

}  // namespace kelidra::img
