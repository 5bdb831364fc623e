#include "kelidra/shell/widgets/texture_brush.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <span>

#include "kelidra/engine/images/planar_image.h"

namespace kelidra {
namespace {

constexpr int kGlyphsInRow = 16, kGlyphsInPicture = 128;
constexpr int kLineFeedRows = 8;

struct Glyph {
    int width = 0;                                                   // with the space around it
    std::array<std::array<uint8_t, kGlyphSide>, kGlyphSide> rows{};  // how much of each texel it covers
};
std::array<Glyph, 2 * kGlyphsInPicture> gGlyphs;

bool IsIndexed() {
    return CTexture::Format() == kFormatIndexed;
}

bool IsPaintable() {
    return IsIndexed() || CTexture::Format() == kFormat555 || CTexture::Format() == kFormat565;
}

Glyph ReadGlyph(const CImage& picture, int cell) {
    const int corner = cell / kGlyphsInRow * kGlyphSide * picture.Width() + cell % kGlyphsInRow * kGlyphSide;
    const auto placeOf = [&](int x, int y) { return corner + y * picture.Width() + x; };
    int left = kGlyphSide, right = 0;
    for (int y = 0; y < kGlyphSide; ++y) {
        for (int x = 0; x < kGlyphSide; ++x) {
            if (picture.Red()[placeOf(x, y)] == 0) continue;
            left = std::min(left, x);
            right = std::max(right, x + 1);
        }
    }
    Glyph glyph{std::max(right - left, 0)};
    for (int y = 0; y < kGlyphSide; ++y) std::copy_n(&picture.Blue()[placeOf(left, y)], glyph.width, &glyph.rows[y][0]);
    return glyph;
}

bool LoadGlyphs(const std::string& path, std::span<Glyph> glyphs) {
    CImage picture;
    if (!picture.LoadFile(path) || picture.Width() < kGlyphsInRow * kGlyphSide ||
        picture.Height() < kGlyphsInPicture / kGlyphsInRow * kGlyphSide)
        return false;
    for (int cell = 0; cell < kGlyphsInPicture; ++cell) glyphs[cell] = ReadGlyph(picture, cell);
    return true;
}

}  // namespace

bool LoadInterfaceFont(const std::string& firstPath, const std::string& secondPath) {
    const std::span<Glyph> glyphs = gGlyphs;
    const bool first = LoadGlyphs(firstPath, glyphs.first(kGlyphsInPicture));
    return LoadGlyphs(secondPath, glyphs.last(kGlyphsInPicture)) && first;
}

int TextWidth(std::string_view text) {
    int width = 0;
    for (const char code : text) width += gGlyphs[uint8_t(code)].width;
    return width;
}

CTextureBrush::CTextureBrush(CSceneObject* templateObject, int slot, uint32_t flags) : flags(flags) {
    if (!templateObject) return;
    if (flags & kBrushClonesObject) {
        clone = templateObject->Clone();
        object = clone.get();
        if ((flags & kBrushOwnsMaterial) == kBrushOwnsMaterial) MakeMaterialPrivate(slot);
    } else {
        object = templateObject;
        materialSlot = slot;
        if ((flags & kBrushPaints) && Material() && Material()->texture) {
            background = std::make_shared<CTexture>(*Material()->texture);
        }
    }
    if ((flags & kBrushPaints) && Material()) target = Material()->texture;
}

void CTextureBrush::MakeMaterialPrivate(int sharedSlot) {
    const CMaterial* shared = gMaterialTable.At(sharedSlot);
    CMaterial* own = shared ? gMaterialTable.Duplicate(*shared) : nullptr;
    if (!own) return;
    materialSlot = gMaterialTable.IndexOf(own);
    ownsMaterial = true;
    background = own->texture;
    if ((flags & kBrushOwnsTexture) == kBrushOwnsTexture) own->MakeTextureUnique();
    clone->ReplaceFaceMaterial(sharedSlot, materialSlot);
}

CTextureBrush::~CTextureBrush() {
    if (ownsMaterial) gMaterialTable.Free(materialSlot);
}

void CTextureBrush::SetTexture(TexturePtr texture) {
    if (!Material()) return;
    if (flags & kBrushPaints) target = texture;
    Material()->SetTexture(std::move(texture));
}

void CTextureBrush::SetColor(uint8_t red, uint8_t green, uint8_t blue) {
    colour = {red, green, blue};
    pen = IsIndexed() ? blue : PackPixel(CTexture::Format(), colour);
}

void CTextureBrush::DrawCaption(std::string_view text) {
    if (!target) return;
    PaintText((target->width - TextWidth(text)) / 2, text);
    target->caption = text;
}

void CTextureBrush::DrawHalves(std::string_view text) {
    const size_t gap = text.rfind("  ");
    if (!target || gap == text.npos) return DrawCaption(text);
    const auto paint = [&](int middle, std::string_view half) { PaintText(middle - TextWidth(half) / 2, half); };
    paint(target->width / 4, text.substr(0, text.find_last_not_of(' ', gap) + 1));
    paint(target->width * 3 / 4, text.substr(gap + 2));
    target->caption = text;
}

void CTextureBrush::DrawTextAt(int x, std::string_view text) {
    PaintText(x, text);
    if (target) target->caption = text;
}

void CTextureBrush::PaintText(int x, std::string_view text) {
    const TextureLock lock(target.get());
    if (!lock || !IsPaintable()) return;
    int y = (target->height - kGlyphSide) / 2;
    const int lineStart = x;
    for (const char code : text) {
        if (code == '\n') {
            y += kLineFeedRows;
            x = lineStart;
        } else {
            DrawGlyph(x, y, code);
            x += gGlyphs[uint8_t(code)].width;
        }
    }
}

void CTextureBrush::DrawGlyph(int x, int y, uint8_t code) {
    const Glyph& glyph = gGlyphs[code];
    for (int row = 0; row < kGlyphSide; ++row) {
        for (int i = 0; i < glyph.width; ++i) Blend(x + i, y + row, glyph.rows[row][i]);
    }
}

void CTextureBrush::Blend(int x, int y, uint8_t coverage) {
    if (coverage == 0 || x < 0 || y < 0 || x >= target->width || y >= target->height) return;
    if (IsIndexed()) return Put(x, y, coverage);
    const Rgb8 below = UnpackPixel(CTexture::Format(), target->Row<uint16_t>(y)[x]);
    const auto mixed = [&](int from, int to) { return uint8_t(from + (to - from) * coverage / 255); };
    Put(x, y,
        PackPixel(CTexture::Format(),
                  {mixed(below.red, colour.red), mixed(below.green, colour.green), mixed(below.blue, colour.blue)}));
}

void CTextureBrush::FillBehindText(int x, int width, Rgb8 fill) {
    const TextureLock lock(target.get());
    if (!lock || !IsPaintable()) return;
    const int top = (target->height - kGlyphSide) / 2;
    for (int row = top; row < top + kGlyphSide; ++row) {
        for (int i = 0; i < width; ++i) Put(x + i, row, IsIndexed() ? fill.blue : PackPixel(CTexture::Format(), fill));
    }
}

void CTextureBrush::Dot(int x, int y) {
    constexpr int kRadius = 2;
    const TextureLock lock(target.get());
    if (!lock || !IsPaintable()) return;
    for (int row = std::max(y - kRadius, 1); row <= y + kRadius; ++row) {
        for (int column = std::max(x - kRadius, 1); column <= x + kRadius; ++column) Put(column, row, pen);
    }
}

// A straight line leaves out its end, a slanting one its start.
void CTextureBrush::Line(int x0, int y0, int x1, int y1) {
    const TextureLock lock(target.get());
    if (!lock || !IsPaintable()) return;
    const int dx = std::abs(x1 - x0), dy = std::abs(y1 - y0), sx = x0 < x1 ? 1 : -1, sy = y0 < y1 ? 1 : -1;
    const bool wide = dy < dx, straight = dx == 0 || dy == 0;
    const int along = wide ? dx : dy, across = wide ? dy : dx;

    for (int step = 0, error = along / 2; step < along; ++step) {
        if (straight) Put(x0, y0, pen);
        error += across;
        const bool sideways = error > along;
        if (sideways) error -= along;
        if (wide || sideways) x0 += sx;
        if (!wide || sideways) y0 += sy;
        if (!straight) Put(x0, y0, pen);
    }
}

void CTextureBrush::Put(int x, int y, uint16_t value) {
    if (x < 0 || y < 0 || x >= target->width || y >= target->height) return;
    if (IsIndexed()) {
        target->Row<uint8_t>(y)[x] = static_cast<uint8_t>(value);
    } else {
        target->Row<uint16_t>(y)[x] = value;
    }
}

bool CTextureBrush::RestoreBackground(CTexture* source) {
    if (!source) source = background.get();
    const TextureLock targetLock(target.get()), sourceLock(source);
    if (!targetLock || !sourceLock) return false;
    if (!IsPaintable()) {
        Clear();
        return false;
    }
    const size_t rowBytes = std::min(target->width, source->width) * CTexture::BitsPerPixel() / 8;
    for (int y = 0; y < std::min(target->height, source->height); ++y) {
        std::memmove(target->Row<uint8_t>(y), source->Row<uint8_t>(y), rowBytes);
    }
    return true;
}

void CTextureBrush::Clear() {
    const TextureLock lock(target.get());
    if (lock) std::memset(target->pixels, 0, static_cast<size_t>(target->pitch) * target->height);
}

}  // namespace kelidra
