// Pictures and pointers of the composited interface.
#pragma once

#include "tavex/ui/toolkit/canvas.h"

constexpr int32_t kArrowDownPicture = 21111, kArrowRightPicture = 21112, kCloseBoxPicture = 20682;

// A picture of the program's resources, read once for all who show it at a time. Null when there is none.
ImageRef SharedImage(int32_t id);

// In which all lists are composed, tile by tile. It goes with its last user. Null without memory.
ImageRef AcquireScratchImage();

// The picture with a soft shadow to its right and below, for which it grows.
ImageRef WithDropShadow(const TVLImage& picture);

// A soft shadow that lifts a picture off the ground.
class CPictureSet {
  public:
    bool Load();  // from the program's resources; false when one is missing

    TVLRect GetOuterRect(const TVLRect& inner) const;  // all that DrawAround paints
    void DrawAround(const ElementCanvas& canvas, const TVLRect& inner) const;

  private:
    // The masks of a ring of pieces, as the pictures are numbered.
    enum Piece { kCorner, kTop, kBottom, kLeft, kRight, kPieceCount };
    ImageRef pieces[kPieceCount];
    ImageRef corners[4];  // the corner piece, and mirrored: right, below, both
};

constexpr int32_t kCameraCursor = 149, kScrubCursor = 161;

// A 'CURS' resource; 0 and a missing one are the arrow.
void SetInterfaceCursor(int32_t id);
