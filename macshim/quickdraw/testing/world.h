// QuickDraw on a screen in memory, and a graphics world to draw in.
#pragma once

#include <gtest/gtest.h>

#include "macshim/memory/memory_manager.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolbox_globals.h"
#include "platform/testing/picture.h"

struct QuickDrawTest : ::testing::Test {
    QuickDrawTest() {
        host::SetScreenSize(640, 480);
        InitGraf(nullptr);
        InitFonts();
    }
    ~QuickDrawTest() override { QuickDrawShutdown(); }
};

// A world that is the current port for as long as it lives.
struct TestWorld {
    explicit TestWorld(int width, int height, int left = 0, int top = 0) {
        const Rect bounds = {int16_t(top), int16_t(left), int16_t(top + height), int16_t(left + width)};
        GetPort(&before);
        EXPECT_EQ(NewGWorld(&port, 32, &bounds, nullptr, nullptr, 0), 0);
        SetGWorld(port, nullptr);
        EraseRect(&bounds);
        pixels = GetWorldPixels(port);
    }
    ~TestWorld() {
        SetPort(before);
        DisposeGWorld(port);
    }
    TestWorld(const TestWorld&) = delete;

    const uint32_t* Row(int y) const {
        return reinterpret_cast<const uint32_t*>(static_cast<const char*>(pixels.topRow) + y * pixels.rowBytes);
    }
    uint32_t At(int x, int y) const { return Row(y)[x] & 0xFFFFFF; }
    std::vector<uint32_t> Pixels() const {
        std::vector<uint32_t> all;
        for (int y = 0; y < pixels.height; ++y) {
            for (int x = 0; x < pixels.width; ++x) all.push_back(At(x, y));
        }
        return all;
    }
    int Count(uint32_t colour) const {
        int count = 0;
        for (int y = 0; y < pixels.height; ++y) {
            for (int x = 0; x < pixels.width; ++x) count += At(x, y) == colour;
        }
        return count;
    }
    const BitMap* Bits() const { return *port->portPixMap; }
    void Save(const std::string& name, int scale = 1) const {
        host::testing::SavePicture(name, Row(0), pixels.width, pixels.height, pixels.rowBytes / 4, scale);
    }

    GWorldPtr port = nullptr;
    GrafPtr before = nullptr;
    host::PixelBlock pixels;
};
