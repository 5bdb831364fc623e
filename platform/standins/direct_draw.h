// A graphics card in memory, for tests.
#pragma once

#include <vector>

#include "platform/direct_draw.h"

// Plugs DDRAW.DLL in as long as it lives.
class DirectDrawStandIn {
  public:
    explicit DirectDrawStandIn(host::DWORD bitCount);
    ~DirectDrawStandIn();

    // From now on all surfaces are lost until they are restored.
    void LoseSurfaces();
    bool refuseLocks = false;
    host::DWORD greenMask = 0x03E0;  // of 16-bit surfaces

    int surfaces = 0;  // that are not released yet
    std::vector<uint8_t> screen;
    static constexpr int kScreenWidth = 400, kScreenHeight = 300;
    uint32_t ScreenPixel(int x, int y) const;
    const host::DWORD bitCount;
    int generation = 0;
};
