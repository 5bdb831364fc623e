// The file formats. A decoder gives nothing for a file that is damaged or of another format. An encoder takes a Bgra
// picture and gives no bytes when it fails.
#pragma once

#include <span>

#include "kelidra/outside/image_library/picture.h"

namespace kelidra::img {

using FileBytes = std::span<const uint8_t>;

std::optional<Picture> DecodeBmp(FileBytes file);
std::optional<Picture> DecodeJpeg(FileBytes file);
std::optional<Picture> DecodePcx(FileBytes file);
std::optional<Picture> DecodePng(FileBytes file);
std::optional<Picture> DecodeTga(FileBytes file);

std::vector<uint8_t> EncodeBmp(const Picture& picture);
std::vector<uint8_t> EncodeJpeg(const Picture& picture);
std::vector<uint8_t> EncodePcx(const Picture& picture);
std::vector<uint8_t> EncodePng(const Picture& picture);
std::vector<uint8_t> EncodeTga(const Picture& picture);

// A number of so many bytes, the lowest first. The caller has checked that they are there.
inline uint32_t NumberAt(FileBytes file, size_t offset, int size) {
    uint32_t number = 0;
    while (size-- > 0) number = number << 8 | file[offset + size];
    return number;
}

inline void PutNumber(std::span<uint8_t> file, size_t offset, int size, uint32_t number) {
    for (int i = 0; i < size; ++i) file[offset + i] = static_cast<uint8_t>(number >> 8 * i);
}

// One of the pixels of 1 to 8 bits that share the bytes of a row, the first one in the highest bits.
inline uint8_t PackedPixel(const uint8_t* row, int x, int bits) {
    return row[x * bits / 8] >> (8 - bits - x * bits % 8) & ((1 << bits) - 1);
}

}  // namespace kelidra::img
