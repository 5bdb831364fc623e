#include "platform/jpeg.h"

#include <cstdio>

#include <jpeglib.h>

#include <algorithm>
#include <cmath>
#include <csetjmp>
#include <cstdlib>

namespace host {

namespace {

// The library leaves by this way; frames on it hold nothing that has to be destroyed.
struct JpegErrors : jpeg_error_mgr {
    std::jmp_buf leave;

    JpegErrors() {
        jpeg_std_error(this);
        error_exit = JpegErrorExit;
        output_message = [](j_common_ptr) {};
    }
    static void JpegErrorExit(j_common_ptr jpeg) { std::longjmp(static_cast<JpegErrors*>(jpeg->err)->leave, 1); }
};

double Resolution(const jpeg_decompress_struct& jpeg) {
    if (!jpeg.saw_JFIF_marker || jpeg.X_density == 0 || jpeg.density_unit == 0) return 72;
    return jpeg.density_unit == 2 ? jpeg.X_density * 2.54 : jpeg.X_density;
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

bool DecodeJpeg(std::span<const uint8_t> file, const JpegPlace& place) {
    jpeg_decompress_struct jpeg;
    JpegErrors errors;
    jpeg.err = &errors;
    if (setjmp(errors.leave)) {
        jpeg_destroy_decompress(&jpeg);
        return false;
    }
    jpeg_create_decompress(&jpeg);
    jpeg_mem_src(&jpeg, file.data(), file.size());
    jpeg_read_header(&jpeg, true);
    if (const JpegRows rows =
            place({int(jpeg.image_width), int(jpeg.image_height), Resolution(jpeg), jpeg.num_components});
        rows.top) {
        const bool inks = jpeg.num_components == 4;
        jpeg.out_color_space = inks ? JCS_CMYK : JCS_EXT_BGRA;
        jpeg_start_decompress(&jpeg);
        while (jpeg.output_scanline < jpeg.output_height) {
            uint32_t* line = rows.top + rows.step * ptrdiff_t(jpeg.output_scanline);
            JSAMPROW row = reinterpret_cast<JSAMPROW>(line);
            jpeg_read_scanlines(&jpeg, &row, 1);
            if (inks) InksToColours(line, jpeg.output_width, jpeg.saw_Adobe_marker);
        }
    }
    jpeg_destroy_decompress(&jpeg);
    return true;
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
