#include "tools/mkavatars/screen/font.h"

#include "tools/mkavatars/kit/drawing.h"
#include "tools/mkcontent/text.h"

namespace {

constexpr int kSheet = 256, kCellWidth = 16, kCellHeight = 32, kBaseline = 25;
constexpr int kColumns = kSheet / kCellWidth, kLettersOfSheet = 128;

bool IsVisible(int code) {
    return (code > ' ' && code < 0x7F) || code > 0xA0;
}

Picture Sheet(int firstCode) {
    std::string letters;
    for (int cell = 0; cell < kLettersOfSheet; ++cell) {
        if (!IsVisible(firstCode + cell)) continue;
        letters += Format(R"(<svg x="%d" y="%d" width="%d" height="%d"><text y="%d">&#%d;</text></svg>)",
                          cell % kColumns * kCellWidth, cell / kColumns * kCellHeight, kCellWidth, kCellHeight,
                          kBaseline, firstCode + cell);
    }
    Picture sheet = Draw(R"(<g font-family="DejaVu Sans Mono" font-size="26">)" + letters + "</g>",
                         {0, 0, kSheet, kSheet}, kSheet, kSheet);
    // Letters replace what is below them, so their edges fade to the grey of the buttons. Black is left out.
    constexpr double kButtonGrey = 0.3, kFaintest = 0.08;
    for (Texel& texel : sheet.texels)
        texel = {kWhite * (texel.alpha < kFaintest ? 0 : Mix(kButtonGrey, 1.0, texel.alpha))};
    return sheet;
}

}  // namespace

void MakeFont(const DataFolder& data) {
    data.Write("font0.tga", Sheet(0));
    data.Write("font1.tga", Sheet(kLettersOfSheet));
}
