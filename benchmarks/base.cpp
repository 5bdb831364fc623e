// Points and pixels in bulk. The plain copies show what the machine's memory allows.
#include <benchmark/benchmark.h>

#include <cstring>
#include <vector>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/base/vlcore/PublicAPI/blitter.h"
#include "tavex/base/vlcore/PublicAPI/image.h"

namespace {

void CopyMillionPoints(benchmark::State& state) {
    std::vector<Vector3> points(1000000, Vector3{1, 2, 3}), out(points.size());
    for (auto _ : state) {
        std::memcpy(out.data(), points.data(), points.size() * sizeof(Vector3));
        benchmark::ClobberMemory();
    }
}
BENCHMARK(CopyMillionPoints)->Unit(benchmark::kMicrosecond);

void TransformMillionPoints(benchmark::State& state) {
    std::vector<Vector3> points(1000000, Vector3{1, 2, 3}), out(points.size());
    Matrix4 matrix;
    MatrixRotation('x', 1, matrix);
    if (state.range(0)) MatrixCameraProjection(2, 1, 4, matrix);
    for (auto _ : state) {
        MatrixTransformPoints(points.data(), out.data(), static_cast<int32_t>(points.size()), matrix);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(TransformMillionPoints)->ArgName("perspective")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

enum Operation { kCopy, kAlphaBlit, kFill, kHalfFill, kSmoothScale, kNearestScale, kMask, kBlur };

void Blit1280x800(benchmark::State& state) {
    const TVLImage source(1280, 800, 32, true, VLImageMemory::Plain), dest(1280, 800, 32, true, VLImageMemory::Plain);
    const TVLImage mask(1280, 800, 8, true, VLImageMemory::Plain);
    const TVLPixelMap &from = source.PixelMap(), &to = dest.PixelMap();
    TVLBlitter blitter;
    blitter.FillRect(from, nullptr, 0x80402010);
    const TVLRect part = {0, 0, 700, 500};
    for (auto _ : state) {
        switch (state.range(0)) {
            case kCopy: blitter.Blit(to, nullptr, from, nullptr, false, false); break;
            case kAlphaBlit: blitter.Blit(to, nullptr, from, nullptr, false, true); break;
            case kFill: blitter.FillRect(to, nullptr, 0xFF102030); break;
            case kHalfFill:
                blitter.transparency = 0.5f;
                blitter.FillRect(to, nullptr, 0xFF102030);
                break;
            case kSmoothScale: blitter.Blit(to, nullptr, from, &part, true, false); break;
            case kNearestScale: blitter.Blit(to, nullptr, from, &part, false, false); break;
            case kMask: blitter.PaintThroughMask(to, nullptr, mask.PixelMap(), nullptr, 0xFF102030); break;
            case kBlur: VLBlurImage(to, nullptr, 8); break;
        }
        benchmark::ClobberMemory();
    }
    static const char* const kNames[] = {"copy",         "alpha blit",    "fill", "half fill",
                                         "smooth scale", "nearest scale", "mask", "blur"};
    state.SetLabel(kNames[state.range(0)]);
}
BENCHMARK(Blit1280x800)->DenseRange(kCopy, kBlur)->Unit(benchmark::kMicrosecond);

}  // namespace
