#include "tools/mkavatars/screen/font.h"

#include "tools/mkavatars/kit/drawing.h"
#include "tools/mkcontent/text.h"

namespace {

constexpr char kFamily[] = "Liberation Sans";
constexpr int kSize = 28, kCell = 32, kIndent = 2, kBaseline = 25;  // some letters reach out to the left
constexpr int kColumns = 16, kLettersOfSheet = 128;
constexpr int kSheetWidth = kColumns * kCell, kSheetHeight = kLettersOfSheet / kColumns * kCell;

bool IsLetter(int code) {
    return (code >= ' ' && code < 0x7F) || code >= 0xA0;
}

std::string Utf8Of(int code) {
    return code < 0x80 ? std::string(1, char(code)) : std::string{char(0xC0 | code >> 6), char(0x80 | (code & 0x3F))};
}

Picture Sheet(int firstCode) {
    std::string letters;
    for (int cell = 0; cell < kLettersOfSheet; ++cell) {
        const int code = firstCode + cell;
        if (!IsLetter(code)) continue;
        letters +=
            Format(R"(<svg x="%d" y="%d" width="%d" height="%d"><rect x="%d" width="%g" height="%d" fill="#f00"/>)"
                   R"(<text x="%d" y="%d" fill="#fff">&#%d;</text></svg>)",
                   cell % kColumns * kCell, cell / kColumns * kCell, kCell, kCell, kIndent,
                   std::round(WidthOfText(Utf8Of(code), kFamily, kSize)), kCell, kIndent, kBaseline, code);
    }
    Picture sheet = Draw(Format(R"(<g font-family="%s" font-size="%d">)", kFamily, kSize) + letters + "</g>",
                         {0, 0, kSheetWidth, kSheetHeight}, kSheetWidth, kSheetHeight);
    for (Texel& texel : sheet.texels) texel = {texel.colour * texel.alpha};
    return sheet;
}

}  // namespace

void MakeFont(const DataFolder& data) {
    data.Write("font0.tga", Sheet(0));
    data.Write("font1.tga", Sheet(kLettersOfSheet));
}
