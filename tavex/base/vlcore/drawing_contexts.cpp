#include <algorithm>
#include <string>

#include "tavex/base/vlcore/PublicAPI/draw_context.h"
#include "tavex/base/vlcore/PublicAPI/interface_resources.h"
#include "tavex/base/vlcore/platform_state.h"

namespace {

constexpr host::DWORD kAnsiCharacters = 0, kShiftJisCharacters = 128;
constexpr host::DWORD kOnlyTrueType = 7, kDefaultClipping = 0, kProofQuality = 2;
constexpr int32_t kJapanese = 4;

// On the oldest system the fixed-pitch face can't be turned and scaled.
bool CourierIsMissing() {
    const TVLPlatformState* platform = VLCurrentPlatform();
    return platform && platform->systemKind == VLSystemKind::Windows95;
}

host::HFONT MakeFont(host::HDC dc, const TVLFontDescription& font) {
    std::string face(font.face);
    host::DWORD pitch = font.fixedPitch ? host::FIXED_PITCH : host::VARIABLE_PITCH;
    if (face.find("Courier") != face.npos && CourierIsMissing()) {
        face = "Arial";
        pitch = host::FIXED_PITCH;
    }
    const int height = host::MulDiv(font.points, host::GetDeviceCaps(dc, host::LOGPIXELSY), 72);
    const int weight = 100 + static_cast<int>(font.weight * 800);
    return host::CreateFontA(-height, font.width, font.angle * 10, font.angle * 10, weight, font.italic, font.underline,
                             font.strikeOut, gInterfaceLanguage == kJapanese ? kShiftJisCharacters : kAnsiCharacters,
                             kOnlyTrueType, kDefaultClipping, kProofQuality, pitch, face.c_str());
}

}  // namespace

TVLDrawContext::TVLDrawContext(host::HDC dc) : dc(dc) {
    if (dc) SetColor(0, 0, 0);
}

TVLDrawContext::~TVLDrawContext() {
    if (savedBrush) host::SelectObject(dc, savedBrush);
    if (savedPen) host::SelectObject(dc, savedPen);
    if (savedFont) host::SelectObject(dc, savedFont);
    if (clipChanged) host::SelectClipRgn(dc, savedClip);
    for (const host::HGDIOBJ object :
         {host::HGDIOBJ(brush), host::HGDIOBJ(pen), host::HGDIOBJ(font), host::HGDIOBJ(savedClip)}) {
        if (object) host::DeleteObject(object);
    }
}

// Selects the object in place of the one before it, of which the very first is kept for the end.
template <typename Handle>
static bool Replace(host::HDC dc, Handle object, Handle& current, host::HGDIOBJ& saved) {
    if (!dc || !object) return false;
    const host::HGDIOBJ before = host::SelectObject(dc, host::HGDIOBJ(object));
    if (!saved) saved = before;
    if (current) host::DeleteObject(current);
    current = object;
    return true;
}

bool TVLDrawContext::SetColor(uint8_t red, uint8_t green, uint8_t blue) {
    if (!dc) return false;
    static constexpr int kStyles[] = {host::PS_SOLID, host::PS_DASH, host::PS_DOT};
    const host::COLORREF colour = host::RGB(red, green, blue);
    host::SetBkMode(dc, host::TRANSPARENT);
    host::SetTextColor(dc, colour);
    const bool hasBrush = Replace(dc, host::CreateSolidBrush(colour), brush, savedBrush);
    return Replace(dc, host::CreatePen(kStyles[penStyle], penWidth, colour), pen, savedPen) && hasBrush;
}

void TVLDrawContext::SetPen(int32_t width, PenStyle style) {
    penWidth = width;
    penStyle = style;
}

bool TVLDrawContext::SetFont(const TVLFontDescription& description) {
    return dc && Replace(dc, MakeFont(dc, description), font, savedFont);
}

bool TVLDrawContext::SetClip(const TVLRect& rect, Combination combination) {
    if (!dc) return false;
    if (!clipChanged) {
        savedClip = host::CreateRectRgn(0, 0, 0, 0);
        if (host::GetClipRgn(dc, savedClip) != 1) {
            host::DeleteObject(savedClip);
            savedClip = nullptr;
        }
        clipChanged = true;
    }
    if (combination == kNoClip) return host::SelectClipRgn(dc, nullptr) != host::ERROR_REGION;

    const host::HRGN region = host::CreateRectRgn(rect.left, rect.top, rect.right, rect.bottom);
    if (savedClip && combination == kRectWithoutClip) host::CombineRgn(region, region, savedClip, host::RGN_DIFF);
    if (savedClip && combination == kClipWithoutRect) host::CombineRgn(region, savedClip, region, host::RGN_DIFF);
    const int result = host::SelectClipRgn(dc, region);
    host::DeleteObject(region);
    return result != host::ERROR_REGION;
}

bool TVLDrawContext::FillRect(const TVLRect& rect) {
    const host::RECT area = {rect.left, rect.top, rect.right, rect.bottom};
    return brush && host::FillRect(dc, &area, brush);
}

int32_t TVLDrawContext::TextWidth(std::string_view text) const {
    host::SIZE size;
    if (!dc || !host::GetTextExtentPointA(dc, text.data(), static_cast<int>(text.size()), &size)) return 0;
    return size.cx;
}

int32_t TVLDrawContext::DrawTextInRect(TVLRect rect, std::string_view text) {
    static constexpr host::UINT kHorizontal[] = {host::DT_LEFT, host::DT_CENTER, host::DT_RIGHT};
    static constexpr host::UINT kVertical[] = {0, host::DT_VCENTER, host::DT_BOTTOM};
    const host::UINT flags = host::DT_NOPREFIX | host::DT_END_ELLIPSIS | host::DT_SINGLELINE |
                             (textMode == kOneLineWords ? host::DT_WORDBREAK : 0) | kHorizontal[horizontalAlign] |
                             kVertical[verticalAlign];
    int32_t result = 0;
    while (dc && !text.empty() && rect.top <= rect.bottom) {
        int fit = 0;
        host::SIZE size;
        host::GetTextExtentExPointA(dc, text.data(), static_cast<int>(text.size()), rect.Width(), &fit, nullptr, &size);
        // At least one character a line, or a narrow rectangle would never come to an end.
        const size_t count = textMode == kWrap ? std::clamp<size_t>(fit, 1, text.size()) : text.size();
        host::RECT line = {rect.left, rect.top, rect.right, rect.bottom};
        result = host::DrawTextA(dc, text.data(), static_cast<int>(count), &line, flags);
        text.remove_prefix(count);
        rect.top += std::max<int32_t>(size.cy, 1);
    }
    return result;
}
