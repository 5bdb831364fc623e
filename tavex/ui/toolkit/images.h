// A soft shadow that lifts a picture off the ground of the composited interface.
#pragma once

#include "tavex/base/vlcore/PublicAPI/interface_images.h"

class CPictureSet {
  public:
    bool Load();  // from the program's resources; false when one is missing

    TVLRect GetOuterRect(const TVLRect& inner) const;  // all that DrawAround paints
    void DrawAround(const TVLPixelMap& map, const TVLRect& inner, const TVLBlitter& blitter) const;

  private:
    // The masks of a ring of pieces, as the pictures are numbered.
    enum Piece { kCorner, kTop, kBottom, kLeft, kRight, kPieceCount };
    ImageRef pieces[kPieceCount];
    ImageRef corners[4];  // the corner piece, and mirrored: right, below, both
};

// A 'CURS' resource; 0 and a missing one are the arrow.
void SetInterfaceCursor(int32_t id);
