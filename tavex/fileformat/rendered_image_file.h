// The pixels of a finished image, in a file of the program's folder: render windows may be many and large. The width
// and the height come first, then the rows from the bottom up, as they are made. Nothing of the file is left when the
// program ends, in whatever way.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <span>

class RenderedImageFile {
  public:
    enum class OpenState { Closed, Reading, Writing };

    // Makes room for a new image. False when the disk has none; the old image is gone then, too.
    bool BeginImage(int newWidth, int newHeight);
    void Close() { openState = OpenState::Closed; }
    bool OpenForReading();  // false without an image
    OpenState GetOpenState() const { return openState; }

    int Width() const { return width; }
    int Height() const { return height; }

    // Rows count from the top. Pixels are copied as they are. False for a row outside, and when the disk fails.
    bool StoreRow(int row, std::span<const uint32_t> pixels);
    bool ReadRowAt(int row, std::span<uint32_t> pixels) const;

  private:
    bool SeekRow(int row) const;

    std::unique_ptr<std::FILE, decltype(&std::fclose)> file{nullptr, &std::fclose};
    int32_t width = 0, height = 0;
    OpenState openState = OpenState::Closed;
};
