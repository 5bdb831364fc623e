#include "tavex/interchange/pict_format.h"

#include <cmath>

#include "macshim/memory/memory_manager.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/utilities/toolbox.h"
#include "tavex/base/offscreen_image.h"

namespace {

constexpr size_t kFileHeader = 512;  // of zeros, before the picture
constexpr int kWidestBitmap = 4095;  // rows of a bitmap may have 16,383 bytes; wider images are cut into several
constexpr int kComponents = 3;
constexpr int kWindowsResolution = 72;

class PictureWriter {
  public:
    void Word(int32_t value) { bytes.push_back(uint8_t(value >> 8)), bytes.push_back(uint8_t(value)); }
    void Long(int32_t value) { Word(value >> 16), Word(value); }
    void Frame(int32_t top, int32_t left, int32_t bottom, int32_t right) {
        for (int32_t edge : {top, left, bottom, right}) Word(edge);
    }
    void Row(std::span<const uint32_t> pixels);
    void Columns(const ImagePixels& image, int32_t left, int32_t right);

    std::vector<uint8_t> bytes;

  private:
    std::vector<char> plain, packed;
};

// First all its reds, then the greens, then the blues, in runs. A single pixel stands as it is, behind an empty byte.
void PictureWriter::Row(std::span<const uint32_t> pixels) {
    if (pixels.size() == 1) return Long(int32_t(pixels[0] & 0xFFFFFF));
    plain.clear();
    for (int shift : {16, 8, 0})
        for (const uint32_t pixel : pixels) plain.push_back(char(pixel >> shift));
    packed.resize(plain.size() + plain.size() / 127 + 2);
    Ptr from = plain.data(), to = packed.data();
    PackBits(&from, &to, int16_t(plain.size()));
    const size_t size = size_t(to - packed.data());
    const bool isShort = pixels.size() * 4 <= 250;
    isShort ? bytes.push_back(uint8_t(size)) : Word(int32_t(size));
    bytes.insert(bytes.end(), packed.data(), to);
}

void PictureWriter::Columns(const ImagePixels& image, int32_t left, int32_t right) {
    constexpr int kDirectBits = 0x9A, kComponentRuns = 4, kDirectColour = 16;
    const int32_t resolution = int32_t(std::lround(image.dotsPerInch * 65536)), width = right - left;
    Word(kDirectBits);
    Long(0xFF);
    Word(width * 4 | 0x8000);
    Frame(0, 0, image.height, width);
    Word(0);
    Word(kComponentRuns);
    Long(0);
    Long(resolution), Long(resolution);
    Word(kDirectColour), Word(32), Word(width == 1 ? 4 : kComponents), Word(8);
    Long(0), Long(0), Long(0);
    Frame(0, 0, image.height, width);
    Frame(0, left, image.height, right);
    Word(0);  // copied as it is
    for (int32_t y = 0; y < image.height; ++y) Row({image.Row(y) + left, size_t(width)});
    if (bytes.size() % 2) bytes.push_back(0);
}

// Without the 512 bytes of a file.
std::vector<uint8_t> WritePicture(const ImagePixels& image) {
    constexpr int kVersion = 0x11, kHeader = 0xC00, kClip = 1, kEnd = 0xFF;
    const int32_t resolution = int32_t(std::lround(image.dotsPerInch * 65536));
    PictureWriter out;
    out.Word(0);
    out.Frame(0, 0, image.height, image.width);
    out.Word(kVersion), out.Word(0x2FF);
    out.Word(kHeader), out.Long(int32_t(0xFFFE0000)), out.Long(resolution), out.Long(resolution);
    out.Frame(0, 0, image.height, image.width);
    out.Long(0);
    out.Word(kClip), out.Word(10), out.Frame(0, 0, image.height, image.width);
    for (int32_t left = 0; left < image.width; left += kWidestBitmap)
        out.Columns(image, left, std::min(left + kWidestBitmap, image.width));
    out.Word(kEnd);
    return std::move(out.bytes);
}

int Word(std::span<const uint8_t> file, size_t offset) {
    return int16_t(file[offset] << 8 | file[offset + 1]);
}

PicHandle PictureIn(std::span<const uint8_t> stored) {
    const Handle handle = NewHandle(Size(stored.size()));
    if (!handle) return nullptr;
    std::memcpy(*handle, stored.data(), stored.size());
    const auto picture = reinterpret_cast<PicHandle>(handle);
    (*picture)->picSize = int16_t(stored.size());
    (*picture)->picFrame = {int16_t(Word(stored, 2)), int16_t(Word(stored, 4)), int16_t(Word(stored, 6)),
                            int16_t(Word(stored, 8))};
    return picture;
}

}  // namespace

PicHandle MakePicture(const ImagePixels& image) {
    return PictureIn(WritePicture(image));
}

std::vector<uint8_t> WritePict(const ImagePixels& image) {
    std::vector<uint8_t> file(kFileHeader);
    const std::vector<uint8_t> picture = WritePicture(image);
    file.insert(file.end(), picture.begin(), picture.end());
    return file;
}

bool IsPict(std::span<const uint8_t> file) {
    constexpr size_t kVersionAt = kFileHeader + kPictureHeaderBytes;
    return file.size() > kVersionAt + 4 && (Word(file, kVersionAt) == 0x11 || Word(file, kVersionAt) == 0x1101);
}

// Whatever the picture draws, on white.
bool ReadPict(std::span<const uint8_t> file, ImageVitals& vitals, const PixelPlace& place) {
    if (!IsPict(file)) return false;
    file = file.subspan(kFileHeader);
    vitals.width = Word(file, 8) - Word(file, 4), vitals.height = Word(file, 6) - Word(file, 2);
    constexpr size_t kExtendedHeader = 14, kResolution = 20, kSource = 28;
    vitals.dotsPerInch = kWindowsResolution;
    if (file.size() > kSource + 8 && Word(file, kExtendedHeader) == 0xC00 &&
        Word(file, kExtendedHeader + 2) == int16_t(0xFFFE) && Word(file, kResolution) > 0) {
        vitals.dotsPerInch = Word(file, kResolution);
        // The frame counts in points, this rectangle in pixels.
        const int height = Word(file, kSource + 4) - Word(file, kSource),
                  width = Word(file, kSource + 6) - Word(file, kSource + 2);
        if (width > 0 && height > 0) vitals.width = width, vitals.height = height;
    }
    if (!IsSensibleImageSize(vitals.width, vitals.height)) return false;
    uint32_t* pixels = place(vitals);
    if (!pixels) return true;

    CGWorldBuffer canvas;
    const PicHandle picture = PictureIn(file);
    if (!picture || !canvas.Create(vitals.width, vitals.height, CGWorldBuffer::kScreenDepth)) {
        if (picture) DisposeHandle(Handle(picture));
        return false;
    }
    const Rect whole = {0, 0, int16_t(vitals.height), int16_t(vitals.width)};
    canvas.SetOrigin(0, 0);
    canvas.BeginDrawing();
    PenNormal();
    ForeColor(blackColor);
    BackColor(whiteColor);
    EraseRect(&whole);
    DrawPicture(picture, &whole);
    canvas.EndDrawing();
    DisposeHandle(Handle(picture));
    const TVLPixelMap& drawn = *canvas.LockPixelMap();
    for (int32_t y = 0; y < vitals.height; ++y)
        for (int32_t x = 0; x < vitals.width; ++x) *pixels++ = *drawn.At<uint32_t>(x, y) | 0xFF000000;
    return true;
}
