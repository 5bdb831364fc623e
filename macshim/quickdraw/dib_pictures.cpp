#include "macshim/quickdraw/dib_pictures.h"

#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/session.h"

namespace {

Point frameCorner;  // of the picture made last, in the coordinates of the port that fills it

const char* DIBOf(PicHandle picture) {
    return reinterpret_cast<const char*>(*picture) + kPictureHeaderBytes;
}

}  // namespace

PicHandle NewDIBPicture(const Rect& frame) {
    const int width = Width(frame), height = Height(frame);
    if (width <= 0 || height <= 0) return nullptr;
    const bool isGrey = HasFlag(kFlagGrey);
    const int rowBytes = ((isGrey ? 1 : 3) * width + 3) & ~3, colours = isGrey ? 256 : 0;
    const host::BITMAPINFOHEADER header{.biWidth = width,
                                        .biHeight = height,
                                        .biBitCount = host::WORD(isGrey ? 8 : 24),
                                        .biSizeImage = host::DWORD(rowBytes * height),
                                        .biXPelsPerMeter = 2800,
                                        .biYPelsPerMeter = 2800};
    const Size size = Size(kPictureHeaderBytes + int(sizeof header) + 4 * colours + rowBytes * height);
    const PicHandle picture = NewRecord<Picture>(size);
    if (!picture) return nullptr;
    **picture = {int16_t(size), {0, 0, int16_t(height), int16_t(width)}};
    Ptr dib = reinterpret_cast<Ptr>(*picture) + kPictureHeaderBytes;
    std::memcpy(dib, &header, sizeof header);
    dib += sizeof header;
    for (int i = 0; i < colours; ++i, dib += 4) std::memset(dib, i, 3);
    std::memset(dib, 0xFF, header.biSizeImage);
    frameCorner = {frame.top, frame.left};
    HSetCBit(AsHandle(picture));
    return picture;
}

bool IsDIBPicture(PicHandle picture) {
    constexpr Size kLeast = Size(kPictureHeaderBytes + sizeof(host::BITMAPINFOHEADER));
    return HasRecord(picture) && HGetCBit(AsHandle(picture)) && GetHandleSize(AsHandle(picture)) >= kLeast;
}

void CopyIntoDIBPicture(PicHandle picture, const PixelOperand& source, const Rect& from, const Rect& to) {
    const host::HDC dib = host::CreateDCA("DIB", nullptr, nullptr, DIBOf(picture));
    if (!dib) return;
    const ContextOf in(source);
    const host::RECT f = source.record ? MapRectForPort(source.record, ToRECT(from)) : ToRECT(from);
    host::StretchBlt(dib, to.left - frameCorner.h, to.top - frameCorner.v, Width(to), Height(to), in.dc, f.left, f.top,
                     f.right - f.left, f.bottom - f.top, host::SRCCOPY);
    host::DeleteDC(dib);
}

void DrawDIBPicture(PicHandle picture, const Rect& to) {
    // A copy lies where 32-bit pixels may lie.
    const int64_t room = GetHandleSize(AsHandle(picture)) - kPictureHeaderBytes;
    const std::vector<char> dib(DIBOf(picture), DIBOf(picture) + room);
    const auto* info = reinterpret_cast<const host::BITMAPINFO*>(dib.data());
    const host::BITMAPINFOHEADER& header = info->bmiHeader;
    const int64_t colours = header.biBitCount <= 8 ? (header.biClrUsed ? header.biClrUsed : 1 << header.biBitCount) : 0;
    const int64_t headerBytes = int64_t(header.biSize) + 4 * colours;
    const int64_t rowBytes = (int64_t(header.biWidth) * header.biBitCount + 31) / 32 * 4;
    if (headerBytes + rowBytes * std::abs(int64_t(header.biHeight)) > room) return;
    const host::RECT r = MapRectToDevice(ToRECT(to));
    host::StretchDIBits(current.dc, r.left, r.top, r.right - r.left, r.bottom - r.top, 0, 0, header.biWidth,
                        std::abs(header.biHeight), dib.data() + headerBytes, info, host::DIB_RGB_COLORS, host::SRCCOPY);
}
