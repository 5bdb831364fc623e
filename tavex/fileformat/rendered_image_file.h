// The pixels of a finished image, in a temporary file: render windows may be many and large. The file goes with the
// object.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <span>

class RenderedImageFile {
  public:
    // Makes room for a new image. False when the disk has none; the old image is gone then, too.
    bool Begin(int newWidth, int newHeight);
    int Width() const { return width; }
    int Height() const { return height; }

    // Pixels are copied as they are. False for a row outside, and when the disk fails.
    bool StoreRow(int row, std::span<const uint32_t> pixels);
    bool ReadRow(int row, std::span<uint32_t> pixels) const;

  private:
    bool Seek(int row) const;

    std::unique_ptr<std::FILE, decltype(&std::fclose)> file{nullptr, &std::fclose};
    int width = 0, height = 0;
};
