// Optional hatching of the cartoon look: the files tile.bmp and tile2.bmp beside the program.
#pragma once

#include <cstdint>
#include <vector>

// 256 x 256 bytes each; all empty when there is no hatching.
extern std::vector<uint8_t> gTiles[3];

void LoadTiles();
void DropTiles();

// Holding 0 and Shift loads the tiles, with Alt it drops them. Answers whether one of the two was done.
bool SwitchTilesByKeys();
