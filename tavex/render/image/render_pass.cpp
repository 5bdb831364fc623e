#include "tavex/render/image/render_pass.h"

#include "tavex/base/all_processors.h"
#include "tavex/base/random_numbers.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/render/image/cancel_check.h"
#include "tavex/render/pixel_colors.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/services.h"

namespace {

// Each row is a computation of its own, down to its random numbers: the image does not depend on who makes which.
void StartRow(int row) {
    SeedRandomTable(uint32_t(row) * 7919);
}

// The rows of an image between those who make them and the one who stores them, from the bottom up.
class RowsInWork {
  public:
    RowsInWork(int width, int height)
        : width(width),
          pixels(size_t(width) * std::min(height, kKept)),
          isMade(height),
          untaken(height),
          unstored(height) {}

    uint32_t* PixelsOf(int row) { return &pixels[size_t(row % kKept) * width]; }

    // The next row to make; -1 when none is left or there is no room for it.
    int Take() {
        int left = untaken;
        while (left > 0 && left > unstored - kKept) {
            if (untaken.compare_exchange_weak(left, left - 1)) return left - 1;
        }
        return -1;
    }
    void SetMade(int row) {
        isMade[row] = true;
        isMade[row].notify_one();
    }
    // For who makes rows: false when all are taken.
    bool WaitForRoom() {
        const int left = unstored;
        if (untaken > 0 && untaken <= left - kKept) unstored.wait(left);
        return untaken > 0;
    }

    // For who stores them.
    int Unstored() const { return unstored; }
    bool IsNextMade() const { return isMade[unstored - 1]; }
    void WaitForNext() const { isMade[unstored - 1].wait(false); }
    void SetStored() {
        --unstored;
        unstored.notify_all();
    }
    void Stop() {
        untaken = unstored = 0;
        unstored.notify_all();
    }

  private:
    static constexpr int kKept = 256;

    const int width;
    std::vector<uint32_t> pixels;
    std::vector<std::atomic<bool>> isMade;
    std::atomic<int> untaken, unstored;  // rows above these are taken and stored
};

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
            sums[column].substance += sample.substance;
        });
        for (int column = 0; column < frame.width; ++column) pixels[column] = Finished(sums[column], column, row);
    }

    // Calls use(column, fragments) for each sample that shows a surface, or wherever so many lie one behind the other.
    template <typename Use>
    void ForSamples(int row, Use&& use, size_t atLeast = 1) const {
        SampleRow line;
        for (int i = 0; i < samples; ++i) {
            line.Begin(polygons, rows.At(row), row + (i + 0.5) / samples);
            for (int sample = 0; sample < frame.width * samples; ++sample) {
                const double x = (sample + 0.5) / samples, surface = line.NextSurface(x, atLeast);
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
        const float share = 1.0f / float(samples * samples);
        const auto left = [share](float covered) { return std::clamp(1 - covered * share, 0.0f, 1.0f); };
        const Vector3 colour = sum.colour * share + BackgroundAt(column, row) * left(sum.coverage);
        // A saved picture keeps its fog: only what is empty can be seen through.
        return uint32_t(frame.isOpaque ? 0 : ToInt(left(sum.substance) * 255)) << 24 | ImagePixel(colour);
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

// By all corners: the fog would jump whenever one left the picture. The farther beside it, the farther they count: the
// ground passes right below the eye, and beside that all else would be far.
void SetDepthRange(ShadingSetup& setup, const ImagePolygons& polygons, const ImageFrame& frame) {
    float nearest = -1e5f, farthest = 1e5f;
    for (const std::vector<ImageCorner>& some : polygons.corners) {
        for (const ImageCorner& corner : some) {
            const double beside =
                std::max({1.0, std::abs(2 * corner.x / frame.width - 1), std::abs(2 * corner.y / frame.height - 1)});
            const double farther = corner.w < 0 ? corner.w * (1 - 1 / (beside * beside)) : 0;  // only in perspective
            nearest = std::max(nearest, float(corner.z + farther));
            farthest = std::min(farthest, float(corner.z));
        }
    }
    setup.SetDepths(nearest, farthest);
}

// False when the user cancelled it.
bool MakeRows(std::span<const ImageMesh> meshes, ShadingSetup setup, const ImageFrame& frame, ImageReceiver& receiver) {
    const ImagePolygons polygons(meshes, frame.left, frame.top);
    const PolygonRows touching(polygons, frame.height);
    if (setup.depthCue) SetDepthRange(setup, polygons, frame);
    const RowPainter painter(polygons, touching, setup, frame);

    RowsInWork rows(frame.width, frame.height);
    bool complete = true;
    std::atomic<bool> isOutOfMemory = false;
    const auto store = [&] {
        if (isOutOfMemory) throw std::bad_alloc();
        // The user sees the image grow and can stop it after each band.
        constexpr int kBand = 24;
        const int row = rows.Unstored() - 1;
        receiver.StoreRow(row, {rows.PixelsOf(row), size_t(frame.width)});
        rows.SetStored();
        if (row > 0 && (frame.height - row) % kBand != 0) return;
        if (gServices.showProgress) gServices.showProgress(frame.height - row, frame.height);
        complete = row == 0 || !UserCancelled();
        if (!complete) rows.Stop();
    };
    const auto make = [&] {
        const int row = rows.Take();
        if (row < 0) return false;
        try {
            StartRow(row);
            painter.Paint(row, rows.PixelsOf(row));
        } catch (const std::bad_alloc&) {
            isOutOfMemory = true;
        }
        rows.SetMade(row);
        return true;
    };
    const std::thread::id own = std::this_thread::get_id();
    OnAllProcessors(frame.height, [&] {
        if (std::this_thread::get_id() != own) {
            while (make() || rows.WaitForRoom()) {
            }
            return;
        }
        const struct Stopper {
            ~Stopper() { rows.Stop(); }
            RowsInWork& rows;
        } atTheEnd{rows};
        while (rows.Unstored() > 0) {
            if (!make()) rows.WaitForNext();
            while (rows.Unstored() > 0 && rows.IsNextMade()) store();
        }
    });
    return complete;
}

}  // namespace

bool MakeImage(std::span<const ImageMesh> meshes, ShadingSetup setup, const ImageFrame& frame,
               ImageReceiver& receiver) {
    receiver.background = ImagePixel(frame.background);
    if (frame.width < 1 || frame.height < 1 || !receiver.Begin(frame.width, frame.height)) return false;
    bool complete = false;
    try {
        complete = MakeRows(meshes, setup, frame, receiver);
    } catch (const std::bad_alloc&) {
        receiver.End(false);
        throw;
    }
    receiver.End(complete);
    return complete;
}

void MakeDepthMap(std::span<const ImageMesh> meshes, ShadingSetup setup, light& source) {
    const int size = source.depthMapSize;
    const ImagePolygons polygons(meshes, 0, 0);
    const PolygonRows rows(polygons, size);
    const ImageFrame frame{.width = size, .height = size};
    const RowPainter painter(polygons, rows, setup, frame);
    ForEachAtOnce(size, [&](int row) {
        StartRow(row);
        // A surface alone has nothing behind it that it could shade.
        painter.ForSamples(
            row,
            [&](int column, std::span<const Fragment> fragments) {
                source.depthMap[size_t(row) * size + column] = OccluderDepth(setup, source, fragments);
            },
            2);
    });
}
