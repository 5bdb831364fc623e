#include "kelidra/outside/driver_soft/tiled_screen.h"

namespace kelidra {
namespace {

constexpr uint32_t kStillBeforeSmooth = 100;  // milliseconds

uint64_t Mixed(uint64_t hash, uint64_t value) {
    const unsigned __int128 product =
        static_cast<unsigned __int128>(hash ^ value ^ 0xA0761D6478BD642F) * 0x9E3779B97F4A7C15;
    return static_cast<uint64_t>(product) ^ static_cast<uint64_t>(product >> 64);
}

template <typename Record>
uint64_t HashOf(const Record& record, uint64_t hash) {
    uint64_t words[sizeof record / sizeof(uint64_t)];
    static_assert(sizeof words == sizeof record);
    std::memcpy(words, &record, sizeof record);
    for (const uint64_t word : words) hash = Mixed(hash, word);
    return hash;
}

host::RECT Union(const host::RECT& a, const host::RECT& b) {
    if (a == host::RECT()) return b;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

}  // namespace

TiledScreen::TiledScreen(SoftPicture blank)
    : picture(std::move(blank)), columns((picture.width - 1) / TilePainter::kWidth + 1) {
    for (int y = 0; y < picture.height; y += TilePainter::kHeight) {
        for (int x = 0; x < picture.width; x += TilePainter::kWidth)
            tiles.push_back({{x, y, std::min(x + TilePainter::kWidth, picture.width),
                              std::min(y + TilePainter::kHeight, picture.height)}});
    }
}

void TiledScreen::ForgetTiles() {
    for (Tile& tile : tiles) tile.paintedHash.reset();
}

void TiledScreen::Clear(uint32_t colour) {
    background = colour;
    triangles.clear();
    for (Tile& tile : tiles) {
        tile.triangles.clear();
        tile.hash = colour;
    }
}

void TiledScreen::Add(const SoftTriangle& triangle) {
    const host::RECT& box = triangle.box;
    const uint64_t hash = HashOf(triangle.look, 0) + HashOf(box, 1);
    for (int row = box.top / TilePainter::kHeight; row <= (box.bottom - 1) / TilePainter::kHeight; ++row) {
        for (int column = box.left / TilePainter::kWidth; column <= (box.right - 1) / TilePainter::kWidth; ++column) {
            Tile& tile = tiles[row * columns + column];
            tile.triangles.push_back(static_cast<uint32_t>(triangles.size()));
            tile.hash = Mixed(tile.hash, hash);
        }
    }
    triangles.push_back(triangle);
}

host::RECT TiledScreen::Finish(uint32_t now) {
    const auto isChanged = [](const Tile& tile) { return tile.paintedHash != tile.hash; };
    if (std::ranges::any_of(tiles, isChanged)) lastChange = now;
    const bool still = now - lastChange >= kStillBeforeSmooth;

    host::RECT painted;
    for (Tile& tile : tiles) {
        if (still ? tile.smooth : !isChanged(tile)) continue;
        painter.Paint(triangles, tile.triangles, background, tile.rect, still ? TilePainter::kMostSamples : 1, picture);
        tile.paintedHash = tile.hash;
        tile.smooth = still || tile.triangles.empty();
        painted = Union(painted, tile.rect);
    }
    return painted;
}

}  // namespace kelidra
