#include "platform/standins/other_screens.h"

#include "platform/gdi/context.h"

namespace host {
namespace {

constexpr PALETTEENTRY kFirstColours[10] = {{0, 0, 0},       {128, 0, 0},    {0, 128, 0},   {128, 128, 0},
                                            {0, 0, 128},     {128, 0, 128},  {0, 128, 128}, {192, 192, 192},
                                            {192, 220, 192}, {166, 202, 240}};
constexpr PALETTEENTRY kLastColours[10] = {{255, 251, 240}, {160, 160, 164}, {128, 128, 128}, {255, 0, 0},
                                           {0, 255, 0},     {255, 255, 0},   {0, 0, 255},     {255, 0, 255},
                                           {0, 255, 255},   {255, 255, 255}};

}  // namespace

void SetScreenDepth(int bits, int greenBits) {
    ScreenPicture& screen = TheScreen();
    screen.depth = bits, screen.keepsStaticColours = true;
    screen.keptBits = bits != 16 ? 0xFFFFFF : greenBits == 6 ? 0xF8FCF8 : 0xF8F8F8;
    screen.palette.assign(bits == 8 ? 256 : 0, {});
    if (bits != 8) return;
    std::copy(std::begin(kFirstColours), std::end(kFirstColours), screen.palette.begin());
    std::copy(std::begin(kLastColours), std::end(kLastColours), screen.palette.end() - 10);
}

}  // namespace host
