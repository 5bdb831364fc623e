// Shows a finished image, or as much of it as its window has room for, while it is made and afterwards.
#pragma once

#include "classlib/panorama.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/fileformat/rendered_image_file.h"

class TUIPixFile : public CPanorama {
  public:
    TUIPixFile() { wantsClicks = canBeGopher = true; }

    bool BeginImage(int width, int height);  // false: no room for it
    void ShowRows(int first, int end);

    void Draw(const Rect& area) override;
    void AdjustCursor(Point where, struct Region** region) override;
    void PrintPage(int16_t page, int16_t pageWidth, int16_t pageHeight, CPrinter* printer) override;

    RenderedImageFile image;

  private:
    void DrawRows(int first, int end, const Rect& to);

    CGWorldBuffer strip;  // some rows at once on their way to the screen
};
