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
        error_exit = [](j_common_ptr jpeg) { std::longjmp(static_cast<JpegErrors*>(jpeg->err)->leave, 1); };
        output_message = [](j_common_ptr) {};
    }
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
    if (const JpegRows rows = place({int(jpeg.image_width), int(jpeg.image_height), Resolution(jpeg)}); rows.top) {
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
    jpeg.input_components = 4;
    jpeg.in_color_space = JCS_EXT_BGRX;
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, std::clamp(quality, 1, 100), true);
    if (colours == JpegColours::Sharp) jpeg.comp_info[0].h_samp_factor = jpeg.comp_info[0].v_samp_factor = 1;
    jpeg.density_unit = 1;
    jpeg.X_density = jpeg.Y_density = UINT16(std::clamp(std::lround(info.dotsPerInch), 1L, 65535L));
    jpeg_start_compress(&jpeg, true);
    while (jpeg.next_scanline < jpeg.image_height) {
        auto* row = reinterpret_cast<JSAMPROW>(const_cast<uint32_t*>(top + step * ptrdiff_t(jpeg.next_scanline)));
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    std::vector<uint8_t> result(buffer, buffer + size);
    free(buffer);
    return result;
}

}  // namespace host
