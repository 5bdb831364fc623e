// Programs of the desktop exchange pictures as PNG; this one knows them as packed bitmaps (CF_DIB).
#pragma once

#include <string>
#include <string_view>

namespace host {

// Both are empty for what is damaged or too large.
std::string PngFromDib(std::string_view dib);
std::string DibFromPng(std::string_view png);  // 24 bits; what is transparent lies on white

}  // namespace host
