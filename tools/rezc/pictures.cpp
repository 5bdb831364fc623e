#include "tools/rezc/pictures.h"

#include <librsvg/rsvg.h>

#include <memory>

#include "macshim/quickdraw/pack_bits.h"
#include "macshim/quickdraw/picture_recording.h"
#include "tools/rezc/records.h"

namespace rezc {

namespace {

constexpr int kPaperSize = 256;
constexpr int kLongestByteCount = 250;  // longer rows have a word for their packed size
constexpr int kPackedPlanes = 4, kDirectPixels = 16, kResolution = 72 << 16;

uint32_t Straight(uint32_t pixel) {
    const uint32_t alpha = pixel >> 24;
    if (alpha == 0) return 0;
    const auto component = [&](int shift) {
        return std::min<uint32_t>(255, ((pixel >> shift & 255) * 255 + alpha / 2) / alpha) << shift;
    };
    return alpha << 24 | component(16) | component(8) | component(0);
}

// Values between lattice points of noise that closes into a ring at the edge.
class Noise {
  public:
    Noise(uint32_t seed, PaperGrain grain)
        : columns(std::max(kPaperSize / grain.width, 1)), rows(std::max(kPaperSize / grain.height, 1)) {
        uint32_t state = seed * 2654435761u + 1;
        for (int i = 0; i < columns * rows; ++i) {
            state ^= state << 13, state ^= state >> 17, state ^= state << 5;
            values.push_back(float(state >> 8) / float(1 << 24));
        }
    }
    float At(int x, int y) const {
        const float u = float(x) * float(columns) / kPaperSize, v = float(y) * float(rows) / kPaperSize;
        const int column = int(u), row = int(v);
        const float s = Smooth(u - float(column)), t = Smooth(v - float(row));
        const float above = Value(column, row) * (1 - s) + Value(column + 1, row) * s;
        const float below = Value(column, row + 1) * (1 - s) + Value(column + 1, row + 1) * s;
        return above * (1 - t) + below * t;
    }

  private:
    static float Smooth(float t) { return t * t * (3 - 2 * t); }
    float Value(int column, int row) const { return values[size_t(row % rows * columns + column % columns)]; }

    int columns, rows;
    std::vector<float> values;
};

}  // namespace

Image RenderDrawing(const std::filesystem::path& svg, const Line& from) {
    GError* error = nullptr;
    const std::unique_ptr<RsvgHandle, void (*)(gpointer)> drawing(rsvg_handle_new_from_file(svg.c_str(), &error),
                                                                  g_object_unref);
    if (!drawing) from.Fail(svg.string() + ": " + (error ? error->message : "cannot be read"));
    gdouble width = 0, height = 0;
    if (!rsvg_handle_get_intrinsic_size_in_pixels(drawing.get(), &width, &height))
        from.Fail(svg.string() + " does not tell its size");

    Image image{int(width), int(height), {}};
    image.pixels.resize(size_t(image.width * image.height));
    cairo_surface_t* surface =
        cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(image.pixels.data()), CAIRO_FORMAT_ARGB32,
                                            image.width, image.height, image.width * 4);
    cairo_t* context = cairo_create(surface);
    const RsvgRectangle viewport{0, 0, width, height};
    const bool drawn = rsvg_handle_render_document(drawing.get(), context, &viewport, &error);
    cairo_destroy(context);
    cairo_surface_finish(surface);
    cairo_surface_destroy(surface);
    if (!drawn) from.Fail(svg.string() + ": " + (error ? error->message : "cannot be drawn"));
    for (uint32_t& pixel : image.pixels) pixel = Straight(pixel);
    return image;
}

Image MakePaper(uint32_t seed, int darkest, const std::vector<PaperGrain>& grains) {
    std::vector<float> depth(kPaperSize * kPaperSize);
    for (const PaperGrain& grain : grains) {
        const Noise noise(seed++ * 97, grain);
        for (int i = 0; i < int(depth.size()); ++i) depth[size_t(i)] += noise.At(i % kPaperSize, i / kPaperSize);
    }
    const auto [least, most] = std::minmax_element(depth.begin(), depth.end());
    const float low = *least, range = *most - low;
    Image paper{kPaperSize, kPaperSize, {}};
    for (const float d : depth) {
        const uint32_t grey = uint32_t(255 - (d - low) / range * float(255 - darkest) + 0.5f);
        paper.pixels.push_back(0xFF000000 | grey * 0x010101);
    }
    return paper;
}

std::vector<uint8_t> PictureOf(const Image& image) {
    const int width = image.width, height = image.height, rowBytes = width * 4;
    Bytes out;
    out.Short(0).Rect(0, 0, width, height);
    out.Short(picture::kVersion).Short(0x02FF).Short(picture::kHeader).Short(-2).Short(0);
    out.Long(kResolution).Long(kResolution).Rect(0, 0, width, height).Long(0);

    out.Short(picture::kDirectBitsRect).Long(0xFF).Short(rowBytes | 0x8000).Rect(0, 0, width, height);
    out.Short(0).Short(kPackedPlanes).Long(0).Long(kResolution).Long(kResolution);
    out.Short(kDirectPixels).Short(32).Short(4).Short(8).Long(0).Long(0).Long(0);
    out.Rect(0, 0, width, height).Rect(0, 0, width, height).Short(srcCopy);
    std::vector<uint8_t> planes(size_t(rowBytes), 0);
    for (int y = 0; y < height; ++y) {
        for (int plane = 0; plane < 4; ++plane)
            for (int x = 0; x < width; ++x)
                planes[size_t(plane * width + x)] = uint8_t(image.pixels[size_t(y * width + x)] >> (24 - 8 * plane));
        const std::vector<uint8_t> packed = PackRow(planes, 1);
        rowBytes > kLongestByteCount ? out.Short(int(packed.size())) : out.Byte(int(packed.size()));
        out.data.insert(out.data.end(), packed.begin(), packed.end());
    }
    return out.Even().Short(picture::kEnd).data;
}

}  // namespace rezc
