#include "platform/jpeg.h"

#include <cstdio>

#include <jpeglib.h>
// Beside it: it needs the names of the above.
#include <jerror.h>

#include <algorithm>
#include <cmath>
#include <csetjmp>
#include <cstdlib>
#include <string_view>

#include "platform/upright_pictures.h"

namespace host {

namespace {

// The library leaves by this way; frames on it hold nothing that has to be destroyed.
struct JpegErrors : jpeg_error_mgr {
    std::jmp_buf leave;
    bool hasEnded = false, isCutOff = false;  // the file, before the picture was whole

    JpegErrors() {
        jpeg_std_error(this);
        error_exit = JpegErrorExit;
        emit_message = [](j_common_ptr jpeg, int) { static_cast<JpegErrors*>(jpeg->err)->Note(); };
    }
    // A file that lacks only its last mark is whole.
    void Note() {
        hasEnded |= msg_code == JWRN_JPEG_EOF;
        isCutOff |= hasEnded && msg_code == JWRN_HIT_MARKER;
    }
    static void JpegErrorExit(j_common_ptr jpeg) { std::longjmp(static_cast<JpegErrors*>(jpeg->err)->leave, 1); }
};

double Resolution(const jpeg_decompress_struct& jpeg) {
    if (!jpeg.saw_JFIF_marker || jpeg.X_density == 0 || jpeg.density_unit == 0) return 72;
    return jpeg.density_unit == 2 ? jpeg.X_density * 2.54 : jpeg.X_density;
}

// ---- Cameras that were held on their side ----

constexpr int kCameraNotes = JPEG_APP0 + 1;
constexpr std::string_view kNotesTitle("Exif\0\0", 6);
constexpr int kUpright = 1, kLastOrientation = 8;

// The entry of the first table in a camera's notes, which count in either byte order.
int OrientationIn(std::span<const uint8_t> notes) {
    constexpr uint32_t kOrientationTag = 0x112;
    const auto number = [&](size_t offset, int size) {
        uint32_t result = 0;
        for (int i = 0; i < size && offset + size <= notes.size(); ++i)
            result |= uint32_t(notes[offset + i]) << 8 * (notes[0] == 'I' ? i : size - 1 - i);
        return result;
    };
    const size_t table = number(4, 4);
    for (uint32_t i = 0, count = number(table, 2); i < count; ++i) {
        const size_t entry = table + 2 + 12 * i;
        if (number(entry, 2) == kOrientationTag) return int(number(entry + 8, 2));
    }
    return kUpright;
}

int Orientation(const jpeg_decompress_struct& jpeg) {
    for (const jpeg_marker_struct* marker = jpeg.marker_list; marker; marker = marker->next) {
        const std::string_view notes(reinterpret_cast<const char*>(marker->data), marker->data_length);
        if (!notes.starts_with(kNotesTitle)) continue;
        const int found = OrientationIn({marker->data + kNotesTitle.size(), notes.size() - kNotesTitle.size()});
        return found <= kLastOrientation ? std::max(found, kUpright) : kUpright;
    }
    return kUpright;
}

// Four inks; most programs write them inverted and say so with a marker.
void InksToColours(uint32_t* row, JDIMENSION width, bool inverted) {
    const uint32_t flip = inverted ? 0 : 0xFFFFFFFF;
    for (JDIMENSION x = 0; x < width; ++x) {
        const uint32_t inks = row[x] ^ flip, black = inks >> 24;
        const auto mixed = [&](int shift) { return (inks >> shift & 0xFF) * black / 255; };
        row[x] = 0xFF000000 | mixed(0) << 16 | mixed(8) << 8 | mixed(16);
    }
}

template <typename SetUp>
std::vector<uint8_t> Encode(const JpegInfo& info, int components, J_COLOR_SPACE colours, const uint8_t* top,
                            ptrdiff_t step, int quality, SetUp setUp) {
    jpeg_compress_struct jpeg;
    JpegErrors errors;
    unsigned char* buffer = nullptr;
    unsigned long size = 0;
    jpeg.err = &errors;
    if (setjmp(errors.leave)) {
        jpeg_destroy_compress(&jpeg);
        return {};
    }
    jpeg_create_compress(&jpeg);
    jpeg_mem_dest(&jpeg, &buffer, &size);
    jpeg.image_width = JDIMENSION(info.width), jpeg.image_height = JDIMENSION(info.height);
    jpeg.input_components = components;
    jpeg.in_color_space = colours;
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, std::clamp(quality, 1, 100), true);
    setUp(jpeg);
    jpeg_start_compress(&jpeg, true);
    while (jpeg.next_scanline < jpeg.image_height) {
        auto* row = const_cast<JSAMPROW>(top + step * ptrdiff_t(jpeg.next_scanline));
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    std::vector<uint8_t> result(buffer, buffer + size);
    free(buffer);
    return result;
}

// One pass over the picture: the first one brings the bits above `to`, each later one a bit more.
constexpr jpeg_scan_info AllAverages(int from, int to) {
    return {3, {0, 1, 2}, 0, 0, from, to};
}
constexpr jpeg_scan_info Details(int component, int from, int to) {
    return {1, {component}, 1, 63, from, to};
}
constexpr int kBrightness = 0, kBlue = 1, kRed = 2;

constexpr jpeg_scan_info kFineScans[] = {
    AllAverages(0, 4),          Details(kBrightness, 0, 5), AllAverages(4, 3),          Details(kBrightness, 5, 4),
    AllAverages(3, 2),          Details(kBrightness, 4, 3), Details(kBrightness, 3, 2), AllAverages(2, 1),
    Details(kBrightness, 2, 1), AllAverages(1, 0),          Details(kRed, 0, 0),        Details(kBlue, 0, 0),
    Details(kBrightness, 1, 0)};
constexpr jpeg_scan_info kMediumScans[] = {
    AllAverages(0, 3),   Details(kBrightness, 0, 4), AllAverages(3, 2),         Details(kBrightness, 4, 3),
    AllAverages(2, 1),   Details(kBrightness, 3, 2), AllAverages(1, 0),         Details(kBrightness, 2, 1),
    Details(kRed, 0, 0), Details(kBlue, 0, 0),       Details(kBrightness, 1, 0)};
constexpr jpeg_scan_info kCoarseScans[] = {
    AllAverages(0, 2),          Details(kBrightness, 0, 3), AllAverages(2, 1),
    Details(kBrightness, 3, 2), AllAverages(1, 0),          Details(kBrightness, 2, 1),
    Details(kRed, 0, 0),        Details(kBlue, 0, 0),       Details(kBrightness, 1, 0)};

std::span<const jpeg_scan_info> MakeProgressiveScanScript(int quality) {
    if (quality > 70) return kFineScans;
    if (quality > 40) return kMediumScans;
    return kCoarseScans;
}

}  // namespace

bool DecodeJpeg(std::span<const uint8_t> file, const JpegPlace& place, JpegTurn turn) {
    jpeg_decompress_struct jpeg;
    JpegErrors errors;
    jpeg.err = &errors;
    if (setjmp(errors.leave)) {
        jpeg_destroy_decompress(&jpeg);
        return false;
    }
    jpeg_create_decompress(&jpeg);
    jpeg_mem_src(&jpeg, file.data(), file.size());
    jpeg_save_markers(&jpeg, kCameraNotes, 0xFFFF);
    jpeg_read_header(&jpeg, true);
    const int orientation = turn == JpegTurn::Upright ? Orientation(jpeg) : kUpright;
    const int width = int(jpeg.image_width), height = int(jpeg.image_height);
    const bool isTurned = orientation >= 5;
    if (const JpegRows rows =
            place({isTurned ? height : width, isTurned ? width : height, Resolution(jpeg), jpeg.num_components});
        rows.top) {
        const bool inks = jpeg.num_components == 4;
        jpeg.out_color_space = inks ? JCS_CMYK : JCS_EXT_BGRA;
        jpeg_start_decompress(&jpeg);
        const UprightPlaces places(rows.top, rows.step, orientation, width, height);
        const JSAMPARRAY stored =
            jpeg.mem->alloc_sarray(reinterpret_cast<j_common_ptr>(&jpeg), JPOOL_IMAGE, jpeg.image_width * 4, 1);
        while (jpeg.output_scanline < jpeg.output_height) {
            uint32_t* to = places.first + places.nextRow * ptrdiff_t(jpeg.output_scanline);
            const bool isRow = places.nextInRow == 1;
            JSAMPROW row = isRow ? reinterpret_cast<JSAMPROW>(to) : stored[0];
            jpeg_read_scanlines(&jpeg, &row, 1);
            auto* line = reinterpret_cast<uint32_t*>(row);
            if (inks) InksToColours(line, jpeg.output_width, jpeg.saw_Adobe_marker);
            for (int x = 0; !isRow && x < width; ++x) to[places.nextInRow * x] = line[x];
        }
    }
    jpeg_destroy_decompress(&jpeg);
    return !errors.isCutOff;
}

std::vector<uint8_t> EncodeJpeg(const JpegInfo& info, const uint32_t* top, ptrdiff_t step, int quality,
                                JpegColours colours) {
    return Encode(info, 4, JCS_EXT_BGRX, reinterpret_cast<const uint8_t*>(top), step * 4, quality, [&](auto& jpeg) {
        if (colours == JpegColours::Sharp) jpeg.comp_info[0].h_samp_factor = jpeg.comp_info[0].v_samp_factor = 1;
        jpeg.density_unit = 1;
        jpeg.X_density = jpeg.Y_density = UINT16(std::clamp(std::lround(info.dotsPerInch), 1L, 65535L));
    });
}

std::vector<uint8_t> EncodeProgressiveJpeg(const JpegInfo& info, const uint8_t* top, ptrdiff_t step, int quality) {
    const bool grey = info.components == 1;
    if (!grey && info.components != 3) return {};
    return Encode(info, info.components, grey ? JCS_GRAYSCALE : JCS_RGB, top, step, quality, [&](auto& jpeg) {
        if (grey) return jpeg_simple_progression(&jpeg);
        const auto scans = MakeProgressiveScanScript(quality);
        jpeg.scan_info = scans.data(), jpeg.num_scans = int(scans.size());
    });
}

}  // namespace host
