#include <tiffio.h>

#include "platform/upright_pictures.h"
#include "tavex/interchange/image_formats.h"

namespace {

// A file in memory, as the library reads and writes it.
struct MemoryFile {
    std::span<const uint8_t> source;
    std::vector<uint8_t> written;
    bool writing = false;
    uint64_t place = 0;

    uint64_t Size() const { return writing ? written.size() : source.size(); }
};

MemoryFile& FileOf(thandle_t handle) {
    return *static_cast<MemoryFile*>(handle);
}

tsize_t ReadBytes(thandle_t handle, void* buffer, tsize_t count) {
    MemoryFile& file = FileOf(handle);
    const uint8_t* bytes = file.writing ? file.written.data() : file.source.data();
    const uint64_t left = file.place < file.Size() ? file.Size() - file.place : 0;
    const uint64_t size = std::min(left, uint64_t(count));
    if (size) std::memcpy(buffer, bytes + file.place, size);
    file.place += size;
    return tsize_t(size);
}

tsize_t WriteBytes(thandle_t handle, void* buffer, tsize_t count) {
    MemoryFile& file = FileOf(handle);
    if (!file.writing) return 0;
    if (file.place + uint64_t(count) > file.written.size()) file.written.resize(file.place + uint64_t(count));
    std::memcpy(&file.written[file.place], buffer, size_t(count));
    file.place += uint64_t(count);
    return count;
}

toff_t Seek(thandle_t handle, toff_t distance, int from) {
    MemoryFile& file = FileOf(handle);
    const uint64_t start = from == SEEK_SET ? 0 : from == SEEK_CUR ? file.place : file.Size();
    return file.place = start + distance;
}

using Tiff = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

Tiff OpenTiff(MemoryFile& file, const char* mode) {
    static const auto quiet = [] {  // what is wrong with a file is told by the caller
        TIFFSetErrorHandler(nullptr);
        TIFFSetWarningHandler(nullptr);
        return true;
    }();
    (void)quiet;
    return {TIFFClientOpen(
                "image", mode, &file, ReadBytes, WriteBytes, Seek, [](thandle_t) { return 0; },
                [](thandle_t handle) { return toff_t(FileOf(handle).Size()); }, nullptr, nullptr),
            &TIFFClose};
}

double Resolution(TIFF* tiff) {
    float dots = 0;
    uint16_t unit = RESUNIT_INCH;
    TIFFGetField(tiff, TIFFTAG_XRESOLUTION, &dots);
    TIFFGetFieldDefaulted(tiff, TIFFTAG_RESOLUTIONUNIT, &unit);
    if (!(dots >= 1 && dots < 1e6f) || unit == RESUNIT_NONE) return 72;
    return unit == RESUNIT_CENTIMETER ? dots * 2.54 : dots;
}

// The library darkens colours by an alpha of their own; told that this has been done it leaves them as they are.
void KeepColours(TIFF* tiff) {
    uint16_t count = 0, *kinds = nullptr;
    if (!TIFFGetField(tiff, TIFFTAG_EXTRASAMPLES, &count, &kinds) || count != 1 || *kinds != EXTRASAMPLE_UNASSALPHA)
        return;
    const uint16_t done = EXTRASAMPLE_ASSOCALPHA;
    TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &done);
}

}  // namespace

bool ReadTiff(std::span<const uint8_t> bytes, ImageVitals& vitals, const PixelPlace& place) {
    MemoryFile file{.source = bytes};
    const Tiff tiff = OpenTiff(file, "rm");
    uint32_t width = 0, height = 0;
    if (!tiff || !TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width) ||
        !TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height) || !IsSensibleImageSize(width, height))
        return false;
    uint16_t orientation = ORIENTATION_TOPLEFT;
    TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_ORIENTATION, &orientation);
    if (orientation > ORIENTATION_LEFTBOT) orientation = ORIENTATION_TOPLEFT;
    vitals.width = int32_t(width), vitals.height = int32_t(height);
    if (orientation >= ORIENTATION_LEFTTOP) std::swap(vitals.width, vitals.height);
    vitals.dotsPerInch = Resolution(tiff.get());
    uint32_t* pixels = place(vitals);
    if (!pixels) return true;
    KeepColours(tiff.get());
    TIFFSetField(tiff.get(), TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);  // the library knows only half of them
    const size_t count = size_t(width) * height;
    std::vector<uint32_t> turned(orientation == ORIENTATION_TOPLEFT ? 0 : count);
    uint32_t* stored = turned.empty() ? pixels : turned.data();
    if (!TIFFReadRGBAImageOriented(tiff.get(), width, height, stored, ORIENTATION_TOPLEFT, 1)) return false;
    for (uint32_t& pixel : std::span(stored, count))
        pixel = (pixel & 0xFF00FF00) | (pixel & 0xFF) << 16 | (pixel >> 16 & 0xFF);
    const host::UprightPlaces places(pixels, vitals.width, orientation, width, height);
    for (size_t i = 0; i < turned.size(); ++i)
        places.first[places.nextRow * ptrdiff_t(i / width) + places.nextInRow * ptrdiff_t(i % width)] = turned[i];
    return true;
}

std::vector<uint8_t> WriteTiff(const ImagePixels& image) {
    MemoryFile file{.writing = true};
    {
        const Tiff tiff = OpenTiff(file, "wm");
        if (!tiff) return {};
        const int samples = image.hasAlpha ? 4 : 3;
        TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, image.width);
        TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, image.height);
        TIFFSetField(tiff.get(), TIFFTAG_BITSPERSAMPLE, 8);
        TIFFSetField(tiff.get(), TIFFTAG_SAMPLESPERPIXEL, samples);
        TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
        TIFFSetField(tiff.get(), TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        TIFFSetField(tiff.get(), TIFFTAG_COMPRESSION, COMPRESSION_LZW);
        TIFFSetField(tiff.get(), TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
        TIFFSetField(tiff.get(), TIFFTAG_XRESOLUTION, image.dotsPerInch);
        TIFFSetField(tiff.get(), TIFFTAG_YRESOLUTION, image.dotsPerInch);
        TIFFSetField(tiff.get(), TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
        TIFFSetField(tiff.get(), TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tiff.get(), 0));
        const uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
        if (image.hasAlpha) TIFFSetField(tiff.get(), TIFFTAG_EXTRASAMPLES, 1, &alpha);

        std::vector<uint8_t> row(size_t(image.width) * samples);
        for (int32_t y = 0; y < image.height; ++y) {
            uint8_t* out = row.data();
            for (uint32_t pixel : std::span(image.Row(y), size_t(image.width))) {
                *out++ = uint8_t(pixel >> 16), *out++ = uint8_t(pixel >> 8), *out++ = uint8_t(pixel);
                if (image.hasAlpha) *out++ = uint8_t(pixel >> 24);
            }
            if (TIFFWriteScanline(tiff.get(), row.data(), uint32_t(y), 0) < 0) return {};
        }
    }
    return std::move(file.written);
}
