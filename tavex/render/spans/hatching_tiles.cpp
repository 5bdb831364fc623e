#include "tavex/render/spans/hatching_tiles.h"

#include "platform/ui.h"
#include "tavex/base/vlcore/PublicAPI/windows_and_events.h"
#include "tavex/render/spans/bmp_reader.h"

std::vector<uint8_t> gTiles[3];

// The red channel of the picture, repeated over 256 x 256 bytes. Empty when it can't be read.
static std::vector<uint8_t> MakeTileMask(const char* fileName) {
    constexpr int kSide = 256;
    const std::unique_ptr<TVLImage> image = ReadBmpImage(TVLFilePath(fileName));
    if (!image) return {};

    TVLImage wide(image->Width(), image->Height(), 32, true, VLImageMemory::DibSection);
    if (!wide.IsValid() || !image->DrawInto(wide)) return {};
    std::vector<uint8_t> tile(kSide * kSide);
    for (int y = 0; y < kSide; ++y) {
        for (int x = 0; x < kSide; ++x) {
            tile[y * kSide + x] = uint8_t(*wide.PixelMap().At<uint32_t>(x % wide.Width(), y % wide.Height()) >> 16);
        }
    }
    return tile;
}

void LoadTiles() {
    gTiles[0] = MakeTileMask("tile.bmp");
    gTiles[1] = MakeTileMask("tile2.bmp");
    if (gTiles[1].empty()) gTiles[1] = gTiles[0];
    gTiles[2] = gTiles[1];
    if (gTiles[0].empty()) DropTiles();
}

void DropTiles() {
    for (std::vector<uint8_t>& tile : gTiles) tile = {};
}

// Asked for each line of hair: the keys are those that the program knows of, as new ones would have to be waited for.
bool SwitchTilesByKeys() {
    if (!host::LastInput().IsDown('0') || !VLIsShiftDown()) return false;
    if (VLIsAltDown())
        DropTiles();
    else
        LoadTiles();
    return true;
}
