// One side of a pixel transfer: whatever the pointer to a BitMap stands for.
#pragma once

#include "macshim/quickdraw/port_types.h"

enum class OperandKind {
    Device,  // a device context: a window, the screen, a printer
    Bitmap,  // a bitmap of the host, as in graphics worlds
    DIB,     // bottom-up rows behind a header
    Memory,  // rows at baseAddr
};

struct PixelOperand {
    // Accepts a port's portBits as well: for a colour port they lead to its PixMap.
    explicit PixelOperand(const BitMap& bits);
    PixelOperand(const PixelOperand&) = delete;

    OperandKind kind = OperandKind::Memory;
    const PixMap* map = nullptr;  // the caller's own, or one made for a plain BitMap
    host::HDC device = nullptr;
    host::PixelBlock pixels;              // of all kinds but a device
    struct PortRecord* record = nullptr;  // of a device: maps local coordinates to its own

    bool CanBeRead() const { return device || pixels.topRow; }

  private:
    PixMap described;
};

// A context over an operand's pixels, in the operand's own coordinates; a device's context with device coordinates.
struct ContextOf {
    explicit ContextOf(const PixelOperand& operand);
    ~ContextOf();
    ContextOf(const ContextOf&) = delete;

    host::HDC dc;

  private:
    bool owned;
};

std::vector<uint32_t> ColoursOf(CTabHandle table, int depth);  // 0x00RRGGBB for each pixel value
uint32_t PixelOf(const RGBColor& colour);
RGBColor ColourOfPixel(uint32_t pixel);
CTabHandle BlackAndWhiteTable();  // 0 white, 1 black
void FreeBlackAndWhiteTable();
