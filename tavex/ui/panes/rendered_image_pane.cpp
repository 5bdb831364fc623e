#include "tavex/ui/panes/rendered_image_pane.h"

#include "macshim/toolbox.h"

namespace {

constexpr int kStripRows = 64;

// Those in which pictures are copied as they are. The window erases itself in its own ones.
class PlainColours {
  public:
    PlainColours() {
        GetForeColor(&foreground);
        GetBackColor(&background);
        constexpr RGBColor black = {}, white = {65535, 65535, 65535};
        PenNormal();
        RGBForeColor(&black);
        RGBBackColor(&white);
    }
    ~PlainColours() {
        RGBForeColor(&foreground);
        RGBBackColor(&background);
    }
    PlainColours(const PlainColours&) = delete;

  private:
    RGBColor foreground, background;
};

}  // namespace

bool TUIPixFile::BeginImage(int width, int height) {
    if (!image.BeginImage(width, height)) return false;
    if (strip.Width() != width && !strip.Create(width, kStripRows, CGWorldBuffer::kScreenDepth)) return false;
    SetBounds({0, 0, height, width});
    return true;
}

void TUIPixFile::DrawRows(int first, int end, const Rect& to) {
    const TVLPixelMap* pixels = strip.LockPixelMap();
    for (int row = first; row < end; ++row)
        image.ReadRowAt(row, {pixels->At<uint32_t>(0, row - first), size_t(image.Width())});
    strip.CopyToPort({0, 0, int16_t(end - first), int16_t(image.Width())}, to);
}

void TUIPixFile::Draw(const Rect& area) {
    if (!strip.IsValid()) return;
    const PlainColours colours;
    const int last = std::min<int>(area.bottom, image.Height());
    for (int first = std::max<int>(area.top, 0); first < last; first += kStripRows) {
        const int end = std::min(first + kStripRows, last);
        DrawRows(first, end, {int16_t(first), 0, int16_t(end), int16_t(image.Width())});
    }
}

void TUIPixFile::ShowRows(int first, int end) {
    Prepare();
    Draw({int16_t(first), 0, int16_t(end), int16_t(image.Width())});
}

void TUIPixFile::AdjustCursor(Point, RgnHandle) {
    InitCursor();
}

// In the middle of the page, as large as fits.
void TUIPixFile::PrintPage(int16_t, int16_t pageWidth, int16_t pageHeight, CPrinter*) {
    if (!strip.IsValid() || image.Height() == 0) return;
    const double scale = std::min(double(pageWidth) / image.Width(), double(pageHeight) / image.Height());
    const double left = (pageWidth - image.Width() * scale) / 2, top = (pageHeight - image.Height() * scale) / 2;
    const auto place = [](double position) { return int16_t(std::lround(position)); };
    const PlainColours colours;
    for (int first = 0; first < image.Height(); first += kStripRows) {
        const int end = std::min(first + kStripRows, image.Height());
        DrawRows(
            first, end,
            {place(top + first * scale), place(left), place(top + end * scale), place(left + image.Width() * scale)});
    }
}
