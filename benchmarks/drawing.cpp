// Drawing: what a frame on its way to the window, a filled panel, a scrolled list and a page of text cost.
#include <benchmark/benchmark.h>

#include <cstring>
#include <string>
#include <vector>

#include "macshim/quickdraw/quickdraw.h"

namespace {

// A context over 32-bit pixels of its own.
struct Picture {
    Picture(int width, int height) : width(width), height(height) { host::SelectObject(dc, bitmap); }
    ~Picture() { host::DeleteDC(dc), host::DeleteObject(bitmap); }

    int width, height;
    host::HDC dc = host::CreateCompatibleDC(nullptr);
    host::HBITMAP bitmap = host::CreateCompatibleBitmap(nullptr, width, height);
};

constexpr int kWidth = 1280, kHeight = 800;

void PlainMemoryCopy(benchmark::State& state) {
    std::vector<uint32_t> from(kWidth * kHeight, 1), to(kWidth * kHeight);
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), to.size() * 4);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(PlainMemoryCopy)->Unit(benchmark::kMicrosecond);

// The road of a frame: a graphics world into a window's port.
void CopyFrame(benchmark::State& state) {
    host::SetScreenSize(kWidth, kHeight);
    InitGraf(nullptr);
    const Rect all = {0, 0, kHeight, kWidth}, scaled = {0, 0, kHeight / 2, kWidth / 2};
    GWorldPtr world;
    NewGWorld(&world, 32, &all, nullptr, nullptr, 0);
    SetPort(&ScreenPort);
    const int16_t mode = int16_t(state.range(1));
    for (auto _ : state) {
        CopyBits(*world->portPixMap, &ScreenPort.portBits, state.range(0) ? &scaled : &all, &all, mode, nullptr);
    }
    DisposeGWorld(world);
}
BENCHMARK(CopyFrame)
    ->ArgNames({"scaled", "mode"})
    ->Args({0, srcCopy})
    ->Args({1, srcCopy})
    ->Args({0, srcXor})
    ->Args({0, blend})
    ->Unit(benchmark::kMicrosecond);

void FillPanel(benchmark::State& state) {
    Picture picture(kWidth, kHeight);
    const int side = int(state.range(0));
    for (auto _ : state) host::PatBlt(picture.dc, 10, 10, side, side, host::PATCOPY);
    state.SetItemsProcessed(state.iterations() * side * side);
}
BENCHMARK(FillPanel)->Arg(8)->Arg(64)->Arg(512);

// Through a clip of many rectangles.
void CopyClipped(benchmark::State& state) {
    Picture from(kWidth, kHeight), to(kWidth, kHeight);
    const host::RECT oval = {100, 100, 700, 700};
    const host::HRGN clip = host::CreateEllipticRgnIndirect(&oval);
    host::SelectClipRgn(to.dc, clip);
    for (auto _ : state) host::BitBlt(to.dc, 0, 0, kWidth, kHeight, from.dc, 0, 0, host::SRCCOPY);
    host::DeleteObject(clip);
}
BENCHMARK(CopyClipped)->Unit(benchmark::kMicrosecond);

void PageOfText(benchmark::State& state) {
    Picture picture(kWidth, kHeight);
    host::SetBkMode(picture.dc, host::TRANSPARENT);
    host::SetTextSmoothing(picture.dc, host::BOOL(state.range(0)));
    const std::string line =
        "The quick brown figure walks over the ground plane, turns its head and lifts the left hand.";
    for (auto _ : state) {
        for (int y = 0; y < 50; ++y) host::TextOutA(picture.dc, 10, 10 + y * 15, line.data(), int(line.size()));
    }
    state.SetItemsProcessed(state.iterations() * 50 * int64_t(line.size()));
}
BENCHMARK(PageOfText)->ArgName("smooth")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

void ThousandLines(benchmark::State& state) {
    Picture picture(kWidth, kHeight);
    for (auto _ : state) {
        for (int i = 0; i < 1000; ++i) {
            host::MoveToEx(picture.dc, i, 10);
            host::LineTo(picture.dc, i + 20 - i % 40, 10 + i % 50);
        }
    }
}
BENCHMARK(ThousandLines)->Unit(benchmark::kMicrosecond);

}  // namespace
