#include "tavex/render/image/render_pass.h"

#include <atomic>
#include <thread>

#include "tavex/base/random_numbers.h"
#include "tavex/render/image/cancel_check.h"
#include "tavex/render/pixel_colors.h"
#include "tavex/scene/services.h"

namespace {

// Each row is a computation of its own, down to its random numbers: the image does not depend on who makes which.
template <typename MakeRow>
void ForRows(int first, int end, MakeRow&& makeRow) {
    std::atomic<int> next = first;
    const auto work = [&] {
        for (int row; (row = next++) < end;) {
            SeedRandomTable(uint32_t(row) * 7919);
            makeRow(row);
        }
    };
    std::vector<std::jthread> helpers;
    const int count = std::min(int(std::thread::hardware_concurrency()), end - first);
    for (int i = 1; i < count; ++i) helpers.emplace_back(work);
    work();
}

// The samples of one row of pixels, and what they add up to.
class RowPainter {
  public:
    RowPainter(const ImagePolygons& polygons, const PolygonRows& rows, const ShadingSetup& setup,
               const ImageFrame& frame)
        : polygons(polygons), rows(rows), setup(setup), frame(frame), samples(frame.antialiasing ? 3 : 1) {}

    void Paint(int row, uint32_t* pixels) const {
        std::vector<SampleColour> sums(frame.width);
        ForSamples(row, [&](int column, std::span<const Fragment> fragments) {
            const SampleColour sample = ShadeSample(setup, fragments);
            sums[column].colour += sample.colour;
            sums[column].coverage += sample.coverage;
        });
        for (int column = 0; column < frame.width; ++column) pixels[column] = Finished(sums[column], column, row);
    }

    // Calls use(column, fragments) for each sample that shows a surface.
    template <typename Use>
    void ForSamples(int row, Use&& use) const {
        SampleRow line;
        for (int i = 0; i < samples; ++i) {
            line.Begin(polygons, rows.At(row), row + (i + 0.5) / samples);
            for (int sample = 0; sample < frame.width * samples; ++sample) {
                const double x = (sample + 0.5) / samples, surface = line.NextSurface(x);
                if (surface >= frame.width) break;
                if (surface > x) {
                    // Straight to the last sample in front of it.
                    sample = std::max(sample, int(surface * samples - 0.5) - 1);
                    continue;
                }
                const std::span<const Fragment> fragments = line.FragmentsAt(x);
                if (!fragments.empty()) use(sample / samples, fragments);
            }
        }
    }

  private:
    uint32_t Finished(const SampleColour& sum, int column, int row) const {
        const float share = 1.0f / float(samples * samples), open = std::clamp(1 - sum.coverage * share, 0.0f, 1.0f);
        const Vector3 colour = sum.colour * share + BackgroundAt(column, row) * open;
        const auto channel = [](float value) { return uint32_t(std::clamp(value, 0.0f, 1.0f) * 255); };
        return channel(open) << 24 | channel(colour.x) << 16 | channel(colour.y) << 8 | channel(colour.z);
    }

    Vector3 BackgroundAt(int column, int row) const {
        if (!frame.backdrop) return frame.background;
        const uint32_t pixel = *frame.backdrop->At<uint32_t>(column, row);
        return Vector3{float(pixel >> 16 & 255), float(pixel >> 8 & 255), float(pixel & 255)} * (1 / 255.0f);
    }

    const ImagePolygons& polygons;
    const PolygonRows& rows;
    const ShadingSetup& setup;
    const ImageFrame& frame;
    const int samples;
};

// By the corners in the picture. The ground passes right below the eye: beside that, all else would count as far.
void SetDepthRange(ShadingSetup& setup, const ImagePolygons& polygons, const ImageFrame& frame) {
    float nearest = -1e5f, farthest = 1e5f;
    for (const ImageCorner& corner : polygons.corners) {
        if (corner.x < 0 || corner.y < 0 || corner.x > frame.width || corner.y > frame.height) continue;
        nearest = std::max(nearest, float(corner.z));
        farthest = std::min(farthest, float(corner.z));
    }
    setup.SetDepths(nearest, farthest);
}

}  // namespace

bool MakeImage(std::span<const ImageMesh> meshes, ShadingSetup setup, const ImageFrame& frame,
               ImageReceiver& receiver) {
    if (frame.width < 1 || frame.height < 1 || !receiver.Begin(frame.width, frame.height)) return false;

    const ImagePolygons polygons(meshes, frame.left, frame.top);
    const PolygonRows rows(polygons, frame.height);
    if (setup.depthCue) SetDepthRange(setup, polygons, frame);
    const RowPainter painter(polygons, rows, setup, frame);

    // In bands, from the bottom up: the user sees the image grow and can stop it after each.
    constexpr int kBand = 24;
    std::vector<uint32_t> pixels(size_t(frame.width) * kBand);
    bool complete = true;
    for (int end = frame.height; end > 0 && complete; end -= kBand) {
        const int first = std::max(end - kBand, 0);
        const auto rowPixels = [&](int row) { return &pixels[size_t(row - first) * frame.width]; };
        ForRows(first, end, [&](int row) { painter.Paint(row, rowPixels(row)); });
        for (int row = end - 1; row >= first; --row) receiver.StoreRow(row, {rowPixels(row), size_t(frame.width)});
        if (gServices.showProgress) gServices.showProgress(frame.height - first, frame.height);
        complete = first == 0 || !UserCancelled();
    }
    receiver.End(complete);
    return complete;
}

void MakeDepthMap(std::span<const ImageMesh> meshes, ShadingSetup setup, int size, float* depths) {
    const ImagePolygons polygons(meshes, 0, 0);
    const PolygonRows rows(polygons, size);
    const ImageFrame frame{.width = size, .height = size};
    const RowPainter painter(polygons, rows, setup, frame);
    ForRows(0, size, [&](int row) {
        painter.ForSamples(row, [&](int column, std::span<const Fragment> fragments) {
            depths[size_t(row) * size + column] = OccluderDepth(setup, fragments);
        });
    });
}
