// Pictures for the clipboard, and the frames of an AVI movie for the background of the view.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "platform/gdi.h"
#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

// A packed bitmap as other programs take it: header, then the rows, bottom row first.
class CDibHolder {
  public:
    // Part of a picture with 32-bit pixels, with its alpha or without.
    bool FromPixMap(const TVLPixelMap& map, const TVLRect& rect, bool withAlpha);

    // To be filled row by row. Shows a message when there is no memory.
    bool CreateEmpty(int width, int height);

    // The top row is 0. With alpha, which counts from opaque to clear here, the whole picture gets one.
    void SetRow(const uint32_t* pixels, int row, bool withAlpha);

    // Shows a message when it fails.
    bool CopyToClipboard() const;

    int Width() const { return width; }
    int Height() const { return height; }
    int Depth() const { return depth; }
    std::span<const uint8_t> Bytes() const { return dib; }
    void Release() { *this = {}; }

  private:
    bool Make(int newWidth, int newHeight, int newDepth);
    uint8_t* Row(int row);

    int width = 0, height = 0, depth = 24;
    size_t rowBytes = 0;
    std::vector<uint8_t> dib;
};

bool IsShiftKeyDown();

// ---- The movie behind the view: one at a time ----

struct AviMovie {
    int32_t width = 0, height = 0;
    int32_t frames = 0;
    float framesPerSecond = 0;
};

// False for a file that can't be read; no movie is open then.
bool OpenAviReader(const std::string& path, AviMovie& movie);
bool DrawAviFrame(int32_t frame, host::HDC dc, const TVLRect& rect);
void CloseAviReader();
