#include "platform/gdi/context.h"

namespace host {
namespace {

// Pointers are drawn as text: # black, o white, anything else see-through.
struct DrawnCursor {
    const char* name;
    int id;
    POINT hotSpot;
    std::vector<const char*> rows;
};

const DrawnCursor kCursors[] = {
    {"Arrow",
     IDC_ARROW,
     {1, 1},
     {"oo..........", "o#o.........", "o##o........", "o###o.......", "o####o......", "o#####o.....", "o######o....",
      "o#######o...", "o########o..", "o#########o.", "o######ooooo", "o###o##o....", "o##oo##o....", "o#o..o##o...",
      "oo...o##o...", "......oo...."}},
    {"IBeam",
     IDC_IBEAM,
     {4, 8},
     {"oooo.oooo", "o##ooo##o", "ooo#o#ooo", "..oo#oo..", "...o#o...", "...o#o...", "...o#o...", "...o#o...",
      "...o#o...", "...o#o...", "...o#o...", "...o#o...", "...o#o...", "..oo#oo..", "ooo#o#ooo", "o##ooo##o",
      "oooo.oooo"}},
    {"Cross",
     IDC_CROSS,
     {8, 8},
     {".......ooo.......", ".......o#o.......", ".......o#o.......", ".......o#o.......", ".......o#o.......",
      ".......o#o.......", ".......o#o.......", "oooooooo#oooooooo", "o###############o", "oooooooo#oooooooo",
      ".......o#o.......", ".......o#o.......", ".......o#o.......", ".......o#o.......", ".......o#o.......",
      ".......o#o.......", ".......ooo......."}},
    {"Wait",
     IDC_WAIT,
     {7, 8},
     {"ooooooooooooooo", "o#############o", "oo#ooooooooo#oo", ".o#ooooooooo#o.", ".o#o#o#o#o#o#o.", ".oo#o#o#o#o#oo.",
      "..oo#o#o#o#oo..", "...oo#o#o#oo...", "....oo#o#oo....", "...oo#ooo#oo...", "..oo#oo#oo#oo..", ".oo#ooo#ooo#oo.",
      ".o#ooo#o#ooo#o.", ".o#oo#o#o#oo#o.", "oo#o#o#o#o#o#oo", "o#############o", "ooooooooooooooo"}},
    {"PlusCursor",
     0,
     {7, 7},
     {"....ooooooo....", "....o#####o....", "....o#ooo#o....", "....o#ooo#o....", "ooooo#ooo#ooooo", "o#####ooo#####o",
      "o#ooooooooooo#o", "o#ooooooooooo#o", "o#ooooooooooo#o", "o#####ooo#####o", "ooooo#ooo#ooooo", "....o#ooo#o....",
      "....o#ooo#o....", "....o#####o....", "....ooooooo...."}},
    {"DragSingleCursor",
     0,
     {1, 1},
     {"ooo.............", "o#oo............", "o##oo...........", "o###oo..........", "o####oooooooooo.",
      "o#####oo######o.", "o######o#oooo#o.", "o###oooo#oooo#o.", "o#oo##o.#oooo#o.", "ooooo##o#oooo#o.",
      "....o##o#oooo#o.", ".....ooo######o.", ".......oooooooo."}},
    {"DragMultipleCursor",
     0,
     {1, 1},
     {"ooo................", "o#oo...............", "o##oo..............", "o###oo.............", "o####oooooooooo....",
      "o#####oo######o....", "o######o#oooo#oooo.", "o###oooo#oooo###oo.", "o#oo##o.#oooo#o#oo.", "ooooo##o#oooo#o#oo.",
      "....o##o#oooo#o#oo.", ".....ooo######o#oo.", ".......oo#ooooo#oo.", "........o#######oo.",
      "........ooooooooo.."}},
};

std::unique_ptr<IconImage> MakeCursor(const DrawnCursor& drawn) {
    auto cursor = std::make_unique<IconImage>();
    cursor->hotSpot = drawn.hotSpot;
    cursor->height = int(drawn.rows.size());
    for (const char* row : drawn.rows) cursor->width = std::max(cursor->width, int(std::strlen(row)));
    for (const char* row : drawn.rows) {
        const int length = int(std::strlen(row));
        for (int x = 0; x < cursor->width; ++x) {
            const char pixel = x < length ? row[x] : '.';
            cursor->pixels.push_back(pixel == '#' ? 0xFF000000 : pixel == 'o' ? 0xFFFFFFFF : 0);
        }
    }
    return cursor;
}

template <typename Match>
HCURSOR FindCursor(Match&& match) {
    static std::map<const DrawnCursor*, std::unique_ptr<IconImage>> made;
    for (const DrawnCursor& drawn : kCursors) {
        if (!match(drawn)) continue;
        std::unique_ptr<IconImage>& cursor = made[&drawn];
        if (!cursor) cursor = MakeCursor(drawn);
        return cursor.get();
    }
    return nullptr;
}

// ---- Signs of the message boxes ------------------------------------------------------------------------------------

// How far outside a round-ended stroke a point lies.
double ToStroke(double x, double y, double x1, double y1, double x2, double y2, double thickness) {
    const double dx = x2 - x1, dy = y2 - y1, length = dx * dx + dy * dy;
    const double along = length > 0 ? std::clamp(((x - x1) * dx + (y - y1) * dy) / length, 0.0, 1.0) : 0;
    return std::hypot(x - x1 - along * dx, y - y1 - along * dy) - thickness / 2;
}

// A sign 32 pixels wide from the distances of each pixel to its ground and to its figure.
template <typename Distance>
HICON MakeSign(uint32_t groundColour, uint32_t figureColour, Distance ground, Distance figure) {
    auto* icon = new IconImage{.width = 32, .height = 32, .hotSpot = {16, 16}};
    const auto cover = [](double distance) { return std::clamp(0.5 - distance, 0.0, 1.0); };
    for (int y = 0; y < 32; ++y) {
        for (int x = 0; x < 32; ++x) {
            const double inGround = cover(ground(x + 0.5, y + 0.5)), inFigure = cover(figure(x + 0.5, y + 0.5));
            uint32_t pixel = uint32_t(std::lround(inGround * 255)) << 24;
            for (const int shift : {0, 8, 16}) {
                const double low = groundColour >> shift & 255, high = figureColour >> shift & 255;
                pixel |= uint32_t(std::lround(low + (high - low) * inFigure)) << shift;
            }
            icon->pixels.push_back(pixel);
        }
    }
    return icon;
}

using Distance = double (*)(double, double);
constexpr Distance kDisc = [](double x, double y) { return std::hypot(x - 16, y - 16) - 14; };
constexpr Distance kTriangle = [](double x, double y) {
    const double side = std::abs(x - 16) * 0.8944 - (y - 3) * 0.4472;  // edges that fall two rows for each column
    return std::max(side, y - 29) - 0.5;
};
constexpr Distance kCrossFigure = [](double x, double y) {
    return std::min(ToStroke(x, y, 11, 11, 21, 21, 3.2), ToStroke(x, y, 21, 11, 11, 21, 3.2));
};
constexpr Distance kExclamation = [](double x, double y) {
    return std::min(ToStroke(x, y, 16, 12.5, 16, 19.5, 3), ToStroke(x, y, 16, 24.5, 16, 24.5, 3.4));
};
constexpr Distance kLetterI = [](double x, double y) {
    return std::min(ToStroke(x, y, 16, 9.5, 16, 9.5, 3.8), ToStroke(x, y, 16, 14.5, 16, 23, 3.2));
};

}  // namespace

HCURSOR CreateCursor(HINSTANCE, int hotX, int hotY, int width, int height, const void* andRows, const void* xorRows) {
    if (width <= 0 || height <= 0 || width > 256 || height > 256 || !andRows || !xorRows) return nullptr;
    auto* cursor = new IconImage{.width = width, .height = height, .hotSpot = {hotX, hotY}};
    const int rowBytes = int(RowBytes(width, 1, 32));
    const auto bit = [&](const void* rows, int x, int y) {
        return static_cast<const uint8_t*>(rows)[y * rowBytes + x / 8] >> (7 - x % 8) & 1;
    };
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const bool keep = bit(andRows, x, y), light = bit(xorRows, x, y);
            cursor->pixels.push_back(!keep ? (light ? 0xFFFFFFFF : 0xFF000000) : light ? 0xFF000000 : 0);
        }
    }
    return cursor;
}

BOOL DestroyCursor(HCURSOR cursor) {
    delete cursor;
    return 1;
}

HCURSOR LoadSystemCursor(SystemCursor which) {
    return FindCursor([&](const DrawnCursor& cursor) { return cursor.id == which; });
}

HCURSOR LoadNamedCursor(const char* name) {
    return FindCursor([&](const DrawnCursor& cursor) { return name && std::strcmp(cursor.name, name) == 0; });
}

HICON LoadSystemIcon(SystemIcon which) {
    static HICON const stop = MakeSign(0xD2554F, 0xFFFFFF, kDisc, kCrossFigure),
                       caution = MakeSign(0xE0A83C, 0x222222, kTriangle, kExclamation),
                       note = MakeSign(0x1F7A87, 0xFFFFFF, kDisc, kLetterI);
    return which == IDI_HAND ? stop : which == IDI_EXCLAMATION ? caution : which == IDI_ASTERISK ? note : nullptr;
}

BOOL DrawIcon(HDC dc, int x, int y, HICON icon) {
    if (!dc || !icon) return 0;
    const Canvas* canvas = dc->Target();
    if (!canvas) return 1;
    const Box box = {x + canvas->offset.x, y + canvas->offset.y, x + canvas->offset.x + icon->width,
                     y + canvas->offset.y + icon->height};
    std::vector<uint32_t> row(size_t(icon->width));
    ForVisible(*canvas, box, [&](const Box& piece) {
        const int count = piece.x2 - piece.x1;
        for (int y = piece.y1; y < piece.y2; ++y) {
            const uint32_t* source = &icon->pixels[size_t((y - box.y1) * icon->width + piece.x1 - box.x1)];
            const bool direct = canvas->surface.depth == 32;
            uint32_t* pixels = direct ? canvas->surface.Row(y) + piece.x1 : row.data();
            if (!direct) ReadPixels(canvas->surface, piece.x1, y, count, pixels);
            for (int i = 0; i < count; ++i) pixels[i] = Blend(pixels[i], source[i], source[i] >> 24);
            if (!direct) WritePixels(canvas->surface, piece.x1, y, count, pixels);
        }
        Damage(*canvas, piece);
    });
    return 1;
}

}  // namespace host
