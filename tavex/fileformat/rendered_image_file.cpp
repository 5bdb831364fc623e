#include "tavex/fileformat/rendered_image_file.h"

bool RenderedImageFile::Begin(int newWidth, int newHeight) {
    width = height = 0;
    file.reset(std::tmpfile());
    if (!file || newWidth < 1 || newHeight < 1) return false;

    // All of it at once: later rows must not meet a full disk.
    const std::vector<uint32_t> blank(size_t(newWidth), 0);
    for (int row = 0; row < newHeight; ++row)
        if (std::fwrite(blank.data(), sizeof(uint32_t), blank.size(), file.get()) != blank.size()) return false;
    if (std::fflush(file.get()) != 0) return false;
    width = newWidth, height = newHeight;
    return true;
}

bool RenderedImageFile::Seek(int row) const {
    return file && row >= 0 && row < height &&
           std::fseek(file.get(), long(row) * width * long(sizeof(uint32_t)), SEEK_SET) == 0;
}

bool RenderedImageFile::StoreRow(int row, std::span<const uint32_t> pixels) {
    const size_t count = std::min(pixels.size(), size_t(width));
    return Seek(row) && std::fwrite(pixels.data(), sizeof(uint32_t), count, file.get()) == count;
}

bool RenderedImageFile::ReadRow(int row, std::span<uint32_t> pixels) const {
    const size_t count = std::min(pixels.size(), size_t(width));
    return Seek(row) && std::fread(pixels.data(), sizeof(uint32_t), count, file.get()) == count;
}
