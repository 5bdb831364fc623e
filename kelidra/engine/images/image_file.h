// The interface of the image library Img.dll, which reads and writes PCX, TGA, JPEG, BMP and PNG files.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace kelidra {

// How the channels of a record are read.
enum class ImageKind : int32_t {
    None = 0,
    Indexed = 1,  // channel 0: indices; channel 1: 256 colours of 32 bits, 0x00RRGGBB
    Grey = 2,     // channel 0
    Rgb = 6,      // red, green, blue
    Bgra = 7,     // blue, green, red, alpha
};

// Made and freed by the library. The operations answer 0 for success.
struct ImageRecord {
    int32_t width = 0, height = 0;
    ImageKind kind = ImageKind::None;
    int32_t pixelStep = 0;     // bytes from one pixel to the next in every channel
    uint8_t* channel[4] = {};  // the top row first, with nothing between the rows

    int (*read)(ImageRecord*) = nullptr;
    int (*write)(ImageRecord*) = nullptr;               // a failure leaves an old file whole
    int (*convert)(ImageRecord*, ImageKind) = nullptr;  // to Bgra
    int (*resize)(ImageRecord*, int width, int height, int smooth) = nullptr;
};

enum class ImageMode : int32_t { Read = 1, Write = 2 };

inline constexpr int kLargestImageSide = 16384;

extern "C" {
// Reading makes a record, or leaves the pointer alone for a file that is missing or damaged. Writing names the file for
// a record that IMGcreate made; the extension chooses the format.
[[gnu::visibility("default")]] int IMGopen(ImageRecord** record, const char* path, ImageMode mode);
[[gnu::visibility("default")]] int IMGcreate(ImageRecord** record, int width, int height, ImageKind kind, int, int);
[[gnu::visibility("default")]] void IMGclose(ImageRecord* record);
}

struct ImageRecordCloser {
    void operator()(ImageRecord* record) const { IMGclose(record); }
};
using ImageFile = std::unique_ptr<ImageRecord, ImageRecordCloser>;

// With its pixels; null when the file is missing or damaged.
inline ImageFile ReadImageFile(const std::string& path) {
    ImageRecord* record = nullptr;
    IMGopen(&record, path.c_str(), ImageMode::Read);
    ImageFile file(record);
    return file && file->read(record) == 0 ? std::move(file) : nullptr;
}

// The same, converted to Bgra with a pixel step of 4.
inline ImageFile ReadImageFileAsBgra(const std::string& path) {
    ImageFile file = ReadImageFile(path);
    return file && file->convert(file.get(), ImageKind::Bgra) == 0 ? std::move(file) : nullptr;
}

}  // namespace kelidra
