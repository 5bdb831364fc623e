#include "kelidra/shell/widgets/texture_brush.h"

#include <algorithm>
#include <cstring>

namespace kelidra {
namespace {

constexpr int kFontSide = 256;  // of each of its two pictures
constexpr int kGlyphsInRow = kFontSide / kGlyphWidth;
constexpr int kLineFeedRows = 8;

// Intensities; 0 is transparent. The second picture lies below the first.
std::array<uint8_t, 2 * kFontSide * kFontSide> gGlyphs;

bool IsIndexed() {
    return CTexture::Format() == kFormatIndexed;
}

bool IsPaintable() {
    return IsIndexed() || CTexture::Format() == kFormat555 || CTexture::Format() == kFormat565;
}

bool LoadGlyphs(const std::string& path, uint8_t* glyphs) {
    CTexture picture(path);
    if (!picture.CreateFromFile(path)) return false;
    const TextureLock lock(&picture);
    if (!lock || !IsPaintable() || std::min(picture.width, picture.height) < kFontSide) return false;

    const bool indexed = IsIndexed();
    const auto pixelAt = [&](int x, int y) {
        return indexed ? picture.Row<uint8_t>(y)[x] : picture.Row<uint16_t>(y)[x];
    };
    const int key = pixelAt(0, 0);
    for (int y = 0; y < kFontSide; ++y) {
        for (int x = 0; x < kFontSide; ++x) {
            const int pixel = pixelAt(x, y);
            *glyphs++ = static_cast<uint8_t>(pixel == key ? 0 : indexed ? pixel | 1 : pixel * 8 + 1);  // of blue
        }
    }
    return true;
}

}  // namespace

bool LoadInterfaceFont(const std::string& firstPath, const std::string& secondPath) {
    const bool first = LoadGlyphs(firstPath, gGlyphs.data());
    return LoadGlyphs(secondPath, &gGlyphs[gGlyphs.size() / 2]) && first;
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
    BuildColorTable();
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
    BuildColorTable();
}

void CTextureBrush::BuildColorTable() {
    for (int i = 0; i < std::ssize(colourTable); ++i) {
        const auto dimmed = [&](int level) { return static_cast<uint8_t>(level * i >> 8); };
        const Rgb8 shade = {dimmed(colour.red), dimmed(colour.green), dimmed(colour.blue)};
        colourTable[i] = IsIndexed() ? static_cast<uint8_t>(i + 1) : PackPixel(CTexture::Format(), shade);
    }
}

void CTextureBrush::DrawCaption(std::string_view text) {
    if (target) DrawTextAt((target->width - static_cast<int>(text.size()) * kGlyphWidth) / 2, text);
}

void CTextureBrush::DrawTextAt(int x, std::string_view text) {
    const TextureLock lock(target.get());
    if (!lock || !IsPaintable()) return;
    target->caption = text;
    for (; x < 0 && !text.empty(); x += kGlyphWidth) text.remove_prefix(1);

    int y = (target->height - kGlyphHeight) / 2, column = 0;
    for (const char code : text.substr(0, std::max((target->width - x) / kGlyphWidth, 0))) {
        if (code == '\n') {
            y += kLineFeedRows;
            column = 0;
        } else {
            DrawGlyph(x + kGlyphWidth * column++, y, code);
        }
    }
}

void CTextureBrush::DrawGlyph(int x, int y, uint8_t code) {
    const uint8_t* glyph = &gGlyphs[code / kGlyphsInRow * kGlyphHeight * kFontSide + code % kGlyphsInRow * kGlyphWidth];
    for (int row = 0; row < kGlyphHeight; ++row, glyph += kFontSide) {
        for (int i = 0; i < kGlyphWidth; ++i) {
            if (glyph[i] != 0 || opaqueText) Put(x + i, y + row, glyph[i] != 0 ? colourTable[glyph[i]] : 0);
        }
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
