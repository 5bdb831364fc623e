// Screens of 4, 8 and 16 bits and printers with one ink: images take on the colours that such a device can show before
// they are sent to it.
#pragma once

#include "macshim/quickdraw/operands.h"

enum class ScreenForm {
    AsItIs,
    Cube,  // a cube of 6 by 6 by 6 colours and 16 greys
    SixteenGreys,
    ManyGreys,  // 128; for images that shrink
    FiveBits,   // for each component
    Dots,       // black on white, in the patterns of a printer's fills
};
ScreenForm FormForDevice(host::HDC device, const PixelOperand& source, const host::RECT& from, const host::RECT& to);
std::vector<uint32_t> ColoursOfForm(ScreenForm form);  // 0x00RRGGBB for each value; none for FiveBits

// An image in one of these forms at the size of `to`, where it will stand on the screen: patterns of neighbouring
// images fit together.
struct ScreenImage {
    ScreenImage(const PixelOperand& source, const host::RECT& from, const host::RECT& to, ScreenForm form,
                bool dithers);

    std::vector<uint8_t> rows;
    host::PixelBlock pixels;
};
