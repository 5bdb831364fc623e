// The picture of a frame, in tiles that are painted anew only when their triangles differ from those of the frame
// before. So the interface costs nothing while the avatar moves, and a still picture nothing at all.
#pragma once

#include "kelidra/outside/driver_soft/tile_painter.h"

namespace kelidra {

class TiledScreen {
  public:
    explicit TiledScreen(SoftPicture blank);

    SoftPicture& Picture() { return picture; }
    void ForgetTiles();  // after something else has been drawn into the picture

    void Clear(uint32_t colour);
    void Add(const SoftTriangle& triangle);

    // Brings the picture up to date and answers what has changed. Changes are painted fast, with one sample a pixel;
    // once all has been still for a moment they are painted again, smoothly.
    host::RECT Finish(uint32_t now);
    uint32_t LastChange() const { return lastChange; }

  private:
    struct Tile {
        host::RECT rect;
        std::vector<uint32_t> triangles;
        uint64_t hash = 0;
        std::optional<uint64_t> paintedHash;
        bool smooth = false;
    };

    SoftPicture picture;
    int columns = 0;
    std::vector<Tile> tiles;
    std::vector<SoftTriangle> triangles;
    uint32_t background = 0, lastChange = 0;
    TilePainter painter;
};

}  // namespace kelidra
